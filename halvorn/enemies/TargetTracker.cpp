/*
 * Finds a target and keeps it until it has gone unseen for forgetTime. Each Update turns the head,
 * tints the map mark and then, if looking is allowed, either acquires a target or lets unseenTime_
 * grow; CheckSight comes last, refreshes lineClear and hasSight, and sets that time back while
 * there is sight. SetTarget lets others put in a target from outside. Start enters the tracker
 * into the level's lists, and StopCounting takes it out, at the latest in OnDestroy.
 */
#include "halvorn/enemies/TargetTracker.h"

#include "engine/animation/InverseKinematics.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/Layers.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

DESCRIBE(TargetTracker, FIELDS(trackerKind, checkInterval, eye, forgetTime, sightRange, viewAngle,
                               alwaysSeesPlayer, ignoresPlayerHiding, roomScan, repickInterval,
                               reportsPlayer, lookIk, followersOff))

// ---- Its life ----------------------------------------------------------------------------------

void TargetTracker::Start() {
  if (!eye) eye = transform;
  ownBody = transform->Root()->GetComponent<StunnableBody>();
  if (!ownBody) ownBody = GetComponentInParent<StunnableBody>();  // great ones stand below a thing
  mark_ = GetComponent<MapIconView>();
  const auto level = LevelManager::Instance();
  if (!level) return;
  level->trackers.push_back(this);
  if (trackerKind == 0) level->kindZeroTrackers.push_back(this);
  if (trackerKind == 1) level->kindOneTrackers.push_back(this);
  level->TellWhoIsLeft();
}

void TargetTracker::OnEnable() {
  if (ownBody && ownBody->isStunned) ownBody->SwitchPart(*this, true);  // when that is over
}

void TargetTracker::OnDestroy() { StopCounting(); }

void TargetTracker::StopCounting() {
  const auto level = LevelManager::Instance();
  if (!level) return;
  std::erase(level->trackers, Ref(this));
  // Adds what erase really removed, so a second call, as from OnDestroy after an earlier
  // StopCounting, doesn't count the machine as beaten twice. Kinds other than 0 and 1 are in
  // neither list and add nothing.
  for (auto* list : {&level->kindZeroTrackers, &level->kindOneTrackers})
    level->machinesBeaten += static_cast<int>(std::erase(*list, Ref(this)));
  level->TellWhoIsLeft();
}

Ref<GameObject> TargetTracker::CurrentTarget() const {
  // With reportsPlayer this names the player even while target is empty; HasTarget still goes by
  // target alone.
  if (!reportsPlayer) return target;
  const auto player = PlayerCharacter::Instance();
  return player ? player->gameObject : Ref<GameObject>();
}

void TargetTracker::SetTarget(Ref<StunnableBody> source) {
  // One that scans the room chooses for itself and isn't drawn away by noises.
  if (!enabled() || roomScan || !source) return;
  // It would lose it at once, with a cry each time.
  if (LevelAlertManager::IsPlayerSafe() || IsHidden(*source->gameObject)) return;
  target = source->GetVisualRoot()->gameObject;
  unseenTime_ = 0;
}

// ---- Looking -----------------------------------------------------------------------------------

bool TargetTracker::MayLook() const {
  const auto level = LevelManager::Instance();
  return level && LevelManager::CanAct() && level->timeRunning &&
         !LevelAlertManager::IsPlayerSafe();
}

void TargetTracker::Update() {
  TurnHead();
  TintMark();
  if (!MayLook()) return ClearTarget();
  if (reportsPlayer) hasSight = true;
  // Dropping the target makes Acquire below choose again in the same frame; otherwise the first
  // body found would be kept although another has come nearer.
  if (roomScan && Time::time > nextRepickTime_) {
    nextRepickTime_ = Time::time + repickInterval;
    ClearTarget();
  }
  if (!target) {
    // The time grows between looks even while the target is in plain sight: with a checkInterval
    // of 0.5 it climbs to about half a second before CheckSight clears it. So forgetTime has to be
    // longer than checkInterval.
    Acquire();
  } else if ((unseenTime_ += Time::deltaTime) > forgetTime) {
    ClearTarget();
  }
  if (target) CheckSight();
}

void TargetTracker::Acquire() {
  const auto player = PlayerCharacter::Instance();
  // This holds for a room scan too: while the player is missing or hidden, no other body is picked
  // either. PickNearestBody relies on it, as it uses the player unchecked.
  if (!player || (player->noiseSuppressed && !ignoresPlayerHiding)) return;
  if (roomScan) PickNearestBody();
  // A body found by the scan goes before the player; he is considered only if there was none.
  if (target || (!alwaysSeesPlayer && !SeesPlayer(*player))) return;
  target = player->body->GetVisualRoot()->gameObject;
  unseenTime_ = 0;
}

// Needs a target, which its caller has to make sure of.
Vector3 TargetTracker::TargetPoint() const {
  const auto body = target->transform->Root()->GetComponent<StunnableBody>();
  return (body ? body->GetAimTransform() : target->transform)->Position();
}

