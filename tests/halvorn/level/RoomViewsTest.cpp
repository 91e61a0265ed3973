// Every room seen from each of its ways in: somebody who looks round there never faces the dark.
//
//   ROOM_PICTURES=folder build/bin/game_tests --gtest_filter='*RoomViews*'
//
// leaves a sheet of each room there: a row for each way, with the views ahead, left, right and
// back. ROOM=dune names one of them, ROOM_PLACE=orchard a kind of level whose light and colours
// they take.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/World.h"
#include "engine/base/File.h"
#include "engine/base/Text.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Png.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/Environment.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/RewardDefinition.h"

namespace halvorn {
namespace {

constexpr int kWidth = 64, kHeight = 36;
// A way's position lies this far above the room's floor, so the eye goes 1.7 - 4 = -2.3 from the
// way's height to stand at 1.7 above the floor.
constexpr float kEyeHeight = 1.7f, kFloorBelowWay = 4;

/// Processes share the rooms: each test looks at one part. That which ROOM names needs no others.
const int kSharesOfViews = std::getenv("ROOM") ? 1 : 4;

class RoomViews : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    pictures_ = std::getenv("ROOM_PICTURES");
    // Pictures for people are 448 by 252; the darkness check counts pixels, for which 64 by 36 is
    // enough and far quicker.
    const int scale = pictures_ ? 7 : 1;
    Screen::OpenOffscreen(kWidth * scale, kHeight * scale);
    if (Device::Get().IsIdle()) GTEST_SKIP() << "no OpenGL here";
    QualitySettings::shadows = pictures_ != nullptr;
    if (const char* place = std::getenv("ROOM_PLACE")) {
      const std::string name = Text("levels/", place);
      Palette::UseKey(Resources::Load<RewardDefinition>(name)->paletteKey);
      Environment::Use(Resources::Load<Environment>(name));
    } else {
      Environment::Use(Resources::Load<Environment>("hall"));
    }
    const Ref<Light> sun = world_.Create<Light>();
    sun->type = LightType::Directional;
    sun->intensity = 2.1f;
    sun->shadows = LightShadows::Hard;
    sun->transform->SetEulerAngles({22, 118, 0});
    eye_ = world_.Create<Camera>();
    eye_->gameObject->tag = "MainCamera";
    eye_->fieldOfView = 50.5f;
  }
  void TearDown() override {
    Palette::UseKey("");
    Screen::Close();
  }

  /// Degrees to the right of the way into the room.
  std::vector<Color32> Look(const ConnectionPoint& way, float turn) {
    // A way's forward axis points out of the room, so its back axis leads in.
    const Vector3 inwards = way.localRotation * Vector3::Back;
    // The way's local position is used as a world position, which holds as long as the room itself
    // stands at the origin without a turn.
    eye_->transform->SetPosition(way.localPosition + inwards * 3 +
                                 Vector3::Up * (kEyeHeight - kFloorBelowWay));
    // The turn stands on the left of the product, so it goes round the world's upright axis after
    // the eye has been aimed inwards.
    eye_->transform->SetRotation(Quaternion::Euler(0, turn, 0) * Quaternion::LookRotation(inwards));
    world_.Step();
    return Screen::ReadPixels();
  }

  // The share, from 0 to 1, of pixels whose strongest channel is below 92. A deep blue of (0, 0,
  // 200) is therefore not dark, though its mean is low.
  static float DarkShare(const std::vector<Color32>& picture) {
    const auto dark = std::count_if(picture.begin(), picture.end(), [](Color32 pixel) {
      return std::max({pixel.r, pixel.g, pixel.b}) < 92;
    });
    return static_cast<float>(dark) / static_cast<float>(picture.size());
  }

  void SaveSheet(const std::string& name, const std::vector<ConnectionPoint>& ways) {
    constexpr int kColumns = 4;
    const int width = Screen::width(), height = Screen::height();
    const int rows = static_cast<int>(ways.size());
    std::vector<Color32> sheet(static_cast<std::size_t>(width * kColumns * height * rows));
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < kColumns; ++column) {
        const float turns[kColumns] = {0, -55, 55, 180};
        const auto view = Look(ways[static_cast<std::size_t>(row)], turns[column]);
        for (int y = 0; y < height; ++y)
          std::copy_n(
              view.begin() + y * width, width,
              sheet.begin() + ((rows - 1 - row) * height + y) * width * kColumns + column * width);
      }
    std::string file = name;
    // A slash in the name would otherwise be taken for a folder inside the chosen one.
    std::replace(file.begin(), file.end(), '/', '-');
    File::Write(Text(pictures_, "/", file, ".png"),
                ToPng(width * kColumns, height * rows, sheet, false));
  }

  World world_;
  Ref<Camera> eye_;
  const char* pictures_ = nullptr;
};

INSTANTIATE_TEST_SUITE_P(Part, RoomViews, testing::Range(0, kSharesOfViews));

}  // namespace

TEST_P(RoomViews, AreNeverDark) {
  int number = 0;
  for (const Ref<GameObject> prefab : Resources::LoadAll<GameObject>("modules")) {
    const std::string name = Resources::NameOf(*prefab);
    const char* only = std::getenv("ROOM");
    // ROOM matches any part of a name, so one word may pick several rooms. Prefabs without a Room
    // are skipped before the count.
    if (!prefab->GetComponent<Room>() || (only && name.find(only) == name.npos)) continue;
    // The count goes up before the share is chosen, so with four shares part 1 takes rooms 1, 5, 9
    // and so on, yet every part ends with the full number for the check at the end.
    if (number++ % kSharesOfViews != GetParam()) continue;
    const auto object = Object::Instantiate(prefab);
    const std::vector<ConnectionPoint> ways = object->GetComponent<Room>()->ConnectionPoints();
    // Connectors are put in under the room at all its ways before the first view, so that no
    // picture looks out through an opening still without one.
    for (const ConnectionPoint& way : ways)
      Object::Instantiate(Resources::Load<GameObject>("modules/connector"), way.localPosition,
                          way.localRotation, object->transform);
    if (pictures_) SaveSheet(name, ways);
    // Twelve directions for each way. When sheets are wanted this loop does nothing, so such a run
    // checks no darkness. Of the 2304 pixels 1958 may be dark; 1959 fail.
    for (const ConnectionPoint& way : ways)
      for (float turn = 0; turn < 360 && !pictures_; turn += 30)
        EXPECT_LT(DarkShare(Look(way, turn)), 0.85f)
            << name << ", way " << way.cell.ToString() << ", " << turn << " degrees to the right";
    // Gone at once, or this room would still stand in the views of the next.
    Object::DestroyImmediate(object);
  }
  EXPECT_GT(number, 0) << "No room is called that";
}

}  // namespace halvorn
