/*
 * Sets off one blast per activation: it pushes, shakes and hurts what is in its radius, then
 * leaves a mark and plays a sound. OnEnable clears the last use, the source is set after that, the
 * first Update detonates and the next one removes the blast. Detonate filters colliders through
 * Spares and Strike, gathers each victim once with its greatest strength, and only then has
 * HurtAll deal the damage. OwnReach and WouldHurt let callers judge a prefab's blast beforehand
 * without setting it off.
 */
#include "halvorn/combat/projectiles/Explosion.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/BodyProps.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/SparedByName.h"
#include "halvorn/combat/projectiles/FadingObjectRegistry.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/Words.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/run/objectives/RunModifierDispatcher.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(Explosion,
         FIELDS(radius, force, upwardsModifier, damage, distanceFalloff, lineOfSightTest,
                blastMessageScale, removeComponentOnly, soundEvent, scorchPrefab, effectPrefabs))

void Explosion::OnPoolInstanceCreated(PooledObject& marker) {
  // A marker on another object means that this blast is only a part of something pooled; then it
  // isn't given back to the pool by itself.
  if (marker.gameObject == gameObject) marker_ = &marker;
}

// A pooled blast comes back with its old values, so whoever spawns it must set the source after it
// is enabled, or it is wiped here.
void Explosion::OnEnable() {
  detonated_ = false;
  instigator_ = {};
  ownerName_.clear();
  ownerAdvice_.clear();
  cause_ = {};
  responsible_ = {};
  direction_ = {};
  NamedHandlerRegistry::Register<void(Ref<Transform>)>(transform, MessageNames::kOwner,
                                                       Bind<&Explosion::SetOwner>(this));
}

void Explosion::OnDisable() {
  NamedHandlerRegistry::Unregister<void(Ref<Transform>)>(transform, MessageNames::kOwner,
                                                         Bind<&Explosion::SetOwner>(this));
}

void Explosion::SetSource(Ref<StunnableBody> owner, Ref<WeaponItem> weapon) {
  instigator_ = owner;
  // The texts are taken now, so they don't depend on the owner still being there later.
  ownerName_ = owner ? owner->GetLocalizedName() : "";
  ownerAdvice_ = owner ? owner->GetLocalizedDescription() : "";
  cause_ = weapon;
}

void Explosion::Update() {
  // Waiting for the first Update leaves time to set the source after spawning. The blast stays for
  // one more Update before it goes.
  if (!detonated_) return Detonate();
  if (removeComponentOnly)
    Destroy(this);
  else if (marker_)
    ObjectPool::DespawnObject(gameObject);
  else
    FrameworkUtility::Destroy(gameObject);
}

static Ref<StunnableBody> BodyOf(const Component& part) {
  return part.transform->Root()->GetComponent<StunnableBody>();
}

void Explosion::Detonate() {
  // Set first, so the next Update goes on to the removal.
  detonated_ = true;
  const Vector3 centre = transform->Position();
  for (GameObject& effect : Alive(effectPrefabs))
    ObjectPool::SpawnAt(&effect, centre, transform->Rotation());

  std::vector<Victim> victims;
  const auto near = Physics::OverlapSphere(centre, radius);
  for (Collider& collider : Alive(near)) {
    // Measured to the nearest point of the bounds, so a big body feels its near side and not its
    // middle. Inside the bounds the distance is 0.
    const float distance = Vector3::Distance(centre, collider.WorldBounds().ClosestPoint(centre));
    // With a radius of 5, something 2 metres away gets 0.6.
    const float strength = distanceFalloff ? 1 - distance / radius : 1;
    // The order matters: Strike shakes and pushes as it answers, so `damage` is tested after it
    // and a blast without damage still moves things.
    if (strength > 0 && !Spares(collider) && Strike(collider, strength) && damage != 0)
      AddVictim(victims, HealthComponent::FindFor(&collider), strength);
  }
  // After the loop, when each victim's greatest strength is known.
  HurtAll(victims);
  if (GameSettings::Debug().logDamage && instigator_ && instigator_->isPlayerBody)
    Log::Info(Text("The player's blast hits ", victims.size(), ", by ",
                   cause_ ? cause_->Name() : "no weapon"),
              this);
  LeaveMark();
  if (!soundEvent.empty()) SoundEventManager::PostEvent(soundEvent, gameObject);
}

