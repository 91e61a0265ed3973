/*
 * Carries a body's hit points from the first hit to its pieces. TakeHit wraps a strike into a
 * DamageInfo for ApplyDamage, which shows the hit and passes it to LoseHealth, on the parent body
 * if there is one. LoseHealth scales the amount, calls the callbacks, and then either starts a
 * flash or goes on to BreakUp, which leaves effects, freed objects and pieces behind. Update works
 * off what hits have set going, the flash and the wobble, and heals. The flag broken_ ends it all:
 * after it, neither LoseHealth nor Kill does anything.
 */
#include "halvorn/combat/damage/DamageableBody.h"

#include <algorithm>

#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/springs/SpringBoneChain.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageFactorSource.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/CrosshairOverlay.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

RECORD(ChanceEntry, object, chance)
DESCRIBE(DamageableBody,
         FIELDS(stunnableBody, parentBody, targetPoint, homingExcluded, hitCooldown, invulnerable,
                indestructible, damageKind, flashOnHit, flashMaterial, flashTicks, fadeDuration,
                hurtSoundOnDamage, wobbleChains, wobbleScale, wobbleWindow, wobbleInSpeed,
                wobbleOutSpeed, regenerate, regenAmount, regenInterval, breakable, breaksApart,
                rootTransform, destroyRootOnBreak, deactivateOnBreak, breakPrefab, breakSpawnPoint,
                deathEffectPrefab, revealOnBreak, revealChances, spawnChances, hideOnBreak,
                destroyWithBody, destroyComponentsWithBody, tintGroup))

constexpr std::string_view kHurtSound = "Body_Hurt";
constexpr float kBlow = 0.03f;  // seconds; all that hits within them is heard and seen as one

/// Calls all, also if one of them adds another.
template <class... Arguments>
static void CallAll(const std::vector<Delegate<void(Arguments...)>>& callbacks,
                    std::type_identity_t<Arguments>... arguments) {
  // Goes by index and calls a copy, since a callback that adds another can move the vector's
  // storage. The size is read anew each time, so the new one is called as well.
  for (std::size_t i = 0; i < callbacks.size(); ++i)
    if (const auto callback = callbacks[i]; callback.IsAlive()) callback(arguments...);
}

void DamageableBody::Awake() {
  // The larger of the two counts for both: 80 of 100 becomes 100 of 100.
  health = maxHealth = std::max(health, maxHealth);
  // May still be none after this; the flash methods check for it.
  if (!tintGroup) tintGroup = GetComponentInChildren<TintGroup>();
  destroyRoot_ = rootTransform ? rootTransform : transform;
}

/// By shots and blades: blasts ask for less.
static bool CanBeHit(const Ref<Collider>& collider) {
  return !collider->IsTrigger() && !kSolidLayers.Contains(collider->gameObject->layer);
}

// Levels health and maxHealth once more, as Awake did: after 100 there, a health of 150 set since
// then makes both 150, while 60 goes back to 100.
void DamageableBody::Start() {
  // Whoever made it may have given it other hit points since; but not if it was hit meanwhile.
  if (lastHitTime_ == kNever) health = maxHealth = std::max(health, maxHealth);
  // Gathered once; chains that are added later don't wobble.
  if (wobbleChains) springChains_ = GetComponentsInChildren<SpringBoneChain>();
  if (breaksApart) Debris::Prepare(*destroyRoot_->gameObject);
  if (std::ranges::none_of(GetComponentsInChildren<Collider>(true), CanBeHit))
    Log::Error(
        "Nothing can hit it without a collider, on it or below, that is no trigger and no wall",
        this);
  if (breakPrefab && breakPrefab->GetComponent<PooledObject>())
    ObjectPool::CreateInstance(breakPrefab, 1);
}

void DamageableBody::Update() {
  if (flashOnHit && !broken_) UpdateFlash();
  if (wobbleChains) UpdateWobble();
  UpdateRegeneration();
}

// ---- Hits --------------------------------------------------------------------------------------

