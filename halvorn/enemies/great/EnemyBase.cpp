/*
 * Leads a great machine from Initialise through Announce, Awaken and Engage to Die, which stops
 * its attacks and sets off its fall. In the fight its parts take turns: UpdatePartActivation ends
 * the current one and begins the next, while partStartTime_ holds back the gunner and the part's
 * Reveal until BaseFixedStep finds that time past and nothing busy. Once dead_ is set, no part is
 * begun or revealed by these two any more.
 */
#include "halvorn/enemies/great/EnemyBase.h"

#include <algorithm>

#include "engine/animation/InverseKinematics.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/DissolveOnDeath.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/items/ItemLinks.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(PartEntry, part, weight, cooldown, engageDelay, blockedAfter)
RECORD(PartStage, entries, minDistance, maxDistance, minHealth, maxHealth)
DESCRIBE(EnemyTarget)
DESCRIBE(LevelPrefabOverride)
DESCRIBE(EnemyBase,
         FIELDS(targets, bodies, indicators, awakenBehaviours, gunnerOverride, openingParts,
                engagedStages, hookPartWeapons, effectScale, effectParent, awakenObject, identity,
                wreckPrefab, fallTime, wreckTime, announceSound, awakeSound, hurtSound, deathSound),
         CALLS(Announce, Awaken, Engage, EngageIfAwake, Die, AttachEffect, ClearEffects),
         MUST_HAVE(bodies))

constexpr float kSettling = 0.1f;  // seconds after which a fight counts as begun

// Says whether DrawPart may pick this entry; all checks must hold. With a cooldown of 8 and
// lastUsed at 100, it is possible again from 108 on.
bool PartEntry::CanActivate() const {
  if (!part || !part->CanStart()) return false;
  if (lastUsed != -1 && Time::time - lastUsed < cooldown) return false;
  const auto owner = part->owner;
  if (!owner) return true;
  // EngageTime is 0 until RefreshPart has run, and the delay isn't checked before. A fight begun
  // at 50 has an EngageTime of 50.1, so a delay of 10 ends at 60.1.
  if (owner->EngageTime() != 0 && Time::time - owner->EngageTime() < engageDelay) return false;
  // While DrawPart runs, CurrentPart is still the part just ended, so this looks at the one
  // before.
  return std::find(blockedAfter.begin(), blockedAfter.end(), owner->CurrentPart()) ==
         blockedAfter.end();
}

// ---- Its life ----------------------------------------------------------------------------------

void EnemyBase::Awake() {
  for (DamageableBody& body : Alive(bodies)) {
    body.AddDestroyedCallback(Bind<&EnemyBase::OnBodyDestroyed>(this));
    body.AddDamagedCallback(Bind<&EnemyBase::OnBodyDamaged>(this));
  }
  SetVulnerable(false);
}

void EnemyBase::HideIndicators(bool hidden) {
  for (IndicatorTarget& indicator : Alive(indicators)) indicator.hidden = hidden;
}

void EnemyBase::SetVulnerable(bool vulnerable) {
  for (DamageableBody& body : Alive(bodies)) body.invulnerable = !vulnerable;
}

void EnemyBase::Initialise() {
  liveEnemies_->push_back(this);
  stunnableBody_ = GetComponent<StunnableBody>();
  if (stunnableBody_)
    stunnableBody_->deactivateWholeObject = stunnableBody_->stayPutWhileAsleep = true;
  for (const auto& body : GetComponentsInChildren<Rigidbody>()) body->continuous = true;
  gunner_ = gunnerOverride ? gunnerOverride : GetComponent<EnemyGunner>();
  parts_ = GetComponentsInChildren<DamageableBody>(true);
  FindTargets();
  OnInitialised();
  HideIndicators(true);
}

