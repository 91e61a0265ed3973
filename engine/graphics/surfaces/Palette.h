#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/base/Color.h"
#include "engine/scene/Object.h"

namespace engine {

/// The few colours that everything is painted in, by name. A key exchanges some of them, so that
/// the same shapes make a new place. Lives in assets/settings/Palette.asset.
class Palette : public Asset {
 public:
  std::map<std::string, std::string> colors;                       ///< name to "#RRGGBB"
  std::map<std::string, std::map<std::string, std::string>> keys;  ///< key, name, "#RRGGBB"

  /// The colour of that name in the key in use, or "#RRGGBB" as it stands.
  static Color Find(std::string_view name);

  /// Exchanges colours from now on, in everything that is painted by name; "" has those of
  /// `colors`.
  static void UseKey(std::string_view key);
  static const std::string& Key();
  /// Goes up with every change of key: whoever keeps colours compares it.
  static int Version();

  TYPE(Palette, Asset)
};

}  // namespace engine
