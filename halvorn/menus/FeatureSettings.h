#pragma once

#include <string>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// Which parts of the game this build has; `assets/settings/FeatureSettings.asset`.
class FeatureSettings : public SingletonAsset<FeatureSettings> {
 public:
  bool asksForFeedback = false;   ///< greets players, and asks what they think when they leave
  bool hidesGreatLevels = false;  ///< no level is about a great machine
  bool skipsIntroduction = true;  ///< new players begin as all others do
  bool skipsFilm = false;         ///< the introduction begins without it
  bool feedbackEntry = false;     ///< the form is in the settings, though nobody is asked
  std::string buildText = "dev";  ///< which build it is, for those who report a fault

  TYPE(FeatureSettings, SingletonAsset<FeatureSettings>)
};

}  // namespace halvorn
