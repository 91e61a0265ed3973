/*
 * Runs one attack of a great machine in two steps: Begin switches on its behaviours and
 * switchables and sends the owner its messages, and Reveal, after the leadIn, shows its objects.
 * When the duration is over, or when a volley or something else hands it back, the owner is asked
 * for the next part and calls End on this one. CanStart tells beforehand whether it may be drawn.
 */
#include "halvorn/enemies/great/EnemyPart.h"

#include <algorithm>
#include <utility>

#include "engine/animation/InverseKinematics.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/Switchable.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(EnemyPart,
         FIELDS(weapon, leadIn, weaponHoldOff, restTime, duration, noSalvoHook, aimEnabled,
                aimAtPlayer, aimTarget1, aimTarget2, settingsTemplate, notifyOwnerKind, ownerVector,
                revealObjects, partBehaviours, switchables, endSwitchables, conditions,
                ownerMessages, requiredObjects),
         CALLS(HandBack))

/// A reference means the first behaviour of its object, which may be another one.
template <class Role>
static void Check(const std::vector<Ref<Behaviour>>& parts, std::string_view role,
                  const EnemyPart& attack) {
  for (const Behaviour& part : Alive(parts))
    if (!dynamic_cast<const Role*>(&part))
      Log::Error(Text(part.Name(), " begins with ", part.Type().name, ", which is no ", role),
                 &attack);
}

/// What it shows would begin before the fight.
void EnemyPart::Awake() {
  for (GameObject& object : Alive(revealObjects)) object.SetActive(false);
}

void EnemyPart::Start() {
  Check<Switchable>(switchables, "Switchable", *this);
  Check<Switchable>(endSwitchables, "Switchable", *this);
  Check<Condition>(conditions, "Condition", *this);
  // Noted now because CanStart erases what is gone. Later an empty list means that all is used up
  // if this is true, and that nothing was ever needed if it is false.
  hasRequired_ = !requiredObjects.empty();
  if (!owner) owner = GetComponentInParent<EnemyBase>();
  // For a part that doesn't hang below its machine, but somewhere under the same root.
  if (!owner) owner = transform->Root()->GetComponentInChildren<EnemyBase>();
}

bool EnemyPart::CanStart() {
  std::erase(requiredObjects, nullptr);
  if (hasRequired_ && requiredObjects.empty()) return false;
  for (Behaviour& behaviour : Alive(conditions))
    if (const auto* condition = dynamic_cast<const Condition*>(&behaviour);
        condition && !condition->IsMet())
      return false;
  // Otherwise all that fired have been shot off.
  return !weapon || weapon->modelPrefabs.empty() || weapon->EntryCount() > 0;
}

void EnemyPart::CopySettingsTo(FlyingAgent& agent) const {
  if (!settingsTemplate) return;
  agent.maxSpeed = settingsTemplate->maxSpeed;
  agent.faceVelocityWhenEngaged = settingsTemplate->faceVelocityWhenEngaged;
  agent.strafeEnabled = settingsTemplate->strafeEnabled;
}

void EnemyPart::AssignAimTargets(const std::vector<Ref<InverseKinematics>>& arms) const {
  const auto player = PlayerCharacter::Instance();
  const Ref<Transform> targets[] = {aimTarget1, aimTarget2};
  for (std::size_t i = 0; i < std::min(arms.size(), std::size(targets)); ++i) {
    if (!arms[i]) continue;
    const bool aims = aimEnabled || aimAtPlayer;
    arms[i]->SetEnabled(aims);
    if (!aims) continue;  // it turns back from what it looked at
    // The player only fills a gap: with aimAtPlayer, aimTarget1 set and aimTarget2 empty, the
    // first arm aims at aimTarget1 and the second at the player. Arms after the second are left
    // alone.
    arms[i]->target = aimAtPlayer && !targets[i] && player ? player->transform : targets[i];
  }
}

static void SwitchAll(const std::vector<Ref<Behaviour>>& parts, bool on) {
  for (Behaviour& part : Alive(parts))
    if (auto* switchable = dynamic_cast<Switchable*>(&part))
      on ? switchable->SwitchOn() : switchable->SwitchOff();
}

void EnemyPart::Switch(bool on) {
  running_ = on;
  for (Behaviour& behaviour : Alive(partBehaviours)) behaviour.SetEnabled(on);
  SwitchAll(switchables, on);
  if (!on) SwitchAll(endSwitchables, true);
  if (!owner) return;
  for (const std::string& message : ownerMessages)  // not all that begins has to be ended
    owner->gameObject->SendMessage(on ? message : message + kEnd,
                                   on ? ReceiverNeed::Required : ReceiverNeed::Optional);
}

void EnemyPart::Begin() {
  elapsed_ = 0;
  Switch(true);
}

void EnemyPart::Reveal() {
  if (notifyOwnerKind && owner) owner->SetGains(ownerVector);
  for (GameObject& object : Alive(revealObjects)) {
    // Active before it gets the message; End goes the other way round, so that kEnd is sent while
    // the object is still active.
    object.SetActive(true);
    object.SendMessage(kReveal);
  }
}

// Can come without a Reveal, as when the machine dies during the leadIn. The objects then get kEnd
// without having had kReveal and must bear that.
void EnemyPart::End() {
  if (notifyOwnerKind && owner) owner->RestoreGains();
  for (GameObject& object : Alive(revealObjects)) {
    object.SendMessage(kEnd);
    object.SetActive(false);
  }
  Switch(false);
}

void EnemyPart::HandBack() {
  // Must come before the call: the owner may begin this same part again, and clearing it
  // afterwards would stop the new run.
  running_ = false;
  if (owner) owner->UpdatePartActivation();
}

void EnemyPart::AddSalvoListener(const Delegate<void()>& callback) {
  if (weapon && !noSalvoHook) weapon->AddVolleyReadyListener(callback);
}

void EnemyPart::Update() {
  constexpr float kLongest = 60;  // seconds that an attack without a duration takes
  if (!running_) return;
  // Both values are kept to catch the one frame that crosses the limit: from 59.99 to 60.01 it
  // warns, from 60.01 on it doesn't, until Begin sets elapsed_ back to 0.
  const float before = std::exchange(elapsed_, elapsed_ + Time::deltaTime);
  if (duration > 0) {
    if (elapsed_ > duration) HandBack();
  } else if (before <= kLongest && elapsed_ > kLongest) {
    Log::Warning(Text("This attack doesn't end: it has no duration, and ",
                      weapon ? "its weapon has fired no volley" : "nothing hands it back"),
                 this);
  }
}

}  // namespace halvorn
