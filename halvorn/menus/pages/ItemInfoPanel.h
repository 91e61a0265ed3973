#pragma once

#include <string_view>

#include "engine/base/Delegate.h"
#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Label;
}

namespace halvorn {

class ContentDefinition;
class EquipSlotButton;
class IconTextGroup;

/// Shows what the player has just taken and asks where he wants it. Who leaves without an answer
/// gets it anyway.
class ItemInfoPanel : public GameplayMenuPage {
 public:
  Ref<Label> kindLabel, nameText, descriptionText;
  Ref<IconTextGroup> iconGroup;
  Ref<GameObject> slotButtonsRoot;                ///< shown with the buttons
  std::vector<Ref<EquipSlotButton>> slotButtons;  ///< four; a gadget offers only the first one
  Ref<SelectableElement> keepButton;  ///< takes it along, and leaves his hands as they are
  bool skipSeenMark = false;          ///< leaving it once doesn't end its explanation

  /// What it shows, also after it has closed; none at first.
  static inline Static<Ref<ContentDefinition>> Current;

  /// `slotChosen` is called when the player has chosen a place; then the page has equipped it.
  void ShowItem(Ref<ContentDefinition> item, int value, Delegate<void()> slotChosen);
  void RefreshButtons();

  void Open() override;

  /// What it is, in one word of the display's texts.
  static std::string_view KindOfItem(const ContentDefinition& item);

 protected:
  void Leave() override;
  void Update() override;

 private:
  void OnSlotChosen();
  static void ShowCaptionOf(const ContentDefinition& item);

  int requestValue_ = -1;  ///< of the last call
  bool isSlotChosen_ = false;
  Delegate<void()> slotChosen_;

  TYPE(ItemInfoPanel, GameplayMenuPage)
};

}  // namespace halvorn
