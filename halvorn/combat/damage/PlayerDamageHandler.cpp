/*
 * Decides what a blow costs the player and what he notices of it. A hit passes CanBeHurt, then
 * difficulty, then the limit on what machines may take in a short while, then the one rescue from
 * a deadly hit, and only then reaches the base class, which subtracts it. Statistics, modifiers
 * and the event hub hear the amount that remained. The pauses granted on the way share
 * hitCooldownEnd_, which CanBeHurt reads. Die and EndRunWithoutDeath meet in ShowEndScreen, and
 * ResetHealth makes him ready to play again.
 */
#include "halvorn/combat/damage/PlayerDamageHandler.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageEventSettings.h"
#include "halvorn/combat/damage/DamageText.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/events/NamedEventRegistry.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(PlayerDamageHandler,
         FIELDS(hitCooldown, impactKickScale, vibrationDuration, vibrationLevel,
                healthFractionFloor, fallDamageEnabled, fallDamageThreshold, fallDamageKills,
                overMaxDelay, overMaxDecayRate),
         CALLS(EndRunWithoutDeath, OnEvent_FallImpact))

static void RecordHealth(float health) {
  if (RunStatistics* run = RunInventory::CurrentStatistics()) run->AddSample(health);
}

float PlayerDamageHandler::OnThisDifficulty(float amount, bool isMachines) {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  const float set = CheatCommands::difficultyOverride;
  const float fixed = set == 0 && difficulty ? difficulty->damagePerHit : set;
  if (fixed > 0) return fixed;
  return amount * (difficulty ? difficulty->hurtFactor : 1) *
         (isMachines ? ActorTuning::Strength() : 1);
}

// ---- Life --------------------------------------------------------------------------------------

void PlayerDamageHandler::OnEnable() {
  if (!hub_) hub_ = GetComponent<PlayerEventHub>();
  if (!cameraRig_) cameraRig_ = GetComponentInChildren<FirstPersonCameraRig>();
  if (hub_) hub_->Register(this);
  SetLimbsSolid(true);
}

void PlayerDamageHandler::OnDisable() {
  if (hub_) hub_->Unregister(this);
}

/// Limbs are hit by shots, and never in the way of the capsule that walks.
void PlayerDamageHandler::SetLimbsSolid(bool solid) {
  const auto controller = GetComponent<CharacterController>();
  const auto colliders = GetComponentsInChildren<Collider>(true);
  for (Collider& limb : Alive(colliders)) {
    if (limb.gameObject->layer != Layer::PlayerBody) continue;
    limb.SetEnabled(solid);
    if (solid && controller) Physics::IgnoreCollision(controller, &limb);
  }
}

void PlayerDamageHandler::Update() {
  // He learns it while a jump in the air, a dash or a hook can still help him.
  const auto motor = PlayerCharacter::Instance()->motor;
  if (fallDamageEnabled && !landsSoftly_ && motor && CanBeHurt() &&
      motor->WillLandFasterThan(fallDamageThreshold))
    CrosshairOverlay::Warn();
  // Between levels his gadgets don't count, which may be why it is so much.
  if (!IsAboveMaximum() || !PlayerCharacter::Instance()->runMode) {
    overMaxDecayStart_ = 0;
    return;
  }
  // A start of 0 means that no countdown runs. The copy is taken once, so what he gains later
  // doesn't prolong it.
  if (overMaxDecayStart_ == 0) {
    overMaxValue_ = health;
    overMaxDecayStart_ = Time::time + overMaxDelay;
  }
  if (Time::time <= overMaxDecayStart_) return;
  // Only the copy shrinks, and health falls in one step when it is through: 12 of 10 at a rate of
  // 1 stays 12 for about two seconds after the delay, then is 10.
  overMaxValue_ -= Time::deltaTime * overMaxDecayRate;
  if (overMaxValue_ < maxHealth) health = maxHealth;
}

// ---- Being hurt --------------------------------------------------------------------------------

bool PlayerDamageHandler::CooldownOver() const { return hitCooldownEnd_ < Time::time; }

