/*
 * Lays out rectangles, groups, labels and canvases and compares sizes and corners with numbers
 * worked out by hand. The fixture gives each test a World and a root of 400 by 200, and Add hangs
 * children below it. Rectangles answer at once after a change, groups and fitters are run through
 * LayoutRebuilder, and canvases need a step of the world. Corner 0 is the lower left, 1 the upper
 * left and 2 the upper right, with y pointing up.
 */
#include "engine/ui/Layout.h"

#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/scene/Json.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Font.h"

namespace engine {
namespace {

RectTransform& Add(Transform* parent, Vector2 size, Vector2 position = {}) {
  RectTransform& rectangle = *GameObject::Create("Element", parent)->AddComponent<RectTransform>();
  rectangle.SetSizeDelta(size);
  rectangle.SetAnchoredPosition(position);
  return rectangle;
}

class LayoutTest : public testing::Test {
 protected:
  // Must come before root: members are built in this order, and Add creates its object in the
  // world.
  World world;
  RectTransform& root = Add(nullptr, {400, 200});
};

TEST_F(LayoutTest, AnchorsHoldARectangleInItsParent) {
  // In the first case the anchor lies at 200, 100 and the position moves the pivot to 210, 100;
  // half of 100 by 50 to the left and below gives 160, 75. In the second the anchors span the
  // parent, so sizeDelta is added to 400 by 200: 380 by 160.
  const struct {
    Vector2 anchorMin, anchorMax, pivot, position, sizeDelta;
    Rect expected;  ///< from the parent's lower left corner
  } cases[] = {
      {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {10, 0}, {100, 50}, {160, 75, 100, 50}},
      {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, 0}, {-20, -40}, {10, 20, 380, 160}},
      {{0, 1}, {1, 1}, {0, 1}, {0, -5}, {0, 30}, {0, 165, 400, 30}},
      {{1, 0}, {1, 0}, {1, 0}, {-8, 8}, {64, 64}, {328, 8, 64, 64}},
  };
  for (const auto& [anchorMin, anchorMax, pivot, position, sizeDelta, expected] : cases) {
    RectTransform& child = Add(&root, sizeDelta, position);
    child.SetAnchorMin(anchorMin);
    child.SetAnchorMax(anchorMax);
    child.SetPivot(pivot);
    const Vector2 corner = Vector2(child.WorldCorners()[0] - root.WorldCorners()[0]);
    EXPECT_EQ(Rect(corner, child.Size()), expected);
    // Compared without tolerance, so a position worked back from the corners with a rounding error
    // would fail.
    EXPECT_TRUE(ExactlyEqual()(child.AnchoredPosition(), position));

    root.SetSizeDelta({800, 200});  // stretches it, and keeps its distance from the anchors
    // Only the share between the anchors grows: 380 becomes 780 where they span the parent, and
    // 100 stays 100 where they coincide.
    EXPECT_EQ(child.Width(), expected.width + 400 * (anchorMax.x - anchorMin.x));
    EXPECT_TRUE(ExactlyEqual()(child.AnchoredPosition(), position));
    root.SetSizeDelta({400, 200});
  }
}

TEST_F(LayoutTest, WritingAPositionMovesTheAnchoredOne) {
  RectTransform& child = Add(&root, {10, 10});
  child.SetAnchorMin({0, 0});
  child.SetAnchorMax({0, 0});
  // The root's position is its middle, which is 200, 100 from the corner where the child is
  // anchored.
  child.SetPosition(root.Position());
  EXPECT_EQ(child.AnchoredPosition(), Vector2(200, 100));

  // With false the anchored values are kept and the place in the world may change; without it, as
  // below, the place is kept and they change.
  child.SetParent(nullptr, false);
  EXPECT_EQ(child.AnchoredPosition(), Vector2(200, 100));
  child.SetParent(&root);
  EXPECT_EQ(child.Position(), Vector3(200, 100));

  // The child is now 400, 200 from its anchor, as the root's lower left corner lies at -200, -100.
  // The copy must get the same.
  const Ref<Transform> copy = Object::Instantiate(Ref<Transform>(&child), &root);
  EXPECT_EQ(copy->GetComponent<RectTransform>()->AnchoredPosition(), child.AnchoredPosition());
}

TEST_F(LayoutTest, APlaceStandsForAnchorsAndPivot) {
  const struct {
    const char* fields;
    Vector2 middle, size;  ///< on a rectangle of 400 by 200
  } cases[] = {
      {R"({ "place": "Fill" })", {0, 0}, {400, 200}},
      {R"({ "place": "Fill", "sizeDelta": [-20, -20] })", {0, 0}, {380, 180}},
      {R"({ "place": "BottomRight", "sizeDelta": [40, 20] })", {180, -90}, {40, 20}},
      {R"({ "place": "TopEdge", "sizeDelta": [0, 20], "anchoredPosition": [0, -5] })",
       {0, 85},
       {400, 20}},
      {R"({ "place": "Left", "pivot": [0, 1], "sizeDelta": [40, 20] })", {-180, -10}, {40, 20}},
  };
  for (const auto& [fields, middle, size] : cases) {
    // Starts at 100 by 100, so a bare Fill must clear sizeDelta too, or the child would be 500 by
    // 300. Middles count from the root's: BottomRight gives 200 - 20 and -100 + 10. In the last
    // case the written pivot wins over that of the place.
    RectTransform& child = Add(&root, {100, 100});
    ReadJsonText(fields, child);
    static_cast<Component&>(child).OnFieldsChanged();
    const auto corners = child.WorldCorners();
    EXPECT_EQ(root.InverseTransformPoint((corners[0] + corners[2]) / 2), Vector3(middle)) << fields;
    EXPECT_EQ(child.Size(), size) << fields;
  }
}

TEST_F(LayoutTest, GroupsLineUpTheirChildren) {
  struct Options {
    Vector4 padding;
    TextAnchor alignment = TextAnchor::UpperLeft;
    bool expand = false;
  };
  // Padding has left first and top last. At the lower right, the row of 50 + 10 + 100 has to end
  // at 400 and so starts at 240. With expand, the 240 left over is halved: the first slot is 170
  // wide, so its child sits at (170 - 50) / 2 = 60; the second starts at 180 and is 220 wide,
  // which gives 240.
  const struct {
    Options options;
    std::vector<float> left, top;  ///< of children 50 x 20, 100 x 40 and one that is switched off
  } cases[] = {
      {{}, {0, 60}, {0, 0}},
      {{{5, 0, 0, 7}}, {5, 65}, {7, 7}},
      {{{}, TextAnchor::LowerRight}, {240, 300}, {180, 160}},
      {{{}, TextAnchor::MiddleCenter, true}, {60, 240}, {90, 80}},
  };
  auto group = root.gameObject->AddComponent<HorizontalLayoutGroup>();
  group->spacing = 10;
  RectTransform* children[] = {&Add(&root, {50, 20}), &Add(&root, {100, 40}), &Add(&root, {9, 9})};
  // Switched off, it takes no room; its 9 and another gap would move the row at the lower right by
  // 19.
  children[2]->gameObject->SetActive(false);
  for (const auto& [options, left, top] : cases) {
    group->padding = options.padding;
    group->childAlignment = options.alignment;
    group->childForceExpandWidth = options.expand;
    LayoutRebuilder::ForceRebuildLayoutImmediate(root);
    for (int i = 0; i < 2; ++i) {
      const Vector3 upperLeft = children[i]->WorldCorners()[1] - root.WorldCorners()[1];
      EXPECT_FLOAT_EQ(upperLeft.x, left[i]);
      EXPECT_FLOAT_EQ(-upperLeft.y, top[i]);
    }
  }
}

TEST_F(LayoutTest, APanelGrowsWithItsTextsAtOnce) {
  auto group = root.gameObject->AddComponent<VerticalLayoutGroup>();
  group->childControlHeight = group->childControlWidth = true;
  group->padding = {10, 10, 10, 10};
  root.gameObject->AddComponent<ContentSizeFitter>()->fitHeight = true;
  auto label = Add(&root, {1, 1}).gameObject->AddComponent<Label>();
  auto other = Add(&root, {1, 1}).gameObject->AddComponent<Label>();
  label->font = other->font = new Font;  // without a file each letter is half as wide as it is high
  label->fontSize = other->fontSize = 20;
  label->text = other->text = "one";
  LayoutRebuilder::ForceRebuildLayoutImmediate(root);
  // A line is 24 high at size 20. Two labels of one line, with 10 above and below, make 68.
  EXPECT_FLOAT_EQ(root.Height(), 20 + 2 * 24);

  label->text = "a text that is longer than the panel is wide";  // 440 in 380
  // One call must do: the width of 380 has to be settled before the text can wrap into two lines,
  // and only then are the heights known.
  LayoutRebuilder::ForceRebuildLayoutImmediate(root);
  EXPECT_FLOAT_EQ(root.Height(), 20 + 3 * 24);
  // 10 of padding, 48 for the label above, then half of its own 24 down to its middle.
  EXPECT_FLOAT_EQ(RectTransform::Of(*other)->AnchoredPosition().y, -10 - 48 - 12);
}

TEST_F(LayoutTest, APanelGrowsWithChildrenThatFitThemselves) {
  root.gameObject->AddComponent<VerticalLayoutGroup>();
  root.gameObject->AddComponent<ContentSizeFitter>()->fitHeight = true;
  for (int i = 0; i < 2; ++i) {
    auto label = Add(&root, {300, 10}).gameObject->AddComponent<Label>();
    label->font = new Font;
    label->fontSize = 20;
    label->text = "two\nlines";
    // The labels have to be fitted before the root adds them up, or it would count their old
    // heights of 10.
    label->gameObject->AddComponent<ContentSizeFitter>()->fitHeight = true;
  }
  LayoutRebuilder::ForceRebuildLayoutImmediate(root);
  EXPECT_FLOAT_EQ(root.Height(), 4 * 24);
}

TEST_F(LayoutTest, AWordThatIsTooLongShrinks) {
  RectTransform& place = Add(&root, {1000, 10});
  const auto label = place.gameObject->AddComponent<Label>();
  label->text = "Unabwendbarkeit";
  label->wrap = false;
  label->shrink = true;
  // Measured with room to spare. At half that width the word can't wrap, so it shrinks to half,
  // and its height with it.
  const Vector2 natural = label->PreferredSize();
  place.SetSizeDelta({natural.x / 2, 10});
  EXPECT_NEAR(label->PreferredSize().y, natural.y / 2, 0.1f);
}

TEST_F(LayoutTest, ScreenCanvasesFillTheScreenAndScaleWithIt) {
  root.gameObject->AddComponent<Canvas>();
  root.gameObject->AddComponent<CanvasScaler>()->referenceResolution = {1920, 1080};
  RectTransform& child = Add(&root, {10, 10});
  child.SetAnchorMin({1, 1});
  child.SetAnchorMax({1, 1});
  world.Step();  // 1280 x 720 without a screen
  // The screen is two thirds of the reference, so the root keeps 1920 by 1080 units and is scaled
  // by 2/3, which puts its upper right corner at 1280, 720.
  EXPECT_EQ(root.Size(), Vector2(1920, 1080));
  EXPECT_EQ(child.Position(), Vector3(1280, 720));
}

TEST_F(LayoutTest, ScreenCanvasesLieFlatWhateverTheyHangOn) {
  const auto lift = world.Create("Lift");
  root.SetParent(lift->transform);
  root.gameObject->AddComponent<Canvas>();
  // Over a width of 1280 this small turn would still move a corner by about 3 in depth, far beyond
  // the 0.1 allowed below.
  lift->transform->SetRotation(Quaternion::Euler({0, 0.14f, 0}));  // counts as equal to none
  world.Step();
  for (const Vector3& corner : root.WorldCorners()) EXPECT_NEAR(corner.z, 0, 0.1f);
}

}  // namespace
}  // namespace engine