// Targets that are set already stay. Otherwise a LevelPrefabOverride means those of the whole
// scene; without one, the first room that hosts fixed items decides alone, even if it holds no
// target.
void EnemyBase::FindTargets() {
  const auto level = LevelManager::Instance();
  if (!targets.empty() || !level) return;
  if (LevelPrefabOverride::Instance()) {
    targets = FindObjectsOfType<EnemyTarget>();
    return;
  }
  for (const Room& room : Alive(level->levelRooms)) {
    if (!room.hostsFixedItems) continue;
    targets = room.GetComponentsInChildren<EnemyTarget>(true);
    return;
  }
}

void EnemyBase::OnInitialised() {
  Register(this);
  transform->SetParent(nullptr, true);
  const auto target = PrimaryTarget();
  if (!target) return;
  if (identity) {
    identity->transform->SetPosition(target->transform->Position());
    if (const auto beam = identity->GetComponent<TrackingBeamProp>()) beam->UpdateBeamLines();
    if (const auto tethers = identity->GetComponent<TetherLineSet>()) tethers->UpdateLines();
  }
  if (stunnableBody_ && !stunnableBody_->aimAnchor) stunnableBody_->aimAnchor = target->transform;
}

Ref<EnemyTarget> EnemyBase::PrimaryTarget() const {
  return targets.empty() ? Ref<EnemyTarget>() : targets.front();
}

// maxHealth_ is 1 until a subclass sets it, and must not be 0. With 150 of 600 left this gives
// 0.25, which DrawPart compares with the stages.
float EnemyBase::HealthFraction() const { return Mathf::Clamp01(CurrentHealth() / maxHealth_); }

/// Who meets one of its kind for the first time sees it wake, wherever he looked.
static void ShowToNewcomer(const std::string& name, const Transform& place) {
  constexpr float kTurn = 0.8f;  // seconds
  const auto saves = SaveManager::Instance();
  const auto player = PlayerCharacter::Instance();
  // Comes before MarkSeen, so that a player who is dead or not there doesn't use up his first
  // meeting.
  if (!saves || !player || player->IsDead()) return;
  if (saves->profile.MarkSeen(name)) player->cameraRig->LookAt(place.gameObject, kTurn, 0);
}

void EnemyBase::Announce() {
  announced_ = true;
  if (!announceSound.empty())
    SoundEventManager::PostEvent(announceSound, DistanceReference()->gameObject);
  if (const auto hud = HudManager::Instance(); hud && hud->popup) hud->popup->ShowIcon(this);
  ShowToNewcomer(Name(), *DistanceReference());
  if (identity) identity->ExplainFight();
}

void EnemyBase::Awaken() {
  announced_ = false;
  awake_ = true;
  SetVulnerable(true);
  HideIndicators(false);
  if (!awakeSound.empty())
    SoundEventManager::PostEvent(awakeSound, DistanceReference()->gameObject);
  for (Behaviour& behaviour : Alive(awakenBehaviours)) behaviour.SetEnabled(true);
  if (awakenObject) awakenObject->SetActive(true);
}

void EnemyBase::EngageIfAwake() {
  if (awake_ && !engaged_) Engage();
}

void EnemyBase::Engage() {
  engaged_ = combatStarted = true;
  SharedHelpers::LogWithPrefix(Text(Name(), " fights"));
  if (hookPartWeapons) HookWeapons();
  currentPart_ = openingParts.empty() ? nullptr : openingParts.front();
  // A copy: DrawPart notes lastUsed in activeStages_ alone, so assigning the stages again forgets
  // the cooldowns.
  activeStages_ = engagedStages;
  RefreshPart();
  if (!currentPart_ && !engagedStages.empty())
    Log::Error("It never attacks without openingParts", this);
  if (!currentPart_) return;
  partStartTime_ = Time::time + currentPart_->leadIn;  // or the first one would never show itself
  SwitchGunner(false);
}

/// Stunned it doesn't fire, whatever it is told.
void EnemyBase::SwitchGunner(bool on) {
  if (!gunner_) return;
  stunnableBody_ ? stunnableBody_->SwitchPart(*gunner_, on) : gunner_->SetEnabled(on);
}

