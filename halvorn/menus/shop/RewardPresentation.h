#pragma once

#include "engine/base/Curve.h"
#include "engine/base/Random.h"
#include "halvorn/menus/shop/PanelPage.h"

namespace engine {
class Material;
}

namespace halvorn {

class ContentDefinition;
class CurveTween;
class EntryDetailPanel;
class SortedEntryScreen;

/// The shop: a list of all there is, and the selected thing on a pedestal in the world. It shrinks
/// and trembles while the player holds the button, and pops back when it is his.
class RewardPresentation : public PanelPage<RewardPresentation> {
 public:
  Ref<SortedEntryScreen> entryScreen;
  Ref<EntryDetailPanel> detailPanel;
  Ref<Transform> weaponPedestal, otherPedestal;
  Ref<GameObject> placeholder;  ///< in their place for what can't be had yet: dark, on this one
  Ref<Material> placeholderMaterial;
  Ref<CurveTween> closeTween;  ///< plays when the player leaves; may be none
  Ref<GameObject> purchaseEffectPrefab;
  float popDuration = 0.5f;  ///< seconds of real time
  AnimationCurve popCurve;   ///< how large the thing is meanwhile

  void Open() override;
  void Rebuild();  ///< the list, anew
  void ShowPreview(Ref<ContentDefinition> item);
  void ClearPreview();
  Ref<Transform> PedestalFor(Ref<ContentDefinition> item) const;

 protected:
  void Leave() override;
  void Start() override;
  void Update() override;
  void OnDisable() override { ClearPreview(); }

 private:
  void HandleButtons();
  void PlacePreview();
  void OnPurchased();

  bool isOpen_ = false;
  Ref<GameObject> preview_;
  float popped_ = 1;  ///< 0 to 1, since it was bought
  RandomStream tremble_;

  TYPE(RewardPresentation, PanelPage)
};

}  // namespace halvorn
