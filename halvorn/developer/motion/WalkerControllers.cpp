/*
 * Turns keys, pad and pointer into a target place and rotation for a walking body.
 * WalkerController::Update does the shared work in a fixed order: selection, jump, speed, the way
 * from ReadWay, then Face, and last it copies its own transform into the walkerBody targets. The
 * orbit and cursor controllers supply Direction, Face and Select and move the camera while
 * selected. WalkerLeash writes the same targets, so it and a controller on one body would
 * overwrite each other. WalkerPresetPanel sets speed and gait values and colours its buttons.
 */
#include "halvorn/developer/motion/WalkerControllers.h"

#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Gizmos.h"
#include "engine/input/Input.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Selectable.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"
#include "halvorn/core/InputService.h"
#include "halvorn/developer/motion/DemoInput.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/util/maths/ComponentMath.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/motion/VectorOps.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {

DESCRIBE(WalkerController,
         FIELDS(toggle, walkerBody, cameraTransform, heightOffset, walkSpeed, maxTurnDegrees,
                runMultiplier, runLead, sideSpeedFactor, backSpeedFactor, holdWhenIdle, holdRadius,
                cameraOffset, cameraFollowRate, crouchHeightFactor, jumpHeightFactor, jumpDuration,
                jumpGains, normalGains, autoForward),
         MUST_HAVE(walkerBody, cameraTransform))
DESCRIBE(WalkerOrbitController, FIELDS(pitch, yaw, alignToGround, groundAlign, lockYaw, autoTurn))
DESCRIBE(WalkerCursorController, FIELDS(cursorMarker, moveInBodyFrame, cameraLookAhead))
DESCRIBE(WalkerLeash, FIELDS(walkerBody, leashGain, maxLeash, spin), MUST_HAVE(walkerBody))
DESCRIBE(WalkerPresetPanel, FIELDS(buttonsParent, walkerBody, controller),
         CALLS(Select, SelectSlowLimp), MUST_HAVE(buttonsParent))

static float Held(KeyCode key) { return Input::GetKey(key) ? 1.f : 0.f; }

// ---- Steering ----------------------------------------------------------------------------------

void WalkerController::Awake() {
  if (!toggle) toggle = GetComponent<SelectionToggle>();
  if (!walkerBody) return;
  // The Rigidbody is taken from followSource if there is one, else from the walker itself; if none
  // is found, Update does nothing.
  const Ref<Transform> body =
      walkerBody->followSource ? walkerBody->followSource : Ref(walkerBody->transform);
  bodyRigidbody_ = body->GetComponent<Rigidbody>();
}

void WalkerController::Start() {
  if (cameraTransform) cameraPivot = cameraTransform->Position();
}

float WalkerController::PerFrame(float share) {
  // Makes a share meant for 60 frames a second fit other rates: 0.1 at 30 frames gives 1 - 0.9 *
  // 0.9 = 0.19, as two short frames would.
  return 1 - std::pow(1 - share, Time::deltaTime * 60);
}

/// Its legs stretch further than they are long: that throws it up.
void WalkerController::Jump(bool selected) {
  const bool crouches = selected && (Input::GetKey(KeyCode::Space) || PadAxis("Jump") > 0);
  // Crouching holds the timer at 0, and letting go starts the jump, which lasts until
  // jumpDuration. Losing the selection while crouching counts as letting go.
  if (crouches)
    jumpTimer_ = 0;
  else if (jumpTimer_ < jumpDuration)
    jumpTimer_ += Time::deltaTime;
  const bool jumps = !crouches && jumpTimer_ < jumpDuration;
  BipedWalker& walker = walkerBody->walker;
  walker.heightController = jumps ? jumpGains : normalGains;
  walker.standHeight = heightOffset * (crouches ? crouchHeightFactor
                                       : jumps  ? jumpHeightFactor
                                                : 1);
}

WalkerController::Way WalkerController::ReadWay() const {
  // autoForward stands in for W and doesn't add to it. W and S together cancel to 0.
  const float ahead =
      std::max(Held(KeyCode::W), autoForward ? 1.f : 0.f) - Held(KeyCode::S) + PadAxis("MoveY");
  const float aside = Held(KeyCode::D) - Held(KeyCode::A) + PadAxis("MoveX");
  const Quaternion body = Quaternion::Euler({0, bodyRigidbody_->Rotation().EulerAngles().y, 0});
  // The way is turned into the body's own frame, limited there, and turned back, so the sideways
  // and backward limits hold whichever way it faces. At speed 4 and a side factor of 0.5, x stays
  // within 2 either way.
  Vector3 local = Quaternion::Inverse(body) * Direction(aside, ahead) * speed;
  local.x = Mathf::Clamp(local.x, -speed * sideSpeedFactor, speed * sideSpeedFactor);
  local.z = Mathf::Clamp(local.z, -speed * backSpeedFactor, speed);
  return {body * local, ahead != 0 || aside != 0};
}

