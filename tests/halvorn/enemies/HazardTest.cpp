/*
 * Sets sources of harm near the player in a test arena, lets the world run, and then looks at how
 * much health he lost or how far he was pushed. Claws makes a sphere that hurts by touch, and Lost
 * reads the damage, so a test is mostly a placing, a wait and a comparison. Beams are also checked
 * for how they are drawn and heard. The last test needs no player: it loads a prefab and reads the
 * log.
 */
#include <numeric>

#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/ContactDamageZone.h"
#include "halvorn/enemies/hazards/AreaDamageActor.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/hazards/CollisionDamageDealer.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "tests/engine/Content.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Hazard : public Arena {
 protected:
  // Measured from full health, so losses add up over a test until ResetHealth; whoever looks twice
  // must compare with the earlier value.
  float Lost() const { return player->damageHandler->maxHealth - player->damageHandler->health; }
  /// What hurts by touch, so far from him.
  Ref<GameObject> Claws(Vector3 away, float radius) {
    const auto claws = world.Create("Claws", Position() + away);
    const auto ball = claws->AddComponent<SphereCollider>();
    ball->SetRadius(radius);
    ball->SetTrigger(true);
    claws->AddComponent<AreaDamageActor>()->damage = 1;
    return claws;
  }
};

TEST_F(Hazard, AGrowingSphereReachesThePlayerInTimeAndHitsHimOnceInAWhile) {
  const auto zone =
      world.Create("Zone", Position() + Vector3(3, 1, 0))->AddComponent<AreaDamageActor>();
  zone->damage = 2;
  zone->pushStrength = 0.02f;
  zone->pulsing = true;
  zone->radius = 6;
  // Growing evenly, the radius is 1.5 after 0.5 s, short of the player 3 to the side, and 3.6
  // after 1.2 s, past him. The first two checks stand on either side of that moment.
  zone->growDuration = 2;
  zone->hitLayers = 1 << Layer::Player;
  world.Run(0.5f);
  EXPECT_EQ(Lost(), 0);
  world.Run(0.7f);
  const float once = Lost();
  EXPECT_GT(once, 0);
  EXPECT_LT(Position().x, -0.01f);  // pushed away
  world.Run(0.2f);
  EXPECT_EQ(Lost(), once);
  world.Run(1);
  EXPECT_GT(Lost(), once);
}

TEST_F(Hazard, ClawsHurtHimAndNotHisWeaponsReach) {
  // The true also finds inactive children. Without an active reach, the claws would have nothing
  // of his to touch at first, and the first check would prove nothing.
  player->GetComponentInChildren<ContactDamageZone>(true)->gameObject->SetActive(true);
  const auto claws = Claws({0, 1.3f, 1.4f}, 0.3f);
  world.Run(0.5f);
  EXPECT_EQ(Lost(), 0);
  // The claws fill z from 1.1 to 1.7 before him, where only his weapon reaches; one back, they
  // fill 0.1 to 0.7 and touch his body.
  claws->transform->Translate(Vector3::Back);
  world.Run(0.5f);
  EXPECT_GT(Lost(), 0);
}

TEST_F(Hazard, AWallHoldsWhatReachesThroughIt) {
  const auto wall = Box(Position() + Vector3(1.2f, 1, 0), {0.4f, 6, 6});
  // The wall fills x from 1 to 1.4, while this sphere reaches from its middle at 2.5 back to -0.5,
  // past him. Only the wall between can spare him, as the hit after its end shows.
  Claws({2.5f, 1, 0}, 3);
  world.Run(0.5f);
  EXPECT_EQ(Lost(), 0);
  Object::Destroy(wall->gameObject);
  world.Run(0.5f);
  EXPECT_GT(Lost(), 0);
}

/// It would tremble on a machine that is shown between two steps.
TEST_F(Hazard, ABeamGlidesWithWhoeverCarriesIt) {
  const auto carrier = world.Create("Carrier", {20, 9, 0});
  const auto body = carrier->AddComponent<Rigidbody>();
  body->useGravity = false;
  body->SetVelocity({10, 0, 0});
  carrier->AddComponent<SmoothMotion>();
  const auto beam = carrier->AddComponent<BeamEmitter>();
  beam->line = carrier->AddComponent<LineRenderer>();
  world.Run(0.1f);
  beam->SwitchOn();
  world.Step(0.01f);
  for (int frame = 0; frame < 40; ++frame) {
    // At 10 m/s, 0.005 s make 0.05 m for both ends. A beam that moved only with the physics would
    // stand still in some frames and leap in others.
    const float start = beam->line->GetPosition(0).x, end = beam->line->GetPosition(1).x;
    world.Step(0.005f);
    EXPECT_NEAR(beam->line->GetPosition(0).x - start, 0.05f, 0.005f) << frame;
    EXPECT_NEAR(beam->line->GetPosition(1).x - end, 0.05f, 0.005f) << frame;
  }
}

