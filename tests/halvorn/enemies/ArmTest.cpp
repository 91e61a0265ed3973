/*
 * Follows an arm that lies coiled, shines as a warning, comes down and sweeps after the player.
 * The Lash fixture spawns it seven metres from the origin; tests wait with Until for IsWarning or
 * IsDown, then move, heal or stun and look at the outcome. Until gives back the seconds it waited
 * and gives up at its limit, so a result that reaches the limit means that the thing didn't
 * happen. Damage and stuns go to the bodies on the lash and its links, and the arm responds to
 * them while the world runs.
 */
#include "engine/audio/AudioSource.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/physics/Physics.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/ArmStrike.h"
#include "halvorn/enemies/great/BezierArm.h"
#include "halvorn/util/LayerRules.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

struct Lash : Hunted {
  // The world comes from the base and is ready before this member is initialised, so the prefab
  // can be spawned right here.
  Ref<ArmStrike> lash = world.Spawn("enemies/lash/lash", {0, 0, 7})->GetComponent<ArmStrike>();
};

TEST_F(Lash, LiesCoiledAsItAppears) {
  const auto other = Meet<ArmStrike>("enemies/lash/lash", {0, 0, 40});
  world.Step();
  // Height is left out below: a coiled arm may stand tall, but its tip must stay close above its
  // foot.
  const Vector3 way = other->arm->tip->Position() - other->transform->Position();
  EXPECT_LT(std::hypot(way.x, way.z), 1.5f);
}

TEST_F(Lash, ShinesBeforeItComesDownAndMissesWhoGoesFurtherOff) {
  EXPECT_LT(Until([&] { return lash->IsWarning(); }), 8);
  EXPECT_GT(Until([&] { return lash->IsDown(); }), 0.5f);
  Until([&] { return IsHurt(); });
  EXPECT_TRUE(lash->IsDown());

  Until([&] { return lash->IsWarning(); });
  // IsHurt must now speak of the next strike alone, so the damage of the first is healed.
  Heal();
  // The warning has already begun when he leaves for a place 11 metres from the foot, so the
  // strike still comes but falls short of him.
  player->motor->SetPosition({0, 0, -4});
  world.Run(4);
  EXPECT_FALSE(IsHurt());
  player->motor->SetPosition({0, 0, 4.6f});  // nor does it reach its own foot
  world.Run(5);
  EXPECT_FALSE(IsHurt());
}

/// Half the hall changed colour from one frame to the next, and back.
TEST_F(Lash, LightsTheHallSoftlyBeforeItComesDown) {
  float last = 0, brightest = 0, leap = 0;
  Until([&] { return lash->IsWarning(); });
  for (int frame = 0; frame < 60; ++frame, world.Step()) {
    // A spark that is switched off counts as 0, so switching it on at full strength would count as
    // a leap too. If the brightest is 6, no frame may change it by 1.8 or more.
    const float shine =
        lash->spark->activeSelf() ? lash->spark->GetComponent<Light>()->intensity : 0;
    leap = std::max(leap, std::fabs(shine - last));
    brightest = std::max(brightest, shine);
    last = shine;
  }
  EXPECT_GT(brightest, 5);
  EXPECT_LT(leap, 0.3f * brightest);
}

TEST_F(Lash, StrikesWhoStandsStillWithoutPassingThroughHisEyes) {
  // Counts a part once for each frame in which its bounds hold the eye. Bounds are boxes round the
  // parts, so this is stricter than the shapes that are drawn.
  int inside = 0;
  for (int frame = 0; frame < 15 * 60; ++frame) {
    world.Step();
    const Vector3 eye = player->cameraRig->transform->Position();
    for (const auto& link : lash->arm->links)
      for (const auto& part : link->GetComponentsInChildren<Renderer>())
        inside += part->bounds().Contains(eye);
  }
  // Proves that a strike landed on him. Without it the zero below could simply mean that the arm
  // stayed away.
  EXPECT_TRUE(IsHurt());
  EXPECT_EQ(inside, 0);
}

TEST_F(Lash, IsSeenHeldByItsPistonsInLongFramesToo) {
  const auto piston = lash->transform->Find("Left piston");
  float farthest = 0;  // metres between the piston's end and the link that it holds
  for (int frame = 0; frame < 8 * 20; ++frame) {
    // Twenty frames a second for eight seconds. Places are compared as they are seen, since piston
    // and link must also agree between two physics steps.
    world.Step(0.05f);
    const Vector3 held = SmoothMotion::SeenPlace(*lash->arm->links[5], {});
    farthest = std::max(farthest, Vector3::Distance(SmoothMotion::SeenPlace(*piston, {}), held));
  }
  EXPECT_TRUE(IsHurt());
  EXPECT_LT(farthest, 0.01f);
}

