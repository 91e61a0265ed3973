/*
 * Puts single traps in the way of a hunted player and checks when they warn, hurt, hold or go
 * dark: rings, tripwires, beams, clouds, lanterns and scatter spawners. A test spawns its trap,
 * lets time pass with Run or Until, and then reads the state of the trap or of the player. Until
 * also returns how long it waited, which some checks use as a measurement. Tripwires and lanterns
 * are tested with a LevelAlertManager in the world, whose flag keeps them dark and which notes the
 * alerts they raise.
 */
#include <gmock/gmock.h>

#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Renderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/ColourHighlightSwitch.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/AreaEffect.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/enemies/hazards/SpinningBeamRotor.h"
#include "halvorn/enemies/spawners/ScatterSpawner.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/scenery/TimedSelfDestroy.h"
#include "halvorn/world/FlashToggler.h"
#include "halvorn/world/zones/TagTriggerRelay.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

using Traps = Hunted;

TEST_F(Traps, ARingWarnsBeforeItBurns) {
  const auto ring = world.Spawn("enemies/ring/ring", Position())->GetComponent<FlashToggler>();
  world.Step();
  // A reference into the component, so the lambdas below read its present state and not a copy.
  const RendererFlash& flash = ring->flash;
  const auto burns = [&] { return flash.flashObject->activeSelf(); };
  world.Run(5);
  EXPECT_FALSE(burns());  // nobody has set it going

  // Set going in the middle of a flash it waits for the next one.
  Until([&] { return std::fmod(Time::time, flash.onTime + flash.offTime) < 0.1f; });
  // The cycle follows the common clock, and a flash fills its first onTime seconds. It is set
  // going less than 0.1 seconds into one, so after onTime - 0.2 more that flash is still not over,
  // and the ring must have stayed cold.
  ring->flash.Trigger();
  world.Run(flash.onTime - 0.2f);
  EXPECT_FALSE(burns());
  Until([&] { return flash.warningObject->activeSelf(); });
  EXPECT_FALSE(burns());
  // Until returns the seconds from the warning to the fire, so whoever stands there has more than
  // 0.8 of them to get away.
  EXPECT_GT(Until(burns), 0.8f);
  EXPECT_FALSE(IsHurt());
  world.Run(0.3f);
  EXPECT_TRUE(IsHurt());
  // The relay is asked without naming a ring, so it must be released when the fire ends, and also
  // when it is broken off below. Otherwise the player would still count as touched.
  EXPECT_TRUE(TagTriggerRelay::Active());
  EXPECT_LT(Until([&] { return !burns(); }), flash.onTime + 0.5f);
  EXPECT_FALSE(TagTriggerRelay::Active());

  Until(burns);
  ring->flash.ResetColour();  // in the middle of it
  EXPECT_FALSE(burns());
  EXPECT_FALSE(TagTriggerRelay::Active());
}

TEST_F(Traps, ARingThatSleptLooksAsItIsWhenItWakes) {
  const auto ring = world.Spawn("enemies/ring/ring", {0, 0, 30})->GetComponent<FlashToggler>();
  ring->flash.Trigger();
  const RendererFlash& flash = ring->flash;
  // A green above 1 is brighter than a plain colour can be, so it tells the glow from the resting
  // look.
  const auto glows = [&] { return flash.renderers[0]->material()->GetColor("color").g > 1; };
  // Puts the ring to sleep, waits for the given second of its cycle, and wakes it for one step. It
  // misses whatever changes in between and has to work out its look from the clock alone.
  const auto sleepUntil = [&](float second) {
    ring->gameObject->SetActive(false);
    Until([&] {
      return std::abs(std::fmod(Time::time, flash.onTime + flash.offTime) - second) < 0.02f;
    });
    ring->gameObject->SetActive(true);
    world.Step();
  };
  // It falls asleep in the middle of a warning, so the warning's look is what it would wrongly
  // keep.
  Until([&] { return flash.warningObject->activeSelf(); });
  world.Run(0.3f);
  // Shortly after a flash has ended, when neither the warning nor the fire is due.
  sleepUntil(flash.onTime + 0.6f);
  EXPECT_FALSE(flash.warningObject->activeSelf());
  EXPECT_FALSE(glows());
  // In the middle of a flash whose beginning it slept through. It must burn at once and not wait
  // for the next.
  sleepUntil(flash.onTime / 2);
  EXPECT_TRUE(flash.flashObject->activeSelf());
  EXPECT_TRUE(glows());
}

