/*
 * Puts single effects into a world of their own, lets time pass and reads the light, sound, line
 * or texture on which they work. Where something should happen after a while, a test looks shortly
 * before and shortly after that moment. Several tests interrupt an effect halfway, by switching it
 * off, hiding it or giving it another material, because what it leaves behind then shows up at the
 * next use.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include "engine/World.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/Layers.h"
#include "halvorn/effects/movers/CloneRing.h"
#include "halvorn/effects/movers/CurveTween.h"
#include "halvorn/effects/tints/Fades.h"
#include "halvorn/effects/tints/LineMotion.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/effects/triggers/AudioCooldownTrigger.h"
#include "halvorn/effects/triggers/VolumeBySpeed.h"
#include "halvorn/lighting/lamps/LightIntensityFade.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

TEST(CloneRing, HandsItsCopiesOutInTurn) {
  World world;
  LogCapture log;
  const auto ring = world.Create<CloneRing>();
  const auto flash = GameObject::CreatePrefab("Flash");
  flash->AddComponent<Light>();
  // By itself the fade would destroy the copy at its end; the ring must prevent this, or it would
  // run out of copies.
  flash->AddComponent<LightIntensityFade>()->destroyWhenDone = true;
  ring->prefabs = {flash};
  ring->counts = {1};
  world.Step();
  EXPECT_TRUE(CloneRing::IsReady());
  // Two more besides the one from counts, so the ring holds three.
  CloneRing::Prepare(flash, 2);

  std::vector<Ref<GameObject>> taken;
  // Five takes from three copies: the fourth gets the first copy again and the fifth the second.
  for (int i = 0; i < 5; ++i) taken.push_back(CloneRing::Take(flash, i > 0));
  EXPECT_FALSE(taken[1] == taken[0] || taken[2] == taken[0] || taken[2] == taken[1]);
  EXPECT_EQ(taken[3], taken[0]);
  EXPECT_EQ(taken[4], taken[1]);
  // It was first taken with false and then, as the fourth, with true. The later call decides.
  EXPECT_TRUE(taken[0]->activeSelf());
  world.Run(2);
  EXPECT_TRUE(taken[1]);  // it faded, but stays for the next one
  // After five takes the third copy is next in turn, and just that one is destroyed.
  Object::Destroy(taken[2]);
  world.Step();
  EXPECT_TRUE(CloneRing::Take(flash, true)) << "a new one instead";
  EXPECT_EQ(log.Lines().size(), 0u);

  EXPECT_TRUE(CloneRing::Release(flash));
  EXPECT_FALSE(CloneRing::Release(flash));
  EXPECT_FALSE(CloneRing::Take(flash, true));
  // The second Release and the Take after it make one error between them.
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST(CloneRing, TakesOverWhatAnOlderRingPrepares) {
  World world;
  LogCapture log;
  const auto older = world.Create<CloneRing>();
  const auto flash = GameObject::CreatePrefab("Flash");
  older->prefabs = {flash};
  older->counts = {1};
  // This ring comes before the older one has had its first step and has no prefabs itself, so the
  // flash can only come from the older one's list.
  world.Create<CloneRing>();
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);
  world.Step();
  EXPECT_TRUE(CloneRing::Take(flash, true));
}

TEST(CurveTween, FinishesWhatItHasBegun) {
  World world;
  const auto sign = world.Create("Sign");
  sign->transform->SetLocalScale({2, 2, 2});
  // Asleep until target and durations are set, so that the tween wakes with all it needs and with
  // the sign at size 2.
  sign->SetActive(false);
  const auto tween = sign->AddComponent<CurveTween>();
  tween->target = sign;
  tween->showDuration = tween->hideDuration = 1;
  sign->SetActive(true);
  const auto size = [&] { return sign->transform->LocalScale().x; };

  world.Run(0.1f);
  tween->Play();
  world.Run(0.5f);
  // Play on a sign that already shows must not start again from nothing.
  EXPECT_EQ(size(), 2) << "it was there";
  tween->Hide();
  world.Run(0.5f);
  EXPECT_NEAR(size(), 1, 0.1f);
  tween->Play();
  // Hiding takes 1 s and had 0.5 s behind it, so after 1.02 s the sign is all but gone. Only then
  // does the second of showing begin.
  world.Run(0.52f);
  EXPECT_LT(size(), 0.1f) << "it goes first";
  world.Run(1.1f);
  EXPECT_EQ(size(), 2) << "and then comes back";
}

TEST(TextureOffsetScroller, BlinksOnWhenItFellAsleepInTheMiddleOfIt) {
  World world;
  const auto eye = world.Spawn("props/coin")->GetComponentInChildren<Renderer>();
  const auto lid = eye->gameObject->AddComponent<TextureOffsetScroller>();
  lid->revealed = true;
  lid->slideTime = 0.5f;
  const auto offset = [&] { return eye->materials()[0]->GetTextureOffset("mainTexture").x; };
  world.Run(1.3f);
  EXPECT_GT(offset(), 0);
  // Falling asleep in mid-blink must put the offset back to 0 and start the wait afresh, so the
  // next blink comes after the same 1.3 s.
  lid->gameObject->SetActive(false);
  lid->gameObject->SetActive(true);
  EXPECT_EQ(offset(), 0);
  world.Run(1.3f);
  EXPECT_GT(offset(), 0);
}

TEST(TextureOffsetScroller, OpensAgainAfterAHitInABlink) {
  World world;
  const auto eye = world.Spawn("props/coin")->GetComponentInChildren<Renderer>();
  const auto hit = eye->gameObject->AddComponent<TintGroup>();
  const auto lid = eye->gameObject->AddComponent<TextureOffsetScroller>();
  lid->revealed = true;
  lid->slideTime = 0.5f;
  // Reads whichever material the renderer has at the moment, so it is called only after RestoreAll
  // has brought back the eye's own.
  const auto offset = [&] { return eye->sharedMaterial()->GetTextureOffset("mainTexture").x; };
  world.Run(1.9f);
  hit->SetMaterialOnAll(Resources::Load<Material>("props/flash"));
  world.Run(0.05f);
  hit->RestoreAll();
  EXPECT_GT(offset(), 0) << "it goes on";
  hit->SetMaterialOnAll(Resources::Load<Material>("props/flash"));
  // Long enough for the blink to end while the flash material is on. The eye's own material must
  // come back open and not as it was when it was taken off.
  world.Run(0.3f);
  hit->RestoreAll();
  EXPECT_EQ(offset(), 0);
}

TEST(LightningArc, ReachesFromWhereItsCarrierIsSeenToWhatIsStillThere) {
  World world;
  const auto carrier = world.Create<Rigidbody>();
  carrier->useGravity = false;
  carrier->SetVelocity({12, 0, 0});
  carrier->gameObject->AddComponent<SmoothMotion>();
  const auto line = carrier->gameObject->AddComponent<LineRenderer>();
  line->SetMaterial(new Material("lit"));
  const auto target = world.Create("Target", {0, 0, 10});
  carrier->gameObject->AddComponent<LightningArc>()->arcTarget = target->transform;
  world.Run(0.1f);
  for (int frame = 0; frame < 20; ++frame) {
    const float before = line->GetPosition(0).x;
    world.Step(1 / 240.f);
    // At 12 m/s the start of the line moves 0.05 m in each of these short frames. Taken from the
    // body itself it would stand still between physics steps and then jump.
    EXPECT_NEAR(line->GetPosition(0).x - before, 12 / 240.f, 0.01f);
  }
  Object::Destroy(target);
  world.Run(0.1f);
  // No points at all, so no arc hangs where the target used to be.
  EXPECT_EQ(line->positionCount(), 0);
}

TEST(ParticleGroupPlayer, LeavesOutNothingOfTheBeginning) {
  World world;
  const auto rings = world.Spawn("props/alarm")->GetComponent<ParticleSystem>();
  world.Run(0.1f);
  // The first ring is there from the start; with two more by 0.85 s the count is 3.
  EXPECT_EQ(rings->particleCount(), 1);
  world.Run(0.75f);
  EXPECT_EQ(rings->particleCount(), 3);
}

TEST(LightIntensityFade, FadesAfterItsDelay) {
  World world;
  const auto light = world.Create<Light>();
  light->intensity = 8;
  const auto fade = light->gameObject->AddComponent<LightIntensityFade>();
  fade->destroyWhenDone = true;
  // The first step leaves the 8 as it is. After that each quarter of a second takes 2, so the
  // fifth step reaches 0 and the light is destroyed.
  for (const float expected : {8.f, 6.f, 4.f, 2.f}) {
    world.Step(0.25f);
    EXPECT_EQ(light->intensity, expected);
  }
  EXPECT_TRUE(light);
  world.Step(0.25f);
  EXPECT_FALSE(light);
}

TEST(LightDimmer, SwellsAndDiesAway) {
  World world;
  const auto light = world.Create<Light>();
  light->intensity = 0;
  const auto dimmer = light->gameObject->AddComponent<LightDimmer>();
  world.Run(0.5f);
  EXPECT_NEAR(light->intensity, 0.5f, 0.05f);
  world.Run(1);
  EXPECT_EQ(light->intensity, 1);
  // Switching the dimmer off does not stop the light at once: it dies away as slowly as it
  // swelled.
  dimmer->SetEnabled(false);
  world.Run(0.5f);
  EXPECT_NEAR(light->intensity, 0.5f, 0.05f);
  // Off and on in the middle of dying away. What was left of that must not work against the next
  // swelling.
  light->gameObject->SetActive(false);
  light->gameObject->SetActive(true);
  dimmer->SetEnabled(true);
  world.Run(1);
  EXPECT_EQ(light->intensity, 1);
  dimmer->SetEnabled(false);
  world.Run(1.1f);
  // At the end of its fade the light itself is switched off, not just dark.
  EXPECT_FALSE(light->enabled());
}

TEST(DelayedFade, GoesOutWheneverItAppears) {
  World world;
  const auto lamp = world.Create<Light>();
  lamp->gameObject->AddComponent<DelayedFade>()->fadeLight = lamp;
  // The second round shows that the colour and the delay start afresh: the first one left the lamp
  // black.
  for (int use = 0; use < 2; ++use) {
    lamp->gameObject->SetActive(true);
    world.Run(0.9f);
    EXPECT_EQ(lamp->color, Color::White) << use;
    world.Run(0.5f);
    EXPECT_EQ(lamp->color, Color::Black) << use;
    lamp->gameObject->SetActive(false);
  }
}

TEST(AudioCooldownTrigger, StaysSilentForAWhile) {
  World world;
  SoundCapture sounds;
  world.Create<SoundEventManager>();
  const auto trigger = world.Create<AudioCooldownTrigger>();
  world.Step();
  // There is no event name yet. This call must neither sound nor begin the pause, or the next one
  // would be silent.
  trigger->Trigger();
  trigger->eventName = "Bell";
  trigger->Trigger();
  trigger->Trigger();
  // Of the two calls with a name only the first sounds; the other falls into the pause.
  EXPECT_EQ(sounds.Events().size(), 1u);
  world.Run(1.1f);
  trigger->Trigger();
  EXPECT_EQ(sounds.Events().size(), 2u);
}

// Compares only the beginning of the name, because copies may carry an ending such as "(Clone)".
int CountSources(std::string_view name) {
  return static_cast<int>(
      std::ranges::count_if(Object::FindObjectsOfType<AudioSource>(),
                            [&](const auto& it) { return it->Name().starts_with(name); }));
}

/// Each of two crates would leave its own: twice the noise.
TEST(ImpactMarkerSpawner, MarksOnceWhereTwoOfAKindMeet) {
  World world;
  world.Create<ObjectPool>();
  // The lower crate is held fast, so the one meeting that counts is the fall of the upper crate
  // onto it.
  world.Spawn("props/crate")->GetComponent<Rigidbody>()->SetKinematic(true);
  world.Spawn("props/crate", {0, 4, 0});
  world.Run(0.9f);
  EXPECT_EQ(CountSources("Crate lands"), 1);
}

TEST(ImpactMarkerSpawner, MarksOnceWhereSeveralCollidersHitTheFloor) {
  World world;
  world.Create<ObjectPool>();
  const auto floor = world.Create<BoxCollider>({0, -0.5f, 0});
  floor->SetSize({20, 1, 20});
  floor->gameObject->layer = Layer::Solid;
  // The sphere is made wider so that it meets the floor along with the toad's other colliders.
  world.Spawn("gadgets/devices/toad", {0, 2, 0})->GetComponent<SphereCollider>()->SetRadius(0.17f);
  world.Run(0.9f);
  EXPECT_EQ(CountSources("Lands"), 1);
}

TEST(VolumeBySpeed, IsAsLoudAsItMovesFast) {
  // The loudness must not depend on the frame rate, so the same numbers are expected at both.
  for (const float rate : {30, 144}) {
    SCOPED_TRACE(rate);
    World world;
    const auto source = world.Create<AudioSource>();
    source->volume = 0.6f;
    source->pitch = 0.7f;
    source->gameObject->AddComponent<VolumeBySpeed>()->fullSpeed = 4;
    // Moves for one second, rate frames of 1 / rate each, and returns the volume at the end.
    const auto moveAt = [&](float speed) {
      for (int frame = 0; frame < rate; ++frame) {
        source->transform->Translate({0, speed / rate * Time::timeScale, 0});
        world.Step(1 / rate);
      }
      return source->volume;
    };
    world.Step(1 / rate);
    EXPECT_EQ(source->volume, 0);
    // Half of the full speed of 4 gives half of the source's own volume, 0.6. At 8 it stays at 0.6
    // and does not double.
    EXPECT_NEAR(moveAt(2), 0.3f, 0.01f);
    EXPECT_NEAR(moveAt(8), 0.6f, 0.01f);
    EXPECT_FLOAT_EQ(source->pitch, 0.7f);
    Time::timeScale = 0.2f;
    // In slow motion each frame covers less ground but also less time, so the speed and the volume
    // stay the same.
    EXPECT_NEAR(moveAt(2), 0.3f, 0.02f);
    Time::timeScale = 0;
    // With time stopped, way and time are both 0. The volume must sink to 0 and not come out of 0
    // / 0.
    EXPECT_NEAR(moveAt(2), 0, 0.01f);
  }
}

}  // namespace
}  // namespace halvorn
