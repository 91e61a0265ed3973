/*
 * Holds three behaviours that follow the level's alert manager. The first switches beams and
 * turning parts by stuns and by kind three items, asking anew in every frame. The second listens
 * for changes of the indicator and passes suppression on as a stun. The third toggles a target in
 * fixed steps while there is alert time.
 */
#include "halvorn/enemies/AlertStateSwitch.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/ColourHighlightSwitch.h"
#include "halvorn/enemies/hazards/BeamEmitter.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(AlertStateSwitch, FIELDS(body, muteOutsideArea, steering))
DESCRIBE(AlertSuppressionFollower)
DESCRIBE(FixedStepBehaviourToggler, FIELDS(target, interval), MUST_HAVE(target))

void AlertStateSwitch::Start() {
  beams_ = GetComponentsInChildren<BeamEmitter>();
  turning_ = TurningParts(*this);
  if (!body) body = GetComponent<StunnableBody>();
}

void AlertStateSwitch::Update() {
  const auto player = PlayerCharacter::Instance();
  if (muteOutsideArea && player)
    for (BeamEmitter& beam : Alive(beams_))
      beam.SetSuppressed(!player->IsInCurrentArea(gameObject));
  const auto alerts = LevelAlertManager::Instance();
  // Stuns are counted because they can overlap: after two starts and one end the count is 1, and
  // the machine stays off.
  const bool on = stuns_ <= 0 && !(alerts && alerts->hasKindThreeItems);
  if (isOn_ != on) Switch(on);
  if (steering && !isOn_) steering->TurnOn();  // the end of a stun would light it up
}

void AlertStateSwitch::Switch(bool on) {
  isOn_ = on;
  for (BeamEmitter& beam : Alive(beams_)) on ? beam.SwitchOn() : beam.SwitchOff();
  turning_.SetMoving(on);
  // Beams and parts are already switched by now; just the highlight is left alone.
  if (body && body->isStunned) return;  // its look is the stun's
  if (steering) on ? steering->TurnOff(true) : steering->TurnOn(true);
}

void AlertSuppressionFollower::Start() {
  stunListener_ = GetComponent<IStunListener>();
  LevelAlertManager::IndicatorChanged.AddListener(Bind<&AlertSuppressionFollower::Refresh>(this));
  // The event tells of changes alone, so a suppression that already holds has to be picked up
  // here.
  Refresh();
}

void AlertSuppressionFollower::Refresh() {
  const auto alerts = LevelAlertManager::Instance();
  // Being on and being suppressed are opposites; a difference between the two values means that
  // all is in step. This also keeps stun starts and ends in pairs.
  if (!alerts || isOn_ != alerts->IsSuppressed()) return;
  isOn_ = !isOn_;
  if (stunListener_) isOn_ ? stunListener_->OnStunEnded() : stunListener_->OnStunStarted();
  const auto sign = GetComponentInChildren<MapIconView>();
  if (sign && sign->GetIconObject()) sign->GetIconObject()->SetActive(isOn_);
}

void FixedStepBehaviourToggler::FixedUpdate() {
  const auto alerts = LevelAlertManager::Instance();
  if (!LevelManager::Instance() || !alerts || !target) return;
  if (blinking_ != alerts->HasAlertTime()) {
    blinking_ = !blinking_;
    // Each alert begins with the target on for a whole interval.
    timer_ = 0;
    target->SetEnabled(blinking_);
  }
  if (!blinking_) return;
  timer_ += Time::fixedDeltaTime;
  if (timer_ <= interval) return;
  // Keeps what is over: at 0.41 with an interval of 0.4, 0.01 counts towards the next change, so
  // the rhythm doesn't drift.
  timer_ -= interval;
  target->SetEnabled(!target->enabled());
}

}  // namespace halvorn
