#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/great/serpent/TetherArena.h"
#include "halvorn/enemies/great/serpent/TetherEnemy.h"
#include "halvorn/enemies/great/serpent/TetherSegment.h"
#include "halvorn/world/bodies/StunnableBody.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// In its own hall, whose floor lies where the arena's is.
struct Serpent : Arena {
  Ref<GameObject> hall = world.Spawn("great/serpent/hall", {0, 28, 0});
  Ref<WorldItem> item;
  Ref<TetherEnemy> serpent;

  Serpent() {
    level->musicStarted = true;
    player->motor->SetPosition({0, 0.2f, -18});
    item = world.Spawn("great/serpent/serpent")->GetComponent<WorldItem>();
    serpent = item->GetComponentInChildren<TetherEnemy>();
    serpent->targets = {hall->GetComponentInChildren<TetherTarget>()};
    world.Run(0.1f);
  }
  /// Nobody dies meanwhile. True if it came to that in time.
  template <class Reached>
  bool RunUntil(Reached reached, float seconds) {
    for (float now = 0; now < seconds; now += 1 / 30.f) {
      if (reached()) return true;
      player->damageHandler->ResetHealth();
      world.Step(1 / 30.f);
    }
    return reached();
  }
  bool WakeUp() {
    serpent->Announce();
    return RunUntil([&] { return bool(serpent->CurrentPart()); }, 30);
  }
  void Hurt(float points) {
    for (; points > 0; points -= serpent->damageCap)
      serpent->coreBody->TakeDamage(serpent->damageCap);
  }
};

TEST_F(Serpent, FightsInTheAirThenOnTheGroundAndPaysBeforeItEndsTheLevel) {
  Hurt(100);
  EXPECT_EQ(serpent->HealthFraction(), 1);
  ASSERT_TRUE(WakeUp());
  for (const auto& segment : serpent->allSegments) EXPECT_FALSE(segment->IsHidden());

  Hurt(1000);  // all at once ends one phase, never both
  EXPECT_FALSE(serpent->IsDead());
  ASSERT_TRUE(RunUntil([&] { return serpent->phase == 2; }, 25));
  EXPECT_EQ(serpent->CurrentHealth(), serpent->phaseTwoHealth);

  Hurt(1000);
  EXPECT_TRUE(serpent->IsDead());
  float paid = 0, over = 0;
  for (float now = 0; now < 15 && over == 0; now += 1 / 60.f) {
    world.Step();
    if (!item && paid == 0) paid = now;
    if (level->levelCleared) over = now;
  }
  EXPECT_GT(paid, 2);
  EXPECT_GT(over, paid + 2);
}

TEST_F(Serpent, KeepsItsJointsOnTheThreadHoweverFastItFlies) {
  ASSERT_TRUE(WakeUp());
  for (const auto& part : serpent->GetComponentsInChildren<EnemyPart>()) {
    if (part->Name() == "Dive") continue;
    serpent->queuedPart = part;
    serpent->UpdatePartActivation();
    float longest = 0;
    for (int frame = 0; frame < 90; ++frame) {
      player->damageHandler->ResetHealth();
      world.Step(1 / 30.f);
      for (const auto& segment : serpent->allSegments)
        if (segment->next)
          longest = std::max(longest, segment->DistanceToNext() / segment->RestLength());
    }
    EXPECT_LT(longest, 1.6f) << part->Name();
  }
}

/// Its joints hang on nothing but itself.
TEST_F(Serpent, SleepsAndLeavesWithAllItsJoints) {
  ASSERT_TRUE(WakeUp());
  const auto joint = serpent->allSegments.back();
  const auto body = serpent->GetComponent<StunnableBody>();
  body->Sleep();
  EXPECT_FALSE(joint->gameObject->activeInHierarchy());
  world.Run(0.5f);
  body->Wake();
  EXPECT_TRUE(joint->gameObject->activeInHierarchy());
  Object::Destroy(Ref<Object>(serpent->gameObject));
  world.Run(0.1f);
  EXPECT_FALSE(joint);
}

TEST_F(Serpent, LosesPlatesThenHeartsThenTheJoint) {
  ASSERT_TRUE(WakeUp());
  const auto joint = serpent->allSegments[4], before = serpent->allSegments[3];
  const float health = serpent->CurrentHealth();
  serpent->phaseOneBodies[3]->Kill();
  world.Run(0.05f);
  EXPECT_NEAR(serpent->CurrentHealth(), health - 2.5f, 0.01f);
  EXPECT_TRUE(joint->heart->activeInHierarchy());
  serpent->phaseTwoBodies[3]->Kill();
  world.Run(0.1f);
  EXPECT_EQ(before->next, serpent->allSegments[4]);
  EXPECT_NE(before->next, joint);
}

}  // namespace
}  // namespace halvorn
