/*
 * Lowers pieces of floor, swings hinges and chooses where the serpent flies next. A sinking part
 * gathers its passengers once, as it starts, then carries them down in physics steps until it
 * lands and sets off its landing effects. A hinge tween holds a start and an end angle per hinge
 * and lays a wobble on top, which must be taken off again when angles are read back. Points are
 * judged by flat distance and turn, with a random choice among those that fit and a wider search
 * when none does.
 */
#include "halvorn/enemies/great/serpent/TetherArena.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(SinkingPart, FIELDS(floorHeight, speed, hideObjects, colliderRoot, landSound, landShake),
         CALLS(StartSinking))
DESCRIBE(HingeTween,
         FIELDS(hinges, duration, angleA, angleB, angleC, wobbleAmplitude, wobblePeriod),
         CALLS(ToFirstAngle, ToSecondAngle, ToThirdAngle, SetAngle, SetAngleNow), MUST_HAVE(hinges))
DESCRIBE(TetherPath, FIELDS(points))
DESCRIBE(TetherTarget, FIELDS(phaseTwoPoints, phaseOnePoints, launchPoint, ringMin, ringMax, path,
                              segmentAnchors, shownObjects, sinkingParts, heightReference,
                              dropParent, areaMin, areaMax, frontAngle, sideAngle, sinkSpeed))

// ---- What gives way ----------------------------------------------------------------------------

void SinkingPart::StartSinking(float metresPerSecond) {
  speed = metresPerSecond;
  sinking_ = true;
  TakeAlong();
}

static RaycastHit GroundBelow(const Transform& feet) {
  // Starts above the feet, so that ground they have sunk into a little is still hit.
  constexpr float kNear = 0.5f;  // metres, above and below
  return Physics::Raycast(feet.Position() + Vector3::Up * kNear, Vector3::Down, 2 * kNear,
                          kSolidLayers);
}

/// Those that don't fall by themselves.
void SinkingPart::TakeAlong() {
  standing_.clear();
  const auto level = LevelManager::Instance();
  if (!level) return;
  for (const StunnableBody& body : Alive(level->allBodies)) {
    const auto mass = body.GetComponent<Rigidbody>();
    // Kinematic bodies get no gravity from the physics and would hang in the air; the others
    // follow the floor unaided.
    if (mass && mass->IsKinematic() && GroundBelow(*body.transform).transform == transform)
      standing_.push_back(body.transform);
  }
}

void SinkingPart::FixedUpdate() {
  if (!sinking_) return;
  Vector3 place = transform->LocalPosition() + Vector3::Down * (speed * Time::fixedDeltaTime);
  // Turns false in the step that arrives, so what follows the second return runs once per sinking.
  // At 5 m a second and steps of 0.02 s it goes down 0.1 m a step.
  sinking_ = place.y > floorHeight;
  place.y = std::max(place.y, floorHeight);
  transform->SetLocalPosition(place);
  // The ray reaches 0.5 m below the feet: a longer step would lose the machine, which then stays
  // where it is.
  for (Transform& machine : Alive(standing_))
    if (const RaycastHit ground = GroundBelow(machine)) machine.SetPosition(ground.point);
  if (sinking_) return;
  SoundEventManager::PostEvent(landSound, gameObject);
  if (const auto player = PlayerCharacter::Instance()) player->hub->SmallShake.Send(landShake);
  for (GameObject& object : Alive(hideObjects)) object.SetActive(false);
  if (colliderRoot)
    for (const auto& collider : colliderRoot->GetComponentsInChildren<Collider>())
      collider->SetEnabled(false);
}

// ---- Its jaw -----------------------------------------------------------------------------------

std::vector<Vector3> HingeTween::Angles() const {
  std::vector<Vector3> angles;
  for (const auto& hinge : hinges)
    angles.push_back(hinge ? hinge->LocalEulerAngles() : Vector3::Zero);
  return angles;
}

void HingeTween::Start() {
  // Angles set before the first frame are kept; else the hinges rest as they were placed.
  if (toAngles_.empty()) toAngles_ = Angles();
}

void HingeTween::SetAngle(float degrees) {
  SetAngleNow(degrees);
  tweening_ = true;
  timer_ = 0;
}

void HingeTween::SetAngleNow(float degrees) {
  toAngles_ = fromAngles_ = Angles();
  // The angles read back contain the last wobble: a hinge that rests at 10 degrees with a wobble
  // of 4 reads 14, and without this the 4 would be added twice.
  for (Vector3& angles : fromAngles_) angles.x -= wobble_;  // that goes on by itself
  for (Vector3& angles : toAngles_) angles.x = degrees;
}