// Pushes within one hitCooldown add up to the length of the strongest: 3, 5 and 4 give 3, then 2,
// then 0. The window runs from its first push and isn't prolonged by later ones. Each part keeps
// the direction of its own push.
Vector3 PlayerDamageHandler::LeftOfPush(Vector3 push) {
  if (pushEnd_ < Time::time) {
    pushed_ = 0;
    pushEnd_ = Time::time + hitCooldown;
  }
  const float more = std::max(push.Magnitude() - pushed_, 0.f);
  pushed_ += more;
  return push.Normalized() * more;
}

// Limits what one flurry of machines takes to a share of maxHealth. With a limit of 5, a hit of 3
// passes whole and one of 4 soon after is cut to 2; then the sum starts over, and the cooldown is
// set to kMoment from now. Short of the limit, each hit prolongs the window.
float PlayerDamageHandler::LeftOfHurt(float amount) {
  constexpr float kMoment = 2;  // seconds; as long as most of their attacks go on
  if (hurtEnd_ < Time::time) hurt_ = 0;
  hurtEnd_ = Time::time + kMoment;
  const float left = ActorTuning::MostHurt() * maxHealth - hurt_;
  hurt_ += amount;
  if (amount < left) return amount;
  hurt_ = 0;
  hitCooldownEnd_ = hurtEnd_;
  return left;
}

/// By the Snail, or by his own fan.
static bool IsShielded() {
  const auto& body = PlayerCharacter::Instance()->body;
  return body && body->IsShielded();
}

bool PlayerDamageHandler::CanBeHurt() const {
  const auto level = LevelManager::Instance();
  return level && level->timeRunning && !LevelAlertManager::IsGameplayHalted() &&
         isActiveAndEnabled() && !IsDead() && hitCooldownEnd_ <= Time::time &&
         !PlayerCharacter::Instance()->AnyEquipSlotActive() &&
         !PlayerCharacter::Instance()->isProtected && !IsShielded() &&
         !LiveActorRegistry::LastHasFallen();  // nobody loses what he has won
}

float PlayerDamageHandler::HealthFraction() const {
  // The floor is in hit points, not a share: with a floor of 1, 0.1 left of 10 shows as 0.1 of the
  // whole.
  return std::max(healthFractionFloor, health) / maxHealth;
}

constexpr float kStepRounding = 1e-3f;  // of a step; what sums leave of one isn't seen

// Rounds down to whole steps, but shows at least one while any life is left. With steps of 0.5,
// 2.3 becomes 2 and 0.1 becomes 0.5. The small addition lets 1.4999 count as 1.5.
float PlayerDamageHandler::SeenHealth(float step) const {
  const float points = std::max(healthFractionFloor, health);
  if (points <= 0 || step <= 0) return std::max(points, 0.f);
  return std::max(std::floor(points / step + kStepRounding), 1.f) * step;
}

float PlayerDamageHandler::SeenChange(float points) {
  return std::ceil(points / kSeenStep - kStepRounding) * kSeenStep;
}

/// A graze is felt, a blow shakes him.
static float BlowShare(float amount) {
  constexpr float kGraze = 0.3f, kBlow = 1.5f;  // of the whole strength; hit points
  return kGraze + (1 - kGraze) * std::min(amount / kBlow, 1.f);
}

