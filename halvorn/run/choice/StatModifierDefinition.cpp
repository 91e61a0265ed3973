#include "halvorn/run/choice/StatModifierDefinition.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(StatModifierDefinition,
         FIELDS(statFlag, modelPrefab, damageBonus, pushBonus, fireRateBonus, accuracyBonus,
                revealBonus, noiseReduction, hitPointBonus, shieldsFromBlasts, shieldsFromPulses,
                rigState, levelStartHealing, levelStartKey, devicePrefab, throwSpeed,
                startingCharges, rechargeTime, useCooldown, blockedWhileActive, waitsForTrigger,
                hudLabel, runsHudEffect, hudEffectTime, encounterKey, armsProjectile,
                deviceIgnoresPlayer, deviceWeapon))

/// What nobody would find out but by trying it.
void StatModifierDefinition::OnLoaded() {
  if (!devicePrefab) {
    if (!statFlag && !HasKind())
      Resources::TellFault(
          *this, "", "It does nothing: it has no devicePrefab, nor works by itself with statFlag");
    return;
  }
  if (statFlag)
    Resources::TellFault(*this, "statFlag",
                         "With statFlag it works by itself, and nobody places its device");
  if (startingCharges <= 0)
    Resources::TellFault(*this, "startingCharges", "Without startingCharges it can never be used");
  if (armsProjectile && !deviceWeapon)
    Resources::TellFault(*this, "armsProjectile",
                         "With armsProjectile it can't be used without a deviceWeapon");
  if (throwSpeed > 0 && !devicePrefab->GetComponent<Rigidbody>())
    Resources::TellFault(*this, "throwSpeed",
                         "Its device has no Rigidbody, so throwSpeed doesn't move it");
}

float StatModifierDefinition::StartingAmmo() const {
  const float factor = rechargeTime > 0 ? 1 : *CheatCommands::modifierAmountFactor;
  return std::ceil(static_cast<float>(startingCharges) * factor);
}

/// That one takes away of anything: nothing could give all of it back.
constexpr float kMost = 0.95f;

/// Of a time, spread or noise that is saved. A second one adds as much speed as the first did: four
/// times a quarter would be all of it.
static void AddShare(float& sum, float share, float amount) {
  const float gain = 1 / (1 - std::min(share, kMost)) - 1;
  sum = 1 - 1 / (1 / (1 - sum) + amount * gain);
}

void StatModifierDefinition::Change(int sign) const {
  const auto player = PlayerCharacter::Instance();
  if (!statFlag || !player) return;
  const auto amount = static_cast<float>(sign);
  StunnableBody& body = *player->body;
  body.damageFactor += amount * damageBonus;
  // A sum would let four Hens draw him to the shot.
  body.pushFactor *= std::pow(1 + std::max(pushBonus, -kMost), amount);
  AddShare(body.fireRateBonus, fireRateBonus, amount);
  AddShare(body.accuracyBonus, accuracyBonus, amount);
  if (shieldsFromBlasts) body.firstCounter += sign;
  if (shieldsFromPulses) body.secondCounter += sign;
  player->mapRevealFactor += amount * revealBonus;
  AddShare(player->noiseReduction, noiseReduction, amount);
  player->damageHandler->maxHealth += amount * static_cast<float>(hitPointBonus);
  if (!rigState.empty()) player->hub->Share(rigState, sign > 0);
}

}  // namespace halvorn