void WalkerController::Update() {
  constexpr float kAhead = 0.4f;  // seconds; nearer, and it slows down
  if (!bodyRigidbody_ || !cameraTransform || walkerBody->walker.legs.empty()) return;
  const bool selected = toggle && toggle->selected;
  // Select runs only when the selection changes, not each frame.
  if (std::exchange(wasSelected_, selected) != selected) Select(selected);
  groundNormal_ = walkerBody->walker.NormalUnderFeet();
  Jump(selected);
  const bool runs = selected && (Input::GetKey(KeyCode::LeftShift) || PadAxis("Fire3") > 0);
  // This comes before ReadWay, which scales and limits the way by speed.
  speed = walkSpeed * (runs ? runMultiplier : 1);
  walkerBody->walkSpeed = speed;
  walkerBody->walker.jumpLead = runs ? runLead : 0;

  const Way way = selected ? ReadWay() : Way{};
  const Vector3 body = bodyRigidbody_->Position();
  bool stands = false;
  for (const SteppingLeg* leg : walkerBody->walker.legs) stands |= leg->planted;
  // While idle and near, the goal stays put instead of following the body's small movements;
  // beyond holdRadius it is set on the body again.
  const bool holds = holdWhenIdle && !way.moving && stands &&
                     SpatialMath::Flatten(transform->Position() - body).Magnitude() < holdRadius;
  // At 4 metres a second the goal lies 1.6 ahead; with no input it lies on the body.
  if (!holds) transform->SetPosition(body + way.velocity * kAhead);

  cameraPivot = Vector3::Lerp(cameraPivot, body, PerFrame(cameraFollowRate));
  const Quaternion facing = Face(selected);
  // maxTurnDegrees is meant for a sixtieth of a second: 3 allows 180 degrees a second. With no
  // foot planted the last target rotation stays, so the goal doesn't turn in the air.
  transform->SetRotation(stands ? Quaternion::RotateTowards(transform->Rotation(), facing,
                                                            maxTurnDegrees * Time::deltaTime * 60)
                                : walkerBody->walkerTargetRotation);
  walkerBody->walkerTargetPosition = transform->Position();
  walkerBody->walkerTargetRotation = transform->Rotation();
}

void WalkerController::OnDrawGizmos() {
  Gizmos::color = Color(1, 0, 0);
  Gizmos::DrawWireSphere(transform->Position(), 0.4f);
  Gizmos::DrawRay(transform->Position(), groundNormal_ * 2);
}

// ---- By the mouse's way ------------------------------------------------------------------------

void WalkerOrbitController::Select(bool selected) {
  pointing_ = false;
  FrameworkUtility::SetCursorLocked(selected);
}

Vector3 WalkerOrbitController::Direction(float aside, float ahead) const {
  return VectorOps::AngleAxisRadians(yaw, Vector3::Up) * Vector3(aside, 0, ahead);
}

Quaternion WalkerOrbitController::Face(bool selected) {
  constexpr float kLook = 0.12f, kTurn = 0.015f;  // radians: 0.14 degrees for each pixel
  constexpr float kKeys = 1;                      // radians a second: the body follows
  const bool points = selected && Input::GetKey(KeyCode::LeftControl);
  // The cursor is changed only when LeftControl goes down or up, and only while selected.
  if (selected && std::exchange(pointing_, points) != points)
    FrameworkUtility::SetCursorLocked(!points);
  // Pausing would divide by zero below; it also stops the keys and the automatic turn.
  if (selected && !points && Time::timeScale > 0) {
    if (!lockYaw) {
      yaw += InputService::GetAxis(InputService::kLookX) * kLook / Time::timeScale;
      yaw += (Held(KeyCode::RightArrow) - Held(KeyCode::LeftArrow)) * kKeys * Time::deltaTime;
    }
    pitch -= InputService::GetAxis(InputService::kLookY) * kLook / Time::timeScale;
    // One radian, about 57 degrees, up or down.
    pitch = Mathf::Clamp(pitch, -1.f, 1.f);
    if (autoTurn) yaw += kTurn * Time::deltaTime * 60;
    yaw = ComponentMath::WrapAngleSigned(yaw);
  }
  const Quaternion heading = VectorOps::AngleAxisRadians(yaw, Vector3::Up);
  if (selected) {
    cameraTransform->SetPosition(cameraPivot + heading * cameraOffset);
    cameraTransform->SetRotation(heading * VectorOps::AngleAxisRadians(pitch, Vector3::Right));
  }
  // The body tilts by half the camera's pitch; aligned to the ground it takes no pitch at all.
  if (!alignToGround) return heading * VectorOps::AngleAxisRadians(pitch / 2, Vector3::Right);
  const Vector3 up = Vector3::Lerp(Vector3::Up, GroundNormal(), groundAlign);
  return Quaternion::FromToRotation(Vector3::Up, up) * heading;
}

