/*
 * Turns posted events into playing sounds by looking up their actions in the loaded banks and
 * starting, ending, pausing or re-mixing sounds on the Mixer. A post runs its actions at once or
 * parks them until Advance finds their delay used up. A started sound lives on as an Emission, and
 * the calls that stop or pause it merely set targets and speeds there. Advance then moves the
 * fades, recomputes what is heard and drops what has ended, so it has to run once a frame. States
 * and parameters are remembered as well as applied, so that a bank loaded later can follow them.
 */
#include "engine/audio/SoundEngine.h"

#include <algorithm>
#include <set>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/audio/SoundBank.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"

namespace engine {

ENUM(SoundResult, Success, Failed, FileNotFound, BankAlreadyLoaded)
RECORD(SoundAction, play, volume, pitch, loop, reach, near, bus, state, set, stop, pause, resume,
       everywhere, delay, fade)
DESCRIBE(SoundBank, FIELDS(events, states, fades, parameters))

AT_START(Resources::Keep<SoundBank>("shared", "bank"));

namespace {

constexpr float kStateFade = 1.5f;  ///< seconds that a change of state takes, if no bank says it
constexpr float kLostFade = 0.2f;   ///< seconds in which a sound ends that has lost its object
constexpr float kLowest = 0.5f;     ///< pitch in slow motion; small speakers play nothing lower

/// A sound that an event has started.
struct Emission {
  // state is a condition such as "Music/Fight", checked again by Holds on each GoOn; it is not a
  // state that this sound sets.
  std::string event, bus, state;
  Ref<GameObject> on;
  bool placed = false;  ///< heard from a place
  Vector3 place;
  float reach = 0, near = 0, volume = 1, pitch = 1;
  bool loop = false, paused = false, ends = false;
  bool warns = false;               ///< and so waits while the game stands
  float fade = 1, fadeSpeed = 0;    ///< 0 to 1, and how fast it goes up, or down when it ends
  float still = 0, stillSpeed = 0;  ///< the same for pauses: 1 stands still
  // Follows the condition in state. At 0 the sound is silent but its clock runs on, so it comes
  // back further along rather than from its start.
  float stateFade = 1;
  bool isHidden = false;
  float hidden = 0, nextLook = 0;  ///< by a wall; looked at now and then
  Sound sound;
};

/// An action whose time has yet to come.
struct Delayed {
  float left;
  std::string event;
  SoundAction action;
  Ref<GameObject> on;
};

// What the whole engine shares. The order of banks counts: Find takes an event from the first that
// has it, while ApplyState lets later banks override earlier ones.
struct State {
  std::vector<Ref<SoundBank>> banks;
  std::map<std::string, std::string> states;
  std::map<std::string, float> parameters;
  std::vector<Emission> emissions;
  std::vector<Delayed> delayed;
  std::map<std::string, Ref<AudioClip>> lastPlayed;  ///< by event
  // Events already warned about, so that a post repeated every frame is logged once.
  std::set<std::string> unknown;
  // Holds on to the samples of the event prepared last, until the next Prepare.
  std::vector<std::shared_ptr<const AudioSamples>> prepared;
  RandomStream random;
  float pace = 1;  ///< pitch of what happens in the world: it goes down with the game's own time
};
Static<State> engineState;
// The innermost living capture; outer_ leads from it to those around it.
SoundCapture* capture;

// An empty pattern fits just an empty name, so an action without stop, pause or resume leaves
// named sounds alone. "Music*" fits "Music" and "MusicFight"; a lone "*" fits everything.
bool Matches(std::string_view event, std::string_view pattern) {
  if (!pattern.ends_with('*')) return event == pattern;
  pattern.remove_suffix(1);
  return event.starts_with(pattern);
}

/// None when no bank knows it.
const std::vector<SoundAction>* Find(const std::string& event) {
  // The result points into the bank's own map, so it must not be kept beyond the bank.
  for (const SoundBank& bank : Alive(engineState->banks))
    if (const auto found = bank.events.find(event); found != bank.events.end())
      return &found->second;
  return nullptr;
}

std::string MeantEvent(const std::string& event) {
  std::vector<std::string> known;
  for (const SoundBank& bank : Alive(engineState->banks))
    for (const auto& [name, actions] : bank.events) known.push_back(name);
  return Suggestion(event, known);
}

/// "Music/Fight" holds while the group Music is in Fight; nothing always holds.
bool Holds(const std::string& condition) {
  // A condition without a slash counts as nothing and holds. A group that was never set holds in
  // none of its states.
  const std::size_t slash = condition.find('/');
  if (slash == condition.npos) return true;
  const auto found = engineState->states.find(condition.substr(0, slash));
  return found != engineState->states.end() && condition.substr(slash + 1) == found->second;
}

// Doesn't remove the sound; GoOn stops it once fade reaches 0. A second call can hasten an end but
// not slow it: with 2 seconds the speed is 0.5, a later call with 0.2 raises it to 5, and the
// reverse order stays at 5. The first call replaces the speed of a fade-in that may still be
// running.
void End(Emission& it, float seconds) {
  const float speed = seconds > 0 ? 1 / seconds : 0;
  it.fadeSpeed = it.ends ? Mathf::Max(it.fadeSpeed, speed) : speed;
  it.ends = true;
  if (seconds <= 0 || it.still >= 1) it.fade = 0;  // what stands still has fallen silent already
}

// Works out volume, sides and pitch from the emission as it is now; changes nothing in it, so Play
// can also use it to measure a sound before it starts.
Hearing Listen(const Emission& it) {
  Hearing hearing;
  float volume = it.volume * it.fade * (1 - it.still) * it.stateFade * Bus::Volume(it.bus, it.loop);
  if (it.placed) {
    // Placed sounds have a reach and a near above 0, so neither division meets a zero. With reach
    // 40 and near 40 / 15, about 2.67, a distance of 20 gives 2.67 / 20 * (1 - 0.25), about 0.1.
    // From 40 on, share is 1 and the volume 0.
    const float distance = Vector3::Distance(it.place, Ears::Now().position);
    const float share = Mathf::Min(1.f, distance / it.reach);
    volume *= it.near / Mathf::Max(distance, it.near) * (1 - share * share);
    Ears::Now().Place(it.place, volume, 1, it.near, it.hidden, hearing);
  } else {
    hearing.left = hearing.right = volume;
  }
  // Slow motion lowers just what has a place in the world; sounds without one, and warnings, keep
  // their pitch.
  const float pace = it.placed && !it.warns ? engineState->pace : 1;
  // During the fade of a pause the sound runs on at its pitch; it is held when still reaches 1,
  // and so can go on from there when resumed.
  hearing.pitch = it.still < 1 ? it.pitch * pace : 0;
  hearing.loop = it.loop;
  hearing.isMusic = it.bus == "Music";
  return hearing;
}

// Needs at least one clip. If the draw hits the last one, the next in the list is taken: of 3
// clips with index 2 drawn twice, the second time gives (2 + 1) % 3 = 0. The memory is by event,
// shared by its actions and by all objects.
Ref<AudioClip> Choose(const std::string& event, const std::vector<Ref<AudioClip>>& clips) {
  Ref<AudioClip>& last = engineState->lastPlayed[event];
  const int count = static_cast<int>(clips.size());
  int index = engineState->random.Range(0, count);
  if (count > 1 && clips[index] == last) index = (index + 1) % count;
  return last = clips[index];
}

// Fills in an emission, starts its sound and hands it to the list that GoOn works through. The
// order matters, as Listen reads the fields set before it.
void Play(const std::string& event, const SoundAction& action, Ref<GameObject> on) {
  const Ref<AudioClip> clip = Choose(event, action.play);
  if (!clip) return;
  Emission it;
  it.event = event;
  it.bus = action.bus;
  it.state = action.state;
  it.on = on;
  it.placed = on && action.reach > 0;
  if (it.placed) it.place = on->transform->Position();
  // Starts at the final value, so that a sound behind a wall is muffled from its first moment
  // instead of gliding there.
  if (it.placed) it.hidden = it.isHidden = Ears::IsHidden(it.place, on->transform);
  it.reach = action.reach;
  it.near = action.near > 0 ? action.near : action.reach / 15;
  it.volume = action.volume;
  it.pitch = engineState->random.Range(action.pitch.x, action.pitch.y);
  it.loop = action.loop;
  it.fade = action.fade > 0 ? 0 : 1;
  it.fadeSpeed = action.fade > 0 ? 1 / action.fade : 0;
  it.stateFade = Holds(it.state) ? 1 : 0;
  // Loops are left out of the crowd. The factor is measured on the louder side and stays for the
  // sound's whole life, as volume isn't written again.
  if (const Hearing heard = Listen(it); !it.loop)
    it.volume *= clip->JoinCrowd(Mathf::Max(heard.left, heard.right));
  const auto take = clip->Take(engineState->random.Range(0, clip->Takes()));
  // Must be set before the Listen below, which leaves the pitch of warnings alone in slow motion.
  it.warns = take && take->isWarning;
  it.sound = Mixer::Start(take, Listen(it));
  engineState->emissions.push_back(std::move(it));
}

// GoOn does the gliding. Without a fade the speed is 0 and would never get there, so still is set
// directly.
void Pause(Emission& it, bool paused, float seconds) {
  it.paused = paused;
  it.stillSpeed = seconds > 0 ? 1 / seconds : 0;
  if (seconds <= 0) it.still = paused ? 1 : 0;
}

// Carries out one action whose time has come: first what it does to running and waiting sounds,
// then the state, then its own sound.
void Do(const std::string& event, const SoundAction& action, Ref<GameObject> on) {
  for (Emission& it : engineState->emissions) {
    // Without everywhere, an action posted on no object touches just the sounds that have none.
    if (!action.everywhere && it.on != on) continue;
    if (Matches(it.event, action.stop)) End(it, action.fade);
    if (Matches(it.event, action.pause)) Pause(it, true, action.fade);
    if (Matches(it.event, action.resume)) Pause(it, false, action.fade);
  }
  // A stop also calls off actions still waiting for their delay. This changes the list of delayed
  // ones, so Do must not be called while that list is being walked.
  std::erase_if(engineState->delayed, [&](const Delayed& it) {
    return (action.everywhere || it.on == on) && Matches(it.event, action.stop);
  });
  // Comes before Play, so that a sound which waits for this very state starts audible.
  if (const std::size_t slash = action.set.find('/'); slash != action.set.npos)
    SoundEngine::SetState(action.set.substr(0, slash), action.set.substr(slash + 1));
  // Comes last, so that an action can stop "Step*" and play as "StepLoud" without ending its own
  // new sound. Play also adds to emissions, which would upset the loop above.
  if (!action.play.empty()) Play(event, action, on);
}

/// What banks know by name.
struct BankNames {
  using Names = std::vector<std::string>;
  Names events;
  Names set, awaited;  ///< states, "Group/State"; both hold those that buses follow

