#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// How finely light in the air is worked out; `assets/settings/VolumetricFeatureSettings.asset`.
class VolumetricFeatureSettings : public SingletonAsset<VolumetricFeatureSettings> {
 public:
  // What lies on a look is known in four slices, and in four more for each level.
  int featureValue3 = 2;  ///< the level of dense air with a shape, 0 to 2
  int featureValue4 = 1;  ///< that of light, 0 or 1
  /// What beams and the sun's light go without, by the words of `beams/lamp.shader`: "NOISE",
  /// "HEIGHT", "COOKIE".
  std::vector<std::string> featureSwitches;

  bool Has(std::string_view feature) const;
  /// Whether the switches have changed since this was asked last.
  bool HasChanged();

 private:
  std::vector<std::string> lastSwitches_;

  TYPE(VolumetricFeatureSettings, SingletonAsset<VolumetricFeatureSettings>)
};

}  // namespace halvorn
