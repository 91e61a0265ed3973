/*
 * Puts a machine to sleep or wakes it when the alert manager's flag for kind four items changes.
 * Each change runs through the tracker, the map icon, the body and its highlight. Update looks at
 * the flag in every frame but acts just when awake_ no longer fits it.
 */
#include "halvorn/enemies/AlertSleepSwitch.h"

#include "engine/scene/Describe.h"
#include "halvorn/bodies/ColourHighlightSwitch.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(AlertSleepSwitch, FIELDS(body), MUST_HAVE(body))

void AlertSleepSwitch::Awake() {
  tracker_ = GetComponent<TargetTracker>();
  if (body) body->keepBehaviours.push_back(this);  // the map also shows rooms that are asleep
}

void AlertSleepSwitch::Update() {
  const auto alerts = LevelAlertManager::Instance();
  // awake_ should be the opposite of the flag, so equal values mean that a change is due, and
  // unequal ones that nothing is to be done.
  if (!alerts || !LevelManager::CanAct() || awake_ != alerts->hasKindFourItems) return;
  SetAwake(!awake_);
  if (!body) return;
  awake_ ? body->EndStunNow() : body->DropDead();
  if (const auto look = body->stunHighlight) awake_ ? look->TurnOff(true) : look->TurnOn(true);
}

void AlertSleepSwitch::SetAwake(bool awake) {
  awake_ = awake;
  if (tracker_) tracker_->SetEnabled(awake);
  const auto sign = GetComponentInChildren<MapIconView>();
  if (sign && sign->GetIconObject()) sign->GetIconObject()->SetActive(awake);
}

}  // namespace halvorn