  // Adds to what is there, so one BankNames can gather several banks.
  void Add(const SoundBank& bank) {
    for (const auto& [group, states] : bank.states)
      for (const auto& [state, volumes] : states)
        for (Names* names : {&set, &awaited}) names->push_back(Text(group, '/', state));
    for (const auto& [event, actions] : bank.events) {
      events.push_back(event);
      for (const SoundAction& action : actions) {
        if (!action.set.empty()) set.push_back(action.set);
        if (!action.state.empty()) awaited.push_back(action.state);
      }
    }
  }
};

/// Those that a slider turns down.
std::vector<std::string> KnownBuses() {
  // Filled from the parameters of loaded banks; empty as long as none of them names a slider.
  std::vector<std::string> buses;
  for (const SoundBank& bank : Alive(engineState->banks))
    for (const auto& [parameter, bus] : bank.parameters) buses.push_back(bus);
  return buses;
}

/// What is wrong with a source that no slider turns down.
std::string WhyTooLoud(const Component& component) {
  // Components other than sources, and sources when no slider is known, yield no complaint.
  const auto* source = dynamic_cast<const AudioSource*>(&component);
  const auto buses = source ? KnownBuses() : std::vector<std::string>();
  if (buses.empty() || std::ranges::count(buses, source->bus)) return {};
  return Text("There is no bus \"", source->bus, '"', Suggestion(source->bus, buses));
}
AT_START(AlsoCheck(&WhyTooLoud));

/// Finds slips that would only show as a sound which is never heard, never ends, or which no slider
/// turns down.
class SlipFinder {
 public:
  // Reads the known buses once, here, so the bank must already be among the loaded ones for its
  // own sliders to count.
  explicit SlipFinder(const SoundBank& bank) : bank_(bank), buses_(KnownBuses()) { own_.Add(bank); }

