/*
 * Plays sounds in a small world and measures what the mixer gives out. Sources and sound events
 * start sounds, the world's frames move them on, and Listen then renders two short blocks and
 * returns the peak of each side in the second, so that loudness, panning and fades become numbers.
 * Tests on clicks look at the shape of the wave instead, and those on sounds that are still being
 * made open SDL's dummy device. Banks and sounds are written as files before they are loaded.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <functional>
#include <future>
#include <thread>
#include <utility>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/audio/SoundEngine.h"
#include "engine/audio/SoundFile.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "tests/engine/Content.h"

using testing::ElementsAre;

namespace engine {
namespace {

class Audio : public Content {
 protected:
  Audio() {
    Write("knock.sound", R"({ "length": 1, "volume": 0.5,
                                     "layers": [{ "wave": "Noise", "decay": 0.9 }] })");
  }

  /// Lets frames pass and gives the loudest moment on each side of the last one.
  std::pair<float, float> Listen(float seconds) {
    world_.Run(seconds);
    // A sixtieth of a second in pairs of left and right. The second block overwrites the first, so
    // a change of loudness has the first one to settle.
    std::vector<float> heard(2 * AudioClip::kRate / 60);
    Mixer::Render(heard.data(), static_cast<int>(heard.size() / 2));
    Mixer::Render(heard.data(), static_cast<int>(heard.size() / 2));
    std::pair<float, float> loudest;
    for (std::size_t i = 0; i < heard.size(); i += 2) {
      loudest.first = std::max(loudest.first, std::fabs(heard[i]));
      loudest.second = std::max(loudest.second, std::fabs(heard[i + 1]));
    }
    return loudest;
  }
};

TEST_F(Audio, ASourcePlaysAsLongAsItsClipAndPitchSay) {
  const auto source = world_.Create<AudioSource>();
  source->clip = Resources::Load<AudioClip>("knock");
  source->dopplerLevel = 0;
  source->Play();
  EXPECT_TRUE(source->isPlaying());
  world_.Run(0.5f);
  EXPECT_NEAR(source->PlaybackTime(), 0.5f, 0.04f);

  source->pitch = 0;
  world_.Run(3);
  EXPECT_TRUE(source->isPlaying());
  // 0.5 seconds are played and pitch 0 has added none. At 2, each 0.2 seconds add 0.4: 0.9 is
  // still inside the clip of 1 second, 1.3 is past it.
  source->pitch = 2;
  world_.Run(0.2f);
  EXPECT_TRUE(source->isPlaying());
  world_.Run(0.2f);
  EXPECT_FALSE(source->isPlaying());

  source->pitch = 1;
  source->PlayOneShot(source->clip);
  EXPECT_TRUE(source->isPlaying());
  source->gameObject->SetActive(false);
  EXPECT_FALSE(source->isPlaying());
}

TEST_F(Audio, SoundsComeFromTheirSideAndFadeWithDistance) {
  world_.Create("Ears")->AddComponent<AudioListener>();
  const auto source = world_.Create<AudioSource>({8, 0, 0});
  source->clip = Resources::Load<AudioClip>("knock");
  source->loop = true;
  source->dopplerLevel = 0;
  source->rolloffMode = AudioRolloffMode::Linear;
  source->maxDistance = 20;
  source->Play();
  const auto [left, right] = Listen(0.1f);
  EXPECT_GT(right, left * 2);
  EXPECT_GT(left, 0);

  source->transform->SetPosition({21, 0, 0});
  EXPECT_FLOAT_EQ(Listen(0.1f).second, 0);
}

/// As effects out of a pool are: they wake where they were used last.
TEST_F(Audio, WhatIsMovedAsItBeginsIsAsLoudAsThere) {
  world_.Create("Ears")->AddComponent<AudioListener>();
  const auto play = [this](Vector3 from, Vector3 to) {
    const auto source = world_.Create<AudioSource>(from);
    source->clip = Resources::Load<AudioClip>("knock");
    source->dopplerLevel = 0;
    source->Play();
    source->transform->SetPosition(to);
    return source;
  };
  const Vector3 near(0, 0, 2), far(0, 0, 200);
  const auto first = play(near, near);
  const float alone = Listen(0.05f).first;
  first->Stop();
  Listen(0.1f);
  // Both together must be as loud as one near source: the first may not be heard from where it was
  // made, nor the second start out as faint as there. At 200 metres a sound adds next to nothing.
  play(near, far);
  play(far, near);
  EXPECT_NEAR(Listen(0.05f).first, alone, alone * 0.05f);
}

TEST_F(Audio, WallsMuffleAThingAndItsOwnPartsDoNot) {
  world_.Create("Ears")->AddComponent<AudioListener>();
  *Ears::walls = 1;
  const auto bell = world_.Create<AudioSource>({0, 0, 8});
  bell->clip = Resources::Load<AudioClip>("knock");
  bell->loop = true;
  const auto wall = world_.Create<BoxCollider>({0, 0, 4});
  const auto hear = [&] {
    bell->Play();
    const float loudest = Listen(0.3f).first;
    bell->Stop();
    Listen(0.1f);
    return loudest;
  };
  wall->SetEnabled(false);
  const float free = hear();
  wall->SetEnabled(true);
  EXPECT_LT(hear(), free * 0.6f);
  wall->transform->SetParent(bell->transform, true);
  EXPECT_NEAR(hear(), free, free * 0.01f);
}

/// Everything that is heard, frame by frame, of a low tone that should stay round.
class Tone : public Audio {
 protected:
  Tone() {
    Write("tone.sound", R"({ "loop": true, "layers": [{ "frequency": 100 }] })");
    source_->clip = Resources::Load<AudioClip>("tone");
    source_->loop = true;
  }
  /// The sharpest corner so far; above 0.005 it is heard as a click.
  float SharpestCorner() {
    world_.Step();
    // 2400 more pairs. All that was heard before stays, so a jump just between two blocks counts,
    // and a click once heard fails the later checks too.
    heard_.resize(heard_.size() + 4800);
    Mixer::Render(heard_.data() + heard_.size() - 4800, 2400);
    float sharpest = 0;
    // The left side alone, as second differences: a straight line gives 0, and a jump by 0.1 from
    // silence gives 0.1.
    for (std::size_t i = 4; i < heard_.size(); i += 2)
      sharpest = std::max(sharpest, std::fabs(heard_[i] - 2 * heard_[i - 2] + heard_[i - 4]));
    return sharpest;
  }

  Ref<AudioSource> source_ = world_.Create<AudioSource>();
  std::vector<float> heard_;
};

TEST_F(Tone, NeverClicks) {
  // The order matters: each change meets the sound as the last one left it, so it is played before
  // it is played again and paused before it goes on. 0.1234 seconds are 12.34 waves of 100 Hz, so
  // that jump lands in the middle of a wave.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"play", [&] { source_->Play(); }},
      {"play again", [&] { source_->Play(); }},
      {"volume", [&] { source_->volume = 0.2f; }},
      {"place",
       [&] {
         source_->transform->SetPosition({5, 0, 0});
       }},
      {"volume back", [&] { source_->volume = 1; }},
      {"time", [&] { source_->SetPlaybackTime(0.1234f); }},
      {"pause", [&] { source_->Pause(); }},
      {"go on", [&] { source_->UnPause(); }},
      {"stop", [&] { source_->Stop(); }},
  };
  for (const auto& [name, change] : changes) {
    change();
    EXPECT_LT(SharpestCorner(), 0.005f) << name;
  }
}

TEST_F(Tone, NeverClicksAsAWarningInSlowMotion) {
  const auto cook = [values = source_->clip->Take(0)->Values()] { return values; };
  source_->clip->SetSamples(
      std::make_shared<AudioSamples>(source_->clip->Take(0)->frames, 1, cook, true));
  source_->Play();
  // Down to a standstill and up again. A warning keeps its tone in slow motion, so it is stretched
  // rather than lowered, and each new scale must join without a corner.
  for (const float scale : {1.f, 0.5f, 0.2f, 0.f, 0.2f, 1.f}) {
    Time::timeScale = scale;
    EXPECT_LT(SharpestCorner(), 0.005f) << scale;
  }
}

TEST_F(Tone, IsTurnedDownNotCutOffWhenTooLoud) {
  // Forty equal tones started in one frame add up to forty times the height. They have to be
  // turned down as a whole to a peak near 0.9: cutting off the tops would make corners.
  for (int i = 0; i < 40; ++i) source_->PlayOneShot(source_->clip);
  SharpestCorner();
  heard_.clear();  // the very first wave may be flat at its top
  EXPECT_LT(SharpestCorner(), 0.005f);
  EXPECT_NEAR(*std::max_element(heard_.begin(), heard_.end()), 0.9f, 0.1f);
}

TEST_F(Tone, IsBackSoonAfterALoudMoment) {
  Write("blow.sound", R"({ "length": 0.05, "layers": [{ "wave": "Noise", "decay": 0.01 }] })");
  source_->volume = 0.2f;
  source_->Play();
  const float before = Listen(0.1f).first;
  source_->PlayOneShot(Resources::Load<AudioClip>("blow"), 30);
  for (int i = 0; i < 8; ++i) Listen(0.02f);  // each hears two frames
  EXPECT_NEAR(Listen(0.02f).first, before, before * 0.05f);
}

TEST_F(Audio, EffectsGiveWayToAWarningAndMusicStays) {
  // The storm is on the left and the siren on the right, so each is measured on a side of its own
  // while both play.
  Write("storm.sound",
        R"({ "length": 4, "stereo": true, "layers": [{ "wave": "Noise", "pan": -1 }] })");
  Write("siren.sound", R"({ "length": 0.5, "volume": 0.2, "stereo": true, "warning": true,
                            "layers": [{ "pan": 1 }] })");
  Write("weather.bank",
        R"({ "events": { "Storm": [{ "play": ["storm"], "reach": 0 }],
                         "Song": [{ "play": ["storm"], "reach": 0, "bus": "Music" }] } })");
  SoundEngine::LoadBank("weather");
  const auto source = world_.Create<AudioSource>();
  // Takes the left side alone, beside the siren, and after it. Under the siren an effect has to
  // fall below 0.6 of its loudness and music to stay above 0.9; the siren itself follows the
  // master volume and no more, so at 0.09 it peaks near 0.018. That last round shows that a quiet
  // master doesn't keep effects from giving way.
  const auto expect = [&](const char* event, float volume) {
    Bus::SetVolume("Master", "MasterVolume", volume);
    SoundEngine::PostEvent(event);
    const float alone = Listen(0.2f).first;
    source->PlayOneShot(Resources::Load<AudioClip>("siren"));
    Listen(0.1f);
    const float beside = Listen(0.02f).first / alone;
    EXPECT_TRUE(event == std::string("Storm") ? beside < 0.6f : beside > 0.9f) << beside;
    EXPECT_NEAR(Listen(0.02f).second, 0.2f * volume, 0.02f * volume);
    for (int i = 0; i < 90; ++i) Listen(0.02f);
    EXPECT_GT(Listen(0.02f).first, alone * 0.9f);
    Mixer::Reset();
  };
  expect("Storm", 1);
  expect("Song", 1);
  expect("Storm", 0.09f);  // for whoever plays at 30 percent
}

TEST_F(Audio, AWarningLastsAsLongAsWhatItWarnsOf) {
  Write("siren.sound", R"({ "length": 0.5, "volume": 0.5, "warning": true,
                            "layers": [{ "frequency": 630, "hold": 0.5 }] })");
  const auto source = world_.Create<AudioSource>();
  source->spatialBlend = 0;
  source->PlayOneShot(Resources::Load<AudioClip>("siren"));
  // At a quarter of the pace the siren lasts 2 seconds instead of 0.5. After the first second half
  // of it is still to come, at its full 0.5.
  Time::timeScale = 0.25f;
  Listen(0.5f);
  EXPECT_NEAR(Listen(0.5f).first, 0.5f, 0.1f);

  std::vector<float> heard(AudioClip::kRate / 2);  // a quarter of a second
  Mixer::Render(heard.data(), static_cast<int>(heard.size() / 2));
  int waves = 0;
  // Both begin at 1, so the piece of a wave at the start can't count as the lowest crest.
  float crest = 1, lowest = 1;
  for (std::size_t i = 2; i < heard.size(); i += 2) {
    crest = std::max(crest, heard[i]);
    // A wave is counted where the left side rises through 0. 630 Hz for a quarter of a second make
    // 157.5 waves; a siren slowed with the world would make about 39.
    if (heard[i - 2] >= 0 || heard[i] < 0) continue;
    ++waves;
    lowest = std::min(lowest, std::exchange(crest, 0.f));
  }
  EXPECT_NEAR(waves, 157, 15);  // no lower than before
  EXPECT_GT(lowest, 0.4f);      // a tone that comes and goes 50 times a second would buzz

  // Standing time keeps the siren waiting in silence. About 0.25 seconds of it were left, so it is
  // heard during the next 0.1 and is over after another 0.3.
  Time::timeScale = 0;
  Listen(0.1f);
  EXPECT_EQ(Listen(3).first, 0);
  Time::timeScale = 1;
  EXPECT_GT(Listen(0.1f).first, 0.3f);
  Listen(0.3f);
  EXPECT_FALSE(source->isPlaying());
}

TEST_F(Audio, SlowMotionIsHeardInTheWorldAndNotInTheMusic) {
  Write("slow.bank", R"({ "events": { "Bang": [{ "play": ["knock"] }],
                                      "Tune": [{ "play": ["knock"], "reach": 0 }] } })");
  SoundEngine::LoadBank("slow");
  const auto gun = world_.Create("Gun");
  Time::timeScale = 0.2f;
  world_.Run(1);
  SoundEngine::PostEvent("Bang", gun);
  SoundEngine::PostEvent("Tune", gun);
  // Knock is 1 second long. Tune, with reach 0, is over after 1.1 seconds, while Bang on the gun
  // is stretched by the slow motion. When time stands, Bang doesn't wait like a warning: it must
  // be over within another second.
  world_.Run(1.1f);
  EXPECT_TRUE(SoundEngine::IsPlaying("Bang"));
  EXPECT_FALSE(SoundEngine::IsPlaying("Tune"));
  Time::timeScale = 0;
  world_.Run(1);
  EXPECT_FALSE(SoundEngine::IsPlaying("Bang"));
}

TEST_F(Audio, WhatMovesInStepsPassesByWithoutTrembling) {
  const auto source = world_.Create<AudioSource>({100, 0, 0});
  source->clip = Resources::Load<AudioClip>("knock");
  source->loop = true;
  source->Play();
  float lowest = 9, highest = 0;
  for (int frame = 0; frame < 200; ++frame) {  // 17 m/s towards the ears, in every third frame
    // Three frames' way in one and none in the next two: taken frame by frame, the speed would
    // jump between 51 and 0 m/s.
    if (frame % 3 == 0) source->transform->SetPosition({100 - frame / 144.f * 17, 0, 0});
    const float before = source->PlaybackTime();
    world_.Step(1 / 144.f);
    // Clip time per real time. At 17 m/s towards the ears, a speed of sound of 343 m/s gives 343 /
    // (343 - 17) = 1.052.
    const float pitch = (source->PlaybackTime() - before) * 144;
    // The first 100 frames let the speed settle; a value below 0 comes from the loop's jump from
    // its end to its start.
    if (frame < 100 || pitch < 0) continue;  // once round
    lowest = std::min(lowest, pitch);
    highest = std::max(highest, pitch);
  }
  EXPECT_NEAR((lowest + highest) / 2, 1.05f, 0.01f);
  EXPECT_LT(highest - lowest, 0.015f);
}

TEST_F(Audio, WhatIsPausedEndsSilently) {
  Write("hum.bank", R"({ "events": { "Hum": [{ "play": ["knock"], "loop": true }],
                                     "Pause": [{ "pause": "Hum" }],
                                     "End": [{ "resume": "Hum", "fade": 0.3 }, { "stop": "Hum", "fade": 1 }] } })");
  SoundEngine::LoadBank("hum");
  SoundEngine::PostEvent("Hum");
  EXPECT_GT(Listen(0.1f).first, 0);
  SoundEngine::PostEvent("Pause");
  Listen(0.1f);
  SoundEngine::PostEvent("End");
  EXPECT_EQ(Listen(0.1f).first, 0);
}

TEST_F(Audio, PlaysOnWhateverNumbersItGets) {
  const auto source = world_.Create<AudioSource>();
  source->clip = Resources::Load<AudioClip>("knock");
  source->loop = true;
  source->Play();
  // The mixer must not keep anything of these: with plain numbers the same source has to be heard
  // again.
  for (const float odd : {Mathf::kInfinity, std::nanf(""), 1e30f, -1.f}) {
    source->pitch = source->volume = odd;
    source->SetPlaybackTime(odd);
    EXPECT_TRUE(std::isfinite(Listen(0.1f).first));
  }
  source->pitch = source->volume = 1;
  EXPECT_GT(Listen(0.1f).first, 0);
}

TEST_F(Audio, SlipsInABankAreTold) {
  LogCapture log;
  // Seven slips, one line each. "Hu*" is none, as it fits events of this bank, nor is "Duel/Ball":
  // one entry sets it and another asks for it. "Mood/Cal" is set but nothing asks for it, and
  // "Duel/Wn" is asked for but not set anywhere.
  Write("test.bank", R"({ "events": {
    "Hum": [{ "play": ["knock"], "bus": "Efects" }],
    "Hush": [{ "stop": "Humm*" }, { "stop": "Hu*" }],
    "Duel": [{ "set": "Duel/Ball" }, { "set": "Duel/Won" }, { "play": ["knock"], "state": "Duel/Ball" }],
    "Over": [{ "play": ["knock"], "state": "Duel/Wn" }, { "set": "Mood/Cal" }],
    "Rest": [{ "volume": 0.5 }],
    "Blow": [{ "play": ["knock"], "volume": 80 }] },
    "states": { "Mood": { "Calm": { "Efekts loops": 0.5, "Effects loops": 1 } }, "Duel": { "Won": {} } },
    "parameters": { "Volume": "Effects" } })");
  SoundEngine::LoadBank("test");
  EXPECT_EQ(log.Lines().size(), 7u);
  EXPECT_TRUE(log.Contains("line 6: Rest needs something to play"));
  EXPECT_TRUE(log.Contains("line 7: Blow is far too loud"));
  EXPECT_TRUE(log.Contains("There is no sound state \"Duel/Wn\"; did you mean \"Duel/Won\"?"));
  EXPECT_TRUE(log.Contains("There is no sound state \"Mood/Cal\"; did you mean \"Mood/Calm\"?"));
  EXPECT_TRUE(log.Contains("line 2: There is no bus \"Efects\"; did you mean \"Effects\"?"));
  EXPECT_TRUE(log.Contains("line 3: There is no sound event \"Humm*\""));

  Write("bell.prefab", R"({ "components": { "AudioSource": { "bus": "Efects" } } })");
  Resources::Load<GameObject>("bell");
  EXPECT_TRUE(log.Contains("bell.prefab: line 1: There is no bus \"Efects\""));
}

TEST_F(Audio, EventsStartFadeAndStopSoundsOnObjects) {
  Write("test.bank", R"({ "events": {
    "Hum": [{ "play": ["knock"], "loop": true, "reach": 0 }],
    "Hush": [{ "stop": "Hum", "fade": 0.5 }],
    "Later": [{ "play": ["knock"], "delay": 0.3, "reach": 0, "state": "Mood/Loud" }],
    "Silence": [{ "stop": "*", "everywhere": true }] },
    "parameters": { "Volume": "Effects" } })");
  SoundEngine::SetParameter("Volume", 0);
  ASSERT_EQ(SoundEngine::LoadBank("test"), SoundResult::Success);
  EXPECT_EQ(SoundEngine::LoadBank("test"), SoundResult::BankAlreadyLoaded);
  EXPECT_EQ(SoundEngine::LoadBank("none"), SoundResult::FileNotFound);
  EXPECT_EQ(Bus::Volume("Effects"), 0) << "set before the bank was there";
  SoundEngine::SetParameter("Volume", 100);

  SoundCapture capture;
  const auto a = world_.Create(), b = world_.Create();
  SoundEngine::PostEvent("Hum", a);
  SoundEngine::PostEvent("Hum", b);
  const float loud = Listen(0.1f).first;
  EXPECT_GT(loud, 0);

  SoundEngine::PostEvent("Hush", a);
  world_.Run(0.6f);
  EXPECT_FALSE(SoundEngine::IsPlaying("Hum", a));
  EXPECT_TRUE(SoundEngine::IsPlaying("Hum", b));
  SoundEngine::SetParameter("Volume", 0);
  EXPECT_FLOAT_EQ(Listen(0.1f).first, 0);
  SoundEngine::SetParameter("Volume", 100);

  // Later waits 0.3 seconds before it begins. Silence must reach it in that time, and on a, though
  // posted on nothing; the second Later loses its object while it waits.
  SoundEngine::PostEvent("Later", a);
  SoundEngine::PostEvent("Silence");
  SoundEngine::PostEvent("Hum", b);
  SoundEngine::PostEvent("Later", b);
  Object::Destroy(b);
  world_.Run(0.4f);
  EXPECT_FALSE(SoundEngine::IsPlaying("Hum")) << "a loop must end with its object";
  EXPECT_FALSE(SoundEngine::IsPlaying("Later")) << "stopped, or lost, before it began";
  // The object is gone: nothing starts, yet the capture below still lists the post.
  SoundEngine::PostEvent("Hum", b);
  EXPECT_FALSE(SoundEngine::IsPlaying("Hum"));

  SoundEngine::PostEvent("Later", a);
  // 0.2 of the delay of 0.3 seconds, then 0.4: Later now plays, but unheard until its state is
  // set.
  world_.Run(0.2f);
  EXPECT_FALSE(SoundEngine::IsPlaying("Later"));
  EXPECT_FLOAT_EQ(Listen(0.2f).first, 0) << "its state does not hold";
  EXPECT_TRUE(SoundEngine::IsPlaying("Later"));
  SoundEngine::SetState("Mood", "Loud");
  EXPECT_GT(Listen(0.2f).first, 0);
  SoundEngine::StopAll(a);
  EXPECT_FALSE(SoundEngine::IsPlaying("Later"));

  EXPECT_THAT(capture.Events(), ElementsAre("Hum", "Hum", "Hush", "Later", "Silence", "Hum",
                                            "Later", "Hum", "Later"));
  EXPECT_EQ(capture.Posts()[0].on, a);
}

TEST_F(Audio, WhatIsStillBeingMadeComesInLate) {
  Write("long.sound", R"({ "length": 60, "loop": true, "room": 0.5, "layers": [{}] })");
  Write("test.bank", R"({ "events": {
    "Long": [{ "play": ["long"], "reach": 0, "state": "Mood/Grave" }],
    "Sigh": [{ "set": "Mood/Grave" }],
    "Hush": [{ "stop": "Long" }] } })");
  setenv("SDL_AUDIODRIVER", "dummy", true);
  ASSERT_TRUE(Mixer::OpenDevice());
  SoundEngine::LoadBank("test");
  SoundEngine::PostEvent("Long");
  world_.Run(0.2f);
  EXPECT_TRUE(SoundEngine::IsPlaying("Long"));
  auto held = Resources::Load<AudioClip>("long")->Take(0);
  EXPECT_FALSE(held->IsReady()) << "nobody hears it yet";
  SoundEngine::PostEvent("Sigh");
  held->Values();  // waits for it
  // The test gives up its share and keeps a weak one, so expired() tells whether mixer and clip
  // have let go as well.
  const std::weak_ptr music = std::exchange(held, nullptr);
  EXPECT_GT(Listen(0.1f).first, 0);
  SoundEngine::PostEvent("Hush");
  Listen(0.1f);
  world_.Step();
  EXPECT_TRUE(music.expired()) << "music takes much room";
  Mixer::CloseDevice();
}

TEST_F(Audio, NobodyWaitsForMusicThatEndsBeforeItIsMade) {
  setenv("SDL_AUDIODRIVER", "dummy", true);
  ASSERT_TRUE(Mixer::OpenDevice());
  std::promise<void> mayEnd;
  std::atomic<bool> isMade = false;
  const auto make = [&] {
    // Holds the work back until the test has stopped the music. If Stop or Step waited for it, the
    // 2 seconds would run out, isMade would be true and the test would fail instead of hanging.
    mayEnd.get_future().wait_for(std::chrono::seconds(2));
    isMade = true;
    return std::vector<float>(100);
  };
  const Sound music =
      Mixer::Start(std::make_shared<const AudioSamples>(100, 1, make), {.loop = true});
  world_.Step();
  Mixer::Stop(music);
  world_.Step();
  EXPECT_FALSE(isMade);
  // The lambda refers to variables of this test, so the test mustn't end before it is through with
  // them.
  mayEnd.set_value();
  while (!isMade) std::this_thread::yield();
  Mixer::CloseDevice();
}

TEST_F(Audio, FaultsAreToldOnceAndStaySilent) {
  Write("broken.bank", R"({ "events": { "Hum": [{ "play": ["knock"] } } })");
  Write("good.bank", "{}");
  Write("broken.sound", R"({ "layers": [{ "notes": "A4 H4" }] })");
  LogCapture log;
  EXPECT_FALSE(Resources::Load<AudioClip>("broken"));
  EXPECT_TRUE(log.Contains("H4"));
  log.Clear();
  EXPECT_NE(SoundEngine::LoadBank("broken"), SoundResult::Success);
  EXPECT_EQ(log.Lines().size(), 1u);
  // One sound that can't be made silences its own event and leaves the rest of the bank usable.
  Write("halfgood.bank",
        R"({ "events": { "Hm": [{ "play": ["broken"] }], "Knock": [{ "play": ["knock"] }] } })");
  EXPECT_EQ(SoundEngine::LoadBank("halfgood"), SoundResult::Success) << "a broken sound is silent";
  SoundEngine::PostEvent("Hm");
  log.Clear();
  SoundEngine::LoadBank("good");
  for (int i = 0; i < 3; ++i) SoundEngine::PostEvent("Knok");
  EXPECT_EQ(log.Lines().size(), 1u);
  EXPECT_TRUE(log.Contains("did you mean \"Knock\"?"));
  Write("second.bank", R"({ "events": { "Knock": [] } })");
  SoundEngine::LoadBank("second");
  EXPECT_TRUE(log.Contains("Knock is never heard: halfgood.bank has"));
}

TEST_F(Audio, ARecordingTellsThatItsDiskIsFull) {
  // On Linux this opens like a file, and writing to it fails as on a full disk.
  SoundFile recording("/dev/full");
  EXPECT_THROW(recording.Listen(1), std::runtime_error);
}

}  // namespace
}  // namespace engine
