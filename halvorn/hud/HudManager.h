#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class CanvasGroup;
class Label;
}  // namespace engine

namespace halvorn {

/// Shows the player what he needs to know while he plays.
class HudManager : public SingletonBehaviour<HudManager> {
 public:
  Ref<CanvasGroup> mainGroup;
  Ref<Label> nameText;  ///< the player's name, for pictures of a game that is being made

  /// Fades the whole HUD in.
  void ShowPanelB(float seconds);
  void HidePanelB(float seconds);
  void ShowPlayerName();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Fade(float alpha, float seconds);

  RoutineHandle mainGroupFade_;

  TYPE(HudManager, SingletonBehaviour<HudManager>)
};

}  // namespace halvorn