TEST_F(Traps, ATripwireIsOffWhileItIsStunnedAndWhileALevelHoldsATether) {
  const auto alerts = world.Create<LevelAlertManager>();
  const auto wire = world.Spawn("enemies/wire/wire", {-8, 0, 6});
  const auto beam = wire->GetComponentInChildren<BeamEmitter>();
  const auto eye = wire->GetComponent<ColourHighlightSwitch>()->renderers[0];
  const auto colour = [&] { return eye->material()->GetColor("highlightColor"); };
  world.Run(0.2f);
  EXPECT_TRUE(beam->IsOn());
  const Color lit = colour();

  alerts->hasKindThreeItems = true;
  world.Run(0.1f);
  EXPECT_FALSE(beam->IsOn());
  // The short stun ends while the level still holds the tether. Its end must not bring the lit
  // colour back, since the other reason to be dark remains.
  wire->GetComponent<StunnableBody>()->StunFor(0.1f);
  world.Run(1);
  EXPECT_NE(colour(), lit) << "it looks off when that is over, too";
  alerts->hasKindThreeItems = false;
  world.Run(0.1f);
  EXPECT_TRUE(beam->IsOn());

  // Now the stun is the only reason: after 0.5 seconds of it the beam is off, and at 1.5 it is
  // back by itself.
  wire->GetComponent<StunnableBody>()->StunFor(1);
  world.Run(0.5f);
  EXPECT_FALSE(beam->IsOn());
  world.Run(1);
  EXPECT_TRUE(beam->IsOn());
}

TEST_F(Traps, ATripwireFeelsADashInFewFramesUnlessSomethingIsBeforeIt) {
  world.Create<LevelAlertManager>();
  const auto feels = [&](float distance) {
    const auto wire = world.Spawn("enemies/wire/wire", {-4, 0, distance});
    // The wire stands 4 metres to the side and is turned by 90 degrees, so that its beam crosses
    // his way ahead.
    wire->transform->SetEulerAngles({0, 90, 0});
    const auto beam = wire->GetComponentInChildren<BeamEmitter>();
    player->MoveToPosition({0, 0.1f, 0});
    world.Run(1.6f);  // until he is safe no more
    EXPECT_FALSE(beam->SeesPlayer());
    bool isFelt = false;
    InputEvents::SetAction("MoveY");
    InputEvents::SetAction("Dash");
    for (int frame = 0; frame < 20; ++frame) {
      world.Step(1 / 20.f);
      // He may be in the beam for a single frame, so one sighting in any of the 20 is enough.
      isFelt |= beam->SeesPlayer();
    }
    InputEvents::SetAction("MoveY", 0);
    InputEvents::SetAction("Dash", 0);
    // He must have got past the beam. Otherwise a wire that felt nothing would look as if the post
    // had hidden him.
    EXPECT_GT(Position().z, distance + 1);
    Object::Destroy(wire);
    return isFelt;
  };
  // Small shifts of the beam put it at different places between two of his positions. At 20 frames
  // a second a dash could leap over some of them.
  for (float distance = 0.8f; distance < 3; distance += 0.2f) {
    EXPECT_TRUE(feels(distance)) << distance;
    // The post stands between the wire and his path. It stops the beam but not him, so the same
    // dash must now go unnoticed.
    const auto post = Box({-2, 1, distance}, {0.4f, 2, 0.4f});
    EXPECT_FALSE(feels(distance)) << distance;
    Object::Destroy(post->gameObject);
  }
}

