#pragma once

#include <vector>

#include "halvorn/menus/pages/MenuPage.h"

namespace engine {
class Label;
}

namespace halvorn {

class FloorDefinition;
class RewardDefinition;

/// Leads to a level that is played by itself, outside of any run. The player chooses on two such
/// pages: how deep it lies, then the place.
class RunStartPage : public GameplayMenuPage {
 public:
  std::vector<Ref<Label>> choices;           ///< the texts, one for each of the following
  std::vector<Ref<FloorDefinition>> floors;  ///< or:
  std::vector<Ref<RewardDefinition>> places;
  Ref<MenuPage> nextPage;  ///< opens when the floor is chosen

  void SelectSecond(int floor);
  void StartRun(int place);

  void Open() override;

  // For the scene that is loaded then.
  static inline Static<bool> isPending;
  static inline Static<Ref<RewardDefinition>> chosenPlace;
  static inline Static<Ref<FloorDefinition>> chosenFloor;

 protected:
  void Leave() override;

  TYPE(RunStartPage, GameplayMenuPage)
};

}  // namespace halvorn