/// False when something in between protects it; then it only shakes.
bool Explosion::Strike(Collider& collider, float strength) const {
  // A shield keeps off the shake and the push, but the answer is still true: the body must reach
  // Hurt, which reports what the shield has absorbed.
  const auto body = BodyOf(collider);
  const bool isShielded = body && body->IsShielded();
  if (!isShielded) Shake(collider, strength);  // one feels it through walls
  if (lineOfSightTest && IsBehindCover(collider, transform->Position())) return false;
  if (GameSettings::Debug().logDamage && IsShieldedInCone(collider))
    Log::Info(Text("A blast reaches ", collider.gameObject->Name(), " behind something"), this);
  // Once each: what sticks out hangs on a body that is pushed itself.
  if (!isShielded && collider.gameObject->layer != Layer::Fringe) Push(collider, strength);
  return true;
}

void Explosion::AddVictim(std::vector<Victim>& victims, Ref<HealthComponent> health,
                          float strength) {
  if (!health) return;
  // Colliders with the same victim share an entry: strengths of 0.3 and 0.7 make one hit of 0.7.
  const auto known = std::ranges::find(victims, &health->Victim(),
                                       [](const Victim& it) { return &it.health->Victim(); });
  if (known == victims.end())
    victims.push_back({health, strength});
  else
    known->strength = Mathf::Max(known->strength, strength);
}

/// Walls, shots that were turned back, and whom it may not or must not hurt.
bool Explosion::Spares(const Collider& collider) const {
  const GameObject& object = *collider.gameObject;
  // These are neither shaken nor pushed, as Strike isn't called for them.
  if (object.isStatic || object.layer == Layer::DeflectedShot || &object == gameObject) return true;
  const auto body = BodyOf(collider);
  // Things without a body at their root are hit whoever caused the blast.
  if (!body) return false;
  if (body->HasFirstCounter()) return true;
  // From here on the owner decides; a blast without one spares nobody else.
  if (!instigator_) return false;
  if (body == instigator_ && !body->harmsActors) return true;
  // The player's blast spares only sealed bodies. Anyone else's spares all but the player, unless
  // its owner harms actors.
  if (instigator_->isPlayerBody) return body->kind == BodyKind::Sealed;
  return !instigator_->harmsActors && !body->isPlayerBody;
}

/// Before what has blown up, and behind a wall or a shield. It is hurt all the same; the log tells.
bool Explosion::IsShieldedInCone(const Collider& collider) const {
  constexpr float kWide = 45;  // degrees to either side
  const Vector3 way = collider.transform->Position() - transform->Position();
  // Without a direction there is no cone, and the ray starts at the centre.
  if (direction_ != Vector3::Zero && Vector3::Angle(direction_, way) > kWide) return false;
  const Vector3 start = transform->Position() - direction_;
  return bool(Physics::Raycast(start, collider.transform->Position() - start, way.Magnitude(),
                               1 << Layer::Solid | 1 << Layer::Deflector));
}

// Two points are tried, the middle and the top of the bounds, and one in view is enough: behind a
// low wall that hides its middle, a body is still hit if its top shows.
bool Explosion::IsBehindCover(const Collider& collider, Vector3 centre) {
  constexpr LayerMask kNoCover = 1 << Layer::Actor | 1 << Layer::Player | 1 << Layer::Debris;
  const Bounds bounds = collider.WorldBounds();
  if (bounds.Contains(centre)) return false;  // rays from inside don't meet it
  const Vector3 top = Vector3::Up * bounds.extents.y;
  // Half the diagonal is added so that the ray can pass through the whole collider and doesn't end
  // at its middle.
  const float reach = Vector3::Distance(centre, bounds.center) + bounds.extents.Magnitude();
  const auto isSeen = [&](Vector3 point) {
    for (const RaycastHit& hit : Physics::RaycastAll(centre, point - centre, reach)) {
      if (hit.collider == Ref(&collider)) return true;
      const int layer = hit.collider->gameObject->layer;
      if (hit.collider->GetComponent<GuardedBody>()) continue;  // it hides behind its guards
      // Full of gaps, or nothing that stops a shot.
      if (layer == Layer::Fringe || layer == Layer::Shell) continue;
      // Other actors, the player and debris give no cover, but parts under the collider's own root
      // do: an arm in front hides the chest, and is struck itself.
      if (!kNoCover.Contains(layer) ||
          hit.collider->transform->Root() == collider.transform->Root())
        return false;
    }
    // A ray that never meets the collider counts as not seen.
    return false;
  };
  return !isSeen(bounds.center) && !isSeen(bounds.center + top);
}

