#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/animation/faces/VoiceKit.h"

namespace engine {
class SkinnedMeshRenderer;
}

namespace halvorn {

enum class LipSyncMode {
  JawOnly,        ///< as far open as the voice is loud
  JawAndVisemes,  ///< also the shapes of its sounds
};

/// The shapes of a face that show a voice, by name; an empty one isn't there.
struct VisemeShapes {
  std::vector<std::string> visemes;  ///< in the order of the face's template, see VoiceKit::ForFace
  std::string jawOpen;
};

/// Moves a mouth to the voice that a source is playing.
class LipSyncDriver : public Behaviour {
 public:
  float maxVisemeWeight = 0;  ///< 0 to 100; none of their shapes goes further
  Ref<AudioSource> voiceSource;
  Ref<SkinnedMeshRenderer> faceRenderer;
  VisemeShapes visemeShapes;
  std::vector<float> visemeGains;  ///< one for each; a missing one counts as 1
  bool lipSyncActive = true;
  LipSyncMode mode = LipSyncMode::JawOnly;

  // All 0 to 1.
  float jawSensitivity = 0.5f;
  float jawSmoothing = 0.5f;
  float visemeSensitivity = 0.5f;
  float blendFactor = 0.5f;  ///< 1 follows each moment, less lags behind

  int accuracyLevel = 1;               ///< 0 to 2
  int framesPerAnalysis = 1;           ///< listens only every so many steps
  bool compensateAttenuation = false;  ///< speaks as loudly when it is far from the listener
  int voiceType = 1;                   ///< 0 deep, 1 high
  int faceTemplate = 0;                ///< 0 or 1

  Ref<Transform> jawBone;            ///< instead of a shape
  Vector3 jawAxis = Vector3::Right;  ///< degrees that it turns for a loudness of 1
  Vector3 jawOffsetAngles;
  Ref<AudioListener> listener;  ///< none for the camera's

 protected:
  void Start() override;
  void FixedUpdate() override { AnalyseVoice(); }
  void Update() override;
  void LateUpdate() override;

 private:
  void AnalyseVoice();
  void Listen();
  void TurnJaw();
  void FindVisemes();
  void ApplyBlendShapes();
  float GainOf(std::size_t viseme) const;

  std::vector<int> shapes_;  ///< of the visemes; -1 for none
  int jawShape_ = -1;
  std::optional<VoiceKit::Tables> tables_;
  VoiceKit::History history_;
  std::vector<float> targetWeights_, currentWeights_;
  float visemeNorm_ = 20, jawNorm_ = 20;
  float jawOpen_ = 0;  ///< weight that the jaw's shape goes to
  float jawWeight_ = 0;
  Quaternion jawTarget_, jawRest_;
  float volume_ = 0;
  float labelOpenness_ = 1;  ///< how far the sound that it makes opens the mouth
  int frameCounter_ = 0;

  TYPE(LipSyncDriver, Behaviour)
};

/// Plays what is spoken into the first microphone on the source beside it.
class MicrophoneCapture : public Behaviour {
 public:
  Ref<AudioSource> source;

  /// Falls silent; or tries again, as he may have plugged one in only now.
  void Toggle();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Routine PlayWhenHeard();

  TYPE(MicrophoneCapture, Behaviour)
};

}  // namespace halvorn