/// And not before it or behind it, between two steps in which its carrier turns.
TEST_F(Hazard, ABeamIsSeenToEndOnTheWallThatItSweepsAlong) {
  // One thick round z 60, so the near face is at 59.5. The 100 frames last 0.69 s: even at a
  // radian a second the beam's end moves less than 50 sideways, and stays on the wall.
  Box({0, 5, 60}, {300, 20, 1});
  const auto carrier = world.Create("Carrier", {20, 9, 0});
  const auto body = carrier->AddComponent<Rigidbody>();
  body->useGravity = false;
  body->SetAngularVelocity({0, 1, 0});
  carrier->AddComponent<SmoothMotion>();
  const auto beam = carrier->AddComponent<BeamEmitter>();
  beam->line = carrier->AddComponent<LineRenderer>();
  beam->SwitchOn();
  for (int frame = 0; frame < 100; ++frame) {
    world.Step(1 / 144.f);
    ASSERT_NEAR(beam->line->GetPosition(1).z, 59.5f, 0.01f) << frame;
  }
}

/// From afar it goes over him in less than a frame, or than a step of physics.
TEST_F(Hazard, ABeamHitsWhomItSwingsAcrossAtAnyFrameRate) {
  // At 50 m, 60 degrees a second are about 52 m/s: 2.6 m a frame at 20 frames a second, but 0.2 m
  // at 240. A look at single frames could miss him.
  const auto beam = world.Spawn("great/ring/beam", {0, 1, -50})->GetComponent<BeamEmitter>();
  beam->GetComponentInChildren<AreaDamageActor>(true)->SetEnabled(true);
  for (const int rate : {20, 30, 60, 144, 240}) {
    player->motor->SetPosition({0, 0.1f, 0});
    player->damageHandler->ResetHealth();
    // Whoever has just been hit is spared for a moment; this wait keeps one rate's hit from
    // shielding him in the next.
    world.Run(1.5f);
    beam->SwitchOn();
    for (float now = 0; now < 1; now += 1.f / rate) {
      beam->transform->SetEulerAngles({0, 60 * now - 30, 0});
      world.Step(1.f / rate);
    }
    beam->SwitchOff();
    EXPECT_NEAR(Lost(), 1.25f, 0.01f) << rate;
  }
}

/// Whoever looks elsewhere knows that it comes, and from which side.
TEST_F(Hazard, AGreatBeamIsHeardFromWhereItPassesHim) {
  const auto beam = world.Spawn("great/ring/beam", {9, 1.5f, -50})->GetComponent<BeamEmitter>();
  EXPECT_FALSE(beam->hum->isPlaying());
  beam->SwitchOn();
  world.Run(0.1f);
  EXPECT_TRUE(beam->hum->isPlaying());
  // The beam runs along z at x 9, so its point nearest to him shares his z. The hum belongs there,
  // not at the emitter 50 m off.
  const Vector3 place = beam->hum->transform->Position();
  EXPECT_LT(Vector3::Distance(place, {9, 1.5f, Position().z}), 1);
  beam->SwitchOff();
  EXPECT_FALSE(beam->hum->isPlaying());
}

/// It may light up right where he stands.
TEST_F(Hazard, ARotorsBeamShowsWhereItIsAboutToBurn) {
  const auto beam = world.Spawn("enemies/rotor/beam", Position() + Vector3(0, 0.85f, -8))
                        ->GetComponent<BeamEmitter>();
  beam->SwitchOn();
  world.Run(0.5f);
  EXPECT_TRUE(beam->line->enabled() && beam->SeesPlayer());
  EXPECT_EQ(Lost(), 0);
  world.Run(0.5f);
  EXPECT_GT(Lost(), 0);
}

TEST_F(Hazard, ARotorsBeamsHitWhoStandsAgainstItsHub) {
  world.Spawn("enemies/rotor/rotor", Position() + Vector3(0, 0, 1.5f));
  world.Run(8);
  EXPECT_GT(Lost(), 0);
}

/// Between two of them it is quiet, or he couldn't tell when to jump.
TEST_F(Hazard, EachBeamOfARotorIsHeardToCome) {
  world.Spawn("enemies/rotor/rotor", Position() + Vector3(0, 0, 6));
  world.Run(3);
  // Two channels of 4800 samples, a tenth of a second at 48 kHz, as long as the world runs before
  // each Render.
  std::vector<float> heard(2 * 4800);
  float least = 1, most = 0;
  for (float t = 0; t < 2; t += 0.1f) {  // longer than it takes to the next
    world.Run(0.1f);
    Mixer::Render(heard.data(), 4800);
    const float power = std::inner_product(heard.begin(), heard.end(), heard.begin(), 0.f);
    least = std::min(least, power);
    most = std::max(most, power);
  }
  EXPECT_GT(most, 4 * least);
}