bool DamageableBody::IsCoolingDown() const {
  // Zero has to be ruled out first: two hits in one frame are 0 seconds apart, and 0 <= 0 would
  // refuse the second.
  return hitCooldown != 0 && Time::time - lastHitTime_ <= hitCooldown;
}

// A part has no say of its own: the last body up the chain of parents decides.
bool DamageableBody::IsIntact() const {
  const DamageableBody* last = this;
  while (last->parentBody) last = last->parentBody.Get();
  return !last->IsBlocked();
}

bool DamageableBody::IsHitByPlayer() const {
  const auto player = PlayerCharacter::Instance();
  return player && LastInstigator()->Root() == player->transform;
}

Ref<Transform> DamageableBody::GetTargetPoint() const {
  if (targetPoint) return targetPoint;
  return stunnableBody ? stunnableBody->GetAimTransform() : transform;
}

// Null if the cause is none or something other than a WeaponItem; callers have to check.
static WeaponItem* WeaponOf(const DamageInfo& damage) {
  return dynamic_cast<WeaponItem*>(damage.cause.Get());
}

// Returns whether the hit counted. The hit is shown before any health is lost, as the loss may
// break the body up. With a parent, the parent's damageKind and hit points count, not those of the
// part that was struck.
bool DamageableBody::ApplyDamage(const DamageInfo& damage) {
  if (!enabled() || !CanTakeHit()) return false;
  if (damage.point) ShowHit(damage, WeaponOf(damage));
  if (!parentBody) return LoseHealth(damage);
  // LoseHealth sets this time on the parent only, and the part's own hitCooldown is measured from
  // it.
  lastHitTime_ = Time::time;
  const bool counts = parentBody->LoseHealth(damage);
  // The parent is checked again because the hit may have done away with it. If it lives on, the
  // struck part flashes too.
  if (counts && parentBody && !parentBody->IsDead()) StartFlash(damage.amount);
  return counts;
}

// Returns whether the victim is dead or gone after the hit. The actor and the victim are looked up
// before the damage, while the body is still whole.
bool DamageableBody::TakeHit(float amount, Vector3 point, Vector3 normal, Ref<WeaponItem> weapon,
                             const Ref<StunnableBody>& striker) {
  const auto actor = transform->Root()->GetComponent<StunnableBody>();
  const Ref<DamageableBody> victim = &Victim();
  if (amount > 0)
    ApplyDamage({.amount = amount,
                 .instigator = striker ? striker->transform : nullptr,
                 .cause = weapon,
                 .point = point,
                 .normal = normal});
  // Shots don't stun great ones: a row of them would keep one from ever firing.
  if (actor && weapon->stunDuration > 0 && actor->kind != BodyKind::GreatMachine)
    actor->StunFor(weapon->stunDuration);
  return !victim || victim->IsDead();
}

/// A machine, or what a level is about, and not a crate.
static bool IsOfSomebody(const Transform& part) {
  const Ref<Transform> whole = part.Root();
  return whole->GetComponent<StunnableBody>() || whole->GetComponent<WorldItem>();
}

// Plays the sound of armour when the player strikes something that takes no damage. A struck
// object with no DamageableBody above it counts as armour as well; an intact body doesn't, nor
// does a great machine that is dead already.
void DamageableBody::TellIfItHolds(const Ref<StunnableBody>& striker, GameObject& struck) {
  constexpr std::string_view kArmour = "Armour_Holds";
  if (!striker || !striker->isPlayerBody || LayerRules::IsReservedLayer(struck.layer)) return;
  const auto& whole = *struck.transform->Root();
  const auto body = struck.GetComponentInParent<DamageableBody>();
  const auto great = whole.GetComponent<EnemyBase>();
  if (!IsOfSomebody(*struck.transform) || (body && body->IsIntact()) ||
      (great && great->IsDead()) || SoundEngine::IsPlaying(kArmour, &struck))  // once for a volley
    return;
  SoundEventManager::PostEvent(kArmour, &struck);
  if (const auto item = whole.GetComponent<WorldItem>()) item->TellWhyItHolds();
}

