#pragma once

#include <string>
#include <vector>

#include "halvorn/menus/shop/PanelLookupHelper.h"

namespace engine {
class Image;
class Label;
class Sprite;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class IconTextGroup;
class SortedEntryScreen;

/// A thing in a list.
class SortedEntryRow : public PanelLookupHelper {
 public:
  Ref<IconTextGroup> iconGroup;
  Ref<Sprite> availableSprite;  ///< in place of the icon of what isn't his yet; may be none
  Ref<Label> nameText;
  Ref<Label> valueText;   ///< what it costs, or where it is
  Ref<GameObject> coin;   ///< beside a price
  Ref<GameObject> offer;  ///< round what he can buy for good; all else he only takes along

  Ref<SortedEntryScreen> screen;
  Ref<ContentDefinition> item;

  void Refresh();
  void Pick();  ///< shows its group anew, with this one selected
  void Select() override;
  void OnSubmit(const PointerEventData& = {}) override;

 protected:
  void Awake() override;

 private:
  TYPE(SortedEntryRow, PanelLookupHelper)
};

/// The things of one kind.
class SortedEntryGroup : public Behaviour {
 public:
  Ref<CanvasGroup> group;
  Ref<Image> icon;       ///< of the kind, or of its first thing
  Ref<Label> countText;  ///< may be none

  std::vector<Ref<ContentDefinition>> items;
  std::vector<Ref<SortedEntryRow>> rows;  ///< while it is shown
  std::string key;                        ///< the kind
  int count = 0;
  bool catalogue = false;

  void SetCategory(std::string kind);
  void RefreshCount();
  void ShowFull();
  void ShowDim();
  /// Whether it holds what stands for nothing.
  bool IsSpecial() const;
  void Clear();
  void Click();

  /// By their names, the special one last.
  static bool Before(const SortedEntryGroup& a, const SortedEntryGroup& b);

 private:
  TYPE(SortedEntryGroup, Behaviour)
};

}  // namespace halvorn
