#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace engine {
class Sprite;
}

namespace halvorn {

class ContentDefinition;
class PlayerModifierAsset;
class StatModifierDefinition;
class WeaponItem;

/// A character to play, with what he brings along.
class ContentCatalog : public Asset {
 public:
  std::string displayNameFallback;
  Ref<GameObject> displayPrefab;  ///< what he looks like
  Ref<Sprite> icon;
  int sortOrder = 0;
  std::string descriptionFallback;
  int valueA = 100;        ///< coins that he costs
  std::string unlockKey;   ///< what must have been found before; empty for nothing
  int containerCount = 4;  ///< pockets that his page shows; he has one
  Ref<PlayerModifierAsset> movementModifier;                ///< in a run
  std::vector<Ref<WeaponItem>> startingItems;               ///< at most four
  std::vector<Ref<StatModifierDefinition>> containerItems;  ///< gadgets to use, in his pockets
  std::vector<Ref<ContentDefinition>> heldItems;            ///< gadgets that work by themselves
  float hitPoints = 10;                                     ///< each is shown as ten
  float speedMultiplier = 1;

  std::string DisplayName() const;
  std::string Description() const;
  /// Whether he has it from the start.
  bool Contains(const Object& item) const;
  /// Whether the player may be him: he has been bought, or was there from the start.
  bool IsOwned() const;

  /// All characters in their order, at least one.
  static std::vector<Ref<ContentCatalog>> GetAll();
  static bool CompareOrder(Ref<ContentCatalog> a, Ref<ContentCatalog> b) {
    return a->sortOrder < b->sortOrder;
  }

  TYPE(ContentCatalog, Asset)
};

}  // namespace halvorn