void HingeTween::FixedUpdate() {
  if (tweening_) timer_ += Time::fixedDeltaTime;
  if (timer_ > duration) {
    tweening_ = false;
    timer_ = 0;
  }
  // With a duration of 0 the first step has already ended the turn above, so the division isn't
  // reached.
  const float share = tweening_ ? TweenUtility::Ease01(timer_ / duration, Easing::InOutCubic) : 1.f;
  // 6.28 is a full turn in radians, so a period of 1 s and an amplitude of 15 give 15 degrees
  // after a quarter second.
  wobble_ = std::sin(Time::exactTime * 6.28f / wobblePeriod) * wobbleAmplitude;
  for (std::size_t i = 0; i < std::min(hinges.size(), toAngles_.size()); ++i) {
    if (!hinges[i]) continue;
    Vector3 current = toAngles_[i];
    // Blends rotations, not numbers: 350 and -10 degrees are the same pose, yet a blend of the
    // numbers would sweep the hinge right round.
    if (tweening_)
      current =
          Quaternion::Lerp(Quaternion::Euler(fromAngles_[i]), Quaternion::Euler(current), share)
              .EulerAngles();
    hinges[i]->SetLocalEulerAngles(current + Vector3::Right * wobble_);
  }
}

// ---- The arena ---------------------------------------------------------------------------------

/// Its own plates, past which it can't fly.
static bool IsBlocked(Vector3 from, Vector3 to) {
  constexpr std::string_view kBlocker = "Plates";
  const Vector3 way = to - from;
  const auto hits =
      Physics::SphereCastAll(from, 1, way.Normalized(), way.Magnitude(), 1 << Layer::Actor);
  return std::any_of(hits.begin(), hits.end(),
                     [&](const RaycastHit& hit) { return hit.collider->Name() == kBlocker; });
}

static float FlatDistance(const Transform& a, const Transform& b) {
  return SpatialMath::Flatten(a.Position() - b.Position()).Magnitude();
}

/// Degrees, to either side.
static float TurnTo(const Transform& point, const Transform& origin) {
  return Vector3::Angle(SpatialMath::Flatten(origin.Forward()),
                        SpatialMath::Flatten(point.Position() - origin.Position()));
}

Ref<Transform> TetherTarget::SelectPoint(const Transform& origin, int mode) const {
  constexpr float kFar = 19, kHere = 8;  // metres
  // A copy, since points are struck from it; the search further down needs the full list.
  auto points = mode == 2 ? phaseTwoPoints : phaseOnePoints;
  Ref<Transform> point;
  if (mode == 2) {
    std::erase_if(points, [&](const auto& p) { return FlatDistance(*p, origin) < kFar; });
    point = SharedHelpers::RandomElement(points);
  } else {
    point = AheadOf(origin);
  }
  if (point) return point;
  float least = Mathf::kInfinity;  // degrees; or it would turn back on itself
  for (const auto& other : mode == 2 ? phaseTwoPoints : phaseOnePoints) {
    const float turn = TurnTo(*other, origin);
    // The smallest turn wins, not the smallest distance: of points at 30 and 100 degrees the first
    // is taken, however far it is. Null comes back when the list is empty or each point is nearer
    // than 8 m, so callers must expect it.
    if (FlatDistance(*other, origin) < kHere || turn >= least) continue;
    least = turn;
    point = other;
  }
  return point;
}

Ref<Transform> TetherTarget::AheadOf(const Transform& origin) const {
  std::vector<Ref<Transform>> front, side;
  for (const auto& point : phaseOnePoints) {
    const float distance = FlatDistance(*point, origin);
    if (distance <= ringMin || distance >= ringMax) continue;
    const float angle = TurnTo(*point, origin);
    // With 91 and 140 degrees, a point straight to the side is still in front, one at 120 is
    // second choice and one at 150 is dropped.
    if (angle < frontAngle)
      front.push_back(point);
    else if (angle < sideAngle)
      side.push_back(point);
  }
  auto& candidates = front.empty() ? side : front;
  // Drawn before the loop empties the list; it is the answer when no clear way turns up, and may
  // lie behind a plate.
  const auto fallback = SharedHelpers::RandomElement(candidates);
  while (const auto point = SharedHelpers::TakeRandomElement(candidates)) {
    if (candidates.empty()) break;
    if (!IsBlocked(origin.Position(), point->Position())) return point;
  }
  return fallback;
}

bool TetherTarget::IsInArea(const Transform& place) const {
  if (!areaMin || !areaMax) return false;
  const Vector3 at = place.Position(), min = areaMin->Position(), max = areaMax->Position();
  // Rooms are turned in their level, so either corner may be the lower one.
  const auto isBetween = [](float value, float a, float b) {
    return value >= std::min(a, b) && value <= std::max(a, b);
  };
  // Height is ignored; the borders belong to the area.
  return isBetween(at.x, min.x, max.x) && isBetween(at.z, min.z, max.z);
}

void TetherTarget::ShowObjects() {
  for (GameObject& object : Alive(shownObjects)) object.SetActive(true);
}

void TetherTarget::StartSinking() {
  if (std::exchange(sinkingStarted_, true)) return;
  for (SinkingPart& part : Alive(sinkingParts)) part.StartSinking(sinkSpeed);
}

}  // namespace halvorn
