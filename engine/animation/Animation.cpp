/*
 * Plays one clip at a time, found by name, and can fade into it from the pose its targets had at
 * the start. CrossFade binds the clip's values to targets; Advance then moves the normalized time,
 * samples the clip, writes the pose and sends the events it passed. Enabled components stand in a
 * static list for AdvanceAll, and those that start by themselves also in a second one for
 * ShowNewcomers.
 */
#include "engine/animation/Animation.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(Animation, FIELDS(clip, clips, playAutomatically, speed), ALIAS(Play, PlayClip),
         CALLS(Stop))

static Static<std::vector<Ref<Animation>>> animations, newcomers;

/// The state of a clip by name, or by the last part of its path; without a name, of `clip`.
int Animation::Find(std::string_view name) {
  const auto matches = [&](const Ref<AnimationClip>& it) {
    if (!it) return false;
    if (name.empty()) return it == clip;
    const std::string path = Resources::NameOf(*it);
    return it->Name() == name || path == name || path.ends_with("/" + std::string(name));
  };
  // States made earlier come first, so a clip keeps its speed and time between plays; a new state
  // is added only on first use.
  for (std::size_t i = 0; i < states_.size(); ++i)
    if (matches(states_[i].clip)) return static_cast<int>(i);
  const auto listed = std::find_if(clips.begin(), clips.end(), matches);
  if (listed == clips.end() && !matches(clip)) return -1;
  states_.push_back({listed != clips.end() ? *listed : clip});
  return static_cast<int>(states_.size()) - 1;
}

AnimationState& Animation::State(std::string_view name) {
  const int index = Find(name);
  if (index < 0) throw std::invalid_argument(Text("No animation clip named ", name));
  return states_[index];
}

void Animation::Play(std::string_view name) { CrossFade(name, 0); }

void Animation::CrossFade(std::string_view name, float seconds) {
  const int index = Find(name);
  if (index < 0) return Log::Warning(Text("No animation clip named ", name), this);
  if (index != playing_) {
    targets_.clear();
    from_.clear();
    for (const AnimatedValue& value : states_[index].clip->Values()) {
      // The target reads its present value as it is made, so a fade can also start in the middle
      // of another clip.
      targets_.emplace_back(value, *transform);
      from_.push_back(targets_.back().rest);
    }
    fade_ = seconds > 0 ? 0 : 1;
    fadeSpeed_ = seconds > 0 ? 1 / seconds : 0;
  }
  playing_ = index;
}

void Animation::Stop() {
  if (playing_ >= 0) states_[playing_].normalizedTime = 0;
  playing_ = -1;
}

void Animation::OnEnable() {
  animations->push_back(this);
  if (!playAutomatically || !clip) return;
  Play();
  newcomers->push_back(this);
}

/// What is switched off in the middle of a clip has done with it when it comes back.
void Animation::OnDisable() {
  // A clip that doesn't loop jumps to its end, or to its start if it runs backwards. This has to
  // come before Stop, which forgets what was playing.
  if (playing_ >= 0) {
    const AnimationState& state = states_[playing_];
    fade_ = 1;
    if (state.clip && !state.clip->loop)
      Show(*state.clip, state.speed < 0 ? 0 : state.clip->length);
  }
  Stop();
  std::erase(*animations, Ref<Animation>(this));
}

void Animation::Show(const AnimationClip& moving, float time) {
  static std::vector<Vector4> pose;
  pose.resize(targets_.size());
  moving.Sample(time, pose.data());
  for (std::size_t i = 0; i < targets_.size(); ++i)
    targets_[i].Write(fade_ < 1 ? BlendAnimated(targets_[i].property, from_[i], pose[i], fade_)
                                : pose[i]);
}

void Animation::Advance(float seconds) {
  if (playing_ < 0) return;
  AnimationState& state = states_[playing_];
  if (!state.clip) return Stop();  // destroyed while it played
  const AnimationClip& moving = *state.clip;
  const float before = state.normalizedTime;
  const float time = state.normalizedTime += seconds * state.speed / moving.length;
  const bool over = !moving.loop && (state.speed < 0 ? time <= 0 : time >= 1);

  fade_ = Mathf::Min(1.f, fade_ + fadeSpeed_ * seconds);
  // A looping time of 2.25 shows the clip at 0.25 of its length, and -0.25 shows it at 0.75.
  // Without a loop, Sample holds the first or last pose.
  Show(moving, (moving.loop ? time - std::floor(time) : time) * moving.length);
  // Stops before the events go out, so that an event may start another clip without having it
  // stopped again here.
  if (over) Stop();
  // The start is moved a little below 0 because events at exactly the first moment given don't
  // count; one at 0 s would be lost. Playing backwards sends none.
  if (time > before) moving.SendEvents(*this, before > 0 ? before : -1e-5f, time);
}

void Animation::AdvanceAll() {
  Scratch<std::vector<Ref<Animation>>> all;
  *all = *animations;  // events may change the list
  newcomers->clear();
  for (Animation& animation : Alive(*all)) animation.Advance(Time::deltaTime * animation.speed);
}

void Animation::ShowNewcomers() {
  const auto all = std::exchange(*newcomers, {});
  for (Animation& animation : Alive(all)) animation.Advance(0);
}

}  // namespace engine