bool PlayerDamageHandler::ApplyDamage(const DamageInfo& hit) {
  if (!CanBeHurt()) {
    // Only a refused hit gets here, so the window set by UseLastChance wards nothing off by
    // itself: it decides whether modifiers hear of a hit that something else stopped. They get the
    // raw amount, before difficulty.
    const bool isProtected =
        IsShielded() || PlayerCharacter::Instance()->protectionWindowEnd > Time::unscaledTime;
    if (isProtected && !IsDead()) RunModifierDispatcher::ForwardDamageAbsorbed(hit.amount);
    return false;
  }
  lastHitTime = Time::time;
  // Set before LeftOfHurt and UseLastChance, since either may put its own pause in place of this
  // one.
  hitCooldownEnd_ = Time::time + hitCooldown;

  DamageInfo damage = hit;
  // What he does to himself shares his root, so it has neither the machines' strength nor their
  // limit, and doesn't count as an attack.
  const bool isMachines = hit.instigator && hit.instigator->Root() != transform->Root();
  if (isMachines || !hit.instigator) lastAttackTime = Time::time;
  if (!hit.isMerciless) damage.amount = OnThisDifficulty(damage.amount, isMachines);
  if (isMachines) damage.amount = LeftOfHurt(damage.amount);
  // Comes after the scaling and the limit, because only then is it known whether the hit is
  // deadly. The amount is lowered in place.
  if (IsDeadly(damage.amount)) UseLastChance(damage.amount, 1);
  HealthComponent::ApplyDamage(damage);

  if (RunStatistics* run = RunInventory::CurrentStatistics()) run->AddAmount(damage);
  RecordHealth(health);
  RunModifierDispatcher::ForwardDamageTaken(damage);
  hub_->DamageTaken.Send(damage);
  KickView(damage);
  if (GameSettings::Debug().logDamage)
    Log::Info(Text("The player is hurt: ", Describe(damage), "; ", health, " left"), this);
  PlayerCharacter::Instance()->PlayHurtFeedback();
  PlayerCharacter::Vibrate(vibrationLevel * BlowShare(damage.amount), vibrationDuration);
  return true;
}

/// A deadly hit leaves a spark of life, once.
void PlayerDamageHandler::UseLastChance(float& amount, float cooldown) {
  PlayerCharacter& player = *PlayerCharacter::Instance();
  if (player.lethalProtectionUsed) return;
  player.lethalProtectionUsed = true;
  player.protectionWindowEnd = Time::unscaledTime + GameSettings::Instance()->hurtValueA;
  // Leaves 0.1, well above what IsDeadly rounds away: with 3 left, a hit of 5 becomes 2.9.
  amount = health - 0.1f;
  hitCooldownEnd_ = Time::time + cooldown;
  if (const auto sound = AudioStateController::Instance()) sound->BeginLastChance();
}

/// Away from whoever did it, the more the further he stands aside.
void PlayerDamageHandler::KickView(const DamageInfo& damage) {
  constexpr float kMost = 2;  // hit points; each turns it by 3 degrees
  const auto origin = damage.Whence(*transform);
  if (!origin) return;
  const Transform& eye = *cameraRig_->transform;
  const float angle = SpatialMath::SignedAngleOnPlane(eye.Position(), eye.Forward(), *origin);
  // Nothing from straight ahead, the whole from 30 degrees on: 1 hit point from 15 degrees aside
  // kicks with half of impactKickScale.
  const float share = std::clamp(std::abs(angle) / 30, 0.f, 1.f);
  const float kick = impactKickScale * std::min(damage.amount, kMost) * share;
  hub_->RollImpulse.Send(angle < 0 ? kick : -kick);
}

bool PlayerDamageHandler::TakeDamage(float amount) {
  if (!CanBeHurt()) return false;
  amount = std::min(amount, 1.f);
  // Asked with difficulty counted in, since ApplyDamage adds it later. If he is saved here, a
  // cooldown above 0 makes ApplyDamage refuse, so his points stay and he gets only the feedback
  // below.
  if (IsDeadly(OnThisDifficulty(amount, false)))
    UseLastChance(amount, GameSettings::Instance()->hurtValueB);
  const bool isShown = ApplyDamage({.amount = amount});  // which spares who was just saved
  const float side = Looks::Chance().value() < 0.5f ? 1 : -1;
  hub_->RollImpulse.Send(side * amount * impactKickScale);
  if (isShown) return true;
  hub_->DamageTaken.Send({.amount = amount});
  PlayerCharacter::Instance()->PlayHurtFeedback();
  PlayerCharacter::Vibrate(vibrationLevel * BlowShare(amount), vibrationDuration);
  return true;
}

/// Of this end; somebody may have hit him before.
static void BlameNobody() {
  if (RunStatistics* run = RunInventory::CurrentStatistics()) run->lastAttacker = run->advice = "";
}

