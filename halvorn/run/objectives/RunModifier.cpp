/*
 * Builds the objective of one level and passes the level's events on to its definition. The
 * constructor lets the definition pick a subject, then write the texts, and only then settles the
 * reward. Later calls reach the definition mostly while the objective is pending, and it answers
 * through Complete, Fail or Settle, which set the flags that IsPending reads.
 */
#include "halvorn/run/objectives/RunModifier.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/core/DamageInfo.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/util/maths/MathHelpers.h"

namespace halvorn {

RunModifier::RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition,
                         Ref<ContentDefinition> promised)
    : definition(definition), reward(choice.BaseReward() * definition->RewardFactor()) {
  // A promised item skips the availability check, and PickItem after Pick replaces what was drawn
  // and lifts a rejection that Pick may have made.
  rejected = !promised && !definition->IsAvailableFor(choice);
  if (!rejected) definition->Pick(*this, choice);
  if (promised) PickItem(promised);
  // A rejected objective leaves without texts and with an unrounded reward, so look at `rejected`
  // before using it.
  if (rejected) return;
  definition->Write(*this, choice);
  for (const auto& [field, text] :
       {std::pair{"titleText", &title}, {"descriptionText", &description}})
    if (const auto place = text->find('{'); place != text->npos)
      Resources::TellFault(*definition, field,
                           Text("It has nothing to put into ", text->substr(place, 3)));
  reward = MathHelpers::RoundToStep(reward, ContentRollSettings::Instance()->rewardStep);
  const float spread = choice.floorDefinition->rewardSpread;
  // The spread comes after the rounding to steps: with a spread of 10, a draw of 0.75 adds 0.25 *
  // 2 * 10 = 5.
  reward += Mathf::Round((Random::value() - 0.5f) * 2 * spread);
  reward = std::max(reward, 0.f);  // it never costs him anything
}

void RunModifier::PickItem(Ref<ContentDefinition> item) {
  pickedItem = item;
  rejected = !item;
}

std::string RunModifier::ProgressText() const {
  return IsPending() && LevelManager::Instance() ? definition->Progress(*this) : "";
}

Ref<Sprite> RunModifier::Sign() const {
  if (pickedItem) return dynamic_cast<Sprite*>(pickedItem->Icon().Get());
  const auto& machine = pickedActorType.source;
  return machine && machine->actorBody ? machine->actorBody->icon : pickedEntry.icon;
}

void RunModifier::Complete() {
  completed = true;
  if (GameSettings::Debug().logRunModifiers) Log::Info(definition->Name() + " is met");
}

void RunModifier::Fail() {
  failed = true;
  if (GameSettings::Debug().logRunModifiers) Log::Info(definition->Name() + " is failed");
}

// ---- What happens ------------------------------------------------------------------------------

void RunModifier::OnZoneEntered() {
  if (IsPending()) definition->OnZoneEntered(*this);
}

void RunModifier::OnTimePassed() {
  // The definition may decide the objective here, so IsPending is asked again before judging. A
  // Judge that says no leaves it open; only EvaluateAtLevelEnd turns that into a failure.
  if (IsPending()) definition->OnTimePassed(*this);
  // What he has kept to until then, nothing undoes that he does while the wreck lies there.
  if (IsPending() && LiveActorRegistry::LastHasFallen() && definition->Judge(*this)) Complete();
}

void RunModifier::OnHit(const DormancySwitch& target, Ref<ContentDefinition> source) {
  if (!IsPending()) return;
  // If the call without a source has already decided the objective, the guard above drops the
  // later one with the weapon.
  source ? definition->OnRemovedBy(*this, target, source) : definition->OnRemoved(*this, target);
}

void RunModifier::OnWorldObjectReported(const WorldItem& item) {
  if (IsPending()) definition->OnItem(*this, item);
}

// There is no pending check, so the total keeps growing after the decision. A definition has to
// ask IsPending itself before it fails the objective from here.
void RunModifier::AddDamageTaken(const DamageInfo& damage) {
  definition->OnDamageTaken(*this, damage.amount);
}

void RunModifier::AddDamageAbsorbed(float amount) {
  if (IsPending()) definition->OnDamageAbsorbed(*this, amount);
}

void RunModifier::OnAlert() {
  if (IsPending()) definition->OnAlert(*this);
}

void RunModifier::OnKeyUsed() { definition->OnKeyUsed(*this); }

void RunModifier::OnCounter(int type) {
  if (IsPending()) definition->OnCounter(*this, type);
}

void RunModifier::EvaluateAtLevelEnd() {
  if (IsPending()) Settle(definition->Judge(*this));
}

}  // namespace halvorn