void Explosion::Shake(const Collider& collider, float strength) const {
  constexpr float kShake = 0.03f;  // at most: his eye moves by 20 cm
  // With a strength of 0.5 and a scale of 1 that is 0.015.
  NamedHandlerRegistry::Call<void(float)>(collider.transform->Root(), PlayerHandler::kShakeHead,
                                          strength * blastMessageScale * kShake);
}

void Explosion::Push(Collider& collider, float strength) const {
  constexpr float kPlayersPush = 0.00004f;  // of the force; he takes it metres a step
  const Vector3 centre = transform->Position();
  const auto body = collider.AttachedRigidbody();
  // What has no rigidbody is moved through a handler at its root: a force of 1000 at full strength
  // makes 0.04 metres.
  if (!body) {
    const Vector3 way = (collider.transform->Position() - centre).Normalized();
    NamedHandlerRegistry::Call<void(Vector3)>(collider.transform->Root(), PlayerHandler::kPush,
                                              way * (force * kPlayersPush * strength));
  } else if (!body->IsKinematic() && !SparedByName::FromPushes(*body->gameObject)) {
    constexpr float kWhole = 1.5f;  // kilograms; what is smaller catches less of it
    // A thing of 0.3 kg catches a fifth of the push, anything from 1.5 kg up the whole.
    const float caught = std::min(body->Mass() / kWhole, 1.f);
    // Only what has something within a metre below it is lifted; in the air it is pushed straight
    // away from the centre.
    const bool stands = bool(Physics::Raycast(collider.transform->Position(), Vector3::Down, 1));
    body->AddExplosionForce(force * TimeScaleUtility::kStep * caught, centre, radius,
                            stands ? upwardsModifier : 0, ForceMode::Impulse);
  }
}

float Explosion::OwnReach(const Ref<GameObject>& prefab) {
  constexpr float kFelt = 0.7f;  // of its radius; beyond that it is a scratch
  const auto blast = prefab ? prefab->GetComponent<Explosion>() : nullptr;
  // A radius of 5 gives 3.5 metres. No prefab, no blast on it or no damage gives 0.
  return blast && blast->damage > 0 ? blast->radius * kFelt : 0;
}

bool Explosion::WouldHurt(const StunnableBody& owner, const Ref<GameObject>& prefab,
                          Vector3 place) {
  // A reach of 0 always ends here, as no distance is below it. So past this point the prefab
  // exists and has a blast, which the last lines rely on.
  if (owner.HasFirstCounter() || owner.IsShielded() ||
      Vector3::Distance(owner.GetAimTransform()->Position(), place) >= OwnReach(prefab))
    return false;
  const auto body = owner.GetComponentInChildren<Collider>();
  // An owner without a collider can't be tested for cover and counts as hurt.
  return !body || !prefab->GetComponent<Explosion>()->lineOfSightTest ||
         !IsBehindCover(*body, place);
}

/// When nobody is hurt, he hears of the nearest whose armour has held.
void Explosion::HurtAll(const std::vector<Victim>& victims) const {
  bool isFelt = false;
  Ref<HealthComponent> nearest;
  float most = 0;
  for (const auto& [health, strength] : victims) {
    // Looked at again for each, since hurting the ones before may have removed or disabled it.
    if (!health || !health->enabled()) continue;
    const bool isOther = !IsOwn(*health);
    // The greatest strength stands for the nearest. Without falloff all are 1, and the first one
    // found stays.
    if (isOther && strength > most) {
      nearest = health;
      most = strength;
    }
    // Hurt stands first so that it runs for the owner as well; his own damage just doesn't count
    // as felt.
    isFelt |= Hurt(*health, strength) && isOther;
  }
  if (nearest && !isFelt) DamageableBody::TellIfItHolds(instigator_, *nearest->gameObject);
}

