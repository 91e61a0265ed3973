#pragma once

#include "engine/base/Static.h"
#include "halvorn/level/rooms/RoomArea.h"

namespace halvorn {

class ItemDisplayStand;

/// The base from which levels are entered: holds the player while a level is built, and on the way
/// back from one.
class PlayerStartAnchor : public RoomArea {
 public:
  /// None outside a run.
  static Ref<PlayerStartAnchor> Instance() { return *instance_; }

  Ref<Transform> seatPoint;         ///< where a held player stands, and looks to
  Ref<GameObject> startDisplay;     ///< tells about the level, until he has gone there; may be none
  Ref<ItemDisplayStand> itemStand;  ///< only there for new players
  Ref<Transform> standAnchor;       ///< where the introduction puts the stand
  Ref<GameObject> outlook;          ///< hangs before the base until he leaves it; may be none
  bool showsPresence = false;       ///< the player's `presenceObject`, once he is back in play

  /// Between levels.
  void HoldPlayer();
  /// At the start of the level that is being built.
  void HoldPlayerForBuild();

  // Both turn it round, each only after the other.
  void TurnAround();
  void TurnBack();

  void Hide();
  void SetVisible();
  void ShowDockScreen();
  /// The first thing that a new player may take, beside his way.
  void OfferGift();
  Vector3 StandStartPosition() const { return standStartPosition_; }

 protected:
  void Awake() override { instance_ = this; }
  void Start() override;
  void Update() override;

 private:
  void Hold(Vector3 place, float yaw);
  void ClearWay();

  static inline Static<Ref<PlayerStartAnchor>> instance_;

  bool turned_ = false, hidden_ = false;
  float releaseTime_ = 0;  ///< game time; 0 while it holds nobody
  Vector3 standStartPosition_;

  TYPE(PlayerStartAnchor, RoomArea)
};

}  // namespace halvorn
