#pragma once

#include "engine/base/Static.h"
#include "halvorn/level/rooms/RoomArea.h"

namespace halvorn {

/// Holds the player while a level is built, and on the way back from one.
class PlayerStartAnchor : public RoomArea {
 public:
  /// None outside a run.
  static Ref<PlayerStartAnchor> Instance() { return *instance_; }

  /// At the base.
  void HoldPlayer();
  /// At the start of the level that is being built.
  void HoldPlayerForBuild();
  void TurnAround();
  void TurnBack();
  void Hide();
  void SetVisible();
  void ShowDockScreen();

 protected:
  void Awake() override { instance_ = Ref<PlayerStartAnchor>(this); }

 private:
  static inline Static<Ref<PlayerStartAnchor>> instance_;

  TYPE(PlayerStartAnchor, RoomArea)
};

}  // namespace halvorn
