/*
 * Turns decibels into factors for the buses: loading an asset applies its controls, and SetFloat
 * changes one and applies it at once.
 */
#include "engine/audio/AudioMixer.h"

#include <cmath>

#include "engine/audio/Bus.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

RECORD(MixerParameter, bus, decibels)
DESCRIBE(AudioMixer, FIELDS(parameters))

AT_START(Resources::Keep<AudioMixer>("shared", "mixer"));

static void Apply(const std::string& name, const MixerParameter& parameter) {
  // -20 dB gives 0.1. From -80 down it is exactly 0, where the formula would still leave 0.0001.
  const float volume = parameter.decibels > -80 ? std::pow(10.f, parameter.decibels / 20) : 0;
  // The control's name marks the factor, so two controls on one bus multiply instead of replacing
  // each other.
  Bus::SetVolume(parameter.bus, name, volume);
}

bool AudioMixer::GetFloat(std::string_view name, float& decibels) const {
  const auto found = parameters.find(std::string(name));
  if (found == parameters.end()) return false;
  decibels = found->second.decibels;
  return true;
}

bool AudioMixer::SetFloat(std::string_view name, float decibels) {
  const auto found = parameters.find(std::string(name));
  if (found == parameters.end()) return false;
  found->second.decibels = decibels;
  Apply(found->first, found->second);
  return true;
}

void AudioMixer::OnLoaded() {
  for (const auto& [name, parameter] : parameters) Apply(name, parameter);
}

}  // namespace engine
