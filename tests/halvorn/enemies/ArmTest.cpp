#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/BezierArm.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// Its tip follows the player round it; who stands at its foot is safe, and so is who has stunned
/// it.
TEST_F(Arena, ALashReachesOnlyWhoStandsAwayFromItsFoot) {
  const auto arm = world.Spawn("enemies/lash/lash", {0, 0, 7})->GetComponent<BezierArm>();
  const auto isHurt = [&] { return player->HealthFraction() < 1; };
  player->motor->SetPosition({0, 0, 4.6f});
  world.Run(5);
  EXPECT_FALSE(isHurt());

  arm->GetComponent<StunnableBody>()->StunFor(2);
  player->motor->SetPosition({7, 0, 7});
  const Vector3 before = arm->tip->Position();
  world.Run(1.5f);
  EXPECT_EQ(arm->tip->Position(), before);
  EXPECT_FALSE(isHurt());
  world.Run(3);
  EXPECT_TRUE(isHurt());

  arm->GetComponent<DamageableBody>()->ApplyDamage(50);
  world.Run(0.1f);
  EXPECT_FALSE(arm);
  EXPECT_TRUE(level->levelCleared);
}

}  // namespace
}  // namespace halvorn
