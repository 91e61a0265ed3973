/*
 * Checks which sound events and music states the game posts, when it posts them, and what goes on
 * playing afterwards. SoundCapture records the calls in order, and the tests compare the whole
 * list, so a superfluous event fails as surely as a missing one. The music controller keeps its
 * state between calls, and for that reason the same request can give different events. The last
 * tests look for names that no bank or action has.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/engine/Content.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

class SoundTest : public testing::Test {
 protected:
  // The world stands before the two components because their initialisers already create them in
  // it.
  World world;
  Ref<SoundEventManager> manager = world.Create<SoundEventManager>();
  Ref<AudioStateController> music = world.Create<AudioStateController>();
  SoundCapture sounds;
};

TEST_F(SoundTest, TheFightSoundsOnForAMomentWhenItIsOver) {
  music->BeginFight();
  // Fights are not counted: one EndFight ends two beginnings, and the second beginning posts
  // nothing.
  music->BeginFight();
  music->EndFight();
  world.Run(1.2f);
  EXPECT_THAT(sounds.States(), ElementsAre("Music/Fight"));
  // Calm was still waiting after 1.2 s, and this call takes it back. Without that it would arrive
  // during the three seconds that follow.
  music->BeginFight();  // it flares up again
  world.Run(3);
  EXPECT_THAT(sounds.States(), ElementsAre("Music/Fight", "Music/Fight"));
  sounds.Clear();
  music->EndFight();
  // Calm has come after 1.3 s and had not after 1.2 s, so the delay lies between the two.
  world.Run(1.3f);
  EXPECT_THAT(sounds.States(), ElementsAre("Music/Calm"));
}

TEST_F(SoundTest, TheLastChanceDrownsTheFightAndGivesItBack) {
  music->BeginFight();
  music->EndFight();
  music->BeginLastChance();
  // Long enough for the Calm of the ended fight, which must not break into the last chance.
  world.Run(2);
  // A fight that begins now is kept in mind without a state being posted. EndLastChance then goes
  // back to Fight.
  music->BeginFight();
  music->EndLastChance();
  EXPECT_THAT(sounds.States(), ElementsAre("Music/Fight", "Music/Last_Chance", "Music/Fight"));
}

TEST_F(SoundTest, MusicGoesOnWhenItIsAskedForAgain) {
  music->PlayLevelMusic();
  music->PlayMusic("Music_Level");
  music->SetPaused(true);
  // The piece is the same but paused, so it is resumed and not started from its beginning.
  music->PlayMusic("Music_Level");
  EXPECT_THAT(sounds.Events(), ElementsAre("Music_Level", "Pause_Music", "Resume_Music"));
  sounds.Clear();
  music->StopAndPause();
  // After Stop_All nothing is left to resume, so the event of the piece has to be posted again
  // even though it was the last one asked for.
  music->PlayLevelMusic();
  EXPECT_THAT(sounds.Events(),
              ElementsAre("Stop_All", "Pause_Music", "Resume_Music", "Music_Level"));
  sounds.Clear();
  music->PlayMenuMusic();
  music->PlayLevelMusic();  // of a level that is chosen there
  EXPECT_THAT(sounds.Events(), ElementsAre("Music_Menu", "Music_Level"));
}

/// A level is won in the moment in which its last machine bursts.
TEST_F(SoundTest, WhatBurstsAsTheMusicStopsIsHeardToItsEnd) {
  manager->LoadBank("game");
  music->PlayMenuMusic();
  SoundEventManager::PostEvent("Break", world.Create("Wreck"));
  music->PostPauseEvent();
  world.Run(4);
  // Pausing the music must not freeze other sounds. Break has run out within the four seconds,
  // while the paused music still counts as playing.
  EXPECT_FALSE(SoundEngine::IsPlaying("Break")) << "held for later";
  EXPECT_TRUE(SoundEngine::IsPlaying("Music_Menu"));
}

TEST_F(SoundTest, DelayedEventsFollowTheTimeOfTheGame) {
  // No delay means at once, before any step of the world. An empty name is dropped without an
  // event.
  SoundEventManager::PostEventDelayed("Now", 0);
  SoundEventManager::PostEventDelayed("Later", 2);
  SoundEventManager::PostEventDelayed("", 1);
  EXPECT_THAT(sounds.Events(), ElementsAre("Now"));
  Time::timeScale = 0;
  world.Run(3);
  Time::timeScale = 1;
  // The three seconds at a standstill do not count: 1.9 s is still too early, and 2.1 s is past
  // the two that were asked for.
  world.Run(1.9f);
  EXPECT_EQ(sounds.Posts().size(), 1u);
  world.Run(0.2f);
  EXPECT_THAT(sounds.Events(), ElementsAre("Now", "Later"));

  const auto arm = world.Create("Arm");
  SoundEventManager::PostEventDelayed("Charge", 0.5f, arm);
  // An event that waits for an object goes with it, and nothing is posted in its place.
  Object::Destroy(arm);
  world.Run(1);
  EXPECT_THAT(sounds.Events(), ElementsAre("Now", "Later")) << "it was shot off";
}

TEST_F(SoundTest, TheMenuComesUpInSilence) {
  world.Create<InputManager>();
  world.Create<MainMenuController>();
  world.Run(0.5f);
  // Half a second after the menu has come up, an event is still swallowed; a second later it gets
  // through. Music_End and Music_Menu are not held back.
  SoundEventManager::PostEvent("Early");
  world.Run(1);
  SoundEventManager::PostEvent("Late");
  EXPECT_THAT(sounds.Events(), ElementsAre("Music_End", "Music_Menu", "Late"));
}

TEST_F(SoundTest, BanksAreLoadedOnceAndMissingOnesAreTold) {
  LogCapture log;
  // The second "game" and the empty name pass without a word, so the one error belongs to the bank
  // that does not exist.
  for (const char* bank : {"game", "game", "", "nothing"}) manager->LoadBank(bank);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST_F(SoundTest, APlaceIsHeardNoLongerThanItIsThere) {
  SoundEngine::LoadBank("hall");
  const auto level = world.Create<LevelManager>();
  world.Step();
  EXPECT_TRUE(SoundEngine::IsPlaying("Room_Tone"));
  // Destroying the object of the level has to end its tone too, with half a second for it to fade.
  Object::Destroy(level->gameObject);
  world.Run(0.5f);
  EXPECT_FALSE(SoundEngine::IsPlaying("Room_Tone"));
}

TEST_F(SoundTest, AMachineIsHeardWhileItIsAwake) {
  SoundEngine::LoadBank("enemies/machines");
  const auto lid = world.Spawn("enemies/lid/lid");
  const auto body = lid->GetComponent<DormancySwitch>();
  // Waking comes twice, to show that the sound returns after a sleep.
  for (const bool sleeps : {false, true, false}) {
    sleeps ? body->Sleep() : body->Wake();
    world.Run(0.5f);
    EXPECT_EQ(SoundEngine::IsPlaying("Lid_Rests", lid), !sleeps);
  }
}

TEST_F(SoundTest, TheBanksHaveEverythingThatIsAskedFor) {
  world.Spawn("game/sound");
  world.Step();
  LogCapture log;
  const auto library = SoundLibrary::Instance();
  // Goes through the fields by reflection, so a text field added to the library later is tested
  // without a change here.
  for (const Field& field : library->Type().fields)
    if (field.kind->shape == Kind::kText)
      SoundEventManager::PostEvent(
          *static_cast<std::string*>(field.address(static_cast<Object*>(library.Get()))));
  for (int type = 0; type <= 4; ++type) SoundLibrary::PlayCueByType(type, library->gameObject);

  const auto player = AudioStateController::Instance();
  player->PlayMenuMusic();
  player->PlayMusicAndReset();
  player->PlayLevelMusic();
  player->PlayPendingMusic();
  player->PlayAlternateMusic();
  player->PlayEndMusic();
  player->StopAndPause();
  player->SetPaused(false);
  // Any line in the log fails the test, and with its own text, which names what was not found.
  for (const LogLine& line : log.Lines()) ADD_FAILURE() << line.text;
  // Guards against passing because hardly anything was posted.
  EXPECT_GT(sounds.Posts().size(), 30u);
}

/// Or one would only hear of it where a sound is missed, or a key does nothing.
class NamesInFiles : public Content {};

TEST_F(NamesInFiles, AreLookedForOnceAFrameIsOver) {
  Write("shared/tower.bank", R"({ "events": { "Bell_Rings": [{ "stop": "Bell_Rings" }] } })");
  Write("settings/Input.asset",
        R"({ "type": "InputSettings", "actions": [{ "id": 1, "name": "Jump" }] })");
  Write("shared/tower.prefab", R"({ "components": {
    "SoundCueRelay": { "firstSound": "Bell_Rings",
                       "secondSound": "Bell_Ring" },
    "KeyImpulseAction": { "padAction": "Jmp" } } })");
  world_.Create<SoundEventManager>();
  world_.Create<InputManager>();
  LogCapture log;
  Resources::Load<GameObject>("tower");
  // Names are looked up after the step and not while the prefab is read. Bell_Rings exists, so two
  // errors remain.
  world_.Step();
  EXPECT_TRUE(log.Contains("tower.prefab: line 3: There is no sound event \"Bell_Ring\"; did you"));
  EXPECT_TRUE(log.Contains("tower.prefab: line 4: There is no action \"Jmp\"; did you mean"));
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
}

}  // namespace
}  // namespace halvorn