TEST_F(Traps, ABeamBurnsWhoeverDashesThroughItInFewFrames) {
  for (const float rate : {20.f, 30.f})
    for (float distance = 1; distance < 3; distance += 0.3f) {
      const auto beam = world.Spawn("enemies/rotor/beam", {-4, 1.2f, distance});
      beam->transform->SetEulerAngles({0, 90, 0});
      beam->GetComponent<BeamEmitter>()->SwitchOn();
      player->MoveToPosition({0, 0.1f, 0});
      world.Run(1.6f);  // until he is safe no more
      // Whatever the beam did to him while he waited is undone here, so only the dash can hurt
      // him.
      Heal();
      InputEvents::SetAction("MoveY");
      InputEvents::SetAction("Dash");
      // One second of dashing at either rate, in 20 or 30 frames, so the distance between two
      // positions differs as well.
      for (float time = 0; time < 1; time += 1 / rate) world.Step(1 / rate);
      InputEvents::SetAction("MoveY", 0);
      InputEvents::SetAction("Dash", 0);
      EXPECT_TRUE(IsHurt()) << rate << " from " << distance;
      Object::Destroy(beam);
    }
}

TEST_F(Traps, ATripwireIsBlindWhileAHoodStands) {
  world.Create<LevelAlertManager>();
  const auto wire = world.Spawn("enemies/wire/wire", {-8, 0, 6});
  const auto beam = wire->GetComponentInChildren<BeamEmitter>();
  // 40 metres away, so it isn't in the way of the beam. That it stands at all makes the wire
  // blind, until it is killed below.
  const auto hood = world.Spawn("props/hood", {0, 0, 40});
  world.Run(0.2f);
  EXPECT_FALSE(beam->IsOn());
  hood->GetComponentInChildren<DamageableBody>()->Kill();
  world.Run(0.2f);
  EXPECT_TRUE(beam->IsOn());
}

/// Who stands beside it is only held while it hangs there, if one of its hoops meets him.
TEST_F(Traps, ACloudKnocksDownWhatIsInItAndHoldsOthers) {
  constexpr Vector3 kMiddle(0, 0, 30);
  const auto in = world.Spawn("enemies/gunner/gunner", kMiddle)->GetComponent<StunnableBody>();
  std::vector<Ref<StunnableBody>> around;
  for (float yaw = 0; yaw < 360; yaw += 45)
    around.push_back(world
                         .Spawn("enemies/gunner/gunner",
                                kMiddle + Quaternion::Euler(0, yaw, 0) * Vector3(0, 0, 5))
                         ->GetComponent<StunnableBody>());
  // A machine counts as held while its tracker is switched off. That isn't the same as being
  // stunned, which is checked separately.
  const auto countHeld = [&] {
    return std::ranges::count_if(around, [](const auto& it) { return !it->tracker->enabled(); });
  };
  world.Run(0.2f);
  const auto cloud =
      ObjectPool::SpawnComponentAt<AreaEffect>(Resources::Load<GameObject>("enemies/burr/cloud"),
                                               kMiddle + Vector3::Up, Quaternion::Identity);
  world.Run(0.1f);
  EXPECT_TRUE(in->isStunned);
  for (const Particle& hoop : cloud->GetComponent<ParticleSystem>()->Particles())
    EXPECT_LT(Vector3::Distance(hoop.position, kMiddle + Vector3::Up), 5)
        << "it is seen where it is";
  // A second later at least one of the eight is held, but none is stunned. After 3 more the cloud
  // is over, and everybody must be free again.
  world.Run(1);
  EXPECT_GT(countHeld(), 0);
  for (const auto& it : around) EXPECT_FALSE(it->isStunned);
  world.Run(3);
  EXPECT_EQ(countHeld(), 0);
  EXPECT_FALSE(in->isStunned);
}