  // The lists cross over: a state that a sound waits for must be set somewhere, and a state that
  // is set must be awaited somewhere.
  void LookAt(const std::string& event, const SoundAction& action) {
    if (action.play.empty() && (action.stop + action.pause + action.resume + action.set).empty())
      Resources::TellFault(bank_, event, Text(event, " needs something to play or to stop"));
    constexpr float kMost = 4;
    if (action.volume > kMost || Mathf::Max(action.pitch.x, action.pitch.y) > kMost)
      Resources::TellFault(
          bank_, event,
          Text(event, " is far too loud or high: with 1 its volume and pitch stay as they are"));
    LookForBus(action.bus);
    for (const std::string& name : {action.stop, action.pause, action.resume})
      LookFor("sound event", name, &BankNames::events);
    LookFor("sound state", action.state, &BankNames::set);
    LookFor("sound state", action.set, &BankNames::awaited);
  }

  void LookForBus(const std::string& name) const {
    if (!buses_.empty() && !IsIn(buses_, name)) Tell("bus", name, buses_);
  }

 private:
  using Names = BankNames::Names;

  // Looks in the bank itself first. Only a name missing there has all banks read, once; an empty
  // list of events marks that this hasn't happened yet.
  void LookFor(const char* what, const std::string& name, Names BankNames::*list) {
    if (name.empty() || IsIn(own_.*list, name)) return;
    if (all_.events.empty())
      for (const Ref<SoundBank>& each : Resources::LoadAll<SoundBank>()) all_.Add(*each);
    if (!IsIn(all_.*list, name)) Tell(what, name, all_.*list);
  }
  // The name looked for serves as the pattern, so "Music*" is known as soon as one entry begins
  // with Music.
  static bool IsIn(const Names& known, const std::string& name) {
    return std::ranges::any_of(known, [&](const auto& each) { return Matches(each, name); });
  }
  void Tell(const char* what, const std::string& name, const Names& known) const {
    Resources::TellFault(bank_, name,
                         Text("There is no ", what, " \"", name, '"', Suggestion(name, known)));
  }