void EnemyBase::HookWeapons() {
  for (const auto& part : GetComponentsInChildren<EnemyPart>())
    part->AddSalvoListener(Bind<&EnemyPart::HandBackIfRunning>(part.Get()));
}

void EnemyBase::Die() {
  // Set before anything else: a second call returns here, even one that comes from the steps
  // below, and HandBack brings no further part.
  if (std::exchange(dead_, true)) return;
  if (stunnableBody_) stunnableBody_->Wake();  // asleep it would never be gone
  const auto dissolve = GetComponentInChildren<RendererDissolveOnDeath>();
  if (dissolve) dissolve->Begin();
  SharedHelpers::LogWithPrefix(Text(Name(), " is beaten"));
  if (!deathSound.empty()) SoundEventManager::PostEvent(deathSound);
  if (currentPart_) currentPart_->End();
  for (const auto& part : GetComponentsInChildren<Transform>(true))
    SoundEngine::StopWarnings(part->gameObject);  // what they tell of doesn't come
  HideIndicators(true);
  if (const auto eyes = GetComponent<TargetTracker>())
    eyes->StopCounting();  // though it still falls
  // This one has dead_ set already and doesn't count itself. With waitForLastOfKind and two
  // machines alive, the first to fall reports nothing, the second reports the defeat.
  const bool othersFight =
      std::any_of(liveEnemies_->begin(), liveEnemies_->end(),
                  [](const Ref<EnemyBase>& other) { return other && !other->dead_; });
  if (!identity || !identity->waitForLastOfKind || !othersFight)
    RunInventory::ReportDefeat(identity);
  if (gunner_) {
    SwitchGunner(false);
    for (InverseKinematics& arm : Alive(gunner_->aimRig)) arm.SetEnabled(false);
  }
  // Nobody dies of a shot whose machine has fallen.
  for (const auto& shot : FindObjectsOfType<Projectile>())
    if (stunnableBody_ && shot->Owner() == stunnableBody_)
      ObjectPool::DespawnObject(shot->gameObject);
  // Without a wreckTime and a dissolve there is no fall; OnAllBodiesDestroyed destroys the object
  // instead.
  if (wreckTime == 0 && !dissolve) return;
  if (stunnableBody_) stunnableBody_->dormancyDisabled = true;  // whoever runs away wins, too
  if (gameObject->activeInHierarchy()) StartCoroutine(Fall());  // or it has gone with its level
}

Routine EnemyBase::Fall() {
  for (TweenClock clock(fallTime, false, Easing::Linear); clock.IsRunning(); clock.Advance()) {
    WhileFalling(clock.Progress());
    co_await NextFrame();
  }
  WhileFalling(1);
  if (!GetComponentInChildren<RendererDissolveOnDeath>()) GoToPieces();
}

// Swaps the machine for its wreck. The pose is copied while the machine is still whole; then what
// is seen, shines or collides is switched off, as the object itself stays a while longer. With a
// wreckTime of 5 the bodies are destroyed now and the object, with its OnDestroy, five seconds
// later.
void EnemyBase::GoToPieces(Ref<GameObject> wreck, Ref<TransformPoseSet> pose) {
  const auto place = DistanceReference();
  const auto left = Instantiate(wreck ? wreck : wreckPrefab, place->Position(), place->Rotation());
  const auto taken = left ? left->GetComponentInChildren<TransformPoseSet>(true) : nullptr;
  if (!pose) pose = GetComponentInChildren<TransformPoseSet>(true);
  if (pose && taken) taken->CopyPoseFrom(pose);
  ObjectPool::GiveUpChildren(*gameObject);
  for (const auto& part : GetComponentsInChildren<Renderer>()) part->SetEnabled(false);
  for (const auto& lamp : GetComponentsInChildren<Light>()) lamp->SetEnabled(false);
  for (const auto& part : GetComponentsInChildren<Collider>()) part->SetEnabled(false);
  // No floor holds it now.
  if (const auto body = GetComponent<Rigidbody>()) body->SetKinematic(true);
  for (const auto& body : GetComponentsInChildren<DamageableBody>(true)) Destroy(Ref<Object>(body));
  Destroy(Ref<Object>(gameObject), wreckTime);
}

