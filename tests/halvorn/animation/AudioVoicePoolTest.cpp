/*
 * Tries a pool that shares a few voices among many sounds, and the triggers that play through it.
 * Each test builds its own world and a pool of three voices, fills them, and looks at which voice
 * the next sound gets. Sounds are made of constant samples, since only their length matters here.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "halvorn/animation/kit/EffectTriggers.h"
#include "halvorn/animation/sounds/AudioVoicePool.h"
#include "halvorn/animation/walkers/SolverComponent.h"

namespace halvorn {
namespace {

Ref<AudioClip> MakeClip(float seconds) {
  const Ref<AudioClip> clip = new AudioClip;
  clip->SetSamples(std::vector<float>(static_cast<std::size_t>(seconds * AudioClip::kRate), 0.5f));
  return clip;
}

/// A pool of three voices, heard from the origin.
Ref<AudioVoicePool> AddPool(World& world) {
  const Ref<GameObject> object = world.Create("Voices");
  // Inactive until voiceCount is set, so that the pool first becomes active with the right number.
  object->SetActive(false);
  const auto pool = object->AddComponent<AudioVoicePool>();
  pool->voiceCount = 3;
  object->SetActive(true);
  return pool;
}

TEST(AudioVoicePool, GivesUpTheVoiceThatMattersLeast) {
  World world;
  const auto pool = AddPool(world);
  const auto clip = MakeClip(2);
  const auto far = pool->PlayAt({30, 0, 0}, clip);
  const auto near = pool->PlayAt({2, 0, 0}, clip);
  const auto alarm = pool->PlayAt({50, 0, 0}, clip, 100);
  world.Step();
  // No voice is free. The sound at 30 metres gives way to the one at 3: near is closer, and alarm,
  // though furthest at 50, is held by its priority of 100.
  EXPECT_EQ(pool->PlayAt({3, 0, 0}, clip), far);
  world.Step();
  EXPECT_TRUE(near->source->isPlaying());
  EXPECT_TRUE(alarm->source->isPlaying());
  EXPECT_EQ(far->transform->Position().x, 3);
}

TEST(AudioVoicePool, TakesVoicesThatRestBeforeItCutsAny) {
  World world;
  const auto pool = AddPool(world);
  // Its high priority of 9 doesn't matter once its 0.2 seconds are over; by then the voice rests.
  const auto cut = pool->PlayAt({1, 0, 0}, MakeClip(5), 9, 0, 0.2f);  // only its beginning
  const auto carrier = world.Create("Carrier", {4, 0, 0});
  const auto follows = pool->PlayAttached(carrier->transform, {0, 1, 0}, MakeClip(5));
  // Takes the third voice, and is the furthest. If the pool cut a sound instead of looking for a
  // resting voice, this one would be the likely choice.
  pool->PlayAt({90, 0, 0}, MakeClip(5));
  carrier->transform->SetPosition({5, 0, 0});
  world.Run(0.4f);
  EXPECT_FALSE(cut->isActive);
  // The carrier's new place plus the offset of 1 upwards: the voice moves along while it plays.
  EXPECT_EQ(follows->transform->Position(), Vector3(5, 1, 0));
  EXPECT_EQ(pool->PlayAt({80, 0, 0}, MakeClip(5)), cut);
  EXPECT_TRUE(follows->isActive);
}

TEST(AudioVoicePool, IsFoundByTriggers) {
  World world;
  const auto trigger = world.Create<PooledSoundTrigger>({7, 0, 0});
  trigger->clip = MakeClip(1);
  // Must do no harm without a pool, and the trigger must still find one that is added later.
  trigger->Play();  // nobody there yet
  const auto pool = AddPool(world);
  trigger->volume = 0.3f;
  trigger->Play();
  EXPECT_EQ(pool->voices[0]->transform->Position().x, 7);
  EXPECT_EQ(pool->voices[0]->source->volume, 0.3f);
}

TEST(FootfallEffectTrigger, SoundsOnceForEachStep) {
  World world;
  const auto pool = AddPool(world);
  const Ref<GameObject> hip = world.Create("Hip");
  const auto solver = hip->AddComponent<SolverComponent>();
  const auto sound = hip->AddComponent<PooledSoundTrigger>();
  sound->clip = MakeClip(0.05f);
  hip->AddComponent<FootfallEffectTrigger>();
  int heard = 0;
  for (int step = 0; step < 3; ++step)
    for (const bool planted : {false, true}) {
      // Lifted, then planted. Only the step after planting should find the voice active: the clip
      // of 0.05 seconds is over after the half second. That makes one for each round, and a
      // trigger that repeats while the foot stays down would count more.
      solver->leg.planted = planted;
      world.Step();
      heard += pool->voices[0]->isActive;
      world.Run(0.5f);
      heard += pool->voices[0]->isActive;
    }
  EXPECT_EQ(heard, 3);
}

}  // namespace
}  // namespace halvorn