TEST_F(Traps, TwoCloudsHoldAMachineUntilBothAreOver) {
  const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 30});
  const auto tracker = machine->GetComponent<StunnableBody>()->tracker;
  const Ref<AreaEffect> clouds[] = {world.Create<AreaEffect>(), world.Create<AreaEffect>()};
  for (const auto& cloud : clouds) cloud->Hold(*machine);
  // Each cloud lets go only of its own hold. The tracker must stay off until the second one ends
  // as well.
  clouds[0]->SetEnabled(false);
  EXPECT_FALSE(tracker->enabled());
  clouds[1]->SetEnabled(false);
  EXPECT_TRUE(tracker->enabled());

  const auto body = machine->GetComponent<StunnableBody>();
  // As a prop it isn't something a cloud holds. The cloud stays on to the end, so a hold would
  // still show after the short knockdown is over.
  body->kind = BodyKind::Prop;
  body->KnockDown(0.1f, true);
  clouds[1]->SetEnabled(true);
  clouds[1]->Hold(*machine);
  world.Run(0.3f);
  EXPECT_TRUE(tracker->enabled()) << "what no cloud holds gets up by itself";
}

TEST_F(Traps, ACloudMufflesWhatIsHeardInIt) {
  world.Create<AudioStateController>();
  const SoundCapture sounds;
  ObjectPool::SpawnAt(Resources::Load<GameObject>("enemies/burr/cloud"), Position() + Vector3::Up,
                      Quaternion::Identity);
  world.Run(1);
  // Exactly one change of state in a whole second, so it isn't sent again with each frame that he
  // stays inside.
  EXPECT_THAT(sounds.States(), testing::ElementsAre("Area/Inside"));
  world.Run(3);
  EXPECT_THAT(sounds.States(), testing::Contains("Area/None"));
}

/// Then it is quiet for a while, and nothing hurts it.
TEST_F(Traps, ALanternGivesAwayWhomItsLightsFind) {
  const auto alerts = world.Create<LevelAlertManager>();
  const auto lantern = world.Spawn("enemies/lantern/lantern", {0, 3, 12});
  const auto rotor = lantern->GetComponent<SpinningBeamRotor>();
  const auto body = lantern->GetComponent<DamageableBody>();
  world.Run(0.5f);
  EXPECT_FALSE(rotor->HasBeamsOn());
  Until([&] { return rotor->HasBeamsOn(); });
  // The lantern hangs at (0, 3, 12), so this direction leads to (0, 1, 0), one metre above the
  // ground where he stands.
  rotor->rotor->transform->SetRotation(Quaternion::LookRotation({0, -2, -12}));
  rotor->rotor = world.Create("Nothing");  // so that it looks at him
  EXPECT_FALSE(alerts->HasAlertTime());
  world.Run(1);
  EXPECT_TRUE(alerts->HasAlertTime());
  EXPECT_FALSE(IsHurt());
  EXPECT_FALSE(rotor->HasBeamsOn());
  // It is in its quiet time after the alert, so this blow must leave it at full health. When the
  // cooldown has passed, the same blow destroys it.
  body->TakeDamage(9);
  EXPECT_TRUE(body->IsFull());
  world.Run(rotor->alertCooldown);
  body->TakeDamage(9);
  world.Run(0.1f);
  EXPECT_FALSE(lantern);
}

/// In a hall that is 128 metres wide.
TEST_F(Traps, ALanternFindsWhoeverItShinesAtFromAfar) {
  const auto alerts = world.Create<LevelAlertManager>();
  const Vector3 place(0, 8, 60);
  const auto rotor =
      world.Spawn("enemies/lantern/lantern", place)->GetComponent<SpinningBeamRotor>();
  // The old hub keeps the beams and can be aimed by hand, while the rotor goes on turning an empty
  // object.
  const auto hub = std::exchange(rotor->rotor, world.Create("Nothing"));  // it hangs still
  const Quaternion toHim = Quaternion::LookRotation(Position() + Vector3::Up - place);
  // Over 60 metres, 7 degrees miss him by about 7.4 metres and 3 degrees by about 3.1. The miss
  // comes first, because an alert once raised would still be there in the second round.
  for (const float aside : {7.f, 3.f}) {  // degrees
    hub->transform->SetRotation(toHim * Quaternion::Euler(0, aside, 0));
    // A whole period and the delay on top, so the beams come on at least once wherever in its
    // rhythm the lantern is.
    world.Run(rotor->pulsePeriod + rotor->beamDelay);
    EXPECT_EQ(alerts->HasAlertTime(), aside < 4) << aside;
  }
}

