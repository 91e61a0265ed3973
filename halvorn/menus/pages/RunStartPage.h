#pragma once

#include "halvorn/menus/pages/MenuPage.h"

namespace halvorn {

class FloorDefinition;
class RewardDefinition;

/// Leads to a level that is played by itself, outside of any run. The player chooses on two such
/// pages: how deep it lies, then the place.
class RunStartPage : public GameplayMenuPage {
 public:
  Ref<MenuPage> nextPage;  ///< opens when the depth is chosen

  void SelectSecond(Ref<FloorDefinition> floor);
  static void StartRun(Ref<RewardDefinition> place);
  void Back() override;

  // For the scene that is loaded then.
  static inline Static<bool> isPending;
  static inline Static<Ref<RewardDefinition>> chosenPlace;
  static inline Static<Ref<FloorDefinition>> chosenFloor;

  TYPE(RunStartPage, GameplayMenuPage)
};

}  // namespace halvorn
