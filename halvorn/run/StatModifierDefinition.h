#pragma once

#include <string>

#include "halvorn/platform/content/ContentDefinition.h"

namespace halvorn {

/// A gadget: something to carry that changes what the player can do.
class StatModifierDefinition : public ContentDefinition {
 public:
  bool statFlag = false;        ///< it works by itself while it is carried
  Ref<GameObject> modelPrefab;  ///< on the stand that offers it

  // What that does to the player. Each is added to his own value.
  float damageBonus = 0;     ///< 1 doubles what his shots do
  float pushBonus = 0;       ///< the same for how they push
  float fireRateBonus = 0;   ///< 0 to 1
  float accuracyBonus = 0;   ///< 0 to 1
  float revealBonus = 0;     ///< how far around him the map uncovers itself; 1 doubles it
  float noiseReduction = 0;  ///< 0 to 1
  int hitPointBonus = 0;
  bool shieldsFromBlasts = false;
  std::string rigState;  ///< a state of his rig that it switches on; may be empty

  // What it gives him at the start of each level.
  float levelStartHealing = 0;
  bool levelStartKey = false;

  void Apply() const { Change(1); }
  void Remove() const { Change(-1); }

 private:
  void Change(int sign) const;

  TYPE(StatModifierDefinition, ContentDefinition)
};

}  // namespace halvorn