void EnemyBase::OnBodyDamaged(float) {
  constexpr float kPause = 1.2f;  // seconds; under steady fire it would cry all the time
  // After a cry at 20 the next can come at 21.2; hits in between are dropped, not put off.
  if (hurtSound.empty() || Time::time < nextHurtSound_) return;
  nextHurtSound_ = Time::time + kPause;
  SoundEventManager::PostEvent(hurtSound, DistanceReference()->gameObject);
}

void EnemyBase::OnBodyDestroyed() {
  // Each call stands for one entry of bodies, so the list must keep its length and hold only live
  // bodies from Awake on, which hooks up just those. With three bodies the third loss calls
  // OnAllBodiesDestroyed, and the equality lets that happen once.
  if (++destroyedBodies_ == static_cast<int>(bodies.size())) OnAllBodiesDestroyed();
}

void EnemyBase::OnAllBodiesDestroyed() {
  if (wreckTime == 0) Destroy(gameObject);
}

void EnemyBase::OnDestroy() {
  Unregister(this);
  std::erase(*liveEnemies_, Ref<EnemyBase>(this));
  const auto music = AudioStateController::Instance();
  if (music && liveEnemies_->empty() && LevelManager::CanAct()) music->EndPendingMusic();
}

// ---- One part after the other ------------------------------------------------------------------

void EnemyBase::RefreshPart() {
  engageTime_ = Time::time + kSettling;
  ApplyCurrentPart();
}

// Begins the part and hands its weapon to the gunner, even if it has none, so that the weapon of
// the part before isn't fired on. A weaponHoldOff of 0 leaves the weapon's nextFireTime as it was.
void EnemyBase::ApplyCurrentPart() {
  if (!currentPart_) return;
  if (gunner_) currentPart_->AssignAimTargets(gunner_->aimRig);
  currentPart_->Begin();
  if (!gunner_) return;  // its parts fire by themselves
  gunner_->weapon = currentPart_->weapon;
  if (!gunner_->weapon) return;
  gunner_->weapon->ResetVolley();
  if (currentPart_->weaponHoldOff != 0)
    gunner_->weapon->nextFireTime = Time::time + currentPart_->weaponHoldOff;
}

// A part that hands itself back ends up here. At time 100, with a restTime of 3, a pace of 1.5 and
// a next part with a leadIn of 0.5, partStartTime_ becomes 100 + 3 / 1.5 + 0.5 = 102.5. The next
// part begins at once; only its Reveal and the gunner wait until then.
void EnemyBase::UpdatePartActivation() {
  if (dead_ || partsStopped_) return;
  if (currentPart_) {
    partStartTime_ = Time::time + currentPart_->restTime / ActorTuning::Pace();
    // Ended but not cleared: DrawPart has to know which part not to repeat. If it finds no
    // candidate, this one stays current and begins again.
    currentPart_->End();
  }
  if (queuedPart)
    currentPart_ = std::exchange(queuedPart, nullptr);
  else
    DrawPart();
  ApplyCurrentPart();
  if (!currentPart_) return;
  partStartTime_ += currentPart_->leadIn;
  SwitchGunner(false);
}