TEST_F(Lash, SweepsOnAfterWhoeverWalksAside) {
  player->motor->SetPosition({0, 0.1f, 1});
  Until([&] { return lash->IsWarning(); });
  InputEvents::SetAction("MoveX");
  // The condition is also used as a hook: it turns him to the arm while waiting, so his sideways
  // steps lead round it. It ends when the arm neither warns nor lies down any more.
  Until([&] {
    Aim(lash->transform->Position());
    return !lash->IsWarning() && !lash->IsDown();
  });
  InputEvents::SetAction("MoveX", 0);
  EXPECT_TRUE(IsHurt());
}

TEST_F(Lash, HumsUnlessItIsStunned) {
  const auto hums = [&] { return lash->hum->isPlaying() && !lash->hum->mute; };
  EXPECT_TRUE(hums());
  lash->GetComponent<StunnableBody>()->StunFor(1);
  world.Run(0.5f);
  EXPECT_FALSE(hums());
  world.Run(1);
  EXPECT_TRUE(hums());
}

TEST_F(Lash, CoilsUpForWhoHurtsItFromAfar) {
  const auto body = lash->GetComponent<DamageableBody>();
  // Tries a small hit and tells whether it took any health. The hit itself matters here, because
  // one from afar is what makes the arm coil up.
  const auto hurt = [&] {
    const float before = body->health;
    body->TakeDamage(1);
    return body->health < before;
  };
  // 23 metres from its foot. The first hit counts and sets off the coiling; 0.6 seconds later hits
  // do nothing.
  player->motor->SetPosition({0, 0, -16});
  world.Run(0.5f);
  EXPECT_TRUE(hurt());
  world.Run(0.6f);
  EXPECT_FALSE(hurt());
  player->motor->SetPosition({0, 0, -1});
  world.Run(0.1f);
  EXPECT_TRUE(hurt()) << "he has come to meet it";
  player->motor->SetPosition({0, 0, -16});
  world.Run(0.1f);
  // Having been open again for him nearby, it takes this hit from afar too, and the hit starts the
  // coiling anew.
  EXPECT_TRUE(hurt());
  world.Run(4);
  EXPECT_TRUE(hurt()) << "it uncoils by itself";
}

TEST_F(Lash, ReachesThroughNoWallAndNoFloor) {
  const auto body = lash->GetComponent<DamageableBody>();
  const auto warns = [&] { return lash->IsWarning(); };
  Until(warns);
  const auto wall = Box({0, 4, 2}, {40, 8, 0.6f});  // he has run behind it
  world.Run(4);
  EXPECT_FALSE(IsHurt());
  // Four full seconds go by without a warning, as the wall stands between him and the arm.
  EXPECT_GE(Until(warns, 4), 4);

  // The same box becomes a floor: 8 high with its middle at 5.7, its top is at 9.7, and he stands
  // just above that.
  wall->transform->SetPosition({0, 5.7f, 0});
  player->motor->SetPosition({0, 9.8f, 0});
  body->TakeDamage(1);
  world.Run(0.6f);
  const float before = body->health;
  body->TakeDamage(1);
  EXPECT_EQ(body->health, before) << "up there he hurts it from afar";
  EXPECT_GE(Until(warns, 4), 4);
}

TEST_F(Lash, DrawsBackAtOnceIfThatTakesNoTime) {
  // Progress reckoned as elapsed time over retractTime would divide by zero here. The links must
  // still arrive at their places of rest.
  lash->arm->retractTime = 0;
  player->motor->SetPosition({0, 0, -30});
  world.Run(0.1f);
  for (std::size_t i = 1; i < lash->arm->links.size(); ++i)
    EXPECT_LT(
        Vector3::Distance(lash->arm->links[i]->Position(), lash->arm->restLinks[i]->Position()),
        0.01f)
        << i;
}

