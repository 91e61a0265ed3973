/*
 * Puts a player into a small world and checks what reaches him from things nearby: shakes of the
 * camera, crates spawned by a landing foot, and an object that pulses in size. The tests set
 * public fields, let game time pass and then read the outcome. For shakes that is the strength on
 * the player's camera rig, which a source raises and which has to sink back to 0 by itself.
 */
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/movers/ScalePingPong.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/feedback/GroundImpactFeedback.h"
#include "halvorn/world/feedback/ShakeSources.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Feedback : public Arena {};

TEST_F(Feedback, AShakeGetsWeakerWithDistanceAndEndsAtItsEdge) {
  const auto source =
      world.Create("Drum", Position() + Vector3::Forward)->AddComponent<ProximityShakeSource>();
  float last = source->StrengthAt(0);
  EXPECT_FLOAT_EQ(last, source->startStrength);
  // Walks outward in steps of 2 as far as maxDistance. Each value must be strictly below the one
  // before, so a flat stretch fails as well as a rise.
  for (float distance = 2; distance <= source->maxDistance; distance += 2) {
    EXPECT_LT(source->StrengthAt(distance), last);
    last = source->StrengthAt(distance);
  }
  EXPECT_EQ(source->StrengthAt(source->maxDistance + 0.1f), 0);

  world.Run(0.2f);
  EXPECT_GT(player->cameraRig->shakeStrength, 0.5f);
  // A reference into the saved options, so the assignments below switch the setting in the running
  // world.
  bool& isWanted = world.Create<SaveManager>()->options.cameraShake;
  isWanted = false;
  world.Run(0.2f);
  // While shakes are switched off the source goes on working, and its strength may not pile up
  // past that of a single shake, or all of it would break out once the option is back on.
  EXPECT_LE(player->cameraRig->shakeStrength, source->startStrength) << "kept for later";
  isWanted = true;
  Object::Destroy(source->gameObject);
  world.Run(2);
  EXPECT_EQ(player->cameraRig->shakeStrength, 0);
}

/// It went on for as long as the burst was heard.
TEST_F(Feedback, TheGroundShakesForAMomentWhereABurrBursts) {
  const float& strength = player->cameraRig->shakeStrength;
  world.Spawn("enemies/burr/blast", Position() + Vector3::Forward * 5);
  world.Run(0.4f);
  EXPECT_GT(strength, 1);
  world.Run(1);
  EXPECT_EQ(strength, 0);
}

TEST_F(Feedback, AShakeFadesInsteadOfLeapingUntilItStops) {
  auto& rig = *player->cameraRig;
  float leap = 0;
  // Shakes for two seconds at the given frame rate and returns the degrees of yaw covered in all.
  // The largest step of one frame stays in leap, which is reset here, so the check at the end
  // concerns the last call alone.
  const auto shake = [&](float strength, int rate = 60) {
    leap = 0;
    rig.shakeStrength = strength;
    rig.shakeDecay = 1;
    float sum = 0, yaw = rig.transform->EulerAngles().y;
    for (int frame = 0; frame < 2 * rate; ++frame) {
      world.Step(1.f / rate);
      const float last = std::exchange(yaw, rig.transform->EulerAngles().y);
      // DeltaAngle takes the short way round: from 359 to 1 degree counts as 2, not as 358.
      const float way = std::abs(Mathf::DeltaAngle(last, yaw));
      sum += way;
      leap = std::max(leap, way);
    }
    return sum;
  };
  const float strong = shake(1);
  EXPECT_GT(strong, 2);
  EXPECT_LT(shake(0.06f), strong / 2);
  EXPECT_GT(shake(1, 240), 2);
  EXPECT_LT(leap, 0.3f) << "it goes on between the steps of physics";
}

TEST_F(Feedback, AHeavyFootIsFeltOnlyWhenItComesDown) {
  const auto foot = world.Create<GroundImpactFeedback>();
  foot->transform->SetPosition({0, 0, 8});
  foot->spawnOnLanding = true;
  foot->impactPrefab = Resources::Load<GameObject>("props/crate");
  const auto hits = [] { return Object::FindObjectsOfType<DamageableBody>().size(); };
  const std::size_t before = hits();
  // The foot stands on the ground from the start, which is no landing, so nothing may be spawned
  // yet.
  world.Run(0.2f);
  EXPECT_EQ(hits(), before);
  foot->transform->SetPosition({0, 5, 8});
  world.Run(0.2f);
  EXPECT_FALSE(foot->IsGrounded());
  foot->transform->SetPosition({0, 0, 8});
  world.Run(0.1f);
  const std::size_t once = hits();
  EXPECT_GT(once, before);

  foot->transform->SetPosition({0, 5, 8});
  player->motor->SetPosition({0, 8, 0});  // whoever is in the air sees it all the same
  world.Run(0.2f);
  foot->transform->SetPosition({0, 0, 8});
  world.Run(0.1f);
  EXPECT_GT(hits(), once);
}

TEST_F(Feedback, SomethingSwellsAndShrinksAndLeavesWhatItHangsOn) {
  const auto parent = world.Create("Parent");
  const auto bud = world.Create("Bud")->AddComponent<ScalePingPong>();
  bud->transform->SetParent(parent->transform);
  bud->scaleA = Vector3::One * 3;
  bud->pause = 0.5f;
  bud->gameObject->AddComponent<TimedDetach>()->delay = 1.5f;
  world.Run(1.2f);
  EXPECT_FLOAT_EQ(bud->transform->LocalScale().x, 3);
  EXPECT_TRUE(bud->transform->Parent());
  // By the first look, at 1.2 seconds, the bud has grown to scaleA; by the second, at 2.7, it is
  // back at 1. The detachment at 1.5 seconds falls between the two.
  world.Run(1.5f);
  EXPECT_FLOAT_EQ(bud->transform->LocalScale().x, 1);
  EXPECT_FALSE(bud->transform->Parent());
}

}  // namespace
}  // namespace halvorn