// ---- By the cursor -----------------------------------------------------------------------------

void WalkerCursorController::Start() {
  // The base must run too, as it sets cameraPivot.
  WalkerController::Start();
  if (cameraTransform) cameraRotation_ = cameraTransform->Rotation();
}

void WalkerCursorController::Select(bool selected) {
  if (!selected) return;
  FrameworkUtility::SetCursorLocked(false);
  // Brings back the rotation the camera had at the start, in case another controller has turned it
  // since.
  cameraTransform->SetRotation(cameraRotation_);
}

Vector3 WalkerCursorController::Direction(float aside, float ahead) const {
  const Vector3 way(aside, 0, ahead);
  // Either along the body's heading or along the world's axes; ReadWay applies its limits in the
  // body's frame in both cases.
  return moveInBodyFrame ? Quaternion::Euler({0, walkerBody->transform->EulerAngles().y, 0}) * way
                         : way;
}

/// Where the pointer stands, or a controller's right stick leads; none while that rests.
std::optional<Vector3> WalkerCursorController::PointedAt(const Camera& camera) const {
  constexpr float kStickReach = 4;  // metres from the walker
  if (InputManager::IsUsingJoystick()) {
    const Vector3 way(PadAxis(InputService::kLookX), 0, PadAxis(InputService::kLookY));
    // A resting stick gives no point, so Face keeps the present rotation.
    if (way == Vector3::Zero) return {};
    // Normalised, so a slight push points as far as a full one; then lowered by heightOffset from
    // the walker's own height.
    const Vector3 above = walkerBody->transform->Position() + way.Normalized() * kStickReach;
    return VectorOps::WithY(above, above.y - heightOffset);
  }
  const RaycastHit hit = Physics::Raycast(camera.ScreenPointToRay(Vector3(AimedPoint())));
  return hit ? std::optional(hit.point) : std::nullopt;
}

Quaternion WalkerCursorController::Face(bool selected) {
  constexpr float kNear = 1;  // metres; what is nearer has no direction
  const Quaternion now = transform->Rotation();
  const Ref<Camera> camera = Camera::main();
  if (!selected || !camera) return now;
  Quaternion facing = now;
  if (const auto point = PointedAt(*camera)) {
    const Vector3 way = SpatialMath::Flatten(*point - walkerBody->transform->Position());
    if (way.Magnitude() > kNear) facing = Quaternion::LookRotation(way);
    if (cursorMarker) cursorMarker->SetPosition(*point);
  }
  const Vector3 ahead = facing * Vector3::Forward * (speed * cameraLookAhead);
  cameraTransform->SetPosition(Vector3::Lerp(cameraTransform->Position(),
                                             cameraPivot + cameraOffset + ahead, PerFrame(0.1f)));
  return facing;
}

// ---- By a leash --------------------------------------------------------------------------------

void WalkerLeash::Update() {
  if (!walkerBody) return;
  const Vector3 body = walkerBody->transform->Position();
  // 3 metres away with a gain of 0.5 pulls 1.5, if maxLeash allows it. The height is replaced
  // afterwards by the leash's own.
  const Vector3 pull = VectorOps::ClampLength((transform->Position() - body) * leashGain, maxLeash);
  walkerBody->walkerTargetPosition = VectorOps::WithY(body + pull, transform->Position().y);
  if (spin) transform->Rotate(Vector3::Up, Time::deltaTime * 60);
  walkerBody->walkerTargetRotation = transform->Rotation();
}

