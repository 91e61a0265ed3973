#pragma once

#include <memory>
#include <string>

#include "engine/scene/Behaviour.h"

namespace engine {

/// Texts by name, kept somewhere.
class KeyValueStorage {
 public:
  virtual ~KeyValueStorage() = default;
  virtual bool IsLoaded() const = 0;
  virtual void Set(const std::string& key, const std::string& value) = 0;
  virtual std::string Get(const std::string& key) const = 0;  ///< the key must be there
  virtual bool HasKey(const std::string& key) const = 0;
  virtual void Save() = 0;
};

/// Remembers what the players have bound themselves. Derive from it to say where.
class InputDataStore : public Behaviour {
 public:
  std::shared_ptr<KeyValueStorage> storage;

  /// Takes over what is stored; maps that are not keep their bindings.
  virtual void Load();
  virtual void Save();

  /// The one in the scene; may be none.
  static Ref<InputDataStore> Current();

  TYPE(InputDataStore, Behaviour)
};

}  // namespace engine