/// Or the limbs of a great machine throw him through half its hall.
TEST_F(Hazard, SeveralAtOncePushNoHarderThanOne) {
  float thrown[2];
  for (const int claws : {1, 4}) {
    player->motor->SetPosition({0, 0.1f, 0});
    for (int i = 0; i < claws; ++i) {
      const auto zone = Claws({0.5f, 1, 0}, 0.5f);
      zone->GetComponent<AreaDamageActor>()->flatPush = true;
      zone->GetComponent<AreaDamageActor>()->pushStrength = 0.2f;
      // Gone after 0.2 s, so that they give a short shove, and the one of the first round doesn't
      // add to the four of the second.
      Object::Destroy(zone, 0.2f);
    }
    world.Run(1);
    thrown[claws > 1] = -Position().x;
  }
  EXPECT_GT(thrown[0], 1);
  EXPECT_LT(thrown[1], thrown[0] * 1.3f);
}

/// Or what rolls over him would go through him.
TEST_F(Hazard, ALightHitSparesNobodyTheNextOnesPush) {
  player->damageHandler->ApplyDamage({.amount = 0.1f});
  const auto zone = Claws({0.5f, 1, 0}, 0.5f);
  zone->GetComponent<AreaDamageActor>()->flatPush = true;
  zone->GetComponent<AreaDamageActor>()->pushStrength = 0.2f;
  Object::Destroy(zone, 0.2f);
  world.Run(1);
  EXPECT_LT(Position().x, -1);
}

TEST_F(Hazard, AProtectedPlayerIsHurtAsSoonAsThatIsOver) {
  player->body->shieldedUntil = Time::time + 0.4f;
  Claws({0, 1, 0}, 1);
  // After 0.3 s the shield has 0.1 s left, after 0.6 s it has been over for 0.2 s. The claws stay
  // where they are, so no new touch is needed.
  world.Run(0.3f);
  EXPECT_EQ(Lost(), 0);
  world.Run(0.3f);
  EXPECT_GT(Lost(), 0);
}

TEST_F(Hazard, TheGroundShakesNobodyWhoHasSwitchedThatOff) {
  const auto saves = world.Create<SaveManager>();
  for (const bool shakes : {false, true}) {
    saves->options.cameraShake = shakes;
    EXPECT_EQ(player->hub->CameraShake.TryActivateWith({1, 1, 1}), shakes);
  }
}

TEST_F(Hazard, ABodyThatRunsIntoThePlayerHurtsHimOnlyWhileItIsFast) {
  const auto ram = [&](float speed) {
    const auto object = world.Create("Ram", {0, 1, 3});
    object->layer = Layer::Actor;
    object->AddComponent<SphereCollider>();
    const auto body = object->AddComponent<Rigidbody>();
    body->useGravity = false;
    const auto dealer = object->AddComponent<CollisionDamageDealer>();
    dealer->damage = 2;
    const auto gate = object->AddComponent<SpeedGate>();
    gate->dealer = dealer;
    gate->speedSource = body;
    gate->minSpeed = 5;
    world.Step();
    body->SetVelocity({0, 0, -speed});
    world.Run(1.5f);
    Object::Destroy(object);
    return Lost();
  };
  // The slow one must go first, as nothing resets Lost between the two. In 1.5 s it could cover
  // 4.5 m, more than the 3 it starts away, so the gate at 5 spares him and not the distance.
  EXPECT_EQ(ram(3), 0);
  EXPECT_GT(ram(12), 0);
}

using HazardFile = Content;

TEST_F(HazardFile, TellsOfABladeThatWouldHurtNobodySinceAnAnimationSwingsIt) {
  LogCapture log;
  Write("blades.prefab", R"({ "children": [
    { "components": { "CollisionDamageDealer": {}, "BoxCollider": {}, "Rigidbody": {} } },
    { "components": { "CollisionDamageDealer": {}, "BoxCollider": {} } },
    { "components": { "CollisionDamageDealer": {}, "BoxCollider": {},
                      "Rigidbody": { "isKinematic": true } } }] })");
  ASSERT_TRUE(Resources::Load<GameObject>("blades"));
  ASSERT_EQ(log.Lines().size(), 2u);
  EXPECT_TRUE(log.Contains("line 3: CollisionDamageDealer hurts the player only with"));
  EXPECT_TRUE(log.Contains("line 4: CollisionDamageDealer hurts the player only with"));
}

}  // namespace
}  // namespace halvorn
