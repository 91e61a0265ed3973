/*
 * Runs the state machine of each layer of a controller and writes the blended pose. Table binds
 * the present controller and starts anew when it has changed, so whatever sets parameters or
 * states goes through it first. Advance moves the layers' times and follows transitions, then Pose
 * lays the layers over the rest values. Entered and left states and clip events are queued in a
 * static list, which AdvanceAll sends once the animators have stepped. Indices into parameters_,
 * layers_ and targets_ match the bound controller's own lists.
 */
#include "engine/animation/Animator.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Suggestion.h"

namespace engine {

DESCRIBE(Animator, FIELDS(controller, speed, keepState), ALIAS(Play, PlayNamed),
         ALIAS(SetTrigger, SetTriggerNamed), MUST_HAVE(controller))

struct Animator::Notice {
  Ref<Animator> to;
  Ref<AnimatorController> table;          ///< which may be another by the time it is sent
  Ref<AnimatorStateBehaviour> behaviour;  ///< none for a clip's event
  bool enters;
  int layer, state;
  // The state's time when the notice was queued; the layer may have moved on before it is sent.
  double time;
  double seen;  ///< the clip's events after this and up to `time` are due
};
Static<std::vector<Animator::Notice>> Animator::notices_;

static Static<std::vector<Ref<Animator>>> animators, newAnimators;
static Static<std::set<std::string>> unknownNames;

int Animator::StringToHash(std::string_view name) {
  // This is 32-bit FNV-1a. The cast to unsigned char keeps the result the same whether or not char
  // is signed, and the hash has to agree with those in the controller, which are what lookups
  // compare.
  std::uint32_t hash = 2166136261u;
  for (const char letter : name) hash = (hash ^ static_cast<unsigned char>(letter)) * 16777619u;
  return static_cast<int>(hash);
}

template <class Named>
static void Complain(const Animator& animator, std::string_view what, const Animator::Key& key,
                     const std::vector<Named>& known) {
  const std::string name = key.name.empty() ? Text(key.hash) : std::string(key.name);
  // Warns once for each controller, kind and name, so that a wrong name used in every frame
  // doesn't flood the log. A key known only by its hash is shown as a number, without a
  // suggestion.
  if (unknownNames->insert(Text(animator.controller.Id().slot, what, name)).second)
    Log::Warning(Text("The animator has no ", what, " named ", name,
                      key.name.empty() ? "" : Suggestion(name, known)),
                 &animator);
}

// ---- Parameters --------------------------------------------------------------------------------

/// The table, once everything that belongs to it is there.
const AnimatorController* Animator::Table() {
  const AnimatorController* table = controller.Get();
  if (bound_ == controller) return table;
  // Has to be set before Restart, which reads the new table from it.
  bound_ = controller;
  // The old pose is taken back first; otherwise the next targets would record it as their rest
  // values.
  for (AnimatedTarget& target : targets_) target.Write(target.rest);
  targets_.clear();
  Restart();
  return table;
}

void Animator::Restart() {
  parameters_.clear();
  layers_.clear();
  if (!bound_) return;
  for (const auto& parameter : bound_->Parameters()) parameters_.push_back(parameter.value);
  for (const auto& from : bound_->Layers()) {
    Layer& layer = layers_.emplace_back();
    layer.weight = from.weight;
    // With no state yet, Change reports only the entry and has nothing to fade from.
    layer.state = -1;
    Change(static_cast<int>(layers_.size()) - 1, from.start, 0, 0);
  }
}

int Animator::FindParameter(Key name) const {
  if (!controller) return -1;
  const auto& all = controller->Parameters();
  for (std::size_t i = 0; i < all.size(); ++i)
    if (all[i].hash == name.hash) return static_cast<int>(i);
  Complain(*this, "parameter", name, all);
  return -1;
}

void Animator::Set(Key name, float value) {
  if (!Table()) return;
  if (const int index = FindParameter(name); index >= 0) parameters_[index] = value;
}

float Animator::Get(Key name) const {
  const int index = FindParameter(name);
  if (index < 0) return 0;
  // Being const, this can't bind a new controller. Until Table has done so, parameters_ belongs to
  // the old one, and the new table's starting value is given.
  return bound_ == controller ? parameters_[index] : controller->Parameters()[index].value;
}

// ---- States ------------------------------------------------------------------------------------

void Animator::Change(int index, int state, double normalizedTime, float fade) {
  Layer& layer = layers_[index];
  const auto& states = bound_->Layers()[index].states;
  const auto notify = [&](int which, double time, bool enters) {
    for (const auto& behaviour : states[which].behaviours)
      notices_->push_back({this, bound_, behaviour, enters, index, which, time, time});
  };
  // Entering the present state again sets its time but sends no notices.
  if (layer.state != state) {
    if (layer.state >= 0) notify(layer.state, layer.time, false);
    notify(state, normalizedTime, true);
  }
  // Remembers the last state that had a clip, so that one without can keep its pose on the lowest
  // layer.
  if (layer.state >= 0 && states[layer.state].clip >= 0) {
    layer.held = layer.state;
    layer.heldTime = layer.time;
  }
  // The old state has to be saved before it is overwritten below. A change in the middle of a fade
  // drops the state that was fading out. With a fade of 0.25 s the speed is 4, so it is done after
  // 0.25 s.
  layer.before = fade > 0 ? layer.state : -1;
  layer.timeBefore = layer.time;
  layer.fade = fade > 0 ? 0 : 1;
  layer.fadeSpeed = fade > 0 ? 1 / fade : 0;
  layer.state = state;
  layer.time = normalizedTime;
  // Slightly before the start, so that an event at exactly that moment is still due.
  layer.seen = normalizedTime - 1e-5;
}

void Animator::Go(Key state, int layer, float normalizedTime, float fade) {
  if (!Table() || layer < 0 || layer >= static_cast<int>(layers_.size())) return;
  const auto& states = bound_->Layers()[layer].states;
  const auto found = std::find_if(states.begin(), states.end(),
                                  [&](const auto& it) { return it.hash == state.hash; });
  if (found == states.end()) return Complain(*this, "state", state, states);
  const int index = static_cast<int>(found - states.begin());
  // NaN means that no time was given: a state that already plays goes on, and another starts at 0.
  // Any real number restarts even the present state.
  if (std::isnan(normalizedTime)) {
    if (layers_[layer].state == index) return;
    normalizedTime = 0;
  }
  Change(layer, index, normalizedTime, fade);
}

AnimatorStateInfo Animator::Describe(int layer, int state, double time) const {
  const auto& it = bound_->Layers()[layer].states[state];
  return {it.name, it.hash, static_cast<float>(time), it.length};
}

AnimatorStateInfo Animator::GetCurrentState(int layer) const {
  if (!IsBound(layer)) return {};
  return Describe(layer, layers_[layer].state, layers_[layer].time);
}

bool Animator::IsInTransition(int layer) const {
  return IsBound(layer) && layers_[layer].before >= 0;
}

Ref<AnimationClip> Animator::GetCurrentClip(int layer) const {
  if (!IsBound(layer)) return {};
  const int clip = bound_->Layers()[layer].states[layers_[layer].state].clip;
  return clip >= 0 ? bound_->Clips()[clip].clip : nullptr;
}

float Animator::GetLayerWeight(int layer) const {
  return IsBound(layer) ? layers_[layer].weight : 0;
}

void Animator::SetLayerWeight(int layer, float weight) {
  if (Table() && IsBound(layer)) layers_[layer].weight = Mathf::Clamp01(weight);
}

// ---- Steps -------------------------------------------------------------------------------------

void Animator::OnEnable() {
  Table();
  if (!keepState && !wasDisabledAlone_) Restart();
  animators->push_back(this);
  newAnimators->push_back(this);
}

void Animator::OnDisable() {
  // If the object is still active, only this component was switched off, and OnEnable carries on
  // from the old state. If not, it starts anew unless keepState is set.
  wasDisabledAlone_ = gameObject->activeInHierarchy();
  std::erase(*animators, Ref<Animator>(this));
}

bool Animator::Fits(const AnimatorController::Transition& transition, const Layer& layer) const {
  using Condition = AnimatorController::Condition;
  // Time is in rounds and isn't wrapped, so with `after` at 0.9 a looping state fits from 0.9 on,
  // not just near the end of each round. Without conditions the time alone decides.
  return std::abs(layer.time) >= transition.after &&  // also when played backwards
         std::all_of(transition.when.begin(), transition.when.end(), [this](const Condition& it) {
           const float value = parameters_[it.parameter];
           switch (it.test) {
             case Condition::kTrue:
               return value != 0;
             case Condition::kFalse:
               return value == 0;
             case Condition::kGreater:
               return value > it.value;
             case Condition::kLess:
               return value < it.value;
             case Condition::kEqual:
               return value == it.value;
             case Condition::kOther:
               return value != it.value;
           }
           return false;
         });
}

void Animator::FollowTransitions(int index) {
  Layer& layer = layers_[index];
  if (layer.before >= 0) return;  // one at a time
  const auto& table = bound_->Layers()[index];
  const auto take = [&](const AnimatorController::Transition& way) {
    // Triggers are used up only by the transition that is taken; others stay set, also through a
    // fade, until one fits.
    for (const auto& condition : way.when)
      if (bound_->Parameters()[condition.parameter].isTrigger) parameters_[condition.parameter] = 0;
    Change(index, way.to, 0, way.fade);
  };
  // These go before the state's own transitions. Those to the present state are skipped, or a
  // lasting condition would restart it again and again.
  for (const auto& way : table.anywhere)
    if (way.to != layer.state && Fits(way, layer)) return take(way);
  for (const auto& way : table.states[layer.state].next)
    if (Fits(way, layer)) return take(way);
}

void Animator::StepLayer(int index, float seconds) {
  Layer& layer = layers_[index];
  const auto& states = bound_->Layers()[index].states;
  const auto rounds = [&](const AnimatorController::State& state) {
    // A state of 2 s at speed 1 gains 0.25 rounds in 0.5 s; a parameter may scale this further.
    const float factor = state.speedBy >= 0 ? parameters_[state.speedBy] : 1;
    return seconds * state.speed * factor / state.length;
  };
  layer.time += rounds(states[layer.state]);
  if (layer.before >= 0) {
    layer.timeBefore += rounds(states[layer.before]);
    // The fade runs forward even if the animator plays backwards, so that it ends. Once it does, a
    // new transition can start in this same step.
    layer.fade += layer.fadeSpeed * Mathf::Abs(seconds);
    if (layer.fade >= 1) layer.before = -1;
  }

  const int clip = states[layer.state].clip;
  // Queued before transitions are followed, so events passed just before a change still go out.
  // The state that is fading out sends none.
  if (clip >= 0 && !bound_->Clips()[clip].clip->events.empty())
    notices_->push_back({this, bound_, {}, false, index, layer.state, layer.time, layer.seen});
  layer.seen = layer.time;
  FollowTransitions(index);
}

void Animator::Overlay(const Layer& layer, int state, double time, Vector4* pose) const {
  // Finds the index from the address, so the layer has to be an element of layers_ and not a copy.
  const auto& states = bound_->Layers()[&layer - layers_.data()].states;
  // On the lowest layer a state without a clip shows the held one, frozen where it was left; on
  // higher layers it leaves the pose beneath as it is.
  if (states[state].clip < 0 && &layer == &layers_.front()) {
    state = layer.held;
    time = layer.heldTime;
  }
  if (state < 0 || states[state].clip < 0) return;
  const auto& [clip, places] = bound_->Clips()[states[state].clip];
  static std::vector<Vector4> values;
  values.resize(places.size());
  // Wrapped as a double before the cast, so that many rounds don't cost precision.
  time = clip->loop ? time - std::floor(time) : time;
  clip->Sample(static_cast<float>(time) * clip->length, values.data());
  // Only the values this clip moves are replaced; `places` leads from its order to that of the
  // whole table.
  for (std::size_t i = 0; i < places.size(); ++i) pose[places[i]] = values[i];
}

void Animator::Pose() {
  const auto& table = *bound_;
  // Binds on the first pose after Table has cleared the targets, before anything is written, so
  // that their rest values are the object's own.
  if (targets_.size() != table.Values().size())
    for (const AnimatedValue& value : table.Values()) targets_.emplace_back(value, *transform);

  // Shared by all animators, so that no frame allocates.
  static std::vector<Vector4> pose, before, now;
  const std::size_t count = targets_.size();
  pose.resize(count);
  // Starting from rest lets a value go back once no state moves it any more.
  for (std::size_t i = 0; i < count; ++i) pose[i] = targets_[i].rest;
  for (std::size_t index = 0; index < layers_.size(); ++index) {
    const Layer& layer = layers_[index];
    if (layer.weight <= 0) continue;
    if (layer.before < 0 && layer.weight >= 1) {
      Overlay(layer, layer.state, layer.time, pose.data());
      continue;
    }
    // Both sides of a fade start from the layers beneath, so a value that just one of the two
    // states moves fades to or from what lies there.
    now = before = pose;
    Overlay(layer, layer.state, layer.time, now.data());
    if (layer.before >= 0) Overlay(layer, layer.before, layer.timeBefore, before.data());
    for (std::size_t i = 0; i < count; ++i) {
      const auto property = targets_[i].property;
      if (layer.before >= 0) now[i] = BlendAnimated(property, before[i], now[i], layer.fade);
      // With 0 beneath, 10 before and 20 now, a fade of 0.5 gives 15, and a weight of 0.5 then
      // makes it 7.5.
      pose[i] = BlendAnimated(property, pose[i], now[i], layer.weight);
    }
  }
  for (std::size_t i = 0; i < count; ++i) targets_[i].Write(pose[i]);
}

void Animator::Send(const Notice& notice) {
  Animator* to = notice.to.Get();
  // An earlier notice may have destroyed the animator or changed its controller, and the indices
  // mean something only in the table they came from.
  if (!to || to->bound_ != notice.table || !to->IsBound(notice.layer)) return;
  const AnimatorStateInfo state = to->Describe(notice.layer, notice.state, notice.time);
  if (!notice.behaviour) {
    const int clip = to->bound_->Layers()[notice.layer].states[notice.state].clip;
    to->bound_->Clips()[clip].clip->SendEvents(*to, notice.seen, notice.time);
  } else if (notice.enters) {
    notice.behaviour->OnEnterState(*to, state, notice.layer);
  } else {
    notice.behaviour->OnExitState(*to, state, notice.layer);
  }
}

void Animator::Advance(float seconds) {
  if (!Table()) return;
  // At speed 0 neither time nor transitions move, but the pose is still written.
  for (std::size_t i = 0; i < layers_.size() && speed != 0; ++i)
    StepLayer(static_cast<int>(i), seconds * speed);
  Pose();
}

void Animator::AdvanceAll() {
  newAnimators->clear();
  for (Animator& animator : Alive(*animators)) {
    Log::Guard("Animator", &animator, [&] { animator.Advance(Time::deltaTime); });
  }
  // Only now, since they may change anything.
  std::vector<Notice> due;
  // Notices queued while these are sent land in the emptied list and wait for the next call, so
  // behaviours that keep changing states can't hold up the frame forever.
  due.swap(*notices_);
  for (const Notice& notice : due) {
    // Caught one by one, so that a failing behaviour doesn't cost the others their notices.
    try {
      Send(notice);
    } catch (...) {
      Log::Exception("Animator", notice.to.Get());
    }
  }
}

void Animator::ShowNewcomers() {
  const auto all = std::exchange(*newAnimators, {});
  // Poses without a step, so no time passes and no transition is followed; Table comes first
  // because the controller may have been changed since enabling.
  for (Animator& animator : Alive(all))
    if (animator.Table()) animator.Pose();
}

}  // namespace engine