// With a rewardFactor of 1, one source of 0.75 and a damageFactor of 2, 10 becomes 15. Without a
// difficulty its factor is 1.
float DamageableBody::LossBy(float amount) const {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  return amount * CheatCommands::rewardFactor * DamageFactorSource::Product(damageKind) *
         (difficulty ? difficulty->damageFactor : 1);
}

/// Its own hit points, whoever was struck in its place.
bool DamageableBody::LoseHealth(const DamageInfo& damage) {
  if (!CanTakeHit() || broken_) return false;
  // Every hit that counts moves the time on, so hits less than 0.03 seconds apart make one hurt
  // sound, however long the row is.
  const bool isNewBlow = Time::time - std::exchange(lastHitTime_, Time::time) > kBlow;
  // Damage without an instigator or a source leaves the earlier ones standing.
  if (damage.instigator) SetLastInstigator(damage.instigator);
  if (damage.source) SetLastSource(damage.source);
  // Kept in the body's own space, so that SpawnPieces finds the same spot on it after it has moved
  // or turned.
  if (damage.point) lastBlow = transform->InverseTransformPoint(*damage.point);

  const float amount = LossBy(damage.amount);
  // Keeps a hit on something already dead, which need not be broken, from answering in the
  // crosshair or being reported as a kill again.
  const bool wasAlive = !IsDead();
  Lose(amount);
  EndFlash();  // what comes off now has its own colours
  CallAll(damagedCallbacks_, amount);
  const auto player = PlayerCharacter::Instance();
  if (wasAlive && player && damage.instigator && damage.instigator->Root() == player->transform)
    CrosshairOverlay::Answer(IsDead() && IsOfSomebody(*transform));

  // Asked after the damage callbacks, so what they do to its health still counts.
  if (!IsDead()) {
    if (hurtSoundOnDamage && isNewBlow) SoundEventManager::PostEvent(kHurtSound, gameObject);
    StartFlash(amount);
    return true;
  }
  WeaponItem* weapon = WeaponOf(damage);
  // Those who listen for the death are called while the body is still whole.
  CallAll(deathCallbacks_);
  BreakUp(weapon);
  // The body can still be handed over here: Destroy in BreakUp takes effect only when the frame
  // ends.
  if (weapon && wasAlive) weapon->ReportKill(*this);
  return true;
}

// Death without a blow: no cooldown, factor or invulnerability is asked, and the damage callbacks
// aren't called. A body that isn't breakable stays at 0 health and can be killed again, with its
// death callbacks.
void DamageableBody::Kill() {
  if (broken_) return;
  health = 0;
  CallAll(deathCallbacks_);
  BreakUp();
}

// ---- The end -----------------------------------------------------------------------------------

static void SetFree(Ref<GameObject> object) {
  if (!object) return;
  object->SetActive(true);
  // Without a parent it outlives the root that BreakUp is about to destroy.
  object->transform->SetParent(nullptr);
}

void DamageableBody::BreakUp(const WeaponItem* weapon) {
  if (!breakable) return;
  // Set before anything else, so that whatever the steps below set off can't break it up a second
  // time.
  broken_ = true;
  if (stunnableBody) {
    if (const auto level = LevelManager::Instance()) level->UnregisterObject(stunnableBody);
    RunInventory::ReportBodyDestroyed(stunnableBody);
  }
  // Update leaves the flash alone once broken_ is set, so what stays standing would keep its flash
  // colours if it didn't end here.
  EndFlash();

  const Vector3 place = transform->Position();
  const Quaternion pose = transform->Rotation();
  // A weapon's hitBodyTag takes the place of the usual death effect; Kill passes no weapon and
  // gets the usual one.
  Instantiate(weapon && weapon->hitBodyTag ? weapon->hitBodyTag : deathEffectPrefab, place, pose);
  for (const auto& object : revealOnBreak) SetFree(object);
  // Each entry is drawn for by itself, so all of them may come free, or none.
  for (const auto& [object, chance] : revealChances)
    if (Random::value() < chance) SetFree(object);
  for (const auto& [prefab, chance] : spawnChances)
    if (Random::value() < chance) Instantiate(prefab, place, pose);
  for (GameObject& object : Alive(hideOnBreak)) object.SetActive(false);
  // Has to come before the root's colliders are switched off and the root is destroyed, as the
  // pieces are made from it.
  SpawnPieces();

  if (destroyRootOnBreak && destroyRoot_) {
    // It is there until the frame ends, and in a long one its pieces would bounce off it.
    for (const auto& touch : destroyRoot_->GetComponentsInChildren<Collider>())
      touch->SetEnabled(false);
    Destroy(destroyRoot_->gameObject);
  }
  if (deactivateOnBreak) gameObject->SetActive(false);
  DestroyAttachments();
}

