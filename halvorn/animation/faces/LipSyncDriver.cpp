/*
 * Turns the sound that a source is playing into movements of a mouth, and feeds such a source from
 * a microphone. Analysis and display are apart: AnalyseVoice runs on fixed steps, or from Update
 * while time stands still, and leaves only targets behind, which LateUpdate approaches frame by
 * frame. Loudness sets how far the jaw opens, and VoiceKit tells which sounds are heard. The
 * microphone part only starts and stops the source; it shares nothing with the driver except that
 * source, if both are given the same one.
 */
#include "halvorn/animation/faces/LipSyncDriver.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Microphone.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"

namespace halvorn {

ENUM(LipSyncMode, JawOnly, JawAndVisemes)
RECORD(VisemeShapes, visemes, jawOpen)
DESCRIBE(LipSyncDriver,
         FIELDS(maxVisemeWeight, voiceSource, faceRenderer, visemeShapes, visemeGains,
                lipSyncActive, mode, jawSensitivity, jawSmoothing, visemeSensitivity, blendFactor,
                accuracyLevel, framesPerAnalysis, compensateAttenuation, voiceType, jawBone,
                jawAxis, jawOffsetAngles, faceTemplate, listener))
DESCRIBE(MicrophoneCapture, FIELDS(source), CALLS(Toggle), NEEDS(AudioSource))

/// What counts as loud: from 500 for an ear of 0 down to 1 for one of 1.
static float NormOf(float sensitivity) { return 500 * std::exp(-6.111f * sensitivity); }

/// What a share of the way in a sixtieth of a second comes to in this frame, also in a pause.
static float InThisFrame(float share) {
  // Makes the easing independent of the frame rate: a share of 0.5 gives 0.75 in a thirtieth of a
  // second, just as two sixtieths would. The clamp keeps the base of the power from going below 0.
  return 1 - std::pow(1 - Mathf::Clamp01(share), Time::unscaledDeltaTime * 60);
}

// ---- A mouth -----------------------------------------------------------------------------------

void LipSyncDriver::Start() {
  const auto find = [this](const std::string& name) {
    if (!faceRenderer || name.empty()) return -1;
    const int shape = faceRenderer->FindBlendShape(name);
    if (shape < 0) Log::Warning(Text("Its face has no shape \"", name, '"'), this);
    return shape;
  };
  // An entry is pushed even for a shape that isn't found, as -1, so that an index means the same
  // in shapes_, visemeGains and both lists of weights.
  for (const std::string& name : visemeShapes.visemes) shapes_.push_back(find(name));
  jawShape_ = find(visemeShapes.jawOpen);
  targetWeights_.resize(shapes_.size());
  currentWeights_.resize(shapes_.size());
  // Taken before the jaw is moved for the first time; every later turn is counted from here.
  jawRest_ = jawTarget_ = jawBone ? jawBone->LocalRotation() : Quaternion::Identity;
  if (!voiceSource) Log::Warning("Has nobody to listen to: it needs a voiceSource", this);
  const bool hasVisemes = std::ranges::any_of(shapes_, [](int shape) { return shape >= 0; });
  if (!hasVisemes && jawShape_ < 0 && !jawBone) {
    Log::Info("Has no mouth to move", this);
    lipSyncActive = false;
  }
  if (mode == LipSyncMode::JawAndVisemes && !hasVisemes) {
    Log::Info("Has no shapes for its sounds, and only opens its mouth", this);
    mode = LipSyncMode::JawOnly;
  }
}

void LipSyncDriver::Update() {
  if (Time::timeScale == 0) AnalyseVoice();  // then there are no fixed steps
}

void LipSyncDriver::AnalyseVoice() {
  if (!lipSyncActive || !voiceSource || !voiceSource->isPlaying()) {
    volume_ = jawOpen_ = 0;  // whoever is cut short shuts his mouth
    // With a volume of 0 this gives the rest plus jawOffsetAngles, whatever jawNorm_ is.
    // LateUpdate goes on easing, so the mouth closes gently.
    TurnJaw();
    std::ranges::fill(targetWeights_, 0.f);
    return;
  }
  visemeNorm_ = NormOf(visemeSensitivity);
  jawNorm_ = NormOf(jawSensitivity);
  // With framesPerAnalysis at 3, two steps return here and the third listens; the targets stand in
  // between. At 1 or less each step listens.
  if (++frameCounter_ < framesPerAnalysis) return;
  frameCounter_ = 0;
  Listen();
  // With labelOpenness_ at its initial 1, a volume equal to jawNorm_ gives a weight of 10.
  jawOpen_ = volume_ * 100 / jawNorm_ * 0.1f / labelOpenness_;
  if (jawBone) TurnJaw();
  if (mode == LipSyncMode::JawAndVisemes) FindVisemes();
}

void LipSyncDriver::Listen() {
  std::vector<float> heard(256);
  voiceSource->GetOutputData(heard);
  float sum = 0;
  // A sum and not an average: 256 values of 0.1 make 25.6, and NormOf is scaled to match.
  for (const float value : heard) sum += std::fabs(value);
  if (compensateAttenuation) sum = VoiceKit::WithoutDistance(sum, *voiceSource, listener);
  // Eases once per analysis and not by time: from 10 towards 30 with a blendFactor of 0.5 gives
  // 20. A larger framesPerAnalysis therefore makes it slower too.
  volume_ = Mathf::LerpUnclamped(volume_, sum, blendFactor);
}

void LipSyncDriver::TurnJaw() {
  // Sensitivity counts twice, as a factor and through jawNorm_. At 0.5, a volume equal to jawNorm_
  // turns the jaw 1.5 times jawAxis, in degrees.
  const Vector3 turned = jawAxis * (3 * jawSensitivity * volume_ / jawNorm_);
  jawTarget_ = Quaternion::Euler(jawRest_.EulerAngles() + jawOffsetAngles + turned);
}

float LipSyncDriver::GainOf(std::size_t viseme) const {
  return viseme < visemeGains.size() ? visemeGains[viseme] : 1;
}

void LipSyncDriver::FindVisemes() {
  constexpr float kLeastOpen = 0.1f;  // it divides
  if (!tables_ || tables_->accuracy != accuracyLevel) {
    tables_.emplace(accuracyLevel);
    // Another accuracy has another number of features, so the earlier ones can't be averaged with
    // the new.
    history_ = {};
  }
  const VoiceKit::Features features =
      VoiceKit::Extract(VoiceKit::Spectrum(*voiceSource), *tables_, history_);
  const auto matches = VoiceKit::Classify(features, voiceType, accuracyLevel);
  std::array<float, VoiceKit::kVisemes> visemes{};
  for (const VoiceKit::Match& match : matches)
    for (int i = 0; i < VoiceKit::kVisemes; ++i)
      visemes[i] += VoiceKit::Label(match.sample, i) * match.weight;
  const std::vector<float> weights = VoiceKit::ForFace(visemes, faceTemplate);
  // A template may give fewer weights than there are shapes, or more; only the pairs are used. A
  // weight of 0.6 at half of visemeNorm_ and a gain of 1 makes 30, unless maxVisemeWeight is
  // lower.
  for (std::size_t i = 0; i < std::min(weights.size(), shapes_.size()); ++i)
    targetWeights_[i] =
        std::min(weights[i] * GainOf(i) * 100 * volume_ / visemeNorm_, maxVisemeWeight);
  // Classify puts the nearest sound first, so this is the opening of the likeliest one.
  labelOpenness_ = std::max(kLeastOpen, VoiceKit::Label(matches[0].sample, VoiceKit::kVisemes));
  jawOpen_ /= labelOpenness_;
}

void LipSyncDriver::LateUpdate() {
  if (jawShape_ < 0 && jawBone) {
    // A higher jawSmoothing makes the jaw quicker: the speed is 2.5 at 0 and about 97 at 1.
    const float speed = std::exp(3.658f * jawSmoothing) * 2.5f;
    jawBone->SetLocalRotation(
        Quaternion::Lerp(jawBone->LocalRotation(), jawTarget_, speed * Time::deltaTime));
  }
  if (faceRenderer) ApplyBlendShapes();
}

void LipSyncDriver::ApplyBlendShapes() {
  constexpr float kLeastGain = 0.01f;  // something else moves that shape
  for (std::size_t i = 0; mode == LipSyncMode::JawAndVisemes && i < shapes_.size(); ++i) {
    if (shapes_[i] < 0 || GainOf(i) < kLeastGain) continue;
    const float share = InThisFrame(blendFactor * labelOpenness_);
    currentWeights_[i] = Mathf::Lerp(currentWeights_[i], targetWeights_[i], share);
    faceRenderer->SetBlendShapeWeight(shapes_[i], currentWeights_[i]);
  }
  if (jawShape_ < 0) return;
  jawWeight_ = Mathf::Lerp(jawWeight_, jawOpen_, InThisFrame(labelOpenness_ * jawSmoothing));
  // A sound may open the mouth by the same shape.
  const auto sound = std::ranges::find(shapes_, jawShape_);
  // Both would write the same shape, and the later write would wipe out the sound's weight; the
  // larger of the two is kept instead. jawShape_ is at least 0 here, so it can't match the -1 of a
  // missing shape.
  const bool isShared = mode == LipSyncMode::JawAndVisemes && sound != shapes_.end();
  faceRenderer->SetBlendShapeWeight(
      jawShape_,
      isShared ? std::max(jawWeight_, currentWeights_[sound - shapes_.begin()]) : jawWeight_);
}

// ---- A voice from outside ----------------------------------------------------------------------

void MicrophoneCapture::Toggle() {
  // Must be asked before the component is switched off, as OnDisable stops the source. One that
  // was enabled but silent goes off and on again, which runs OnEnable anew.
  const bool isHeard = source && source->isPlaying();
  SetEnabled(false);
  SetEnabled(!isHeard);
}

void MicrophoneCapture::OnEnable() {
  source = GetComponent<AudioSource>();
  const std::vector<std::string> devices = Microphone::Devices();
  if (devices.empty()) {
    Log::Error("There is no microphone", this);
    return;
  }
  if (source) source->clip = Microphone::Start(devices.front(), 5);
  if (!source || !source->clip) return;
  source->loop = true;
  // Playing waits until the device has delivered something.
  StartCoroutine(PlayWhenHeard());
}

void MicrophoneCapture::OnDisable() {
  Microphone::End();
  if (source) source->Stop();  // or one would hear the last seconds again and again
}

/// The game goes on meanwhile; a device that never delivers anything is given up.
Routine MicrophoneCapture::PlayWhenHeard() {
  constexpr float kPatience = 3;  // seconds
  // Unscaled time, so that the wait also ends while the game is halted.
  const float until = Time::unscaledTime + kPatience;
  while (Microphone::GetPosition() <= 0) {
    if (Time::unscaledTime > until) {
      Log::Error("The microphone is silent", this);
      co_return;
    }
    co_await NextFrame();
  }
  source->Play();
}

}  // namespace halvorn
