/*
 * Turns characters and mounts towards a point and tells the showcase when to play.
 * ShowcaseCharacterInput finds the point with a ray along the camera's view, ShowcaseTrigger with
 * one through AimedPoint(). Characters store it and turn in their own Update, while a
 * MouseAimTurret turns within Aim itself. A ray that meets nothing leaves the last aim as it was,
 * and firing_ carries a begun show over the frames until its Stop.
 */
#include "halvorn/effects/showcase/ShowcaseFigures.h"

#include <cmath>
#include <utility>

#include "engine/animation/Animator.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/input/Input.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/showcase/EffectShowcaseManager.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"

namespace halvorn {

DESCRIBE(ShowcaseCharacter,
         FIELDS(bodyObject, headObject, yawSpeed, pitchSpeed, yawLimits, pitchLimits, simpleAim,
                animators, superseded),
         MUST_HAVE(bodyObject, headObject))
DESCRIBE(ShowcaseCharacterInput, FIELDS(characters), MUST_HAVE(characters))
DESCRIBE(ShowcaseTrigger, FIELDS(fires))
DESCRIBE(ShowcaseAimTrigger, FIELDS(aimedCharacter))
DESCRIBE(MouseAimTurret, FIELDS(yawPart, pitchPart), MUST_HAVE(yawPart, pitchPart))

// ---- Characters --------------------------------------------------------------------------------

void ShowcaseCharacter::Start() {
  if (bodyObject)
    aimPoint_ = bodyObject->transform->Position() + bodyObject->transform->Forward() * 100;
  EndHeldAction();
}

void ShowcaseCharacter::PlayAction() {
  for (Animator& animator : Alive(animators)) animator.SetTrigger("Action");
}
void ShowcaseCharacter::SetHeld(bool held) {
  for (Animator& animator : Alive(animators)) animator.SetBool("Held", held);
}

float ShowcaseCharacter::AngleToAim() const {
  const Transform& head = *headObject->transform;
  return Vector3::Angle(head.Forward(), aimPoint_ - head.Position());
}

/// How far one nods to look along a way, also when it leads aside of where the body can turn.
static float DegreesDown(Vector3 way, Vector3 up) { return Vector3::Angle(up, way) - 90; }

// Leaves out the part of the way along the body's up, so height does not matter. A point right
// above or below has no direction left, and 0 keeps the body as it is.
float ShowcaseCharacter::YawError() const {
  const Transform& body = *bodyObject->transform;
  const Vector3 way = Vector3::ProjectOnPlane(aimPoint_ - body.Position(), body.Up());
  return way.SqrMagnitude() < 1e-6f ? 0 : Vector3::SignedAngle(body.Forward(), way, body.Up());
}

// Both angles count from the level, downwards positive: with the head level and the point 30
// degrees below, 30 - 0 leaves 30 to nod.
float ShowcaseCharacter::PitchError() const {
  const Transform& head = *headObject->transform;
  const Vector3 up = bodyObject->transform->Up();
  return DegreesDown(aimPoint_ - head.Position(), up) - DegreesDown(head.Forward(), up);
}

/// How far a part has turned after this frame.
float ShowcaseCharacter::Turn(float angle, float error, float speed, Vector2 limits) const {
  // With a full circle the error is followed as it is. Otherwise the sum is brought to -180..180
  // and then clamped: at 50, with an error of 160 and limits of -60 and 60, 210 becomes -150 and
  // then -60, so the part goes back through 0.
  const bool isFree = limits.y - limits.x >= 359.9f;
  // Not through what it can't pass: the long way round if need be.
  const float aim = isFree ? angle + error
                           : Mathf::Clamp(Mathf::DeltaAngle(0, angle + error), limits.x, limits.y);
  // A share of what is left: speed 2 at 0.02 seconds covers 4 percent of it, where MoveTowards
  // goes 0.04 degrees at most.
  if (simpleAim) return Mathf::Lerp(angle, aim, speed * Time::deltaTime);
  return Mathf::MoveTowards(angle, aim, speed * Time::deltaTime);
}

void ShowcaseCharacter::Update() {
  if (!bodyObject || !headObject || superseded) return;
  Transform& body = *bodyObject->transform;
  const float yaw = Turn(yaw_, YawError(), yawSpeed, yawLimits);
  // Turn gives the whole angle since the start; the exchange leaves this frame's step. The limits
  // hold for that sum, so a turn that other code gives the body is not counted.
  body.Rotate(Vector3::Up, yaw - std::exchange(yaw_, yaw));

  Transform& head = *headObject->transform;
  const float pitch = Turn(pitch_, PitchError(), pitchSpeed, pitchLimits);
  head.Rotate(Vector3::Right, pitch - std::exchange(pitch_, pitch));
}

void ShowcaseCharacter::OnDrawGizmos() {
  if (!headObject) return;
  const Transform& head = *headObject->transform;
  Gizmos::color = Color::Red;
  Gizmos::DrawRay(head.Position(), head.Forward() * Vector3::Distance(head.Position(), aimPoint_));
}

void ShowcaseCharacterInput::Update() {
  const auto camera = Camera::main();
  const RaycastHit hit =
      camera ? Physics::Raycast(camera->transform->Position(), camera->transform->Forward())
             : RaycastHit();
  if (hit) lastAimPoint_ = hit.point;
  const bool isHeld = Input::GetMouseButton(1) || PadAxis("Fire2") > 0;
  for (ShowcaseCharacter& character : Alive(characters)) {
    // A shot goes before the held action. Its end is tested by isHeld too, so a release that a
    // shot hid is caught up a frame later.
    if (BeginsToFire())
      character.PlayAction();
    else if (Input::GetMouseButtonDown(1) || PadPresses("Fire2"))
      character.BeginHeldAction();
    else if (Input::GetMouseButtonUp(0) || !isHeld)
      character.EndHeldAction();
    if (hit) character.SetAimPoint(hit.point);
  }
}

/// The button may be let go while nobody looks.
void ShowcaseCharacterInput::OnDisable() {
  for (ShowcaseCharacter& character : Alive(characters)) character.EndHeldAction();
}

void ShowcaseCharacterInput::OnDrawGizmos() {
  Gizmos::color = Color::Red;
  Gizmos::DrawWireSphere(lastAimPoint_, 0.5f);
}

// ---- Who fires ---------------------------------------------------------------------------------

void ShowcaseTrigger::Update() {
  const auto camera = Camera::main();
  if (!camera) return;
  const Ray aim = camera->ScreenPointToRay(Vector3(AimedPoint()));
  if (const RaycastHit hit = Physics::Raycast(aim, 500)) Aim(hit.point);
  const auto show = fires ? EffectShowcaseManager::Instance() : nullptr;
  // Two tests in a row, not an else: a click that is over within the frame still gets its Stop
  // after its Play.
  if (!firing_ && BeginsToFire()) {
    firing_ = true;
    if (show) show->Play();
  }
  if (firing_ && !Fires()) {
    firing_ = false;
    if (show) show->Stop();
  }
}

// Update no longer runs to see the button go up, so the show is stopped here.
void ShowcaseTrigger::OnDisable() {
  if (const auto show = EffectShowcaseManager::Instance(); firing_ && show) show->Stop();
  firing_ = false;
}

void ShowcaseAimTrigger::Aim(Vector3 point) {
  if (aimedCharacter) aimedCharacter->SetAimPoint(point);
}

/// Turns a part about an axis towards a point, so far from where it belongs at most.
static void TurnTo(Transform& part, Vector3 point, Vector3 ahead, Vector3 axis, float low,
                   float high) {
  const Vector3 way = Vector3::ProjectOnPlane(point - part.Position(), axis);
  if (way.SqrMagnitude() < 1e-6f) return;
  // Measured from ahead, not from where the part points now, so the limits stay fixed to the
  // mount: a point 90 degrees aside gives 60 if high is 60.
  const float angle = Mathf::Clamp(Vector3::SignedAngle(ahead, way, axis), low, high);
  const Quaternion aim = Quaternion::LookRotation(Quaternion::AngleAxis(angle, axis) * ahead);
  part.SetRotation(Quaternion::Slerp(part.Rotation(), aim, Time::deltaTime * 5));
}

void MouseAimTurret::Aim(Vector3 point) {
  if (!yawPart || !pitchPart) return;
  // The yaw part goes first: the pitch part measures from its new Forward() and about its new
  // Right().
  TurnTo(*yawPart, point, transform->Forward(), Vector3::Up, -60, 60);
  TurnTo(*pitchPart, point, yawPart->Forward(), yawPart->Right(), -30, 15);
}

}  // namespace halvorn
