/*
 * Renders the mixer's output and takes its peak, so that these tests judge what can be heard and
 * not which events were posted. They load banks or begin a run, post events, and let one stretch
 * pass unmeasured for fades and calls to end. The next stretch is the one that counts. Sound is
 * compared with a small threshold, silence with exactly zero.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Text.h"
#include "engine/scene/Resources.h"
#include "halvorn/platform/GameOptions.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/Run.h"

namespace halvorn {
namespace {

/// What reaches the ears in the real game.
class HeardTest : public testing::Test {
 protected:
  World world;

  // The buffer holds 800 stereo frames for each 1/60 s, thus 48000 a second. The world moves on
  // while this listens, so a call whose result is dropped serves as a wait.
  float Loudest(float seconds) {
    std::vector<float> heard(2 * 800);
    float loudest = 0;
    for (float t = 0; t < seconds; t += 1 / 60.f) {
      world.Step();
      Mixer::Render(heard.data(), 800);
      for (const float value : heard) loudest = std::max(loudest, std::fabs(value));
    }
    return loudest;
  }
};

TEST_F(HeardTest, TheBaseHasMusicAndEverySettingGoesDownToNothing) {
  BeginRun();
  Loudest(3);  // the board says that it is there
  EXPECT_GT(Loudest(2), 0.005f);

  SoundEngine::PostEvent("Room_Tone");
  GameOptions options;
  options.volume1 = options.volume3 = options.volume4 = 0;
  options.ApplyVolumes();
  Loudest(0.1f);
  EXPECT_EQ(Loudest(3), 0);
}

TEST_F(HeardTest, HisHeartBeatsInHisLastChanceWithoutMusic) {
  for (const char* bank : {"game", "levels/music"}) SoundEngine::LoadBank(bank);
  // With the music's own volume at zero, whatever is still heard cannot depend on that setting.
  SoundEngine::SetParameter("MusicVolume", 0);
  SoundEngine::PostEvent("Music_Level");
  SoundEngine::SetState("Music", "Last_Chance");
  Loudest(2);
  EXPECT_GT(Loudest(1), 0.05f);
}

TEST_F(HeardTest, EveryPlaceAndEveryGreatMachineHasItsMusic) {
  for (const char* bank : {"game", "levels/music", "great/music", "great/great"})
    SoundEngine::LoadBank(bank);
  // A set counts a piece once however many places share it. Six with Music_Level means five
  // others.
  std::set<std::string> pieces{"Music_Level"};
  for (const auto& place : Resources::LoadAll<RewardDefinition>("levels"))
    if (!place->musicEvent.empty()) pieces.insert(place->musicEvent);
  EXPECT_EQ(pieces.size(), 6u);
  for (const std::string& piece : pieces) {
    // The piece before has to fade first, or its sound could pass for that of the next one.
    SoundEngine::PostEvent("Stop_All");
    Loudest(1);
    SoundEngine::PostEvent(piece);
    EXPECT_GT(Loudest(4), 0.02f) << piece;
  }
  for (const char* name : {"Serpent", "Walker", "Ball", "Half_Ring", "Kettle", "Chandelier"}) {
    SoundEngine::PostEvent(Text(name, "_Announced"));
    SoundEngine::PostEvent("Music_Duel");
    Loudest(9);  // until its call is over
    EXPECT_GT(Loudest(1), 0.05f) << name;
  }
}

TEST_F(HeardTest, WhatRunsOnIsSilentInAPause) {
  SoundEngine::LoadBank("game");
  SoundEngine::LoadBank("enemies/machines");
  world.Spawn("devices/belt");
  SoundEngine::PostEvent("Wheel_Rests", world.Create());
  EXPECT_GT(Loudest(1), 0.02f);
  TimeScaleUtility::SetPaused(true);
  Loudest(0.4f);
  EXPECT_EQ(Loudest(1), 0);
  TimeScaleUtility::SetPaused(false);
  Loudest(0.4f);
  EXPECT_EQ(Bus::Volume("Effects", true), 1) << "he fires at once";
  EXPECT_GT(Loudest(1), 0.02f);
}

TEST_F(HeardTest, ManyPelletsAreNotLouderThanTheShot) {
  const auto source = world.Create<AudioSource>();
  source->spatialBlend = 0;
  // Nine copies start in the same frame, the worst case for their sum.
  for (int i = 0; i < 9; ++i) source->PlayOneShot(Resources::Load<AudioClip>("weapons/struck"));
  EXPECT_LT(Loudest(0.2f), 0.85f);  // above it the mixer turns everything else down too
}

}  // namespace
}  // namespace halvorn
