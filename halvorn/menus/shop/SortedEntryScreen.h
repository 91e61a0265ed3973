#pragma once

#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/menus/shop/SortedEntryRow.h"

namespace engine {
class RectTransform;
}

namespace halvorn {

class EntryDetailPanel;
class EquipmentSlotPanel;

/// Weapons and gadgets, one kind at a time: those of the run, to be put into a place, or all there
/// are, to be bought.
class SortedEntryScreen : public Behaviour {
 public:
  bool catalogueMode = false;  ///< shows all there are
  Ref<SortedEntryGroup> groupPrefab;
  Ref<SortedEntryRow> rowPrefab;

  // The bar of kinds of each list, and the group that shows it.
  Ref<CanvasGroup> weaponsPanel, gadgetsPanel, cataloguePanel;
  Ref<RectTransform> weaponsBar, gadgetsBar, catalogueBar;
  Ref<Label> groupTitle;
  Ref<RectTransform> rowContainer;
  Ref<RectTransform> scrollTrack, scrollThumb;  ///< which rows are seen; there while some aren't
  float rowBaseY = 0;                      ///< where the rows stand while the first one is on top
  float rowStep = 35, groupStep = 30;      ///< canvas units from one to the next
  int visibleRows = 1, visibleGroups = 1;  ///< bars and rows move only as far as these need it

  // About the selected thing.
  Ref<Label> nameText, descriptionText, subtitleText;
  Ref<RectTransform> textPanel;  ///< as high as these texts
  int textPanelMargin = 57;
  std::vector<Ref<CanvasGroup>> backgroundGroups;  ///< step back for the detail panel

  Ref<EntryDetailPanel> detailPanel;  ///< on the same object

  /// Looks for what there is to show.
  void Build();
  void Clear();
  void OpenForSlot(Ref<EquipmentSlotPanel> slot);
  /// With the cheapest thing that he can buy for good, if there is any.
  void OpenCatalogue();

  void PreviousGroup() { StepGroup(-1); }
  void NextGroup() { StepGroup(1); }
  void SelectGroup(Ref<SortedEntryGroup> group);
  void SelectRow(Ref<SortedEntryRow> row);
  void SelectItem(Ref<ContentDefinition> item);
  void Confirm();

  // What is selected; may be none.
  Ref<SortedEntryRow> CurrentRow() const;
  Ref<ContentDefinition> CurrentItem() const;
  Ref<SortedEntryGroup> CurrentGroup() const;

  bool IsInTargetSlot(Ref<ContentDefinition> item) const;
  /// The number of the player's place that holds it; empty for none.
  std::string PlaceOf(Ref<ContentDefinition> item) const;
  /// The selected thing is in another hand, which gets what this one holds.
  bool CanSwapToSelected() const;
  void EquipSelected();
  /// Pays for the selected thing and gives it to the player.
  void Purchase();
  static void PlayDeniedCue();

  void DimBackground();
  void RestoreBackground();

 protected:
  void Awake() override;
  void Update() override;

 private:
  using Groups = std::vector<Ref<SortedEntryGroup>>;

  Groups& ListForItem(Ref<ContentDefinition> item);
  std::vector<Groups*> ActiveLists();
  void AddItem(Groups& list, Ref<CanvasGroup> panel, Ref<ContentDefinition> item);
  void Sort(Groups& list);
  void AddDefaultGroup(Groups& list, Ref<CanvasGroup> panel, Ref<ContentDefinition> item);
  void ClearGroups();
  void DespawnRows();
  void ShowList(Ref<ContentDefinition> item);
  void StepGroup(int step);
  void ShowCurrentGroup();
  void RefreshSelection();
  float RowsPlace() const;
  void PlaceRows(float height);
  void ShowTexts(ContentDefinition& item);
  void FitTexts();

  Groups weaponGroups_, gadgetGroups_, catalogueGroups_;
  Groups* currentGroups_ = nullptr;  ///< one of them
  Ref<RectTransform> currentBar_;
  int groupIndex_ = 0, rowIndex_ = -1;
  int firstRow_ = 0, firstGroup_ = 0;  ///< of those that can be seen
  Ref<EquipmentSlotPanel> targetSlot_;
  Vector2 descriptionHome_;

  TYPE(SortedEntryScreen, Behaviour)
};

}  // namespace halvorn
