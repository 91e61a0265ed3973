#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/animation/AnimationClip.h"

namespace engine {

class Animator;
struct AnimatorStateInfo;

/// The way from one state to another.
struct AnimatorTransition {
  std::string to;
  /// All must hold: "open", "!open", "speed > 0.5", "kind == 2". A trigger is used up by it.
  std::vector<std::string> when;
  float after = 0;    ///< rounds of the state that must have passed; 1 is the end of its clip
  float fade = 0.1f;  ///< seconds from one pose to the other
};

struct AnimatorState {
  /// May be none: the first layer then keeps the pose it was in, others leave it to those below.
  Ref<AnimationClip> clip;
  float length = 1;  ///< seconds, without a clip
  float speed = 1;
  std::string speedBy;                   ///< a float parameter that the speed is multiplied by
  std::vector<AnimatorTransition> next;  ///< the first that fits is taken
  std::vector<std::string> behaviours;   ///< classes derived from AnimatorStateBehaviour
};

/// States of which one is on at a time.
struct AnimatorLayer {
  std::string start;
  std::map<std::string, AnimatorState> states;
  std::vector<AnimatorTransition> anywhere;  ///< from any other state
  float weight = 1;  ///< 0 to 1, against the layers below; moves only what its clips move
};

/// Is told when its state comes and goes. It is shared by all animators of a table.
class AnimatorStateBehaviour : public Asset {
 public:
  virtual void OnEnterState(Animator& /*animator*/, const AnimatorStateInfo&, int /*layer*/) {}
  virtual void OnExitState(Animator& /*animator*/, const AnimatorStateInfo&, int /*layer*/) {}

  TYPE(AnimatorStateBehaviour, Asset)
};

/// A table of states, NAME.animator:
///
///   { "triggers": ["use"],
///     "layers": [{ "start": "Closed", "states": {
///       "Closed": { "next": [{ "to": "Opening", "when": ["use"] }] },
///       "Opening": { "clip": "door/open", "next": [{ "to": "Open", "after": 1 }] },
///       "Open": { "clip": "door/stand-open" } } }] }
class AnimatorController : public Asset {
 public:
  // Parameters and their first values.
  std::map<std::string, bool> bools;
  std::map<std::string, float> floats;
  std::map<std::string, int> ints;
  std::vector<std::string> triggers;

  std::vector<AnimatorLayer> layers;

  void OnLoaded() override;

  // The same, worked out: names as numbers.
  struct Parameter {
    std::string name;
    int hash;
    float value;
    bool isTrigger;
  };
  struct Condition {
    enum Test : std::uint8_t { kTrue, kFalse, kGreater, kLess, kEqual, kOther };
    int parameter;
    Test test;
    float value;
  };
  struct Transition {
    int to;
    float after, fade;
    std::vector<Condition> when;
  };
  struct State {
    std::string name;
    int hash;
    int clip;  ///< in `clips`; -1 for none
    float length, speed;
    int speedBy;  ///< -1 for none
    std::vector<Transition> next;
    std::vector<Ref<AnimatorStateBehaviour>> behaviours;
  };
  struct Layer {
    int start;
    float weight;
    std::vector<State> states;
    std::vector<Transition> anywhere;
  };
  struct Clip {
    Ref<AnimationClip> clip;
    std::vector<int> values;  ///< the place in `values` of each of its own
  };
  const std::vector<Parameter>& Parameters() const { return parameters_; }
  const std::vector<Layer>& Layers() const { return layers_; }
  const std::vector<Clip>& Clips() const { return clips_; }
  /// All that any of its clips moves.
  const std::vector<AnimatedValue>& Values() const { return values_; }

 private:
  void Complain(std::string_view what, std::string_view name, std::string_view meant) const;
  int FindParameter(std::string_view name) const;
  int Enlist(Ref<AnimationClip> clip);
  State Compile(const std::string& name, const AnimatorState& from);  ///< without its ways on
  std::vector<Transition> Compile(const std::vector<AnimatorTransition>& from,
                                  const std::vector<State>& states) const;

  std::vector<Parameter> parameters_;
  std::vector<Layer> layers_;
  std::vector<Clip> clips_;
  std::vector<AnimatedValue> values_;

  TYPE(AnimatorController, Asset)
};

}  // namespace engine
