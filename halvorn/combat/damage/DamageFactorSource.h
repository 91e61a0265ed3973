#pragma once

#include <vector>

#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Protects all bodies of one kind in the level for as long as it is there: only a part of the
/// damage reaches them. Several protect better.
class DamageFactorSource : public Behaviour {
 public:
  int damageKind = 1;    ///< of the bodies that it protects: 1 or 2
  float factor = 0.75f;  ///< 0 to 1; the part that gets through

  /// What gets through all of them; 1 without any.
  static float Product(int damageKind);

 protected:
  void OnEnable() override { all_->push_back(this); }
  void OnDisable() override { std::erase(*all_, this); }

 private:
  static inline Static<std::vector<Ref<DamageFactorSource>>> all_;

  TYPE(DamageFactorSource, Behaviour)
};

}  // namespace halvorn
