#include "halvorn/player/eye/ScreenTargetSelector.h"

#include <algorithm>
#include <cmath>

#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/bodies/BodyProps.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/input/InputSensitivityScaler.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/ScreenLayoutUtility.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(ScreenTargetSelector,
         FIELDS(debugDraw, rangeOrigin, searchRange, sightMask, slowdownEnabled, slowdownRadius,
                slowdownMinScale, slowdownDotOffset, magnetEnabled, magnetStrength, magnetDotOffset,
                centeringEnabled, centeringCurve, centeringInputZone, accelerationEnabled,
                accelerationInput, accelerationRate, accelerationMax))

static Vector2 ScreenSize() {
  return {static_cast<float>(Screen::width()), static_cast<float>(Screen::height())};
}

bool ScreenTargetSelector::IsAimAssistActive() {
  return SaveManager::Options().HasAimAssist() && InputManager::IsUsingJoystick();
}

void ScreenTargetSelector::ResetTarget() {
  target_ = {};
  lookAcceleration_ = {};
}

// ---- Looking for one ---------------------------------------------------------------------------

void ScreenTargetSelector::UpdateTarget() {
  GatherTargets();
  const Vector2 middle = ScreenSize() / 2;
  target_ = {};
  screenDistance_ = Mathf::kInfinity;
  for (const ScreenTarget& candidate : candidates_) {
    const float distance = (candidate.rect.Center() - middle).Magnitude();
    if (!candidate.rect.Contains(middle) || distance >= screenDistance_) continue;
    if (!HasLineOfSight(candidate)) continue;  // last, as it costs most
    target_ = candidate;
    screenDistance_ = distance;
  }
  if (target_.transform) direction_ = (target_.rect.Center() - middle).Normalized();
}

/// In other rooms, too: doors stand open, and shots fly both ways.
void ScreenTargetSelector::GatherTargets() {
  candidates_.clear();
  const auto level = LevelManager::Instance();
  if (!level || !*MainCameraHolder::MainCamera) return;
  const Vector3 from = (rangeOrigin ? rangeOrigin : transform)->Position();
  for (StunnableBody& body : Alive(level->allBodies)) {
    const float distance = Vector3::Distance(body.transform->Position(), from);
    if (body.isPlayerBody || body.isAsleep || (searchRange != 0 && distance > searchRange) ||
        !body.CanBeHit())
      continue;
    AddTargetsOf(body);
  }
}

/// What can be hurt of it, or all of it where nothing can be hit alone.
void ScreenTargetSelector::AddTargetsOf(const StunnableBody& body) {
  auto parts = body.GetComponentsInChildren<DamageableBody>();
  if (const auto lock = body.GetComponent<GuardedBody>())
    parts.insert(parts.end(), lock->guards.begin(), lock->guards.end());
  // Targets of the range and joints of the serpent are of no kind, but can be hurt.
  if (body.kind == BodyKind::None && parts.empty()) return;
  const auto canBeHurt = [](const auto& part) { return part && part->IsIntact(); };
  const bool isOpen = std::ranges::any_of(parts, canBeHurt);
  bool isAdded = false;
  for (DamageableBody& part : Alive(parts)) {
    const auto collider = part.GetComponentInChildren<Collider>();
    if (!collider || !collider->enabled()) continue;
    if (isOpen && !part.IsIntact()) continue;  // a shut eye beside the open one
    AddScreenTarget(part.transform, collider->WorldBounds());
    isAdded = true;
  }
  if (isAdded) return;
  if (const auto collider = body.GetComponentInChildren<Collider>())
    AddScreenTarget(collider->transform, collider->WorldBounds());
}

void ScreenTargetSelector::AddScreenTarget(Ref<Transform> place, const Bounds& bounds) {
  if (!ScreenLayoutUtility::IsInFrontOfCamera(bounds.center)) return;
  const Rect rect = ScreenLayoutUtility::WorldBoundsToScreenRect(bounds);
  if (rect.width <= ScreenSize().x && rect.height <= ScreenSize().y)
    candidates_.push_back({rect, place, bounds.center});
}

