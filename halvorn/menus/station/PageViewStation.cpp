/*
 * Brings the player to a spot, opens a page there and holds him until that page is no longer
 * current. Activate starts the way and sets the opening time; Update opens the page once it has
 * passed, then renews the hold each frame and lets go once. The way is timed in game time, the
 * bend of the eye in real time, so the bend goes on even while the game is paused.
 */
#include "halvorn/menus/station/PageViewStation.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/CurveTween.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"

namespace halvorn {

DESCRIBE(PageViewStation, FIELDS(page, standPoint, viewPoint, cameraOffset, focusDuration, tween),
         CALLS(Activate), MUST_HAVE(page))

bool PageViewStation::IsBusy() const { return openTime_ != 0 || (page && page->IsCurrent()); }

void PageViewStation::Activate() {
  if (!page || page->IsCurrent()) return;
  const auto player = PlayerCharacter::Instance();
  player->FocusOnTarget(focusDuration, standPoint, viewPoint);
  player->DisableWeapons();
  player->LockControl();  // or he jumps, and climbs whatever lies on the way
  HudManager::Instance()->HideHud(focusDuration * 0.95f);
  // Slightly longer than the focus itself: activated at 20 with a duration of 1, the page opens on
  // the first frame after 21.01.
  openTime_ = Time::time + focusDuration + 0.01f;
  if (tween) tween->Hide();
}

void PageViewStation::Detach(bool detached) {
  PlayerCharacter::Instance()->SetCameraDetached(detached);  // or it goes back to him
  FirstEncounterTracker::SetSilence(this, detached);
}

void PageViewStation::Update() {
  if (!page) return;
  if (openTime_ != 0 && Time::time > openTime_) {
    openTime_ = 0;
    HoldPlayer();
    page->OpenPage();
  }
  if (page->IsCurrent())
    HoldPlayer();
  else if (std::exchange(holding_, false))
    Detach(false);
}

void PageViewStation::HoldPlayer() {
  const auto player = PlayerCharacter::Instance();
  Transform& eye = *player->cameraRig->transform;
  // The eye is recorded before the teleport below moves it, else the blend would start at its end.
  if (!std::exchange(holding_, true)) {
    Detach(true);
    player->UnlockControl();  // the page holds him from now on
    eyeBefore_ = eye.Position();
    lookBefore_ = eye.Rotation();
    holdTime_ = Time::unscaledTime;
  }
  constexpr float kBend = 0.3f;  // seconds in which he brings his eye to its place
  const float bent = Mathf::SmoothStep(0, 1, (Time::unscaledTime - holdTime_) / kBend);
  player->TeleportToTransform(standPoint, viewPoint);
  // Puts the eye at its goal just to read that as a world position, then sets it back along the
  // blend: halfway after 0.15 seconds.
  eye.SetLocalPosition(cameraOffset);
  eye.SetPositionAndRotation(Vector3::Lerp(eyeBefore_, eye.Position(), bent),
                             Quaternion::Slerp(lookBefore_, viewPoint->Rotation(), bent));
}

}  // namespace halvorn