void DamageableBody::SpawnPieces() {
  if (breaksApart) Debris::Scatter(*destroyRoot_->gameObject, transform->TransformPoint(lastBlow));
  if (!breakPrefab) return;
  const Transform& spot = breakSpawnPoint ? *breakSpawnPoint : *transform;
  const bool isPooled = bool(breakPrefab->GetComponent<PooledObject>());
  const auto pieces = isPooled ? ObjectPool::SpawnAt(breakPrefab, spot.Position(), spot.Rotation())
                               : Instantiate(breakPrefab, spot.Position(), spot.Rotation());
  // A prefab scale of 0.5 at a spot with a world scale of 3 gives 1.5.
  Transform& size = *pieces->transform;  // of what they were
  size.SetLocalScale(Vector3::Scale(size.LocalScale(), spot.LossyScale()));
  const auto whole = GetComponent<TransformPoseSet>(),
             broken = pieces->GetComponent<TransformPoseSet>();
  // The pieces take over the pose only if both sides have a TransformPoseSet.
  if (whole && broken) broken->CopyPoseFrom(whole);
  if (const auto sounds = SoundLibrary::Instance())
    SoundEventManager::PostEvent(sounds->breakCue, pieces);
}

// Both BreakUp and OnDestroy come here; Alive passes over what is gone by the second time.
void DamageableBody::DestroyAttachments() {
  for (GameObject& object : Alive(destroyWithBody)) Destroy(&object);
  for (Component& component : Alive(destroyComponentsWithBody)) Destroy(&component);
}

/// Asleep with its room, it would stay as white as the hit has made it.
void DamageableBody::OnDisable() { EndFlash(); }

void DamageableBody::OnDestroy() {
  if (!LevelManager::CanAct()) return;  // the whole level goes
  // Also reached by a body that is removed without dying, so its attachments don't stay behind.
  CallAll(destroyedCallbacks_);
  DestroyAttachments();
  EndFlash();
}

// ---- What a hit looks like ---------------------------------------------------------------------

/// Whether what flashes covers a quarter of what the player looks at, a ninth of the picture.
static bool FillsView(const TintGroup& group) {
  constexpr float kLarge = 0.2f;  // metres for each metre of distance
  const auto eye = Camera::main();
  if (!eye) return false;
  for (const Renderer& renderer : Alive(group.Renderers())) {
    const Bounds bounds = renderer.bounds();
    const float distance = Vector3::Distance(bounds.center, eye->transform->Position());
    // The extents reach from the centre to a corner: 1 m of them is large at 4 m (1 > 0.8) but not
    // at 6 m (1 < 1.2). Each renderer is measured alone; many small ones don't add up.
    if (bounds.extents.Magnitude() > kLarge * distance) return true;
  }
  return false;
}

void DamageableBody::StartFlash(float amount) {
  if (!flashOnHit) return;
  // Large flashes that come quickly can bring on a seizure; three a second are the most allowed.
  constexpr float kApart = 0.5f;
  // A hit while the last flash is still lit only moves its end. It is no new flash, so flashBegin_
  // stays and the distance between flashes isn't checked.
  if (Time::time >= flashEnd_) {
    if (Time::time - flashBegin_ < kApart && tintGroup && FillsView(*tintGroup)) return;
    flashBegin_ = Time::time;
  }
  const float scale = GameSettings::Instance()->EvaluateCurveScale(amount);
  // Counted in fixed steps: 4 ticks at a scale of 1 and steps of 0.02 seconds last 0.08 seconds.
  flashEnd_ = Time::time + scale * flashTicks * Time::fixedDeltaTime;
  flash_ = Flash::Due;
}

