/*
 * Turns the loaded table of states into lists in which parameters, states, clips and animated
 * values go by index instead of by name. OnLoaded drives it: parameters come first, because states
 * and conditions look names up there, then each layer's states, then the ways between them. Clips
 * and values are pooled across all layers. A name that leads nowhere is reported with a
 * suggestion, and loading goes on without it.
 */
#include "engine/animation/AnimatorController.h"

#include <algorithm>
#include <charconv>

#include "engine/animation/Animator.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

RECORD(AnimatorTransition, to, when, after, fade)
RECORD(AnimatorState, clip, length, speed, speedBy, next, behaviours)
RECORD(AnimatorLayer, start, states, anywhere, weight)
DESCRIBE(AnimatorStateBehaviour)
DESCRIBE(AnimatorController, FIELDS(bools, floats, ints, triggers, layers), MUST_HAVE(layers))

AT_START(Resources::Keep<AnimatorController>("shared", "animator"));

void AnimatorController::Complain(std::string_view what, std::string_view name,
                                  std::string_view meant) const {
  Resources::TellFault(*this, name, Text("There is no ", what, " \"", name, '"', meant));
}

// The first match wins. OnLoaded lists bools, floats, ints and triggers in that order, so a name
// used for both a bool and a float means the bool.
int AnimatorController::FindParameter(std::string_view name) const {
  for (std::size_t i = 0; i < parameters_.size(); ++i)
    if (parameters_[i].name == name) return static_cast<int>(i);
  Complain("parameter", name, Suggestion(name, parameters_));
  return -1;
}

int AnimatorController::Enlist(Ref<AnimationClip> clip) {
  if (!clip) return -1;
  for (std::size_t i = 0; i < clips_.size(); ++i)
    if (clips_[i].clip == clip) return static_cast<int>(i);
  Clip& entry = clips_.emplace_back();
  entry.clip = clip;
  for (const AnimatedValue& value : clip->Values()) {
    // For a value not yet listed, the distance to the end is the index it gets when appended. If
    // one clip moves A and B and the next B and C, their lists are 0, 1 and 1, 2.
    const auto found = std::find(values_.begin(), values_.end(), value);
    entry.values.push_back(static_cast<int>(found - values_.begin()));
    if (found == values_.end()) values_.push_back(value);
  }
  return static_cast<int>(clips_.size()) - 1;
}

AnimatorController::State AnimatorController::Compile(const std::string& name,
                                                      const AnimatorState& from) {
  const int clip = Enlist(from.clip);
  // Without a clip, the lower bound keeps a round from lasting zero seconds or less.
  const float length = clip >= 0 ? from.clip->length : Mathf::Max(from.length, 1e-3f);
  const int speedBy = from.speedBy.empty() ? -1 : FindParameter(from.speedBy);
  State state{name, Animator::StringToHash(name), clip, length, from.speed, speedBy, {}, {}};
  for (const std::string& type : from.behaviours) {
    const TypeInfo* info = TypeInfo::Find(type);
    if (info && info->make && info->IsA(AnimatorStateBehaviour::Info()))
      state.behaviours.push_back(static_cast<AnimatorStateBehaviour*>(info->make()));
    else
      Complain("behaviour", type, Suggestion(type, AnimatorStateBehaviour::Info()));
  }
  return state;
}

static int FindState(const std::vector<AnimatorController::State>& states, std::string_view name) {
  for (std::size_t i = 0; i < states.size(); ++i)
    if (states[i].name == name) return static_cast<int>(i);
  return -1;
}

std::vector<AnimatorController::Transition> AnimatorController::Compile(
    const std::vector<AnimatorTransition>& from, const std::vector<State>& states) const {
  // "open", "!open" or "speed > 0.5"; false when it makes no sense.
  const auto parse = [this](std::string_view text, Condition& condition) {
    condition.test = text.starts_with('!') ? Condition::kFalse : Condition::kTrue;
    if (condition.test == Condition::kFalse) text.remove_prefix(1);
    const std::size_t space = text.find(' ');
    condition.parameter = FindParameter(text.substr(0, space));
    if (condition.parameter < 0) return false;
    if (space == text.npos) return true;
    // For "speed > 0.5", space is 5, the test is the one character at 6, and the number starts at
    // 5 + 1 + 2 = 8.
    const std::string_view test = text.substr(space + 1, text.find(' ', space + 1) - space - 1);
    static constexpr std::string_view kTests[] = {">", "<", "==", "!="};
    const auto found = std::find(std::begin(kTests), std::end(kTests), test);
    // Relies on kTests having the enum's order from kGreater on: "<" is at 1 and gives kLess. An
    // unknown test lands past kOther, and the return below rejects it.
    condition.test = static_cast<Condition::Test>(Condition::kGreater + (found - kTests));
    const std::string_view number = text.substr(std::min(text.size(), space + test.size() + 2));
    const char* end = number.data() + number.size();
    // The number must be read to its last character, so "0.5x" fails. An empty one would pass that
    // comparison, hence the check of its own.
    return found != std::end(kTests) &&
           std::from_chars(number.data(), end, condition.value).ptr == end && !number.empty();
  };

  std::vector<Transition> made;
  for (const AnimatorTransition& it : from) {
    Transition transition{FindState(states, it.to), it.after, it.fade, {}};
    if (transition.to < 0) {
      Complain("state", it.to, Suggestion(it.to, states));
      continue;
    }
    bool sound = true;
    for (const std::string& text : it.when) {
      Condition& condition = transition.when.emplace_back();
      if (parse(text, condition)) continue;
      Resources::TellFault(*this, text,
                           Text('"', text, "\" is no condition; the way to ", it.to, " is closed"));
      // One bad condition drops the whole transition, which would otherwise open too easily. The
      // loop goes on so that further faults are reported too.
      sound = false;
    }
    if (sound) made.push_back(std::move(transition));
  }
  return made;
}

void AnimatorController::OnLoaded() {
  parameters_.clear();
  const auto add = [this](const std::string& name, float value, bool isTrigger) {
    parameters_.push_back({name, Animator::StringToHash(name), value, isTrigger});
  };
  for (const auto& [name, value] : bools) add(name, value, false);
  for (const auto& [name, value] : floats) add(name, value, false);
  for (const auto& [name, value] : ints) add(name, static_cast<float>(value), false);
  for (const std::string& name : triggers) add(name, 0, true);

  clips_.clear();
  values_.clear();
  layers_.clear();
  for (const AnimatorLayer& from : layers) {
    Layer& layer = layers_.emplace_back();
    layer.weight = from.weight;
    for (const auto& [name, state] : from.states) layer.states.push_back(Compile(name, state));
    // Waits until all states of the layer are listed, since a way may lead to a later one.
    for (State& state : layer.states)
      state.next = Compile(from.states.at(state.name).next, layer.states);
    layer.anywhere = Compile(from.anywhere, layer.states);
    layer.start = FindState(layer.states, from.start);
    if (layer.start < 0) {
      Complain("state", from.start, Suggestion(from.start, layer.states));
      // The map sorts states by name, so this is the first in that order.
      layer.start = 0;
    }
    // With empty layers dropped, start is a valid index in each that stays; later layers move down
    // by one.
    if (layer.states.empty()) layers_.pop_back();
  }
}

}  // namespace engine
