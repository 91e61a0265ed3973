#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Color.h"
#include "halvorn/world/items/AnimatedSwitchable.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class DormancySwitch;
class StatModifierDefinition;
class WeaponItem;

/// A pedestal that offers one weapon or gadget.
class ItemDisplayStand : public AnimatedSwitchable {
 public:
  int kind = 0;                 ///< a FindKind: Gadget or Trait, anything else offers weapons
  Ref<Transform> modelParent;   ///< where its item floats
  Ref<GameObject> placeholder;  ///< in its place until there is one
  Ref<GameObject> removeOnTake;
  Ref<Renderer> colourRenderer;  ///< glows while there is something to take
  Color idleColour, usedColour;
  Ref<GameObject> materialRoot;  ///< all below it goes dark with its use
  Ref<Material> usedMaterial;

  // What it offers; at most one of them.
  Ref<WeaponItem> weapon;
  Ref<StatModifierDefinition> statItem;

  bool IsEmpty() const { return !weapon && !statItem; }
  Ref<ContentDefinition> GetShownItem() const;

  /// Fills all stands of the level with what its choice on the map has promised.
  static void PopulateAll();
  /// Chooses an item by itself.
  void RollItem();
  void ShowItem(Ref<WeaponItem> item);
  void ShowStatItem(Ref<StatModifierDefinition> item);
  /// As good as new; to be filled again.
  void ResetVisible();

  std::string GetPromptText() const override;
  void ShowPrompt() override;
  void Use() override;

 protected:
  void Awake() override;
  void Start() override;

 private:
  void Show(const ContentDefinition& item, Ref<GameObject> prefab, std::string_view name);
  void SetColour(Color colour);

  Ref<GameObject> model_;
  std::vector<std::pair<Ref<Renderer>, std::vector<Ref<Material>>>> brightMaterials_;
  Ref<DormancySwitch> nameSwitch_;

  TYPE(ItemDisplayStand, AnimatedSwitchable)
};

}  // namespace halvorn
