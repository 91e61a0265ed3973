#include <gtest/gtest.h>

#include "engine/scene/Transform.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

struct Quickness : Arena {
  void TestBody() override {}

  /// How often it hits him in 40 seconds, as he stands there, if all are so many times as quick.
  int HitsOf(const char* machine, float distance, float speed, int rate = 60) {
    world.Create<SaveManager>();
    for (DifficultyLevel& level : ContentRollSettings::Instance()->difficulties)
      level.speedFactor = speed;
    world.Spawn(machine, {0, 0, distance});
    int hits = 0;
    for (int frame = 0; frame < 40 * rate; ++frame) {
      const float health = player->damageHandler->health;
      world.Step(1.f / static_cast<float>(rate));
      hits += player->damageHandler->health < health;
      player->damageHandler->Heal(10);
      player->transform->SetPosition(Vector3::Zero);
    }
    return hits;
  }
};

/// The difficulty that he has chosen says how quick they are, not how quick some of them are.
TEST(MachineSpeed, IsThatOfAllOfThem) {
  const std::pair<const char*, float> machines[] = {{"enemies/gunner/gunner", 14},
                                                    {"enemies/lid/lid", 12},
                                                    {"enemies/lash/lash", 7},
                                                    {"enemies/sower/sower", 12},
                                                    {"enemies/rotor/rotor", 8}};
  for (const auto& [machine, distance] : machines) {
    const int slow = Quickness().HitsOf(machine, distance, 0.25f);
    EXPECT_GT(slow, 0) << machine;
    EXPECT_GT(Quickness().HitsOf(machine, distance, 2), 1.3f * slow) << machine;
  }
}

/// Whoever has just been hit can't be hurt for a moment: as many of its shots have to fall into
/// that.
TEST(MachineSpeed, LeavesAMarksmansVolleyAsItIs) {
  const auto hitsInAVolley = [](float speed, int rate = 60) {
    constexpr float kAims = 1.3f, kFires = 0.5f, kRests = 2.2f;  // seconds
    const float volleys = 40 / (kAims + kFires + kRests / speed);
    const int hits = Quickness().HitsOf("enemies/marksman/marksman", 16, speed, rate);
    return static_cast<float>(hits) / volleys;
  };
  const float usual = hitsInAVolley(1);
  for (const float speed : {0.8f, 1.875f}) EXPECT_NEAR(hitsInAVolley(speed), usual, 0.3f) << speed;
  EXPECT_NEAR(hitsInAVolley(1, 20), usual, 0.05f) << "on a slow computer";
}

}  // namespace
}  // namespace halvorn