void EnemyBase::DrawPart() {
  const auto player = PlayerCharacter::Instance();
  if (!player) return;
  const float distance =
      Vector3::Distance(player->transform->Position(), DistanceReference()->Position());
  const float health = HealthFraction();
  std::vector<PartEntry*> candidates;
  std::vector<float> weights;
  for (PartStage& stage : activeStages_) {
    // The upper edge of health counts, the lower doesn't: with one stage from 0.5 to 1 and another
    // from 0 to 0.5, a machine at exactly 0.5 draws from the second. Both edges of the distance
    // are outside.
    if (distance <= stage.minDistance || distance >= stage.maxDistance) continue;
    if (health <= stage.minHealth || health > stage.maxHealth) continue;
    for (PartEntry& entry : stage.entries) {
      if (entry.part == currentPart_ || !entry.CanActivate()) continue;
      candidates.push_back(&entry);
      weights.push_back(entry.weight);
    }
  }
  if (candidates.empty()) return;
  const int drawn = SharedHelpers::WeightedRandomIndex(weights);
  PartEntry& chosen = drawn < 0 ? *candidates.back() : *candidates[drawn];
  chosen.lastUsed = Time::time;
  currentPart_ = chosen.part;
}

void EnemyBase::BaseFixedStep() {
  statusText = dead_ ? "dead" : currentPart_ ? currentPart_->Name() : "idle";
  if (dead_) return;
  if (announced_) WhileAnnounced();
  for (DamageableBody& part : Alive(parts_))
    part.homingExcluded = part.indestructible || !part.IsIntact();
  std::erase(busyObjects, nullptr);
  // The time must be past and the last busy object gone; references to destroyed ones were erased
  // just above. Setting partStartTime_ to 0 afterwards makes the Reveal happen once per part.
  if (partStartTime_ == 0 || Time::time <= partStartTime_ || !busyObjects.empty()) return;
  partStartTime_ = 0;
  // Lightning may strike so often that it would never fire.
  if (stunnableBody_) stunnableBody_->EndStunNow();
  SwitchGunner(true);
  if (currentPart_) currentPart_->Reveal();
}

// Puts the body back on the edge and takes away only the speed that leads outwards. With the
// middle at 0 and a radius of 10, a body at x = 12 that moves with 5 in x and 3 in z lands at x =
// 10 and keeps the 3 in z. One that already moves inwards keeps its whole velocity.
void EnemyBase::Leash(Rigidbody& body, Vector3 middle, float radius) {
  const Vector3 way = body.Position() - middle;
  if (way.Magnitude() <= radius) return;
  const Vector3 outwards = way.Normalized();
  body.SetPosition(middle + outwards * radius);
  body.SetVelocity(body.Velocity() -
                   outwards * std::max(Vector3::Dot(body.Velocity(), outwards), 0.f));
}

// ---- What hangs on it --------------------------------------------------------------------------

Ref<GameObject> EnemyBase::AttachEffect(Ref<GameObject> prefab) {
  const auto effect = Instantiate(prefab);
  if (!effect) return {};
  if (effectScale != 0 && effectScale != 1) ScaleEffect(effect, effectScale);
  effect->transform->SetParent(effectParent ? effectParent : transform, true);
  effect->transform->SetLocalPosition({});
  effect->transform->SetLocalRotation(Quaternion::Identity);
  attachedEffects_.push_back(effect);
  for (DamageableBody& part : Alive(parts_)) part.itemLocked = true;
  return effect;
}

// The local scale is set, but the particle sizes are multiplied, so an effect should pass through
// here once. A second call with 2 leaves the scale at 2 and makes the particles four times as
// large.
void EnemyBase::ScaleEffect(Ref<GameObject> effect, float scale) {
  effect->transform->SetLocalScale(Vector3::One * scale);
  for (const auto& particles : effect->GetComponentsInChildren<ParticleSystem>()) {
    auto& size = particles->main.startSize;
    size = {size.min * scale, size.max * scale};
  }
}

void EnemyBase::ClearEffects() {
  for (DamageableBody& part : Alive(parts_)) part.itemLocked = false;
  // The list is emptied before the first effect is destroyed, so another call finds nothing left
  // to do.
  for (const Ref<GameObject>& effect : std::exchange(attachedEffects_, {})) Destroy(effect);
}

}  // namespace halvorn
