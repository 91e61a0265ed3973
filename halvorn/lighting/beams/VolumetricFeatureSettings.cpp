/*
 * Treats the switches as what is left out: a feature counts as present unless its word is listed.
 * HasChanged also stores the present list, so asking again at once gives false.
 */
#include "halvorn/lighting/beams/VolumetricFeatureSettings.h"

#include <algorithm>
#include <utility>

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(VolumetricFeatureSettings, FIELDS(featureValue3, featureValue4, featureSwitches))

bool VolumetricFeatureSettings::Has(std::string_view feature) const {
  return std::ranges::count(featureSwitches, feature) == 0;
}

bool VolumetricFeatureSettings::HasChanged() {
  return std::exchange(lastSwitches_, featureSwitches) != featureSwitches;
}

}  // namespace halvorn
