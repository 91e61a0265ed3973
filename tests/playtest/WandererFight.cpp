// How he fights.
#include "tests/playtest/Wanderer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/GameObject.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/BodyProps.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/halvorn/level/Walk.h"
#include "tests/playtest/Danger.h"
#include "tests/playtest/Footpath.h"
#include "tests/playtest/Surroundings.h"

namespace halvorn {
namespace {

constexpr float kFarSight = 30;               // metres
constexpr float kMissing = 4, kUseless = 25;  // seconds without hurting his foe
constexpr float kBeforeGreat = 17;            // metres; from nearer one sees nothing of it

/// Whether a great machine has turned what can be hurt away from him.
bool HidesFrom(const StunnableBody& machine, Vector3 spot) {
  if (machine.kind != BodyKind::GreatMachine) return false;
  const Vector3 way = spot - Eye();
  const RaycastHit hit = Physics::Raycast(Eye(), way, way.Magnitude(), 1 << Layer::Actor);
  const auto body = hit ? hit.collider->GetComponentInParent<DamageableBody>() : nullptr;
  return hit && hit.collider->transform->IsChildOf(*machine.transform) &&
         !(body && body->IsIntact());
}

Vector3 MiddleOf(const DamageableBody& part) {
  const auto collider = part.GetComponent<Collider>();
  return collider ? collider->WorldBounds().center : part.transform->Position();
}

/// What of a great machine can be hurt now: its heart, or else what he sees best.
Vector3 OpenSpot(const StunnableBody& machine) {
  const auto& heart = machine.damageBody;  // may lie inside, still asleep
  if (heart && heart->isActiveAndEnabled() && heart->IsIntact()) return MiddleOf(*heart);
  constexpr float kHidden = 180;  // degrees that count against what is turned away
  const Transform& eye = *Player().cameraRig->transform;
  Vector3 spot = machine.GetAimTransform()->Position();
  float least = Mathf::kInfinity;
  for (const auto& part : machine.GetComponentsInChildren<DamageableBody>()) {
    if (part->IsBroken() || !part->IsIntact()) continue;
    const Vector3 place = MiddleOf(*part);
    const float angle = Vector3::Angle(eye.Forward(), place - eye.Position()) +
                        (HidesFrom(machine, place) ? kHidden : 0);
    if (angle >= least) continue;
    least = angle;
    spot = place;
  }
  return spot;
}

/// Where it can be hurt.
Vector3 WeakSpot(const StunnableBody& body) {
  if (body.kind == BodyKind::GreatMachine) return OpenSpot(body);
  if (const auto guarded = body.GetComponent<GuardedBody>(); guarded && guarded->IsClosed()) {
    Vector3 nearest = body.transform->Position() + Vector3::Up * 1000;
    for (const DamageableBody& guard : Alive(guarded->guards))
      if (const Vector3 place = guard.transform->Position();
          Vector3::Distance(Eye(), place) < Vector3::Distance(Eye(), nearest))
        nearest = place;
    return nearest;
  }
  if (const auto collider = body.GetComponent<Collider>(); collider && body.kind == BodyKind::Prop)
    return collider->WorldBounds().center;
  return body.GetAimTransform()->Position();
}

/// Whether he can stay up for ever. Then he fights from there.
bool Flies() {
  const auto tool = Player().toolHolder ? Player().toolHolder->HeldTool() : nullptr;
  return tool && tool->noEnergyUse && Player().IsHoverMode();
}

constexpr float kAloft = 5;  // metres

/// Before he is too low, as he takes a while to rise. Above a chasm his foe's height counts.
bool SinksTooLow(Vector3 foe) {
  constexpr float kAhead = 0.4f;  // seconds
  Vector3 floor = Feet() + Vector3::Up;
  if (!FindFloor(floor, 200)) floor = foe;
  return Feet().y + Player().motor->Velocity().y * kAhead < floor.y + kAloft;
}

/// Nothing is in his way there, and he would come down somewhere.
bool HasRoomToFly(Vector3 place) {
  Vector3 floor = place;
  return HasRoomToWalk(place) && FindFloor(floor, 3 * kAloft);
}

/// The same way, or one beside it that is free; or else none.
Vector3 WayRound(Vector3 way) {
  for (const float turn : {0.f, 50.f, -50.f, 100.f, -100.f}) {
    const Vector3 step = Quaternion::Euler(0, turn, 0) * way;
    Vector3 next = Feet() + step * 1.5f + Vector3::Up;
    if (Flies() ? HasRoomToFly(next) : FindFloor(next, 2.5f) && HasRoomToWalk(next)) return step;
  }
  return Vector3::Zero;
}

/// Metres from which the weapon in this hand hits; 0 for those that shoot.
float ReachOf(int hand) {
  const auto slot = hand < 0 ? nullptr : Player().GetEquipSlot(hand);
  const auto weapon = slot ? slot->HeldWeapon() : nullptr;
  if (!weapon || weapon->projectilePrefab || weapon->grapple || weapon->spawnedObjectPrefab)
    return 0;
  return weapon->contactZone ? 3.5f : 2.2f;
}

/// Whether one walks straight there, but for the last few steps.
bool IsStraightWay(Vector3 goal) {
  constexpr float kLastSteps = 3, kHeight = 3;  // metres
  Vector3 place = Feet();
  const Vector3 way = Level(goal - place), step = way.Normalized();
  for (float left = way.Magnitude() - kLastSteps; left > 0; --left) {
    if (Physics::Raycast(place + Vector3::Up * kChest, step, 1, kSolidLayers)) return false;
    place += step + Vector3::Up * kStep;
    if (!FindFloor(place, 3 * kStep)) return false;
  }
  return std::abs(goal.y - place.y) < kHeight;
}

/// Whether he would fall deep if he were pulled there and let go.
bool IsGapBefore(Vector3 goal) {
  constexpr float kStride = 2, kDeep = 4;  // metres
  const Vector3 way = Level(goal - Feet()), step = way.Normalized() * kStride;
  Vector3 place = Feet() + Vector3::Up * kChest;
  for (float left = way.Magnitude(); left > kStride; left -= kStride) {
    place += step;
    if (Vector3 floor = place; !FindFloor(floor, kChest + kDeep)) return true;
  }
  return false;
}

}  // namespace

Ref<StunnableBody> Wanderer::FindFoe() {
  Ref<StunnableBody> nearest;
  float least = kSight;
  const auto consider = [&](const Ref<StunnableBody>& body) {
    if (!body || !body->gameObject->activeInHierarchy() || Refuses(*body)) return;
    const auto held = body->transform->Root()->GetComponentInChildren<HeldPhysicsObject>();
    if (held && held->IsHeld()) return;  // by himself
    const Vector3 place = body->GetAimTransform()->Position();
    const float distance = Vector3::Distance(Eye(), place);
    // A great one he has met stays in his mind while he looks at its feet or knees.
    const bool isKnown = body == foe_ && body->kind == BodyKind::GreatMachine;
    if (distance >= least || !(isKnown || Notices(place)) ||
        !IsInSight(Eye(), *body->GetAimTransform()))
      return;
    least = distance;
    nearest = body;
  };
  for (LiveActorRegistry& actor : Alive(LiveActorRegistry::LiveActors())) consider(BodyOf(actor));
  if (!nearest && manners_.reads)
    for (const auto& body : FindPrey()) consider(body);
  if (!nearest && errand_.foe && !IsProtected(*errand_.foe)) consider(errand_.foe);
  constexpr float kHeedsLines = 20;  // metres; before he runs into one
  least = std::min(least, kHeedsLines);
  if (!nearest && manners_.reads)
    for (StunnableBody& body : Alive(LevelManager::Instance()->firstKindBodies))
      if (body.nameKey == "Tripwire") consider(&body);
  return nearest;
}

/// Whether it is before his eyes. Whoever is hurt looks round, a moment later.
bool Wanderer::Notices(Vector3 place) const {
  constexpr float kLooksRound = 3;  // seconds
  const float since = Time::time - hurtAt_ - manners_.seesAfter;
  return (since >= 0 && since < kLooksRound) ||
         Vector3::Angle(Player().cameraRig->transform->Forward(), place - Eye()) <= manners_.view;
}

bool Wanderer::Fight() {
  if (Time::time >= nextLook_ || !foe_) ChooseFoe();
  if (!foe_ || Time::time < heedsFoeFrom_) {
    Fire(false);
    return false;
  }
  hands_.Hold(KeyCode::F, false);  // no terminal is worth it
  if (!KeepsAtIt()) return false;

  const Vector3 spot = WeakSpot(*foe_), way = spot - Eye();
  const float left = hands_.LookAlong(way + Lead(spot) + miss_ * way.Magnitude());
  walksThere_ = !IsNearGreat() && (missing_ > kMissing || IsOutOfReach());
  hasFarToGo_ = walksThere_ && way.Magnitude() > kNearSight + 1;
  Fire(left < 4 / manners_.turns);
  const bool rises = Flies() && !walksThere_ && ReachOf(used_) == 0 && SinksTooLow(spot);
  hands_.Hold(KeyCode::Space,
              rises || (!manners_.looksAway && ComesAHoop(Feet())) || Time::time < struggleUntil_);
  if (const Vector3 aside = Dodge(); aside != Vector3::Zero)
    hands_.Walk(aside);
  else if (HidesFrom(*foe_, spot))
    RunBefore(spot);
  else if (walksThere_)
    Press();
  else
    Circle(way);
  return true;
}

/// Whether he has to go there before what he holds is of use, and not straight on.
bool Wanderer::IsOutOfReach() const {
  constexpr float kThrow = 30;  // metres
  const Vector3 place = foe_->GetAimTransform()->Position();
  if (foe_->kind == BodyKind::GreatMachine || used_ < 0) return false;
  if (ReachOf(used_) > 0) return !IsStraightWay(place);
  return Player().GetEquipSlot(used_)->HeldWeapon()->grapple &&
         (Vector3::Distance(place, Eye()) > kThrow || IsGapBefore(place));
}

/// Seconds that a shot takes for so many metres, slowed down by the air.
static float SecondsOfFlight(const WeaponItem& weapon, float metres) {
  constexpr float kMostOfItsWay = 0.95f;
  const float drag = std::max(weapon.projectileDrag, 0.001f);
  const float share = metres * drag / weapon.projectileSpeed;
  return -std::log(1 - std::min(share, kMostOfItsWay)) / drag;
}

/// How far ahead of a spot he aims, as what is thrown takes its time, and above it, as that falls.
Vector3 Wanderer::Lead(Vector3 spot) {
  constexpr float kLeap = 1;  // metres in a frame: now it is another one
  const Vector3 step = spot - std::exchange(lastSpot_, spot);
  const auto hand = used_ < 0 ? nullptr : Player().GetEquipSlot(used_);
  const auto weapon = hand ? hand->HeldWeapon() : nullptr;
  if (!weapon || step.Magnitude() > kLeap || Time::deltaTime <= 0) return {};
  if (weapon->projectileSpeed > 0 && !weapon->projectileNoGravity) {
    const float seconds = SecondsOfFlight(*weapon, Vector3::Distance(Eye(), spot));
    const Vector3 fall = *Physics::gravity + Vector3::Down * weapon->projectileGravity;
    return step * (seconds / Time::deltaTime) - fall * (seconds * seconds / 2);
  }
  if (!weapon->grapple) return {};
  return step * (Vector3::Distance(Eye(), spot) / weapon->grappleHookSpeed / Time::deltaTime);
}

void Wanderer::ChooseFoe() {
  nextLook_ = Time::time + 0.25f;
  const float health = Player().HealthFraction();
  constexpr float kLooksAgain = 5;  // seconds
  if (std::exchange(health_, health) > health && Time::time - hurtAt_ > kLooksAgain)
    hurtAt_ = Time::time;
  const bool isNew = !foe_;
  foe_ = FindFoe();
  if (foe_ && isNew) heedsFoeFrom_ = Time::time + manners_.seesAfter;
  if (foe_ && foe_ != lastFoe_) {
    if (!lastFoe_) {  // it is beaten
      missing_ = 0;
      sight_ = kFarSight;
    }
    lastFoe_ = foe_;
  }
  const float care = missing_ > kMissing ? 0.4f : 1;  // whoever misses for long takes his time
  miss_ = dice_.insideUnitSphere() * std::tan(manners_.aimsAside * care * Mathf::kDeg2Rad);
}

/// Whom he doesn't hurt for long he has to meet from elsewhere, or later. Nor does it help to hurt
/// what mends itself as fast.
bool Wanderer::KeepsAtIt() {
  const float health = HealthOf(*foe_);
  float& least = leastHealth_.try_emplace(foe_, health).first->second;
  if (const float lost = std::exchange(least, std::min(least, health)) - health; lost > 0) {
    const auto weapon = used_ < 0 ? nullptr : Player().GetEquipSlot(used_)->HeldWeapon();
    if (weapon) shopper_.practice.Hurt(*weapon, lost);
    missing_ = 0;
    sight_ = kFarSight;
    GoOn(Text("hurting ", NameOf(*foe_->transform->Root())));
  }
  errand_.until += Time::deltaTime;  // it can wait
  missing_ += Time::deltaTime;
  if (missing_ <= kUseless) return true;
  constexpr float kAtALoss = 90;  // seconds; perhaps he holds nothing that hurts
  if (Time::unscaledTime - lastGain_ > kAtALoss) shopper_.RegretSwap();
  refused_.push_back({foe_, Time::time + 6});
  missing_ = kMissing;
  foe_ = {};
  return false;
}

/// To where he sees a spot that its own machine hides.
void Wanderer::RunBefore(Vector3 spot) {
  constexpr float kBefore = 14, kOnTop = 2;  // metres
  const Vector3 middle = foe_->transform->Position();
  const bool isOnTop = Level(spot - middle).Magnitude() < kOnTop;
  RunTo(middle + Level((isOnTop ? Feet() : spot) - middle).Normalized() *
                     (isOnTop ? kBeforeGreat + 5 : kBefore));
}

bool Wanderer::IsNearGreat() const {
  return foe_->kind == BodyKind::GreatMachine &&
         Level(foe_->transform->Position() - Feet()).Magnitude() < kBeforeGreat;
}

/// He keeps his distance and goes to and fro.
void Wanderer::Circle(Vector3 way) {
  if (Time::time > nextTurn_) {
    nextTurn_ = Time::time + dice_.Range(0.5f, 1.6f);
    sideways_ = dice_.value() < 0.5f ? -1 : 1;
  }
  const Vector3 ahead = Level(way).Normalized();
  const float distance = Level(way).Magnitude();
  Vector3 step = Vector3(ahead.z, 0, -ahead.x) * sideways_;
  const float reach = ReachOf(used_), nearest = fearsBlast_ ? 14 : 7;
  if (distance > (reach > 0 ? reach : 22)) step = reach > 0 ? ahead : step + ahead;
  if ((distance < nearest || IsNearGreat()) && reach == 0) step -= ahead;
  UseGadgetOrDash(distance);
  if (manners_.stands) return hands_.Walk({});
  Vector3 next = Feet() + step.Normalized() * 1.5f + Vector3::Up;
  if (Flies() && !Player().motor->Grounded()) {
    if (HasRoomToFly(next)) return hands_.Walk(step);
    sideways_ = -sideways_;
    return hands_.Walk({});
  }
  const bool losesSight = foe_->kind == BodyKind::Machine &&
                          !IsInSight(next + Eye() - Feet() - Vector3::Up, *foe_->GetAimTransform());
  constexpr float kGlide = 2.5f, kSteep = 1;  // metres until he stands; up or down for each
  Vector3 beyond = Feet() + step.Normalized() * kGlide + Vector3::Up * (kGlide * kSteep);
  const bool looks = !manners_.looksAway;
  if ((looks && losesSight) || !FindFloor(next, 2.5f) || (looks && !HasRoomToWalk(next)) ||
      !FindFloor(beyond, 2 * kGlide * kSteep + 0.5f)) {
    sideways_ = -sideways_;
    step = {};
  }
  hands_.Walk(step);
}

/// Round what stands in his way.
void Wanderer::RunTo(Vector3 place) {
  const Vector3 way = Level(place - Feet()).Normalized();
  const Vector3 free = WayRound(way);
  hands_.Walk(free == Vector3::Zero ? way : free);
  if (!manners_.forgets && Level(place - Feet()).Magnitude() > 8)
    hands_.Tap(KeyCode::LeftShift, 2.5f);
}

/// He sees what comes a moment late, and now and then not at all. What he has seen he minds until
/// it is over: he doesn't walk back into its way.
Vector3 Wanderer::Dodge() {
  constexpr float kMinds = 1.5f;  // seconds
  const Vector3 way = WayOutOfDanger(Feet());
  if (way == Vector3::Zero) return way;
  if (Time::time > mindsUntil_) {
    const bool overlooks = dice_.value() < manners_.overlooks;
    dodgesFrom_ = Time::time +
                  (overlooks ? 2 : dice_.Range(manners_.dodgesAfter, manners_.dodgesAfter + 0.4f));
  }
  mindsUntil_ = Time::time + kMinds;
  return Time::time >= dodgesFrom_ ? WayRound(way) : Vector3::Zero;
}

/// Goes nearer and nearer to a foe he doesn't hit. On his way to one he heeds no other, or he might
/// run to and fro between two for ever.
void Wanderer::Press() {
  const bool isOnHisWay = errand_.foe && !way_.empty() && !Refuses(*errand_.foe);
  if (errand_.foe != foe_ && !isOnHisWay) {
    errand_ = {Text("meeting ", NameOf(*foe_->transform->Root())), {}, {}, foe_};
    errand_.until = Time::time + kErrandTime;
    errand_.hadFoe = true;
    way_.clear();
  }
  PassPlaces();
  if (Time::time < struggleUntil_) return;
  if (way_.empty()) ComeNearer();
  const bool isBeforeIt = ReachOf(used_) > 0 && !hasFarToGo_;
  const Vector3 lastSteps =
      isBeforeIt ? Level(foe_->transform->Position() - Feet()) : Vector3::Zero;
  hands_.Walk(way_.empty() ? lastSteps : Level(way_.front() - Feet()));
  OpenSeal();
  if (!way_.empty()) Struggle();
}

void Wanderer::ComeNearer() {
  if (Time::time < nextWay_) return;
  sight_ = std::max(sight_ * 0.7f, kNearSight);
  nextWay_ = Time::time + 0.5f;
  FindWay();
}

/// Whether something stands so near before him that a blast there would hurt him.
bool Wanderer::IsAtBlast() const {
  constexpr float kBlast = 8, kWidth = 1;  // it may turn aside on its way
  constexpr LayerMask kTargets = 1 << Layer::Breakable | 1 << Layer::Actor;
  const Vector3 ahead = Player().cameraRig->transform->Forward();
  return Physics::CheckSphere(Eye() + ahead * 2, kWidth, kSolidLayers | kTargets) ||
         Physics::SphereCast(Eye(), kWidth, ahead, kBlast, kSolidLayers | kTargets);
}

/// In turn, so that each has its time.
void Wanderer::UseGadgetOrDash(float distance) {
  if (manners_.forgets) return;
  const auto holder = Player().slotContainer;
  const bool helps = holder && !holder->IsHoldingNothing() && distance > 10 && distance < 25;
  const bool itsTurn = std::fmod(Time::time, 8) < 2.6f;
  if (helps && itsTurn)
    hands_.Tap(KeyCode::R, 2.5f);
  else if (!IsNearEdge(Feet()))
    hands_.Tap(KeyCode::LeftShift, 2.5f);
}

/// The one that has served him best, once it has drawn breath.
int Wanderer::ChooseHand(std::vector<int> hands) const {
  if (hands.empty()) return -1;
  if (!manners_.knowsWeapons) return hands[static_cast<int>(Time::time / 4) % hands.size()];
  const auto rested = std::partition(hands.begin(), hands.end(), [this](int hand) {
    const auto slot = Player().GetEquipSlot(hand);
    return hand == used_ || slot->ammo >= slot->HeldWeapon()->statBase / 2;
  });
  if (rested != hands.begin()) hands.erase(rested, hands.end());
  return *std::ranges::max_element(hands, {}, [this](int hand) {
    return shopper_.practice.Worth(*Player().GetEquipSlot(hand)->HeldWeapon());
  });
}

/// Uses each weapon as it is meant.
void Wanderer::Fire(bool aims) {
  constexpr KeyCode kButtons[] = {KeyCode::Mouse0, KeyCode::Mouse1, KeyCode::Q, KeyCode::E};
  std::vector<int> slots, blasts;
  for (int i = 0; i < 4; ++i) {
    const auto slot = Player().GetEquipSlot(i);
    const auto weapon = slot ? slot->HeldWeapon() : nullptr;
    if (!weapon || slot->IsWeaponEmpty() || (weapon->ammoPerShot > 0 && slot->ammo <= 0)) continue;
    (weapon->detonationEffectPrefab && IsAtBlast() ? blasts : slots).push_back(i);
  }
  fearsBlast_ = slots.empty() && !blasts.empty();
  if (fearsBlast_ && missing_ > kMissing) slots = blasts;  // rather hurt than helpless
  // No blade against what hangs in the air, unless he has nothing else or a thread pulled him
  // there.
  constexpr float kThere = 5;  // metres
  if (foe_ && foe_->kind == BodyKind::GreatMachine &&
      Vector3::Distance(WeakSpot(*foe_), Eye()) > kThere)
    if (const auto blades =
            std::partition(slots.begin(), slots.end(), [](int hand) { return ReachOf(hand) == 0; });
        blades != slots.begin())
      slots.erase(blades, slots.end());
  const int used = used_ = ChooseHand(std::move(slots));
  if (aims && used >= 0)
    shopper_.practice.Use(*Player().GetEquipSlot(used)->HeldWeapon(), Time::deltaTime);
  for (int i = 0; i < 4; ++i) {
    const auto hand = Player().GetEquipSlot(i);
    if (hand && hand->heldObject) {  // away with it
      hands_.Hold(kButtons[i], std::fmod(Time::time, 0.6f) < 0.3f);
      continue;
    }
    bool pulls = aims && i == used;
    if (pulls) {
      const auto weapon = Player().GetEquipSlot(i)->HeldWeapon();
      const float rhythm = weapon->fireOnRelease || weapon->grapple ? 0.8f : 0.16f;
      // Some take him along: a leap ahead, or to the wall that they stick in.
      const bool leavesHisWay =
          hasFarToGo_ && (weapon->lungeSpeed > 0 || (weapon->grapple && !way_.empty()));
      pulls = (weapon->automatic || std::fmod(Time::time, rhythm) < rhythm * 0.6f) && !leavesHisWay;
    }
    hands_.Hold(kButtons[i], pulls);
  }
}

}  // namespace halvorn
