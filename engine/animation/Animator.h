#pragma once

#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/AnimatorController.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// The state that a layer is in.
struct AnimatorStateInfo {
  std::string_view name;
  int hash = 0;              ///< Animator::StringToHash(name)
  float normalizedTime = 0;  ///< rounds since it began: 0.5 is the middle of the first
  float length = 0;          ///< seconds of one round
  bool IsName(std::string_view other) const { return name == other; }
};

/// Moves the objects below it as a table of states says.
///
/// Parameters and states go by name or, faster, by StringToHash of it. Names that the table does
/// not know are ignored, after one warning.
class Animator : public Behaviour {
 public:
  /// A name or its hash.
  struct Key {
    Key(std::string_view name) : hash(StringToHash(name)), name(name) {}
    Key(const std::string& name) : Key(std::string_view(name)) {}
    Key(const char* name) : Key(std::string_view(name)) {}
    Key(int hash) : hash(hash) {}
    int hash;
    std::string_view name;
  };
  static int StringToHash(std::string_view name);

  Ref<AnimatorController> controller;
  float speed = 1;        ///< 0 freezes it, the way to the next state included
  bool keepState = true;  ///< off: begins anew whenever its object is activated

  void SetBool(Key name, bool value) { Set(name, value); }
  void SetFloat(Key name, float value) { Set(name, value); }
  void SetInteger(Key name, int value) { Set(name, static_cast<float>(value)); }
  void SetTrigger(Key name) { Set(name, 1); }
  void ResetTrigger(Key name) { Set(name, 0); }
  bool GetBool(Key name) const { return Get(name) != 0; }
  float GetFloat(Key name) const { return Get(name); }
  int GetInteger(Key name) const { return static_cast<int>(Get(name)); }

  /// Goes to a state at once. Without a time, a state that is on already goes on.
  void Play(Key state, int layer = 0,
            float normalizedTime = std::numeric_limits<float>::quiet_NaN()) {
    Go(state, layer, normalizedTime, 0);
  }
  void CrossFade(Key state, float seconds, int layer = 0, float normalizedTime = 0) {
    Go(state, layer, normalizedTime, seconds);
  }

  AnimatorStateInfo GetCurrentState(int layer = 0) const;
  bool IsInTransition(int layer = 0) const;
  /// None while the layer's state has none.
  Ref<AnimationClip> GetCurrentClip(int layer = 0) const;

  float GetLayerWeight(int layer) const;
  void SetLayerWeight(int layer, float weight);

  static void AdvanceAll();
  /// What has come since then is in its state's pose, too, and isn't drawn at rest first.
  static void ShowNewcomers();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Layer {
    int state = 0, before = -1;       ///< the second fades out
    double time = 0, timeBefore = 0;  ///< rounds
    double seen = 0;                  ///< up to where events have been sent
    int held = -1;                    ///< the last state that had a clip
    double heldTime = 0;              ///< how far it had come when it was left
    float fade = 1, fadeSpeed = 0;    ///< 0 to 1
    float weight = 1;
  };
  /// A message that follows from a step; sent when all poses are written.
  struct Notice;
  static Static<std::vector<Notice>> notices_;

  // Known to data as Play and SetTrigger.
  void PlayNamed(const std::string& state) { Play(state); }
  void SetTriggerNamed(const std::string& name) { SetTrigger(name); }

  const AnimatorController* Table();
  void Restart();
  bool IsBound(int layer) const {
    return bound_ && layer >= 0 && layer < static_cast<int>(layers_.size());
  }
  int FindParameter(Key name) const;
  void Set(Key name, float value);
  float Get(Key name) const;
  void Go(Key state, int layer, float normalizedTime, float fade);
  void Change(int layer, int state, double normalizedTime, float fade);
  AnimatorStateInfo Describe(int layer, int state, double time) const;
  bool Fits(const AnimatorController::Transition& transition, const Layer& layer) const;
  void FollowTransitions(int layer);
  void Advance(float seconds);
  void StepLayer(int layer, float seconds);
  void Overlay(const Layer& layer, int state, double time, Vector4* pose) const;
  void Pose();
  static void Send(const Notice& notice);

  Ref<AnimatorController> bound_;  ///< what the lists below belong to
  std::vector<float> parameters_;
  std::vector<Layer> layers_;
  std::vector<AnimatedTarget> targets_;
  bool wasDisabledAlone_ = false;  ///< its object stayed active

  TYPE(Animator, Behaviour)
};

}  // namespace engine