/// To its middle: many a machine has its own place between its feet, where the floor hides it.
bool ScreenTargetSelector::HasLineOfSight(const ScreenTarget& target) const {
  const RaycastHit hit = Physics::Linecast(transform->Position(), target.middle, sightMask);
  return !hit || hit.transform->Root() == target.transform->Root();
}

// ---- Bending the view --------------------------------------------------------------------------

Vector2 ScreenTargetSelector::ModifyLookInput(Vector2 input) {
  if (!enabled()) return input;
  const bool rests =
      std::fabs(input.x) < centeringInputZone && std::fabs(input.y) < centeringInputZone;
  // On the way over a target, too: whoever turns round in a crowd would begin anew at each.
  if (accelerationEnabled) input = Accelerate(input);
  const GameOptions& options = SaveManager::Options();
  if (!target_.transform || !options.HasAimAssist()) return input;
  // Only where it points to counts, not how fast it turns.
  const auto towards = [&] { return Vector2::Dot(input.Normalized(), direction_); };
  if (magnetEnabled && towards() > 1 - magnetDotOffset)
    input = Vector2::Lerp(input, direction_ * input.Magnitude(), Mathf::Clamp01(magnetStrength));
  if (slowdownEnabled) {
    const bool isMeant = towards() >= 1 - slowdownDotOffset;
    const float radius = ScreenSize().x * slowdownRadius;
    const float far = isMeant && radius > 0 ? Mathf::Clamp01(screenDistance_ / radius) : 1;
    // Whoever wants less help is held back less, too.
    const float share = static_cast<float>(options.optionValueA) / GameOptions::kUsualAimAssist;
    input *= Mathf::Lerp(Mathf::Lerp(1, slowdownMinScale, share), 1, far);
  }
  return centeringEnabled && rests ? CenterOnTarget(input) : input;
}

/// Never against the hand: who turns away, however gently, aims at something beside the middle. And
/// never past that, or the view would tremble on what looks small.
Vector2 ScreenTargetSelector::CenterOnTarget(Vector2 input) const {
  const Vector2 off = target_.rect.Center() - ScreenSize() / 2;
  const float view = (*MainCameraHolder::MainCamera)->fieldOfView;
  const float eyeDistance = ScreenSize().y / 2 / std::tan(view / 2 * Mathf::kDeg2Rad);  // pixels
  // Input is that of a sixtieth of a second. Where that is a whole frame it goes half of the way.
  const float steps = std::max(2.f, TimeScaleUtility::HandDelta() * 60);
  const auto pull = [&](float way, float size, float hand) {
    if (size <= 0 || way * hand < 0) return 0.f;
    const float left = std::atan(std::fabs(way) / eyeDistance) * Mathf::kRad2Deg;
    const float wish =
        centeringCurve.Evaluate(std::fabs(way / size)) * SaveManager::Options().AimAssist();
    return std::copysign(std::min(wish, left / steps), way);
  };
  return input + Vector2(pull(off.x, target_.rect.width, input.x),
                         pull(off.y, target_.rect.height, input.y));
}

/// Each way for itself: a thumb may be across, or a quarter round, from one frame to the next.
Vector2 ScreenTargetSelector::Accelerate(Vector2 input) {
  const float full = accelerationInput * InputSensitivityScaler::Multiplier();
  const auto grow = [&](float way, float& extra) {
    const bool isOver = std::fabs(way) >= full;
    if (!isOver || way * extra < 0) extra = 0;
    if (isOver && std::fabs(extra) < accelerationMax)
      extra += std::copysign(TimeScaleUtility::HandDelta() * accelerationRate, way);
  };
  grow(input.x, lookAcceleration_.x);
  grow(input.y, lookAcceleration_.y);
  return input + lookAcceleration_ * InputSensitivityScaler::Multiplier();
}

void ScreenTargetSelector::OnGUI() {
  if (!debugDraw) return;
  for (const ScreenTarget& candidate : candidates_)
    if (candidate.transform && HasLineOfSight(candidate))
      GUI::Box(candidate.rect, candidate.transform->Name());
}

}  // namespace halvorn
