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
  /// Without that file, which is logged once, all is as the class declares it.
  static Ref<T> Instance() {
    if (*instance_) return *instance_;
    const std::string_view name = T::Info().name;
    instance_ = Resources::Load<T>(name);
    if (*instance_) return *instance_;
    if (!Resources::IsBroken(name, typeid(T)))
      Log::Error(Text("There is no settings/", name, ".asset"));
    instance_ = Ref<T>(new T);
    return *instance_;
  }

 private:
  static inline Static<Ref<T>> instance_;
};

}  // namespace halvorn
