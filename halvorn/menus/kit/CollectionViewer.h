#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/shop/PurchaseHold.h"

namespace engine {
class GameObject;
class Image;
class Label;
class Material;
class Renderer;
class Sprite;
}  // namespace engine

namespace halvorn {

class ContentCatalog;
class IconTextGroup;

/// The materials of a model's parts, which can all be covered at once and come back one by one.
class MaterialSwapSet {
 public:
  MaterialSwapSet() = default;
  explicit MaterialSwapSet(std::vector<Ref<Renderer>> parts);

  void SetAll(Ref<Material> material) const;
  void Restore(const Ref<Renderer>& part) const;

  std::vector<Ref<Renderer>> renderers;  ///< from below

 private:
  std::map<Ref<Renderer>, std::vector<Ref<Material>>> savedMaterials_;
};

/// Who the player is in his next run. The kit that he looks at stands before him; one that isn't
/// his yet is dark, and is built from its feet up while he holds the button to buy it.
class CollectionViewer : public SingletonPage<CollectionViewer> {
 public:
  Ref<Transform> iconParent;  ///< a SunArc
  Ref<IconTextGroup> iconPrefab;
  Ref<Label> currencyText;  ///< may be none, for the HUD shows it
  bool showWholeSecondRow = false;
  Ref<Label> nameText, numberText, descriptionText, statusText;
  Ref<Label> traitsText;          ///< what he bears and how he moves; may be none
  Ref<GameObject> lockedOverlay;  ///< there while the kit isn't his
  Ref<Label> priceText;
  Ref<GameObject> nextArrow, previousArrow;
  std::vector<Ref<IconTextGroup>> firstRowIcons, secondRowIcons, thirdRowIcons;
  Ref<IconTextGroup> featuredIcon;
  Ref<CanvasGroup> itemsGroup;         ///< all of these icons, and their words
  Ref<GameObject> holdProgressObject;  ///< may be none
  Ref<Image> holdFill;
  float holdDuration = 1;  ///< seconds
  Ref<Material> lockedMaterial;
  Ref<GameObject> unlockEffectPrefab;
  Ref<Sprite> lockedIcon;  ///< none leaves each its own outline
  Ref<GameObject> buyPrompt;
  Ref<Transform> previewHolder;    ///< in the world
  float partPopDuration = 0.1f;    ///< seconds of game time
  float partPopStartScale = 0.8f;  ///< of a part that appears

  void Open() override;
  void ShowKit(int index);
  void StepTo(int index);  ///< as far as there are any
  /// The cheapest one that waits for his coins; may be none.
  static Ref<ContentCatalog> FindOffer();

  int Index() const { return index_; }
  const std::vector<Ref<ContentCatalog>>& Kits() const { return kits_; }

 protected:
  void Leave() override;
  void Start() override;
  void Update() override;

 private:
  void Load();
  void BuildIcons();
  void ShowKitItems(const ContentCatalog& kit);
  void BuildPreview(Ref<ContentCatalog> kit);
  void ClearPreview();
  void RefreshCurrency();
  void Confirm();
  void Refuse();
  void SelectKit();
  void TakeKit(Ref<ContentCatalog> kit);
  bool CanBuy() const;
  void CompletePurchase();
  Routine HoldToBuy();
  void RevealNextPart();
  Routine PopIn(Ref<Renderer> part, Vector3 scale);
  void StopHold();
  Routine ShakePrice();

  std::vector<Ref<ContentCatalog>> kits_;  ///< those that he may have first
  std::vector<Ref<IconTextGroup>> icons_;
  int index_ = 0;
  int last_ = 0;           ///< who he was before; he is again if he doesn't choose
  bool available_ = true;  ///< he has done what the kit on show takes
  MaterialSwapSet previewMaterials_;
  PurchaseHold hold_;
  RoutineHandle unlockRoutine_;
  std::size_t revealed_ = 0;
  float priceHome_ = 0;

  TYPE(CollectionViewer, SingletonPage)
};

}  // namespace halvorn
