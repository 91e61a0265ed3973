/*
 * Lays sets of values over a component's own fields. The constructor puts the default profile last
 * and reads the data of profiles that have an asset; ReloadAll then writes from the last place to
 * the first, so a profile nearer the front overrides those behind it. `suppresses` holds places in
 * this list, so whoever moves a profile must renumber them.
 */
#include "halvorn/core/profiles/ParameterRegistry.h"

#include <algorithm>

#include "engine/base/AtStart.h"
#include "engine/base/Log.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/core/Words.h"

namespace halvorn {

RECORD(ParameterProfile, label, name, textAsset, suppresses, active)

static bool IsDefault(const ParameterProfile& profile) {
  return profile.name == ParameterWords::kDefaultProfile;
}

/// Whoever switches such a profile on would look for his mistake in its values.
static std::string WhyUnchanged(const Component& component) {
  const auto* owner = dynamic_cast<const FrameworkBehaviour*>(&component);
  if (!owner) return {};
  const int count = static_cast<int>(owner->profiles.size());
  for (const ParameterProfile& profile : owner->profiles) {
    // A profile without an asset can still suppress others, and the default one can take its
    // values from the component, so neither is reported.
    if (!profile.textAsset && profile.suppresses.empty() && !IsDefault(profile))
      return Text("The profile \"", profile.name, "\" changes nothing without a \"textAsset\"");
    for (const int index : profile.suppresses)
      if (index < 0 || index >= count)
        return Text("The profile \"", profile.name, "\" suppresses number ", index,
                    ", but they go from 0 to ", count - 1);
  }
  return {};
}
AT_START(AlsoCheck(&WhyUnchanged));

ParameterRegistry::ParameterRegistry(FrameworkBehaviour& owner)
    : owner_(owner), profiles_(owner.profiles) {
  // Must come first, because Find takes the last place for the default profile.
  EnsureDefaultProfile(owner);
  for (int i = 0; i < static_cast<int>(profiles_.size()); ++i) {
    ParameterProfile& profile = profiles_[i];
    // Find leads to one place for each name. A profile it doesn't lead back to shares its name
    // with another and can't be switched by it.
    if (Find(profile.name) != i)
      Log::Warning(Text(owner.Type().name, " has two profiles named ", profile.name), &owner);
    if (!profile.textAsset) continue;
    profile.data = {};
    profile.data.ReadFromAsset(*profile.textAsset);
  }
}

void ParameterRegistry::EnsureDefaultProfile(FrameworkBehaviour& owner) {
  std::vector<ParameterProfile>& profiles = owner.profiles;
  const auto found = std::find_if(profiles.begin(), profiles.end(), IsDefault);
  // Worked out before emplace_back, which makes `found` invalid.
  const int from = static_cast<int>(found - profiles.begin());
  if (found == profiles.end()) {
    profiles.emplace_back();
    profiles.back().label = owner.Type().name;
    profiles.back().name = ParameterWords::kDefaultProfile;
  } else {
    std::rotate(found, found + 1, profiles.end());
  }
  const int last = static_cast<int>(profiles.size()) - 1;
  // With the default profile moved from 1 to the end of four, 1 becomes 3, 2 becomes 1, 3 becomes
  // 2 and 0 stays. If it was just added, `from` equals `last` and valid numbers don't change.
  for (ParameterProfile& profile : profiles)  // places behind it have moved up
    for (int& index : profile.suppresses) index = index == from ? last : index - (index > from);

  ParameterProfile& own = profiles.back();
  // Takes what the fields hold now, so it must run before another profile is applied, or that
  // one's values would pass for the component's own.
  if (!own.textAsset) own.data.Capture(owner);
  own.active = true;
}

bool ParameterRegistry::HasDefaultProfile(const FrameworkBehaviour& owner) {
  return !owner.profiles.empty() && IsDefault(owner.profiles.back());
}

int ParameterRegistry::Find(std::string_view name) const {
  const int last = static_cast<int>(profiles_.size()) - 1;
  if (name == ParameterWords::kDefaultProfile) return last;
  for (int i = 0; i < last; ++i)
    if (profiles_[i].name == name) return i;
  return -1;
}

bool ParameterRegistry::IsProfileActive(std::string_view name) const {
  const int index = Find(name);
  return index >= 0 && profiles_[index].active;
}

bool ParameterRegistry::SetProfileActive(std::string_view name, bool active) {
  const int index = Find(name);
  if (index < 0) return false;
  if (!active && name == ParameterWords::kDefaultProfile) {
    Log::Warning("A component's own values can't be switched off", &owner_);
    // True means that the profile exists, not that anything has changed.
    return true;
  }
  profiles_[index].active = active;
  ReloadAll();
  owner_.OnParametersChanged();
  return true;
}

void ParameterRegistry::ResetToDefault() {
  for (ParameterProfile& profile : profiles_) profile.active = false;
  profiles_.back().active = true;
  ReloadAll();
}

void ParameterRegistry::ReloadAll() {
  const int last = static_cast<int>(profiles_.size()) - 1;
  // The default values go first, which brings back what a profile now switched off had
  // overwritten. If 0 and 1 both set a field, it ends with the value of 0.
  for (int i = last; i >= 0; --i) {
    const ParameterProfile& profile = profiles_[i];
    // The default profile counts even when another one suppresses it.
    const bool counts = i == last || (profile.active && profile.textAsset && !IsSuppressed(i));
    if (counts && profile.data.targetType) profile.data.Apply(&owner_);
  }
}

// An active profile suppresses others even if it is suppressed itself or has no asset.
bool ParameterRegistry::IsSuppressed(int index) const {
  return std::any_of(profiles_.begin(), profiles_.end(), [&](const ParameterProfile& other) {
    return other.active && std::count(other.suppresses.begin(), other.suppresses.end(), index);
  });
}

}  // namespace halvorn
