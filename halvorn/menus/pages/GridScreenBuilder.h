#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
class RectTransform;
}  // namespace engine

namespace halvorn {

class DescriptionBox;
class GridIcon;
class InfoRow;
class ModifierRow;
class NavigableEntry;

/// Lists on the overview what the level asks for and holds: lines and, below them, grids of
/// pictures. It is how things stood when the overview was opened.
class GridScreenBuilder : public Behaviour {
 public:
  /// Pictures below a heading. The number of rows decides where the next one begins.
  struct Grid {
    Ref<RectTransform> block;
    Ref<InfoRow> countRow;  ///< its heading
    Ref<GridIcon> iconPrefab;

    std::vector<Ref<GridIcon>> icons{};
    bool isDimmed = false;  ///< but for one of them
  };

  Ref<DescriptionBox> descriptionBox;
  Ref<Label> headerText;                       ///< floor, difficulty and seed
  Ref<Label> titleText;                        ///< of the place
  Ref<InfoRow> summaryRow;                     ///< how the level is won; the first to be chosen
  std::vector<Ref<ModifierRow>> modifierRows;  ///< three
  Grid items, actors, stands;
  Ref<Label> keyItemText;                    ///< names what is left of the items
  Ref<InfoRow> openCountRow;                 ///< what heals and is left; hidden when there is none
  Ref<InfoRow> firstDoneRow, secondDoneRow;  ///< the two kinds of machines, where there are both
  Ref<InfoRow> completionRow;                ///< the part of the machines that is beaten
  Ref<RectTransform> column;                 ///< holds it all; shrinks when there is too much
  Ref<GameObject> plate;                     ///< behind it
  int columns = 6;                           ///< of pictures
  float iconStep = 40;                       ///< canvas units from one to the next, each way
  float dimAlpha = 0.4f;                     ///< of the pictures beside the chosen one

  void Build();

  std::string GetRowTitle(const InfoRow& row) const;
  std::string GetRowDescription(const InfoRow& row) const;

  /// The others of its grid grow pale.
  void HighlightEntry(GridIcon& icon);
  void RestoreAll();

 protected:
  void LateUpdate() override;

 private:
  void BuildHead();
  void BuildItems();
  void MarkTakenItems();
  void NameItemsLeft();
  void BuildActors();
  void BuildStands();
  void BuildFoot();
  GridIcon& AddIcon(Grid& grid) const;
  float PlaceBelow(const Grid& grid, float top) const;
  std::vector<Ref<InfoRow>> Foot() const;  ///< the rows below all pictures that are there
  void PlaceBlocks();
  void LinkAll();
  void LinkGrid(const Grid& grid, Ref<NavigableEntry> above, Ref<NavigableEntry> below) const;
  void Restore(Grid& grid) const;

  float columnScale_ = 0;  ///< as authored

  TYPE(GridScreenBuilder, Behaviour)
};

}  // namespace halvorn
