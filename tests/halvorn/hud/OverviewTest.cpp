/*
 * Plays through the overview page as a player does, by keys, pad, wheel and pointer, and checks
 * what it lists, when it opens and closes, and how its map moves. The fixture fills the level
 * first, runs the world briefly and then opens the page, so each test begins with it open. The
 * lists are drawn up on opening: a test that changes the level closes the page before and opens it
 * again after. The map has a camera of its own, whose position and zoom are read directly.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Camera.h"
#include "engine/input/InputKit.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/map/MapViewCamera.h"
#include "halvorn/hud/map/SpriteEffect.h"
#include "halvorn/hud/panels/CanvasGroupFader.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/menus/pages/DescriptionBox.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/menus/pages/OverviewEntries.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"
#include "tests/halvorn/menus/Legible.h"

namespace halvorn {
namespace {

class Overview : public Arena {
 protected:
  Overview() {
    level->levelChoice = &choice;
    hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
    // Thirteen is more than one row of icons holds and leaves the last row shorter, which the test
    // of the arrow keys relies on.
    for (int i = 0; i < 13; ++i)
      world.Spawn("enemies/runner/runner", {static_cast<float>(i) * 4, 0, 90});
    world.Spawn("devices/stand", {0, 0, -90});
    world.Run(0.2f);
    Tap(KeyCode::Tab);
    grid = hud->pauseInfoGrid;
  }
  // `choice` is a member and is destroyed before the base class, which still has the level. The
  // level must let go of it first.
  ~Overview() override { level->levelChoice = {}; }
  // One step lets the world see the key down, the next sees it up. Without the second, another tap
  // of the same key wouldn't count as a new press.
  void Tap(KeyCode key) {
    InputEvents::Press(key);
    world.Step();
    InputEvents::Release(key);
    world.Step();
  }
  // Null as long as nothing is chosen.
  Ref<NavigableEntry> Chosen() const { return grid->descriptionBox->target; }

  ContentRoller choice;
  Ref<HudManager> hud;
  Ref<GridScreenBuilder> grid;
};

TEST_F(Overview, LeadsFromTheAimThroughAllThatTheLevelHolds) {
  ASSERT_EQ(grid->actors.icons.size(), 13u);
  EXPECT_FALSE(Chosen());
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(Chosen(), grid->summaryRow);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(Chosen(), grid->actors.icons[0]);
  EXPECT_EQ(grid->descriptionBox->title->text, "RUNNER");
  // Nine steps right lead to a column that has no icon beneath it, so going down has to settle for
  // the last one, number 12.
  for (int i = 0; i < 9; ++i) Tap(KeyCode::RightArrow);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(Chosen(), grid->actors.icons[12]) << "the last row is shorter";
  Tap(KeyCode::DownArrow);
  EXPECT_NE(Chosen(), grid->actors.icons[12]);
  Tap(KeyCode::Tab);
  EXPECT_FALSE(hud->pauseOverlayOpen);
  const auto last = Chosen();
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(Chosen(), last) << "nobody sees it any more";
  Tap(KeyCode::Tab);
  // A list that was added to rather than rebuilt would hold 26 by now.
  EXPECT_EQ(grid->actors.icons.size(), 13u) << "each time anew";
  for (const auto& row : grid->column->GetComponentsInChildren<InfoRow>())
    EXPECT_NE(row->label->text, "") << row->Name();
}

TEST_F(Overview, TellsNothingWhereThereIsOnlyAMap) {
  Tap(KeyCode::Tab);
  level->levelChoice = {};
  Tap(KeyCode::Tab);
  Tap(KeyCode::DownArrow);
  EXPECT_FALSE(Chosen());
}

TEST_F(Overview, NamesWhatIsLeftOfTheList) {
  Tap(KeyCode::Tab);
  // The sun is there twice but is named once, and the names don't follow the order of this list.
  for (const std::string_view thing : {"props/horn", "props/sun", "props/sun"})
    level->itemPrefabs.push_back(world.Spawn(thing, {0, 0, -60})->GetComponent<WorldItem>());
  world.Run(0.2f);
  Tap(KeyCode::Tab);
  EXPECT_EQ(grid->keyItemText->text, "Old sun, Horn");
  Tap(KeyCode::Tab);
  // The horn stays in `itemPrefabs` and leaves only `worldItems`. The text must name what is in
  // both.
  std::erase(level->worldItems, level->itemPrefabs[0]);
  Tap(KeyCode::Tab);
  EXPECT_EQ(grid->keyItemText->text, "Old sun");
  Tap(KeyCode::Tab);
  for (const char* thing : {"cricket", "carousel", "warden", "double", "candle", "hood"})
    level->itemPrefabs.push_back(
        world.Spawn(Text("props/", thing), {0, 0, -60})->GetComponent<WorldItem>());
  world.Run(0.2f);
  Tap(KeyCode::Tab);
  const Label& names = *grid->keyItemText;
  EXPECT_TRUE(names.text.ends_with(", …")) << names.text;
  // The text may want up to a quarter more room than there is, since 0.8 * 1.25 = 1. In a label
  // 400 wide it may ask for just under 500; beyond that, names have to give way to the dots.
  EXPECT_LT(names.PreferredSize().x * 0.8f, RectTransform::Of(names)->Width()) << "nobody reads it";
}

TEST_F(Overview, CountsWhoIsBeatenThoughOthersAreCalled) {
  Tap(KeyCode::Tab);
  // The trackers sit somewhere within their machines, so the root is destroyed to remove the whole
  // of each.
  for (int i = 0; i < 5; ++i)
    Object::Destroy(level->kindOneTrackers[i]->transform->Root()->gameObject);
  for (int i = 0; i < 12; ++i) world.Spawn("enemies/runner/runner", {i * 4.f, 0, 80});
  world.Run(0.2f);
  Tap(KeyCode::Tab);
  // Five are beaten of 13 + 12 = 25 that ever came, hence 20 %. Measured against the first 13
  // alone it would be 38 %.
  EXPECT_EQ(grid->completionRow->valueText->text, "20 %");
}

TEST_F(Overview, StaysWhereThePointerIsWhileHeRunsOn) {
  Tap(KeyCode::Tab);
  world.Run(0.5f);
  InputEvents::Press(KeyCode::W);
  world.Run(1);
  Tap(KeyCode::Tab);
  ASSERT_TRUE(hud->pauseOverlayOpen);
  const Ref<NavigableEntry> icon = grid->actors.icons[12];
  // Sets the target directly, in place of a pointer that rests on the icon. W is still held, and
  // must not move the choice as a key of the page would.
  grid->descriptionBox->SetTarget(icon);
  world.Run(0.3f);
  EXPECT_EQ(Chosen(), icon);
  InputEvents::Release(KeyCode::W);
}

TEST_F(Overview, IsSeenByWhoOpensItBeforeItIsBright) {
  Tap(KeyCode::Tab);
  hud->screenFader->FadeIn(0.3f);
  world.Run(0.4f);
  // The screen is covered by now and starts to clear. The page has to open during that, while the
  // alpha is still above 0.1, and the clearing must go on to exactly 0 behind it.
  hud->screenFader->BeginFade();
  Tap(KeyCode::Tab);
  EXPECT_TRUE(hud->pauseOverlayOpen);
  EXPECT_GT(hud->screenFader->group->Alpha(), 0.1f);
  world.Run(0.5f);
  EXPECT_EQ(hud->screenFader->group->Alpha(), 0);
}

/// It held the end of the run up, over a view that lay on its side.
TEST_F(Overview, IsClosedToTheDead) {
  Tap(KeyCode::Tab);
  player->damageHandler->Die();
  world.Run(0.3f);
  Tap(KeyCode::Tab);
  EXPECT_FALSE(hud->pauseOverlayOpen);
}

TEST_F(Overview, GivesWayToTheEndOfWhoeverOpensItAsHeFalls) {
  ASSERT_TRUE(hud->pauseOverlayOpen);
  player->damageHandler->Die();
  // There is no step in between: the page must close within the call to `Die`.
  EXPECT_FALSE(hud->pauseOverlayOpen);
}

TEST_F(Overview, IsClosedByTheButtonThatDashesWithoutADash) {
  const int b = InputElement::Find(ControllerKind::Joystick, "B")->id;
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  // Holds the button for 0.15 s, gives a dash 0.35 s to play out and returns where he stands. The
  // first press only closes the page and leaves him at 0, so the second result can be read as the
  // length of the dash.
  const auto press = [&] {
    InputEvents::Set(pad, b, 1);
    world.Run(0.15f);
    InputEvents::Set(pad, b, 0);
    world.Run(0.35f);
    return Position().z;
  };
  ASSERT_TRUE(hud->pausePage.IsCurrent());
  EXPECT_NEAR(press(), 0, 0.1f);
  ASSERT_FALSE(hud->pausePage.IsCurrent());
  EXPECT_GT(press(), 2);
}

TEST_F(Overview, IsLeftForThePlayByWhoeverPressesEscapeTwice) {
  // The second press comes about 0.15 s after the first has closed the page and must be ignored.
  // The one below, some 0.45 s later still, counts again.
  for (int i = 0; i < 2; ++i) {
    Tap(KeyCode::Escape);
    world.Run(0.15f);
  }
  EXPECT_TRUE(hud->hudPage.IsCurrent()) << "he was in the pause";
  world.Run(0.3f);
  Tap(KeyCode::Escape);
  EXPECT_FALSE(hud->hudPage.IsCurrent());
}

TEST_F(Overview, KeepsItsMapOverTheLevel) {
  Tap(KeyCode::Tab);
  world.Create<Room>({30, 0, 60})->moduleVolume.size = ModuleSize::Huge;
  Tap(KeyCode::Tab);
  const auto eye = MapViewCamera::Instance()->levelCamera->transform;
  EXPECT_NEAR(eye->Position().x, 30, 0.1f);
  world.Create<SoundEventManager>();
  const SoundCapture sounds;
  InputEvents::SetAction("MapX");
  world.Run(9);
  // The key is held far longer than needed. The eye starts over the middle of the hall and halts
  // at its edge, 64 metres on: 30 + 64 = 94, and below 60 + 64 = 124.
  EXPECT_NEAR(eye->Position().x, 94, 0.1f);
  // The sound ends when the map halts, though the key is still down, and doesn't begin again at
  // the edge.
  EXPECT_EQ(sounds.Events(), (std::vector<std::string>{"Map_Moves", "Map_Stops"}));
  InputEvents::SetAction("MapX", 0);
  Hold("MapY", 9);
  EXPECT_NEAR(eye->Position().z, 124, 0.1f);
}

TEST_F(Overview, TellsWhatMovesItsMap) {
  // A reference to the label's own text, so it shows the new words after the pad is used.
  const auto& words = MapViewCamera::Instance()->keysText->text;
  EXPECT_EQ(words, "Move: mouse or U H J K    Zoom: wheel or O L");
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Guide")->id, 1);
  world.Run(0.1f);
  EXPECT_EQ(words, "Move: RIGHT STICK    Zoom: RT LT") << "each once";
}

/// A slow computer hears of several notches at once.
TEST_F(Overview, LooksFromAsFarAgainWhenTheWheelIsTurnedBack) {
  const auto map = MapViewCamera::Instance();
  map->zoom = 200;
  InputEvents::TurnWheel(4);
  world.Run(0.1f);
  // Had the leap run into the nearest zoom, part of it would be lost and four notches back would
  // end beyond 200.
  EXPECT_GT(map->zoom, map->minZoom + 10) << "it leaps";
  for (int notch = 0; notch < 4; ++notch) {
    InputEvents::TurnWheel(-1);
    world.Run(0.1f);
  }
  EXPECT_NEAR(map->zoom, 200, 0.1f);
}

TEST_F(Overview, KeepsHimInItsMapFromNearBy) {
  Tap(KeyCode::Tab);
  world.Create<Room>({30, 0, 60})->moduleVolume.size = ModuleSize::Huge;
  Tap(KeyCode::Tab);
  const auto map = MapViewCamera::Instance();
  // Gives his place as a share of the zoom, which is the same wherever he appears at the same
  // spot. With the eye at (30, 60) and a zoom of 100 he is at (-0.3, -0.6); at a zoom of 40 the
  // eye must have moved to (12, 24) to keep him there.
  const auto place = [&] {  // in the picture
    const Vector3 way = Position() - map->levelCamera->transform->Position();
    return Vector2(way.x, way.z) / map->zoom;
  };
  const Vector2 first = place();
  const float whole = map->zoom;
  InputEvents::TurnWheel(6);
  world.Run(0.1f);
  EXPECT_LT(map->zoom, whole / 2);
  EXPECT_LT(Vector2::Distance(place(), first), 0.01f);
}

TEST_F(Overview, TellsNothingOfWhatItsMapHides) {
  Tap(KeyCode::Tab);
  const auto sign = world.Spawn("props/sun", {0, 0, 2})->GetComponentInChildren<MapIconView>();
  const auto cover = world.Spawn("hud/map-cover")->GetComponent<SpriteEffect>();
  cover->BakeTexture();
  Tap(KeyCode::Tab);
  world.Run(1);
  const auto map = MapViewCamera::Instance();
  const auto corners = map->mapDisplay->WorldCorners();
  // Corners 0 and 2 lie opposite each other, so half their sum is the middle of the map.
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  map->zoom = 35;
  world.Step();
  EXPECT_EQ(map->titleText->text, "OLD SUN");
  const float ring = RectTransform::Of(*map->cursor)->Size().x;
  // Taking the zoom as half the width of the picture, 35 means 70 metres, of which 14 are a fifth.
  EXPECT_GT(ring, map->mapDisplay->Size().x / 5) << "it lies over the sign, of 14 metres";
  cover->SetVisible(true);
  world.Step();
  EXPECT_EQ(map->titleText->text, "");
  // The sign stands 2 metres from him, well within what this uncovers.
  cover->RevealAroundPlayer();
  world.Step();
  EXPECT_EQ(map->titleText->text, "OLD SUN");
  // A sign that isn't drawn must have no name either, even where the map is open.
  sign->GetIconObject()->SetActive(false);
  world.Step();
  EXPECT_EQ(map->titleText->text, "");
}

TEST_F(Overview, CanBeReadHoweverManyMachinesThereAre) {
  Tap(KeyCode::Tab);
  for (int i = 0; i < 27; ++i) world.Spawn("enemies/runner/runner", {static_cast<float>(i), 0, 80});
  world.Run(0.5f);
  Tap(KeyCode::Tab);
  // The 13 of the fixture and these 27.
  ASSERT_EQ(grid->actors.icons.size(), 40u);
  constexpr float kLeast = 10;  // pixels, at 1280 x 720
  for (const auto& label : grid->column->GetComponentsInChildren<Label>())
    EXPECT_GE(CapitalHeight(*label), kLeast) << label->text;

  Tap(KeyCode::Tab);
  // A narrower shape of screen, set while the page is closed so that it opens into it. The checks
  // that follow don't end the test when they fail, so the last line still restores the size for
  // other tests.
  Screen::SetResolution(1024, 768, FullScreenMode::Windowed);
  world.Run(0.5f);
  Tap(KeyCode::Tab);
  world.Run(0.5f);
  const auto disc = RectTransform::Of(*grid->plate->transform->Find("Disc"))->WorldCorners();
  const Vector3 middle = (disc[0] + disc[2]) / 2;
  // Measured from the middle, because a corner can lie within the square around the disc and yet
  // outside it: with a radius of 50, (40, 40) is about 57 away.
  for (const Vector3 corner : RectTransform::Of(*grid->completionRow->valueText)->WorldCorners())
    EXPECT_LT(Vector3::Distance(corner, middle), disc[2].x - middle.x) << "it is round";
  Screen::SetResolution(1280, 720, FullScreenMode::Windowed);
}

}  // namespace
}  // namespace halvorn
