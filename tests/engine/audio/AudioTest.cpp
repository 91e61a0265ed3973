#include <gmock/gmock.h>

#include <cmath>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "tests/engine/Content.h"

using testing::ElementsAre;

namespace engine {
namespace {

class Audio : public Content {
 protected:
  Audio() {
    Write("sounds/knock.sound", R"({ "length": 1, "volume": 0.5,
                                     "layers": [{ "wave": "Noise", "decay": 0.9 }] })");
  }

  /// Lets frames pass and gives the loudest moment on each side of the last one.
  std::pair<float, float> Listen(float seconds) {
    world_.Run(seconds);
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

TEST_F(Audio, ManyAtOnceAreTurnedDownNotCutOff) {
  Write("sounds/tone.sound", R"({ "loop": true, "layers": [{ "frequency": 100 }] })");
  const auto tone = Resources::Load<AudioClip>("tone")->Take(0);
  for (int i = 0; i < 40; ++i) Mixer::Start(tone, {.loop = true});
  world_.Step();
  std::vector<float> heard(AudioClip::kRate / 5);
  for (int i = 0; i < 2; ++i) Mixer::Render(heard.data(), static_cast<int>(heard.size() / 2));
  EXPECT_LE(*std::max_element(heard.begin(), heard.end()), 1);
  float bend = 0;
  for (std::size_t i = 4; i < heard.size(); i += 2)
    bend = std::max(bend, std::fabs(heard[i] - 2 * heard[i - 2] + heard[i - 4]));
  EXPECT_LT(bend, 0.005f) << "a corner in what should be round";
}

TEST_F(Audio, PlaysOnWhateverNumbersItGets) {
  const auto source = world_.Create<AudioSource>();
  source->clip = Resources::Load<AudioClip>("knock");
  source->loop = true;
  source->Play();
  for (const float odd : {Mathf::kInfinity, std::nanf(""), 1e30f, -1.f}) {
    source->pitch = source->volume = odd;
    source->SetPlaybackTime(odd);
    EXPECT_TRUE(std::isfinite(Listen(0.1f).first));
  }
  source->pitch = source->volume = 1;
  EXPECT_GT(Listen(0.1f).first, 0);
}

TEST_F(Audio, EventsStartFadeAndStopSoundsOnObjects) {
  Write("sounds/test.bank", R"({ "events": {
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

  SoundEngine::PostEvent("Later", a);
  SoundEngine::PostEvent("Silence");
  SoundEngine::PostEvent("Hum", b);
  SoundEngine::PostEvent("Later", b);
  Object::Destroy(b);
  world_.Run(0.4f);
  EXPECT_FALSE(SoundEngine::IsPlaying("Hum")) << "a loop must end with its object";
  EXPECT_FALSE(SoundEngine::IsPlaying("Later")) << "stopped, or lost, before it began";
  SoundEngine::PostEvent("Hum", b);
  EXPECT_FALSE(SoundEngine::IsPlaying("Hum"));

  SoundEngine::PostEvent("Later", a);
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
  Write("sounds/long.sound", R"({ "length": 60, "loop": true, "room": 0.5, "layers": [{}] })");
  Write("sounds/test.bank", R"({ "events": { "Long": [{ "play": ["long"], "reach": 0 }] } })");
  setenv("SDL_AUDIODRIVER", "dummy", true);
  ASSERT_TRUE(Mixer::OpenDevice());
  SoundEngine::LoadBank("test");
  SoundEngine::PostEvent("Long");
  world_.Step();
  EXPECT_TRUE(SoundEngine::IsPlaying("Long"));
  Resources::Load<AudioClip>("long")->Take(0);  // waits for it
  EXPECT_GT(Listen(0.1f).first, 0);
  Mixer::CloseDevice();
}

TEST_F(Audio, FaultsAreToldOnceAndStaySilent) {
  Write("sounds/broken.bank", R"({ "events": { "Hum": [{ "play": "knock" }] } })");
  Write("sounds/good.bank", "{}");
  Write("sounds/broken.sound", R"({ "layers": [{ "notes": "A4 H4" }] })");
  LogCapture log;
  EXPECT_FALSE(Resources::Load<AudioClip>("broken"));
  EXPECT_TRUE(log.Contains("H4"));
  log.Clear();
  EXPECT_NE(SoundEngine::LoadBank("broken"), SoundResult::Success);
  EXPECT_EQ(log.Lines().size(), 1u);
  SoundEngine::LoadBank("good");
  for (int i = 0; i < 3; ++i) SoundEngine::PostEvent("Hum");
  EXPECT_EQ(log.Lines().size(), 2u);
}

}  // namespace
}  // namespace engine