// Goes straight to the base class, past CanBeHurt, difficulty and the last chance, so it can kill
// where another hit would spare him.
void PlayerDamageHandler::TakeDamageDirect(int amount) {
  BlameNobody();
  HealthComponent::ApplyDamage({.amount = static_cast<float>(amount)});
  PlayerCharacter::Instance()->PlayHurtFeedback();
}

void PlayerDamageHandler::OnEvent_FallImpact(float speed) {
  // The exchange stands first so that any landing uses up the soft one, even if another condition
  // would have ended it here.
  if (std::exchange(landsSoftly_, false) || !fallDamageEnabled || speed <= fallDamageThreshold ||
      hub_->Dead.IsActive())
    return;
  // A fall names nobody, so ApplyDamage would stamp it as an attack; the old time is put back
  // afterwards.
  const float lastAttack = lastAttackTime;
  TakeDamage(fallDamageKills ? HealthCap() : speed * maxHealth);
  lastAttackTime = lastAttack;
}

void PlayerDamageHandler::Heal(float amount) {
  HealthComponent::Heal(amount);
  RecordHealth(health);
}

void PlayerDamageHandler::Rest() { health = std::max(health, maxHealth / 2); }

// ---- The end -----------------------------------------------------------------------------------

/// All are for one who plays; what they wait for won't come any more.
static void SilenceCaptions() {
  if (const auto panel = OverlayCaptionPanel::Instance()) panel->ResetPanels();
}

/// Whoever opened one as he fell would read there that his run waits for him.
static void ClosePages() {
  if (!MenuPage::IsAtRoot()) IMenuPage::Current()->Back();
}

// Doesn't call the base class, which would destroy the object: the end screen and ResetHealth
// still work with him.
void PlayerDamageHandler::Die() {
  if (!isActiveAndEnabled()) return;
  ClosePages();
  for (GameObject& prefab : Alive(deathSpawns))
    FrameworkUtility::Instantiate(&prefab, transform->Position(), transform->Rotation());
  SoundEventManager::PostEvent("Death", gameObject);
  PlayerCharacter::Vibrate(1, 0.8f);
  SetLimbsSolid(false);
  hub_->SelectSlot.SetPayload(0);
  hub_->SelectSlot.ActivateFor(0);
  hub_->Dead.ActivateFor(0);
  hub_->Jump.Deactivate();
  hub_->Aim.Deactivate();
  hub_->InputAllowed.Set(false);
  if (DamageEventSettings::broadcastOverride && DamageEventSettings::broadcastEnabled)
    NamedEventRegistry::Send<void(Ref<Transform>)>(EventNames::kDeath, transform->Root());
  SilenceCaptions();
  if (const auto captions = FirstEncounterTracker::Instance())
    captions->ShowRandom(CaptionSettings::Instance()->deathList, true);
  ShowEndScreen();
}

// Dead isn't activated and the limbs stay solid; control is suspended instead, until ResetHealth
// gives it back.
void PlayerDamageHandler::EndRunWithoutDeath() {
  PlayerCharacter::Instance()->SetControlSuspended(true);
  hub_->Aim.Deactivate();
  BlameNobody();
  SilenceCaptions();
  ShowEndScreen();
}

void PlayerDamageHandler::ShowEndScreen() {
  if (const RunRecord* run = SaveManager::CurrentRun())
    Log::Info(Text("The run is over: ", run->DescribeForLog()), this);
  if (const auto alert = LevelAlertManager::Instance()) alert->playerSafe = true;
  if (const auto hud = HudManager::Instance()) hud->HideHud(0.5f);
  if (const auto music = AudioStateController::Instance()) music->PlayAlternateMusic();
  if (const auto screen = RunStatsScreen::Instance()) screen->ShowForDuration();
}

// Serves after either end: Dead and the limbs matter to one who died, the suspended control to one
// whose run ended without it.
void PlayerDamageHandler::ResetHealth() {
  HealthComponent::ResetHealth();
  hub_->Dead.Deactivate();
  hub_->Stop.Send();
  PlayerCharacter::Instance()->SetControlSuspended(false);
  hub_->DamageTaken.Send({});
  SetLimbsSolid(true);
}

}  // namespace halvorn