void DamageableBody::ShowHit(const DamageInfo& damage, const WeaponItem* weapon) {
  constexpr float kApart = 0.7f;  // metres; the rings of nine pellets would hide whom they hit
  // Measured from the last effect shown, not the last hit: of hits on one spot at 0, 0.02 and 0.04
  // seconds, the first and the third show one.
  const bool isSame =
      Time::time - shownHitTime_ <= kBlow && Vector3::Distance(shownHit_, *damage.point) < kApart;
  const auto effect = GameSettings::Instance()->hitEffectPrefab;
  if (effect && !isSame) {
    ObjectPool::SpawnAt(effect, *damage.point, Quaternion::LookRotation(damage.normal));
    shownHit_ = *damage.point;
    shownHitTime_ = Time::time;
  }
  if (!weapon) return;
  // Points from the body's origin to where it was hit. Only a hit with a weapon gets this far, so
  // others don't wobble the chains.
  const Vector3 way = (*damage.point - transform->Position()).Normalized();
  wobbleForce_ = way * (weapon->hitForce * 0.01f * wobbleScale);
  lastWobbleTime_ = Time::time;
}

/// Lit by its material, or black; then it comes back from black.
void DamageableBody::UpdateFlash() {
  // Each hit sets Due; from there it goes to Shown, Fading and None. The material or the black is
  // set only on the way into Shown, not in each frame.
  if (!tintGroup) return;
  const float since = Time::time - flashEnd_;
  if (since < 0 || flash_ == Flash::Due) {  // also when a slow frame is longer than all of it
    if (flash_ == Flash::Shown) return;
    flash_ = Flash::Shown;
    return flashMaterial ? tintGroup->SetMaterialOnAll(flashMaterial)
                         : tintGroup->SetColorRecursive(Color::Black);
  }
  if (flash_ == Flash::None) return;
  // Also catches a fadeDuration of 0 before the division below, as `since` can't be negative here.
  if (since >= fadeDuration) return EndFlash();
  // Only in the first frame of the fade: the own materials come back and start from black, as they
  // do without a flashMaterial.
  if (std::exchange(flash_, Flash::Fading) == Flash::Shown && flashMaterial) {
    tintGroup->RestoreAll();
    tintGroup->SetColor(Color::Black);  // of nothing else, such as shields: they weren't lit
  }
  tintGroup->FadeToCaptured(since / fadeDuration);
}

void DamageableBody::EndFlash() {
  // Does nothing unless a flash is on, so it can be called at any time. The two ways below undo
  // what UpdateFlash did, with or without a flashMaterial.
  if (std::exchange(flash_, Flash::None) == Flash::None || !tintGroup) return;
  if (!flashMaterial) return tintGroup->ResetColorsRecursive();
  tintGroup->FadeToCaptured(1);
  tintGroup->RestoreAll();
}

void DamageableBody::UpdateWobble() {
  const bool isPushed = Time::time - lastWobbleTime_ < wobbleWindow;
  const Vector3 force = isPushed ? wobbleForce_ : Vector3::Zero;
  const float speed = isPushed ? wobbleInSpeed : wobbleOutSpeed;
  for (SpringBoneChain& chain : Alive(springChains_))
    chain.force = Vector3::Lerp(chain.force, force, Time::deltaTime * speed);
}

void DamageableBody::UpdateRegeneration() {
  // The time doesn't move on at full health, so after a long rest the first healing comes in the
  // next Update after a hit, not a whole interval later.
  if (!regenerate || health >= HealthCap()) return;
  if (Time::time - lastRegenTime_ <= regenInterval) return;
  lastRegenTime_ = Time::time;
  Heal(regenAmount);
}

}  // namespace halvorn