Vector3 TargetTracker::TargetVelocity() const {
  const auto player = target ? target->transform->Root()->GetComponent<PlayerCharacter>() : nullptr;
  return player ? SpatialMath::Flatten(player->hub->Velocity.Get() + player->LiftVelocity())
                : Vector3::Zero;
}

/// His chest, that is: his feet may be hidden.
bool TargetTracker::SeesPlayer(const PlayerCharacter& player) const {
  constexpr float kWithin = 0.8f;  // metres; he stands on it, and no ray meets him from inside
  const Vector3 way = player.transform->Position() - transform->Position();
  if (way.Magnitude() >= sightRange) return false;
  // The angle counts to each side: 110 leaves only the 140 degrees behind it unseen.
  if (Vector3::Angle(way, transform->Forward()) >= viewAngle) return false;
  const Vector3 line = player.body->GetAimTransform()->Position() - eye->Position();
  if (line.Magnitude() < kWithin) return true;
  // Its own colliders are passed over, and the first other one decides. No hit at all counts as
  // not seen.
  for (const RaycastHit& hit : Physics::RaycastAll(eye->Position(), line, line.Magnitude()))
    if (const auto root = hit.collider->transform->Root(); root != transform->Root())
      return root == player.transform->Root();
  return false;
}

void TargetTracker::PickNearestBody() {
  const auto room = PlayerCharacter::Instance()->GetCurrentRoom();
  // Without a room, or with nobody listed in it, the whole level is searched.
  const auto& bodies =
      !room || room->bodies.empty() ? LevelManager::Instance()->allBodies : room->bodies;
  float nearest = Mathf::kInfinity;
  for (StunnableBody& body : Alive(bodies)) {
    // What stands about is spared: a level may be about just that.
    if (ownBody == Ref<StunnableBody>(&body) || !body.IsListedId() || !body.IsAlive() ||
        body.kind == BodyKind::Prop)
      continue;
    const float distance = Vector3::Distance(body.transform->Position(), transform->Position());
    // Tested before the ray, so only a body nearer than the best so far costs one: with visible
    // bodies at 12, 8 and 9 metres, the second replaces the first and the third is skipped here.
    if (distance >= nearest) continue;
    const Vector3 way = body.GetAimTransform()->Position() - eye->Position();
    if (Physics::Raycast(eye->Position(), way, way.Magnitude(), 1 << Layer::Solid)) continue;
    nearest = distance;
    target = body.gameObject;
    unseenTime_ = 0;
  }
}

/// Whom a gadget hides is out of sight, wherever he stands.
bool TargetTracker::IsHidden(const GameObject& object) const {
  const auto player = object.transform->Root()->GetComponent<PlayerCharacter>();
  return player && player->noiseSuppressed && !ignoresPlayerHiding;
}

void TargetTracker::CheckSight() {
  if (alwaysSeesPlayer) {
    lineClear = hasSight = true;
    return;
  }
  if (Time::time <= nextCheckTime_) return;
  nextCheckTime_ = Time::time + checkInterval;
  // Both start from the same answer, and the hits below can only take them away, so the order of
  // the hits doesn't matter.
  lineClear = hasSight = !IsHidden(*target);
  if (!hasSight) return ClearTarget();  // or those that need no sight would still come for him
  const Vector3 way = TargetPoint() - eye->Position();
  const auto own = transform->Root(), others = target->transform->Root();
  // The ray stops at nine tenths of the way, 18 metres for a target at 20, so what is close around
  // the target doesn't count as cover.
  for (const RaycastHit& hit : Physics::RaycastAll(eye->Position(), way, way.Magnitude() * 0.9f)) {
    const auto root = hit.collider->transform->Root();
    if (root == own || root == others) continue;
    lineClear = false;
    // A loose body in between spoils lineClear but not hasSight, so the target isn't forgotten
    // behind it. What has no rigidbody, or a kinematic one, takes both.
    if (!hit.rigidbody || hit.rigidbody->IsKinematic()) hasSight = false;
  }
  if (hasSight) unseenTime_ = 0;
}

void TargetTracker::TurnHead() {
  if (!lookIk) return;
  // Goes a share of the rest each frame, towards 1 with a target and 0 without: at 0.02 seconds a
  // frame from 0 to 0.02, then to 0.0396.
  const float weight = lookIk->weight + ((target ? 1 : 0) - lookIk->weight) * Time::deltaTime;
  const auto turn = [&](InverseKinematics& part) {
    part.weight = weight;
    // Without a target the old one stays set, so the head eases away from it as the weight sinks.
    if (target) part.target = target->transform;
  };
  turn(*lookIk);
  if (followersOff) return;
  const auto followers = lookIk->GetComponentsInChildren<InverseKinematics>();
  for (InverseKinematics& part : Alive(followers)) turn(part);
}

/// On the map one sees who is after somebody.
void TargetTracker::TintMark() {
  const auto tint = mark_ ? mark_->GetTint() : nullptr;
  const auto tuning = ActorTuning::Instance();
  const Color color = target && tuning ? tuning->alertColor : Color::White;
  // The tint object is compared as well as the colour, so a new one is painted even if the colour
  // is the same.
  if (!tint || (tint == tinted_ && color == tint_)) return;
  tinted_ = tint;
  tint_ = color;
  tint->SetColor(color);
}

}  // namespace halvorn
