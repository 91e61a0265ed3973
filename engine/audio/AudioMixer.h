#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/scene/Object.h"

namespace engine {

/// A named control in decibels: 0 leaves a bus as it is, -80 silences it.
struct MixerParameter {
  std::string bus;
  float decibels = 0;
};

/// The game's volume controls for sounds that play through audio sources.
class AudioMixer : public Asset {
 public:
  std::map<std::string, MixerParameter> parameters;

  /// False, and `decibels` untouched, when there is no such control.
  bool GetFloat(std::string_view name, float& decibels) const;
  bool SetFloat(std::string_view name, float decibels);

  void OnLoaded() override;

  TYPE(AudioMixer, Asset)
};

}  // namespace engine