/// Wherever somebody runs meanwhile, and however near he comes.
TEST_F(Lash, NeverTurnsALinkOverInOneStep) {
  constexpr float kMost = 60;  // degrees
  const auto body = lash->GetComponent<DamageableBody>();
  std::vector<Quaternion> before;
  float worst = 0;
  world.Run(0.1f);  // it takes up its place
  for (int frame = 0; frame < 90 * 60; ++frame) {
    // He circles at half a degree a frame while his distance swings between 4 and 16 metres, so he
    // passes in and out of its reach from all sides.
    const float distance = 10 + 6 * std::sin(frame * 0.004f);
    const Vector3 way = Quaternion::Euler({0, frame * 0.5f, 0}) * Vector3(0, 0, distance);
    player->motor->SetPosition(lash->transform->Position() + way);
    Heal();
    // Small hits now and then, so that coiling up, which they may set off, is among the movements
    // that are measured.
    if (frame % 240 == 0) body->TakeDamage(0.01f);
    world.Step();
    std::vector<Quaternion> now;
    for (const auto& link : lash->arm->links) now.push_back(link->Rotation());
    // In the first frame before is still empty, so nothing is compared until there are two sets of
    // rotations.
    for (std::size_t i = 0; i < before.size(); ++i)
      worst = std::max(worst, Quaternion::Angle(before[i], now[i]));
    before = now;
  }
  EXPECT_LT(worst, kMost);
}

TEST_F(Lash, HurtsNobodyWhileItIsStunned) {
  Until([&] { return lash->IsDown(); });
  lash->GetComponent<StunnableBody>()->StunFor(2);
  Heal();
  const Vector3 before = lash->arm->tip->Position();
  // He is put right at the tip, where contact would hurt him if the arm still struck. The 1.5
  // seconds that follow end before the stun does.
  player->motor->SetPosition(before);
  world.Run(1.5f);
  EXPECT_EQ(lash->arm->tip->Position(), before);
  EXPECT_FALSE(IsHurt());
}

/// It was led on while it hung still, and leapt there afterwards.
TEST_F(Lash, GoesOnFromWhereItHungStill) {
  // A reference to the live transform, so its Position() follows the link as it moves.
  const Transform& end = *lash->arm->links.back();
  float longest = 0;  // metres in a frame
  const auto watch = [&](float seconds) {
    Vector3 before = end.Position();
    // The condition gives back false each time, so Until runs for the full time and serves as a
    // look at every frame. The exchange yields the former place while it stores the new one.
    Until(
        [&] {
          const Vector3 now = end.Position();
          longest = std::max(longest, Vector3::Distance(std::exchange(before, now), now));
          return false;
        },
        seconds);
  };
  Until([&] { return lash->IsDown(); });
  world.Run(0.05f);
  lash->GetComponent<StunnableBody>()->StunFor(0.5f);
  watch(1);
  Until([&] { return lash->IsDown(); });
  world.Run(0.5f);
  player->SetActiveState(true);
  watch(4);
  player->SetActiveState(false);
  watch(1);
  EXPECT_LT(longest, 1);
}

TEST_F(Lash, ShinesOnlyToWarn) {
  const auto shines = [&] {
    world.Run(0.1f);
    return lash->arm->links[5]->GetComponent<Renderer>()->sharedMaterial()->color() != Color::White;
  };
  EXPECT_FALSE(shines());
  lash->GetComponent<StunnableBody>()->StunFor(1);
  EXPECT_FALSE(shines());
  // The stun disables the component, so its being enabled again marks the end of the stun.
  Until([&] { return lash->isActiveAndEnabled(); });
  EXPECT_FALSE(shines()) << "as the stun ends";
  Until([&] { return lash->IsWarning(); });
  EXPECT_TRUE(shines());
}

TEST_F(Lash, IsHurtAlongItsArmAndCoilsUpWhenNobodyIsThere) {
  Until([&] { return lash->IsWarning(); });
  const auto body = lash->GetComponent<DamageableBody>();
  const auto link = lash->arm->links.back()->GetComponent<DamageableBody>();
  // The last link passes its damage on to the body of the whole arm, where the loss is read.
  link->TakeDamage(2);
  EXPECT_LT(body->health, body->maxHealth);
  Until([&] { return lash->IsDown(); });
  // While the arm is down, its end must have a collider on the layers that shots look for.
  EXPECT_TRUE(Physics::CheckSphere(link->transform->Position(), 0.1f, kAimedLayers))
      << "shots flew through it as it swept on after him";

  // 67 metres from the foot, so nobody is left within reach and the tip must come home.
  player->motor->SetPosition({0, 0, -60});
  world.Run(6);
  const Vector3 way = lash->arm->tip->Position() - lash->transform->Position();
  EXPECT_LT(std::hypot(way.x, way.z), 1.5f);
}

}  // namespace
}  // namespace halvorn
