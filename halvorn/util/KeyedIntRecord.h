#pragma once

#include <map>
#include <string>

#include "halvorn/Engine.h"

namespace halvorn {

/// Base of saved records that also keep numbers under names of their own.
struct KeyedIntRecord {
  std::map<std::string, int> values;

  bool Has(const std::string& key) const { return values.contains(key); }
  /// Throws when it isn't there; ask Has first.
  int Get(const std::string& key) const { return values.at(key); }
  void Set(const std::string& key, int value) { values[key] = value; }
};

}  // namespace halvorn
