#pragma once

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/scene/Resources.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Settings that exist once, in the file named after their class:
/// `assets/settings/GameSettings.asset`.
template <class T>
class SingletonAsset : public Asset {
 public:
  /// None, with an error, when there is no such file.
  static Ref<T> Instance() {
    if (!*instance_) {
      instance_ = Resources::Load<T>(T::Info().name);
      if (!*instance_) Log::Error(Text("There is no settings/", T::Info().name, ".asset"));
    }
    return *instance_;
  }

 private:
  static inline Static<Ref<T>> instance_;
};

}  // namespace halvorn
