#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

/// Something done so often: runs ended, a floor reached, machines beaten, things broken.
struct DeedWay {
  std::string what;  ///< as RunInventory::HowOften knows it
  int times = 1;
};

/// Is kept as a discovery as soon as one of its ways has been gone.
struct Deed {
  std::string name;
  std::vector<DeedWay> ways;

  /// How many one of its ways asks for; 0 if none does.
  int TimesOf(std::string_view what) const;
};

/// All deeds that unlock something; `assets/settings/DeedSettings.asset`.
class DeedSettings : public SingletonAsset<DeedSettings> {
 public:
  std::vector<Deed> deeds;

  /// Null when no deed has that name.
  const Deed* Find(std::string_view name) const;

  TYPE(DeedSettings, SingletonAsset<DeedSettings>)
};

}  // namespace halvorn
