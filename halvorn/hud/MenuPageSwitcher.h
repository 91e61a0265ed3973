#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/hud/IMenuPage.h"

namespace engine {
class CanvasGroup;
}

namespace halvorn {

/// Lets parts of the HUD take the place of a page.
class MenuPageSwitcher : public Tracked, public IMenuPage {
 public:
  Ref<Behaviour> owner;                    ///< its routines fade the parts
  std::vector<Ref<CanvasGroup>> elements;  ///< its parts
  Ref<GameObject> root;                    ///< is active while it is open; may be none
  float openTime = -1;                     ///< real time; -1 if nothing lay over it yet

  void Open() override;
  void Hide() override;
  void Close() override;
  void Back() override { Close(); }

  /// Gives it the input without opening anything: the first one of a scene.
  void MakeRoot() { current_ = this; }

 private:
  void Fade(float alpha);

  std::vector<RoutineHandle> fades_;
};

/// The overview over the level, during which the game is paused.
class PausePageSwitcher : public MenuPageSwitcher {
 public:
  void Open() override;
  void Close() override;

 private:
  static void HideCrosshair(bool hidden);
};

}  // namespace halvorn
