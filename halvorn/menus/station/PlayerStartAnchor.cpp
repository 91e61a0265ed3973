/*
 * Carries the player with the base between levels and to the start of a new one, and pins him to
 * its seat until a set time has passed. Both public holds go through Hold, which parents him and
 * sets the release time that Update watches. Player events hide the base, clear its outlook or
 * bring up the dock screen. Turning and hiding are each guarded by a flag, so repeated calls
 * change nothing.
 */
#include "halvorn/menus/station/PlayerStartAnchor.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/world/items/ItemDisplayStand.h"

namespace halvorn {

DESCRIBE(PlayerStartAnchor,
         FIELDS(seatPoint, startDisplay, itemStand, standAnchor, outlook, showsPresence),
         CALLS(TurnAround, TurnBack), MUST_HAVE(volume, seatPoint))

static constexpr Vector3 kBetweenLevels{0, 0, -1000};
static constexpr float kUsualYaw = 90;

void PlayerStartAnchor::Start() {
  if (itemStand) standStartPosition_ = itemStand->transform->LocalPosition();
  PlayerCharacter::LevelStarted.AddListener(Bind<&PlayerStartAnchor::ClearWay>(this));
  PlayerCharacter::ReturnedToPlay.AddListener(Bind<&PlayerStartAnchor::Hide>(this));
  PlayerCharacter::ReturnedToBase.AddListener(Bind<&PlayerStartAnchor::ShowDockScreen>(this));
}

void PlayerStartAnchor::HoldPlayer() {
  Hold(kBetweenLevels, PresentationSequencer::IsSpecialLevelKind() ? 0 : kUsualYaw);
}

void PlayerStartAnchor::HoldPlayerForBuild() {
  const float yaw = SaveManager::Run().startYaw;
  // A start yaw of 0 counts as none: 45 is used as it is, while 0, or any yaw with a popup queue
  // about, gives the usual one.
  Hold(LevelManager::Instance()->startPoint,
       yaw == 0 || PopupRequestQueue::Exists() ? kUsualYaw : yaw);
}

void PlayerStartAnchor::Hold(Vector3 place, float yaw) {
  // Before the base is moved, so that he travels with it.
  PlayerCharacter::Instance()->transform->SetParent(transform);
  transform->SetPosition(place);
  transform->SetEulerAngles({0, yaw, 0});
  releaseTime_ = Time::time + GameSettings::Instance()->playerHoldHeight;
  RunResultsPresenter::MovePlayerToStandPoint();
  // Who goes waits here also for somebody who comes back to his run.
  if (!PresentationSequencer::IsSpecialLevelKind()) ShowDockScreen();
}

void PlayerStartAnchor::Update() {
  if (releaseTime_ == 0) return;
  const auto player = PlayerCharacter::Instance();
  // The frame that releases him still sets his place and view one last time, after he is off the
  // parent.
  if (Time::time > releaseTime_) {
    releaseTime_ = 0;
    player->transform->SetParent({});
  }
  player->motor->SetPosition(seatPoint->Position());
  player->cameraRig->SnapRotation({0, seatPoint->EulerAngles().y});
}

void PlayerStartAnchor::TurnAround() {
  // A half turn undoes itself, so both directions rotate alike and only the flag tells them apart.
  // A second turn without the other between would face the base the wrong way.
  if (!std::exchange(turned_, true)) transform->Rotate({0, 180, 0});
}
void PlayerStartAnchor::TurnBack() {
  if (std::exchange(turned_, false)) transform->Rotate({0, 180, 0});
}

/// Else it may hang right before the way into the level.
void PlayerStartAnchor::ClearWay() {
  if (outlook) outlook->SetActive(false);
}

void PlayerStartAnchor::Hide() {
  if (outlook) outlook->SetActive(true);  // for the next time
  if (startDisplay) startDisplay->SetActive(false);
  if (itemStand) itemStand->gameObject->SetActive(false);  // no level counts it among its own
  // SetVisible undoes only this step: the start display and the stand stay off until something
  // else switches them on.
  if (!std::exchange(hidden_, true)) gameObject->SetActive(false);
}
void PlayerStartAnchor::SetVisible() {
  if (std::exchange(hidden_, false)) gameObject->SetActive(true);
}

void PlayerStartAnchor::OfferGift() {
  const auto gift = GameSettings::Instance()->firstGift;
  if (!itemStand || !gift) return;
  // Shown again first, as Hide may have switched the stand off, then moved, then filled.
  itemStand->ResetVisible();
  if (standAnchor) itemStand->transform->SetPosition(standAnchor->Position());
  itemStand->ShowStatItem(gift);
}

void PlayerStartAnchor::ShowDockScreen() { PlayerDockStation::Instance()->SetScreenVisible(true); }

}  // namespace halvorn
