#pragma once

#include <array>
#include <string>
#include <vector>

#include "halvorn/menus/pages/SettingsPages.h"

namespace engine {
class Label;
class RawImage;
class RectTransform;
class Texture;
}  // namespace engine

namespace halvorn {

class CurveTween;
struct DiscoveryEntry;

/// A thing, and how often the player has met it.
class CountedEntryRow : public Behaviour {
 public:
  Ref<RawImage> iconImage;
  Ref<Label> nameText, valueText, secondText;
  Ref<CanvasGroup> secondGroup;
  Ref<GameObject> separator;  ///< between this row and the next
  int value = 0;

  /// Without an icon it keeps the one of its prefab.
  void ShowDefinition(std::string name, Ref<Texture> icon);
  void SetCounts(int count, int second);
  void SetSingleCount(int count);

  /// Whether a row comes first: those with the highest value do.
  static bool Before(const Ref<CountedEntryRow>& a, const Ref<CountedEntryRow>& b) {
    return a && (!b || a->value > b->value);
  }

  TYPE(CountedEntryRow, Behaviour)
};

/// The bar beside a list of the records, by which the pointer scrolls.
class ListScrollBar : public Behaviour {
 public:
  Ref<RectTransform> handle;

 protected:
  void OnPointerDown(const PointerEventData& event) override;
  void OnDrag(const PointerEventData& event) override;

 private:
  float grip_ = 0;  ///< where he holds the handle, from its top, as a part of the bar

  TYPE(ListScrollBar, Behaviour)
};

/// The records: what the player has done and met in all his runs, on four tabs.
class EntryListPanel : public TabbedPage {
 public:
  /// Counted entries of which some show at a time.
  struct List {
    Ref<Transform> parent;       ///< of the rows
    Ref<RectTransform> content;  ///< moves as one scrolls
    Ref<RectTransform> handle;
    Ref<CanvasGroup> indicator;  ///< is there while not all rows fit
    Ref<Label> totalText;
    Ref<GameObject> emptyNote;               ///< is there while he has met none; may be none
    std::vector<Ref<CountedEntryRow>> rows;  ///< the highest count first
  };

  Ref<CurveTween> hideTween;  ///< plays when the page goes; may be none
  std::vector<std::string> tabTitleKeys;
  Ref<Label> tabTitle;
  std::vector<Ref<Label>> statTexts;  ///< eleven
  Ref<CountedEntryRow> rowPrefab;
  List listA;  ///< machines, great ones too, on the third tab
  List listB;  ///< things, on the fourth

  // What turns and scrolls, by device.
  std::vector<Ref<GameObject>> padHints, keyboardHints;
  Ref<GameObject> scrollHint;  ///< is there while there is more to see; may be none

  int pageSize = 4;
  float rowHeight = 50;  ///< canvas units

  int tab = 0;
  int scroll = 0;  ///< the first row that shows

  void Open() override;
  void Hide() override;

  void NextTab() { TurnTo(tab + 1); }
  void PreviousTab() { TurnTo(tab - 1); }
  void ScrollUp() { Scroll(-1); }
  void ScrollDown() { Scroll(1); }
  /// So that this part of the list is above what shows.
  void ScrollTo(float part);

 protected:
  void Leave() override;
  void Update() override;

 private:
  void ShowHints() const;
  void Build();
  void Fill(List& list, const std::vector<DiscoveryEntry>& entries, bool machines);
  void FillStatistics();
  void TurnTo(int index);
  void RefreshTab();
  void RefreshScroll();
  void Scroll(int direction) { ScrollToRow(scroll + direction); }
  void ScrollToRow(int row);
  List* CurrentList();  ///< null on the first two tabs

  TYPE(EntryListPanel, TabbedPage)
};

}  // namespace halvorn
