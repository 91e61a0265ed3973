#pragma once

#include "halvorn/core/events/GameEvent.h"
#include "halvorn/menus/shop/PanelLookupHelper.h"
#include "halvorn/menus/shop/PurchaseHold.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class SortedEntryScreen;

/// Says what can be done with the thing that is selected in a list, and sells it to whoever holds
/// the button long enough. Stands beside the list on its object.
class EntryDetailPanel : public PanelLookupHelper {
 public:
  bool shopMode = false;
  Ref<CanvasGroup> panelGroup;
  Ref<Label> statusText, priceText, actionText;
  Ref<GameObject> coin;            ///< beside the price
  Ref<Label> extraText;            ///< always empty; may be none
  Ref<Behaviour> extraBehaviour;   ///< always off; may be none
  Ref<GameObject> actionPrompt;    ///< there while something can be done
  Ref<GameObject> progressObject;  ///< there while the button is held; may be none
  Ref<Image> progressFill;
  float holdDuration = 1;  ///< seconds

  GameEvent purchased;

  /// Fills itself for the selected thing.
  void Refresh();
  void ShowEmptyHand();  ///< for an empty hand
  /// Back to the list.
  void SelectCurrent();

  // It takes the focus of the page, and the list steps back.
  void Select() override;
  void Deselect() override;
  void SelectNext() override;
  void SelectPrevious() override;
  void OnSubmit(const PointerEventData& = {}) override { Submit(); }

  /// Puts the thing into its place, or begins to buy it.
  void Submit();
  void CancelHold();
  float HoldProgress() const { return hold_.Part(); }  ///< 0 to 1

  bool NotYetInRun() const { return notYetInRun_; }
  /// Whether the selected thing could be paid for and taken along right now.
  bool CanBuy();

  // Further names for the same; the game uses those above.
  void ShowSpecial() { ShowEmptyHand(); }

 protected:
  void Awake() override;

 private:
  void Show(const std::string& action, bool canAct, bool isTold);
  void ShowForHand(const Ref<ContentDefinition>& item);
  void ShowForSale(const Ref<ContentDefinition>& item);
  void ReadState();
  void MarkRow(bool marked) const;
  void GiveBackFocus();
  Routine HoldRoutine();

  Ref<SortedEntryScreen> screen_;
  PurchaseHold hold_;
  RoutineHandle holdRoutine_;
  bool canSwap_ = false, notYetInRun_ = false, affordable_ = false, unlocked_ = false;

  TYPE(EntryDetailPanel, PanelLookupHelper)
};

}  // namespace halvorn