  const SoundBank& bank_;
  const Names buses_;
  BankNames own_, all_;  ///< also of banks that come later, which are only read if need be
};

void TellOfSlips(const SoundBank& bank) {
  SlipFinder slips(bank);
  // Bus names here may carry the mark Bus::kLoops; the part before it is what gets checked.
  // Without the mark, find gives npos and substr keeps the whole name.
  for (const auto& [group, states] : bank.states)
    for (const auto& [state, volumes] : states)
      for (const auto& [bus, volume] : volumes)
        slips.LookForBus(bus.substr(0, bus.find(Bus::kLoops)));
  for (const auto& [event, actions] : bank.events)
    for (const SoundAction& action : actions) slips.LookAt(event, action);
}

/// What the group's state does to buses; those that only its other states touch are let go.
void ApplyState(const std::string& group, const std::string& state) {
  // Buses named by the group's other states get 1 unless the new state names them too. If Fight
  // sets Voices to 0.5 and Calm sets Effects to 0.3, entering Fight gives Voices 0.5 and Effects
  // 1. The order of states doesn't matter, because try_emplace leaves a value that is already
  // there.
  std::map<std::string, float> volumes;
  float fade = kStateFade;
  for (const SoundBank& bank : Alive(engineState->banks)) {
    if (const auto own = bank.fades.find(group); own != bank.fades.end()) fade = own->second;
    const auto found = bank.states.find(group);
    if (found == bank.states.end()) continue;
    for (const auto& [name, buses] : found->second)
      for (const auto& [bus, volume] : buses)
        if (name == state)
          volumes[bus] = volume;
        else
          volumes.try_emplace(bus, 1.f);
  }
  for (const auto& [bus, volume] : volumes) Bus::SetVolume(bus, group, volume, fade);
}

// Half way, 50, gives 0.5 * 0.5 = 0.25. Values outside 0 to 100 count as the nearer end.
void ApplyParameter(const std::string& name, float value) {
  const float share = Mathf::Clamp01(value / 100);
  for (const SoundBank& bank : Alive(engineState->banks))
    if (const auto found = bank.parameters.find(name); found != bank.parameters.end())
      Bus::SetVolume(found->second, name, share * share);  // sounds even to the ear
}

/// Whether it ends with its object: it would go on for ever, or tells of what doesn't come any
/// more.
bool EndsWithObject(const Emission& it) { return it.loop || it.paused || it.warns; }

/// False when it has ended.
bool GoOn(Emission& it, float seconds) {
  // Once the object is gone, the sound stays at the last place it was seen.
  if (it.placed && it.on) it.place = it.on->transform->Position();
  if (it.placed && (it.nextLook -= seconds) <= 0) {
    it.nextLook = 0.2f;
    it.isHidden = Ears::IsHidden(it.place, it.on ? &*it.on->transform : nullptr);
  }
  // The flag counts as 0 or 1, so getting muffled or clear takes a fifth of a second.
  it.hidden = Mathf::MoveTowards(it.hidden, it.isHidden, seconds * 5);
  // Catches objects that vanished without Unregister.
  if (it.on.IsLost() && EndsWithObject(it) && !it.ends) End(it, kLostFade);
  it.fade = Mathf::MoveTowards(it.fade, it.ends ? 0 : 1, it.fadeSpeed * seconds);
  it.still = Mathf::MoveTowards(it.still, it.paused ? 1 : 0, it.stillSpeed * seconds);
  it.stateFade = Mathf::MoveTowards(it.stateFade, Holds(it.state) ? 1 : 0, seconds / kStateFade);
  // After the stop IsPlaying is false, and Advance drops the emission. One-shots that simply ran
  // out leave the same way.
  if (it.ends && it.fade <= 0) Mixer::Stop(it.sound);
  Mixer::Set(it.sound, Listen(it));
  return Mixer::IsPlaying(it.sound);
}

}  // namespace

// A bank with an event name already taken is still loaded; the error tells that its version stays
// unheard, as Find stops at the earlier bank.
SoundResult SoundEngine::LoadBank(std::string_view name) {
  const Ref<SoundBank> bank = Resources::Load<SoundBank>(name);
  if (!bank) return SoundResult::FileNotFound;
  auto& banks = engineState->banks;
  if (std::find(banks.begin(), banks.end(), bank) != banks.end())
    return SoundResult::BankAlreadyLoaded;
  for (const auto& [event, actions] : bank->events)
    for (const SoundBank& other : Alive(banks))
      if (other.events.contains(event))
        Log::Error(Text("The sound event ", event, " is never heard: ", other.Path(),
                        ".bank has one of that name"),
                   bank.Get());
  // Has to follow the search for doubles, or the bank would clash with itself, and precede the
  // rest, which reads the list of loaded banks.
  banks.push_back(bank);
  TellOfSlips(*bank);
  // States and parameters may have been set before this bank came; its buses catch up here.
  for (const auto& [group, state] : engineState->states) ApplyState(group, state);
  for (const auto& [parameter, value] : engineState->parameters) ApplyParameter(parameter, value);
  return SoundResult::Success;
}

// Empty means no complaint. That includes the case where some bank is broken, since the event
// might be in that one.
std::string SoundEngine::WhyNone(std::string_view event) {
  const std::string name(event);
  if (Find(name)) return {};
  BankNames all;  // some are only loaded with what needs them
  for (const Ref<SoundBank>& bank : Resources::LoadAll<SoundBank>()) all.Add(*bank);
  if (std::ranges::count(all.events, name) || Resources::IsAnyBroken(typeid(SoundBank))) return {};
  return Text("There is no sound event \"", name, '"', Suggestion(name, all.events));
}

// Gets just the first take of each clip ready, and does nothing more than let go of the earlier
// ones when there is no device.
void SoundEngine::Prepare(std::string_view event) {
  engineState->prepared.clear();
  const auto actions = Mixer::HasDevice() ? Find(std::string(event)) : nullptr;
  if (!actions) return;
  for (const SoundAction& action : *actions)
    for (const AudioClip& clip : Alive(action.play))
      if (const auto samples = clip.Take(0)) {
        samples->Prepare();
        engineState->prepared.push_back(samples);
      }
}

void SoundEngine::PostEvent(std::string_view event, Ref<GameObject> on) {
  const std::string name(event);
  // Recorded before the checks below, so captures also see posts that come to nothing.
  for (SoundCapture* it = capture; it; it = it->outer_)
    it->posts_.push_back({name, on, Time::time});
  if (on.IsLost()) return;

  const auto actions = Find(name);
  if (!actions) {
    // With no bank loaded at all, silence is expected and nothing is logged.
    if (!engineState->banks.empty() && engineState->unknown.insert(name).second)
      Log::Warning(Text("No sound bank knows the event ", name, MeantEvent(name)), on.Get());
    return;
  }
  for (const SoundAction& action : *actions) {
    // The action is copied, so the wait doesn't depend on the bank's table.
    if (action.delay > 0)
      engineState->delayed.push_back({action.delay, name, action, on});
    else
      Do(name, action, on);
  }
}

void SoundEngine::SetState(std::string_view group, std::string_view state) {
  const std::string name(group);
  for (SoundCapture* it = capture; it; it = it->outer_)
    it->states_.push_back(Text(group, "/", state));
  // Kept for Holds, which running sounds ask in GoOn, and for banks loaded later.
  engineState->states[name] = state;
  ApplyState(name, std::string(state));
}

void SoundEngine::SetParameter(std::string_view name, float value) {
  const std::string key(name);
  engineState->parameters[key] = value;
  ApplyParameter(key, value);
}

// Sets the fades to 0; the Mixer hears of it at the next Advance. Waiting actions go at once.
void SoundEngine::StopAll(Ref<GameObject> on) {
  for (Emission& it : engineState->emissions)
    if (it.on == on) End(it, 0);
  std::erase_if(engineState->delayed, [on](const Delayed& it) { return it.on == on; });
}

// Takes a pattern, so "Music*" spares a whole family of events.
void SoundEngine::StopAllBut(std::string_view events) {
  for (Emission& it : engineState->emissions)
    if (!Matches(it.event, events)) End(it, 0);
  std::erase_if(engineState->delayed,
                [&](const Delayed& it) { return !Matches(it.event, events); });
}

void SoundEngine::StopWarnings(Ref<GameObject> on) {
  for (Emission& it : engineState->emissions)
    if (it.on == on && it.warns) End(it, kLostFade);
}

// One-shots play out from their last place. Clearing the reference first keeps GoOn from asking
// the object for its transform.
void SoundEngine::Unregister(Ref<GameObject> object) {
  for (Emission& it : engineState->emissions) {
    if (it.on != object) continue;
    it.on = {};
    if (EndsWithObject(it)) End(it, kLostFade);
  }
}

// Compares the exact name, not a pattern. Without an object it asks about all of them, and a sound
// that is fading out counts as ended.
bool SoundEngine::IsPlaying(std::string_view event, Ref<GameObject> on) {
  return std::any_of(
      engineState->emissions.begin(), engineState->emissions.end(), [&](const Emission& it) {
        return it.event == event && !it.ends && (!on || it.on == on) && Mixer::IsPlaying(it.sound);
      });
}

bool SoundEngine::Warns(const Transform& object) {
  // Includes warnings on objects below this one in the hierarchy.
  const auto warns = [&](const Emission& it) {
    return it.warns && !it.ends && it.on && it.on->transform->IsChildOf(object) &&
           Mixer::IsPlaying(it.sound);
  };
  return std::ranges::any_of(engineState->emissions, warns) || AudioSource::Warns(object);
}

void SoundEngine::Advance(float seconds) {
  // Moves by 3 a second: from 1 to the lowest 0.5 takes about 0.17 seconds. A time scale of 0.2 is
  // held at 0.5.
  if (Time::timeScale > 0)  // in a pause it stays as it was
    engineState->pace = Mathf::MoveTowards(
        engineState->pace, Mathf::Clamp(Time::timeScale, kLowest, 1.f), seconds * 3);
  // Due actions are copied out and erased before they run, because Do may itself erase from
  // delayed.
  std::vector<Delayed> due;
  for (Delayed& it : engineState->delayed)
    if ((it.left -= seconds) <= 0) due.push_back(it);
  std::erase_if(engineState->delayed, [](const Delayed& it) { return it.left <= 0; });
  for (const Delayed& it : due)
    if (!it.on.IsLost()) Do(it.event, it.action, it.on);
  // Runs after the due actions, so that sounds they started or ended are brought up to date in the
  // same call.
  std::erase_if(engineState->emissions, [seconds](Emission& it) { return !GoOn(it, seconds); });
}

// Captures form a stack through outer_, so they must end in the reverse order of their making; a
// scoped variable ensures that.
SoundCapture::SoundCapture() : outer_(std::exchange(capture, this)) {}
SoundCapture::~SoundCapture() { capture = outer_; }

std::vector<std::string> SoundCapture::Events() const {
  std::vector<std::string> events;
  for (const Post& post : posts_) events.push_back(post.event);
  return events;
}

}  // namespace engine
