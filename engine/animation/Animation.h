#pragma once

#include <deque>
#include <string_view>
#include <vector>

#include "engine/animation/AnimationClip.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// How one clip of an Animation plays.
struct AnimationState {
  const Ref<AnimationClip> clip;
  float speed = 1;  ///< below 0 backwards
  float normalizedTime = 0;
};

/// Plays single clips by name, without a table of states.
class Animation : public Behaviour {
 public:
  Ref<AnimationClip> clip;  ///< the one that Play starts
  std::vector<Ref<AnimationClip>> clips;
  bool playAutomatically = true;
  float speed = 1;  ///< of all clips; 0 holds the pose

  /// From where its state stands; without a name, `clip`.
  void Play(std::string_view name = {});
  void CrossFade(std::string_view name, float seconds = 0.3f);
  void Stop();
  bool isPlaying() const { return playing_ >= 0; }

  /// May be changed before and while it plays. Throws when it has no clip of that name.
  AnimationState& State(std::string_view name);

  static void AdvanceAll();
  /// What has come since then begins with its clip, too, and isn't drawn at rest first.
  static void ShowNewcomers();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void PlayClip() { Play(); }  // known to data as Play
  int Find(std::string_view name);
  void Advance(float seconds);
  void Show(const AnimationClip& moving, float time);

  std::deque<AnimationState> states_;  // references to them stay good
  int playing_ = -1;
  std::vector<AnimatedTarget> targets_;
  std::vector<Vector4> from_;  ///< the pose that a cross-fade began with
  float fade_ = 1, fadeSpeed_ = 0;

  TYPE(Animation, Behaviour)
};

}  // namespace engine