bool Explosion::IsOwn(const HealthComponent& health) const {
  return instigator_ && health.transform->Root() == instigator_->transform->Root();
}

bool Explosion::Hurt(HealthComponent& health, float strength) const {
  // For whoever blew it up: enough to learn by, and never half his life.
  constexpr float kOwn = 0.4f, kMost = 4;
  const bool isOwn = IsOwn(health);
  // Shielded bodies lose nothing. What the player's shield has kept off is reported, unless the
  // blast was his own.
  if (const auto body = BodyOf(health); body && body->IsShielded()) {
    if (body->isPlayerBody && !isOwn)
      RunModifierDispatcher::ForwardDamageAbsorbed(strength * damage);
    return false;
  }
  // Of his gadgets, too, which no weapon causes.
  const bool isStronger = instigator_ && (cause_ || instigator_->isPlayerBody);
  const float factor = isStronger ? instigator_->damageFactor : 1;
  // For the owner the strength counts twice: 20 damage at 0.5 gives 0.5 * 20 * 0.4 * 0.5 = 2,
  // where others take 10 times the factor. At full strength it would be 8, which the next line
  // cuts to 4 for the player.
  float amount = strength * damage * (isOwn ? kOwn * strength : factor);
  if (isOwn && instigator_->isPlayerBody) amount = Mathf::Min(amount, kMost);
  return health.ApplyDamage({.amount = amount,
                             .instigator = instigator_ ? instigator_->transform : transform,
                             .source = responsible_ ? responsible_ : transform,
                             .cause = cause_});
}

constexpr float kWidestMark = 2;  // metres from its middle

/// Marks that lie on each other would add up to a blot, so a new one takes the place of those that
/// it covers. When there are many the oldest goes, too.
static void KeepApart(Ref<GameObject> mark, float size) {
  static Static<std::vector<PooledRef<Transform>>> marks;  // the oldest first
  constexpr std::size_t kMost = 24;
  const Vector3 here = mark->transform->Position();
  std::erase_if(*marks, [&](const PooledRef<Transform>& it) {
    const auto other = it.Target();
    // Marks that are gone leave the list. The new mark may be a pooled object that is still
    // listed; it is dropped here and entered again as the newest.
    if (!other || other == mark->transform) return true;
    // At size 1 marks closer than 1.4 metres give way, at size 0.5 those closer than 0.7.
    const bool goes = Vector3::Distance(other->Position(), here) < 0.7f * kWidestMark * size;
    if (goes) ObjectPool::DespawnObject(other->gameObject);
    return goes;
  });
  // One goes before one is added, so the list never grows beyond kMost.
  if (marks->size() == kMost) {
    if (const auto oldest = marks->front().Target()) ObjectPool::DespawnObject(oldest->gameObject);
    marks->erase(marks->begin());
  }
  marks->emplace_back(mark->transform);
}

void Explosion::LeaveMark() const {
  if (!scorchPrefab || GameSettings::Instance()->decalsOff) return;
  constexpr Vector3 kWays[] = {Vector3::Down,  Vector3::Up,      Vector3::Left,
                               Vector3::Right, Vector3::Forward, Vector3::Back};
  // Ten centimetres back along the way it came, so that a blast right on a wall still looks at it
  // from outside.
  const Vector3 start = transform->Position() - direction_ * 0.1f;
  // The way of flight is tried first and keeps its place on a tie; one of the six axes must be
  // strictly nearer to replace it.
  RaycastHit nearest = Physics::Raycast(start, direction_, radius, kFirmLayers);
  for (const Vector3 way : kWays)
    if (const RaycastHit hit = Physics::Raycast(start, way, radius, kFirmLayers);
        hit && (!nearest || hit.distance < nearest.distance))
      nearest = hit;
  constexpr int kSizes = 5;
  // With no wall within the radius the size is 0, and no mark is left.
  const float size = nearest ? FadingObjectRegistry::RoomFor(nearest.point, nearest.normal,
                                                             kWidestMark, kSizes, kFirmLayers)
                             : 0;
  if (size > 0)
    KeepApart(FadingObjectRegistry::Leave(scorchPrefab, nearest.point, nearest.normal,
                                          nearest.transform, size),
              size);
}

}  // namespace halvorn
