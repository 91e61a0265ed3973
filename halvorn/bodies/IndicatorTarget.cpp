/*
 * Answers what the HUD asks about a marked object: where its mark points, which icon it bears, and
 * whether it lives, is awake, fights or is about to strike. With a body the answers come from that
 * body and its tracker; without one the object is listed in the shared freeStanding_ while
 * enabled, and Start finds its room. Awake has to settle body first, since OnEnable and Start go
 * by it. Warns builds on IsFighting and that on IsAwake, while a mine answers for itself.
 */
#include "halvorn/bodies/IndicatorTarget.h"

#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/AlertSleepSwitch.h"
#include "halvorn/enemies/AlertStateSwitch.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/hazards/HomingPhysicsObject.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"

namespace halvorn {

ENUM(MarkerKind, Usual, KeptInView, OnlyOutside)
DESCRIBE(IndicatorTarget,
         FIELDS(body, icon, iconScale, option, hidden, markerKind, renderers, boxSize, anchor,
                pulse, pulseFrequency, pulseAmplitude, pulseValue, markerTransform, persistent))

void IndicatorTarget::Awake() {
  if (!body) body = GetComponent<StunnableBody>();
  if (body) body->indicatorAnchor = this;
  mine_ = GetComponent<HomingPhysicsObject>();
}

void IndicatorTarget::OnEnable() {
  if (!body) freeStanding_->push_back(this);
}

// Needs no look at body: where nothing was listed, nothing is erased.
void IndicatorTarget::OnDisable() { std::erase(*freeStanding_, Ref(this)); }

void IndicatorTarget::Start() {
  if (body) return;
  room_ = RoomArea::FindContaining(transform);
  const auto level = LevelManager::Instance();
  // One that stands in no room is given the level's first, but only while popup requests are
  // enabled; otherwise room_ stays none.
  if (!room_ && PopupRequestQueue::IsEnabled() && level && !level->levelRooms.empty())
    room_ = level->levelRooms.front();
}

void IndicatorTarget::SetFramed(Ref<Renderer> renderer, bool framed) {
  // Taken out first, so that framing a renderer twice leaves one entry. It moves to the end then,
  // which shifts the indices that GetAnchor is asked for.
  std::erase(renderers, renderer);
  if (framed) renderers.push_back(renderer);
}

Ref<Transform> IndicatorTarget::MarkerTransform() const {
  if (markerTransform) return markerTransform;
  return body ? body->GetAimTransform() : transform;
}

Ref<Transform> IndicatorTarget::GetAnchor(std::size_t renderer) const {
  if (anchor) return anchor;
  if (renderer < renderers.size() && renderers[renderer]) return renderers[renderer]->transform;
  return transform;
}

Ref<Sprite> IndicatorTarget::Icon() const {
  if (icon || !body) return icon;
  return body->icon;
}

bool IndicatorTarget::IsAlive() const { return !body || body->IsAlive(); }

bool IndicatorTarget::IsAwake() const {
  if (!body || !body->tracker || !body->tracker->HasTarget() || body->isStunned || body->isAsleep)
    return false;  // asleep it may still hold on to whom it saw last
  if (body->kind != BodyKind::GreatMachine) return true;
  const auto great = body->GetComponent<EnemyBase>();
  return !great || great->IsHalted();  // it sees him in its sleep
}

bool IndicatorTarget::IsTargetActive() const {
  const auto alerts = LevelAlertManager::Instance();
  if (!body || !alerts) return false;
  // Each flag counts only together with its own component, so the same level may hold up one body
  // and not its neighbour.
  return (alerts->hasKindThreeItems && body->GetComponent<AlertStateSwitch>()) ||
         (alerts->hasKindFourItems && body->GetComponent<AlertSleepSwitch>()) ||
         (alerts->hasKindEightItems && body->GetComponent<AlertSuppressionFollower>());
}

/// An alarm sets the whole level on him, though most of it can't get at him.
static bool IsNear(const StunnableBody& machine, const PlayerCharacter& player) {
  // Measured straight, through walls and floors: at 39 metres a machine is near without seeing
  // him, at 40 it needs sight or his area.
  constexpr float kNextDoor = 40;  // metres
  return machine.tracker->hasSight || player.IsInCurrentArea(machine.gameObject) ||
         Vector3::Distance(machine.transform->Position(), player.transform->Position()) < kNextDoor;
}

bool IndicatorTarget::IsFighting() const {
  if (mine_ && mine_->IsActive()) return true;  // they have no eyes
  const auto player = PlayerCharacter::Instance();
  // IsAwake comes first because it proves that body and its tracker exist, which the rest and
  // IsNear use unchecked.
  return IsAwake() && player && body->tracker->CurrentTarget() == player->gameObject &&
         IsNear(*body, *player);
}

/// Whoever plays without sound has only its mark to tell him when one behind him strikes. Mines
/// sound with each blink, which would make that flicker.
bool IndicatorTarget::Warns() const {
  if (mine_) return mine_->IsActive();
  // Without a mine, IsFighting is true only for one with a body, so body can be used here.
  return IsFighting() && SoundEngine::Warns(*body->transform);
}

}  // namespace halvorn