TEST_F(Traps, ALanternIsDarkAsLongAsALevelHoldsATether) {
  const auto alerts = world.Create<LevelAlertManager>();
  alerts->hasKindThreeItems = true;
  const auto lantern = world.Spawn("enemies/lantern/lantern", {0, 3, 12});
  const auto light = lantern->GetComponentInChildren<BeamEmitter>();
  // Goes through both changes, so the light must come on when the tether is let go and go out
  // again when it is taken up.
  for (const bool isHeld : {true, false, true}) {
    alerts->hasKindThreeItems = isHeld;
    world.Run(3);
    EXPECT_EQ(light->IsOn(), !isHeld);
  }
}

TEST_F(Traps, AScatterSpawnerUsesEachSpotOnceAtATime) {
  const auto spawner = world.Create<ScatterSpawner>();
  for (int i = 0; i < 5; ++i)
    spawner->spawnPoints.push_back(world.Create("Spot", {i * 3.f, 0, 9})->transform);
  spawner->prefab = Resources::Load<GameObject>("props/crate");
  // More than there are spots, so the number of crates is limited by the five spots and not by
  // this.
  spawner->count = 8;
  spawner->interval = 1;
  level->musicStarted = true;
  const auto crates = [] { return Object::FindObjectsOfType<DamageableBody>().size(); };
  Until([&] { return crates() > 0; });
  EXPECT_EQ(crates(), 5);

  spawner->onFloor = true;
  for (int i = 0; i < 3; ++i)  // beside the floor
    spawner->spawnPoints[i]->SetPosition({i * 3.f, 0, 109});
  Until([&] { return crates() > 5; });
  // Three spots are now beyond the floor and are passed over, so only the other two add a crate to
  // the five.
  EXPECT_EQ(crates(), 7);

  // The block reaches from x = 7.5 to 13.5, under the two spots at 9 and 12. What appears there
  // becomes its child and so moves along with it.
  const auto lift = Box({10.5f, 0.5f, 9}, {6, 1, 3});
  lift->gameObject->layer = Layer::Platform;
  Until([&] { return crates() > 7; });
  EXPECT_EQ(lift->transform->ChildCount(), 2) << "what is below it would be hidden";
}

TEST_F(Traps, WhatAppearsOnASlopeLiesOnIt) {
  constexpr Vector3 kSlope(0, 0, 25);
  const auto spawner = world.Create<ScatterSpawner>();
  spawner->onFloor = true;
  spawner->count = 1;
  spawner->interval = 1;
  spawner->prefab = Resources::Load<GameObject>("enemies/thorn/strike");
  level->musicStarted = true;
  const auto lean = [&](Vector3 place) {
    spawner->spawnPoints = {world.Create("Spot", place)->transform};
    Ref<TimedSelfDestroy> strike;
    // The assignment is meant: the wait ends as soon as a strike is found, and it is kept for
    // measuring.
    Until([&] { return bool(strike = Object::FindObjectOfType<TimedSelfDestroy>()); });
    const float angle = Vector3::Angle(strike->transform->Up(), Vector3::Up);
    // Removed at once, or the next call would find this strike and measure the wrong slope.
    Object::DestroyImmediate(strike->gameObject);
    return angle;
  };
  Box({12, 0, 9}, {12, 1, 12}, kSlope);
  EXPECT_NEAR(lean({12, 1, 9}), 25, 0.1f);
  // The same slope, but on a block only 2 metres wide. What appears there must stand upright
  // instead of leaning by 25 degrees.
  Box({-12, 0.5f, 9}, {2, 1, 2}, kSlope);
  EXPECT_EQ(lean({-12, 2, 9}), 0) << "half of it would hang beside a small block";
}

}  // namespace
}  // namespace halvorn