void WalkerLeash::OnDrawGizmos() {
  const Ref<Camera> camera = Camera::main();
  if (!camera) return;
  // Turned like the camera, so the mark is seen flat from any side.
  Gizmos::matrix =
      Matrix4x4::TRS(transform->Position(), camera->transform->Rotation(), Vector3::One);
  Gizmos::DrawLine({-0.1f, 0, 0}, {0.1f, 0, 0});
  Gizmos::DrawLine({0, -0.1f, 0}, {0, 0.1f, 0});
  for (const float x : {-0.3f, 0.3f})
    for (const float y : {-0.3f, 0.3f}) {
      Gizmos::DrawLine({x, y, 0}, {x * 2 / 3, y, 0});
      Gizmos::DrawLine({x, y, 0}, {x, y * 2 / 3, 0});
    }
}

// ---- Ways to walk ------------------------------------------------------------------------------

namespace {

struct Style {
  float walkSpeed;  ///< metres a second
  float crouchFactor;
  float centerHeight;    ///< metres
  float swingTiltAngle;  ///< radians
  float swingLeanGain;
  float turnTowardFeetGain;
  float visualRotationBlend;  ///< how far its hull goes with its feet
  float liftDelay[2];         ///< seconds, of the first two legs
  float minFootSpeed[2];      ///< metres a second
  // Rows that leave this out get 0.5; only the fifth has its own.
  float phaseOffset = 0.5f;
};
// A row's place is its index for keys, buttons and SelectSlowLimp. Empty braces mean zeros, which
// are written too and so clear what an earlier row set.
constexpr Style kStyles[] = {
    {4, 0.7f, 1, 0.15f, 10, -0.6f, 0, {}, {}},               // strides
    {4, 0.7f, 1, 0.3f, 10, 0.6f, 1, {}, {}},                 // swaggers
    {4, 0.7f, -1, -0.1f, 10, 0.6f, 0.4f, {}, {}},            // rolls its hips
    {1, 0.8f, -1, 0.15f, 2, 0, 0, {0.5f, 0.5f}, {}},         // treads heavily
    {1, 0.7f, -1, 0.3f, 3, -1, 0, {0.5f, 0}, {3, 4}, 0.3f},  // limps
    {2, 0.8f, -1, 0.15f, 2, -0.5f, 0, {0.5f, 0.5f}, {}},     // treads heavily, in a hurry
};

}  // namespace

void WalkerPresetPanel::Update() {
  // Tried again each frame until a body is found through the controller.
  if (!walkerBody) {
    if (!controller) controller = GetComponent<WalkerOrbitController>();
    if (controller) walkerBody = controller->walkerBody;
    if (!walkerBody) return;
  }
  constexpr KeyCode kKeys[] = {KeyCode::Alpha1, KeyCode::Alpha2, KeyCode::Alpha3, KeyCode::Alpha4,
                               KeyCode::Alpha5};
  // A held key applies its row each frame; with several held, the highest number wins.
  for (int i = 0; i < 5; ++i)
    if (Input::GetKey(kKeys[i])) Select(i);
}

// Expects an index from 0 to 5. The speed goes to the controller, whose Update passes it on to the
// body; the rest needs two legs, as the rows hold values for two.
void WalkerPresetPanel::Apply(int index) {
  const Style& style = kStyles[index];
  if (controller) controller->walkSpeed = style.walkSpeed;
  BipedWalker& walker = walkerBody->walker;
  if (walker.legs.size() < 2) return;
  walker.crouchFactor = style.crouchFactor;
  walker.centerHeight = style.centerHeight;
  walker.swingTiltAngle = style.swingTiltAngle;
  walker.swingLeanGain = style.swingLeanGain;
  walker.turnTowardFeetGain = style.turnTowardFeetGain;
  walker.visualRotationBlend = style.visualRotationBlend;
  walker.phaseOffset = style.phaseOffset;
  for (int i = 0; i < 2; ++i) {
    walker.legs[i]->liftDelay = style.liftDelay[i];
    walker.legs[i]->minFootSpeed = style.minFootSpeed[i];
  }
}

void WalkerPresetPanel::SelectSlowLimp() {
  // Takes the last row directly, so no button changes colour, and its speed is 2.
  if (walkerBody) Apply(5);
}

void WalkerPresetPanel::Select(int index) {
  if (!walkerBody || !buttonsParent) return;
  for (int i = 0; i < buttonsParent->ChildCount(); ++i) {
    // A row is applied only if a child with this index exists; children without a Selectable count
    // too.
    if (i == index) Apply(i);
    const auto button = buttonsParent->GetChild(i)->GetComponent<Selectable>();
    if (!button) continue;
    button->colors.normalColor = i == index ? Color(0, 1, 0) : Color(0.5f, 0.5f, 0.5f);
    button->ApplyState(button->CurrentState(), false);
  }
}

}  // namespace halvorn
