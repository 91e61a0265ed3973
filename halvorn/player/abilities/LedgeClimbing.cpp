// How one grabs a ledge, hangs from it and climbs it.
#include <cmath>

#include "engine/animation/Animation.h"
#include "engine/base/Time.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponModel.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"
#include "halvorn/player/motor/FirstPersonMotor.h"

namespace halvorn {

constexpr LayerMask kSeen = FirstPersonMotor::kCollisionMask;
constexpr float kHead = 0.3f;  ///< metres, its radius; a gallery may be right beside him

static bool IsLoose(const Ref<Rigidbody>& body) { return body && !body->IsKinematic(); }

// ---- Finding one -------------------------------------------------------------------------------

void JumpAbility::DetectLedge() {
  if (reachDistance == 0 || Climbing()) return;
  constexpr float kStepsDown = 0.55f;  // seconds; who only does that before a wall doesn't mean it
  ledgeAvailable_ = motor_->AirTime() > kStepsDown && FindLedge();
  const Vector3 way = transform->InverseTransformDirection(hub_->Velocity.Get());
  constexpr float kAhead = 0.05f;  // metres a second
  // The wall below it stops whoever jumps right before it, or comes too low.
  const bool wantsUp = way.z > kAhead || hub_->MoveInput.Get().y > 0.5f;
  if (ledgeAvailable_ && wantsUp) hub_->LedgeClimb.TryActivate();
}

bool JumpAbility::FindLedge() {
  const CharacterController& body = *motor_->Controller();
  const Vector3 feet = transform->Position(), ahead = transform->Forward();
  const float room = body.radius * probeRadiusFactor;
  // The wall that he touches leans by a hair, be it by rounding, and is no ceiling.
  const Vector3 below = feet - ahead * (room - body.radius);
  constexpr LayerMask kHeld = kSeen | 1u << Layer::IgnoreRaycast;  // by the open sky, too
  if (Physics::SphereCast(below, room, Vector3::Up, headroomDistance, kHeld)) return false;

  RaycastHit wall;
  for (const float height : {0.8f, 0.4f})  // the second one finds what he could nearly step on
    if (!wall)
      wall = Physics::Raycast(feet + Vector3::Up * (body.height * height), ahead, reachDistance,
                              kSeen);
  if (!wall || !CanHold(wall)) return false;

  const auto isEdge = [&](const RaycastHit& top) {
    return top && top.normal.y >= 0.9f && top.point.y >= wall.point.y && top.point.y >= feet.y &&
           top.collider->gameObject == wall.collider->gameObject;
  };
  RaycastHit top;
  for (const float behind : {0.3f, 0.1f}) {  // metres: edges are cut flat, and some walls are thin
    const Vector3 above =
        wall.point + Vector3::Up * (body.height + ledgeClearance) + ahead * behind;
    if (!isEdge(top)) top = Physics::Raycast(above, Vector3::Down, 2 * reachDistance, kSeen);
  }
  if (!isEdge(top)) return false;

  constexpr float kBelowEdge = 0.25f;  // metres
  const Vector3 beside{feet.x, top.point.y - kBelowEdge, feet.z};
  const RaycastHit rim = Physics::Raycast(beside, ahead, wall.distance, kSeen);
  if (rim.collider == wall.collider) wall = rim;  // it juts out, and his head would be in it

  wallNormal_ = wall.normal;
  ledgeTop_ = {wall.point.x, top.point.y + 0.1f, wall.point.z};
  ledge_ = wall.collider;
  ledgePoint_ = ledge_->transform->InverseTransformPoint(ledgeTop_);
  ledgeSide_ = ledge_->transform->InverseTransformDirection(wallNormal_);
  ledgeBefore_ = ledgeTop_;
  ledgeHeight_ = ledgeTop_.y - feet.y;
  hangPosition_ = ledgeTop_ + Vector3::Down * (hub_->FirstPersonView.Get() ? 1.9f : 1.8f);
  return ledgeHeight_ < maxLedgeHeight && HasRoomOnTop();
}

bool JumpAbility::MustHang() const {
  const Vector3 feet = transform->Position();
  const float deeper = feet.y - hangPosition_.y;  // where the floor may be
  return ledgeHeight_ > minHangHeight &&
         (deeper <= 0 || !Physics::Raycast(feet, Vector3::Down, deeper, kSeen));
}

bool JumpAbility::CanHold(const RaycastHit& wall) const {
  const auto& object = wall.collider->gameObject;
  const auto body = object->GetComponentInParent<StunnableBody>();
  if (body && body->kind != BodyKind::Prop) return false;  // a machine that flies past him
  return wall.normal.y <= 0.5f &&
         (excludedTag.empty() || wall.transform->gameObject->tag != excludedTag) &&
         !object->GetComponent<NoLedgeGrab>() && !object->GetComponentInParent<NoLedgeGrabArea>();
}

/// Nothing may stand between him and his place up there, nor reach into it.
bool JumpAbility::HasRoomOnTop() const {
  const CharacterController& body = *motor_->Controller();
  const Vector3 place = ledgeTop_ + transform->TransformDirection(climbOffset);
  const Vector3 head = place + Vector3::Up * (body.height - body.radius + 0.01f);
  const Vector3 feet = transform->Position(), before{feet.x, head.y, feet.z};
  const float room = body.radius * probeRadiusFactor;
  return !Physics::Linecast(before, head + transform->Forward() * room, kSeen) &&
         !Physics::CheckSphere(head, body.radius, kSeen) &&
         !Physics::SphereCast(place, room, Vector3::Up, head.y - place.y, kSeen);
}

// ---- Grabbing it -------------------------------------------------------------------------------

bool JumpAbility::CanStart_LedgeClimb() {
  const auto player = PlayerCharacter::Instance();
  const bool isTaken = player && player->IsControlLocked();
  const bool flies = player && (player->FliesFreely() || player->hoverEngaged);  // over it
  return ledgeAvailable_ && !Climbing() && !motor_->Grounded() && !isTaken && !flies;
}

void JumpAbility::OnStart_LedgeClimb() {
  const Vector3 speed = hub_->Velocity.Get();  // before he is held
  grip_ = Grip::PullingUp;
  pressIsSpent_ = true;
  hub_->Jump.Deactivate();
  SetHeld(true);
  hung_ = MustHang();
  move_ = StartCoroutine(hung_ ? HangRoutine(speed) : ClimbRoutine());
}

void JumpAbility::OnStop_LedgeClimb() {
  if (Climbing()) grip_ = Grip::LetGo;
  ledgeAvailable_ = false;
  StopCoroutine(move_);
  SetHeld(false);
}

/// While he is held, neither his legs nor gravity move him.
void JumpAbility::SetHeld(bool held) {
  if (std::exchange(held_, held) == held) return;
  // It pushes him out of the wall, which would throw whoever dies there across the room.
  if (!hub_->Dead.IsActive()) hub_->Stop.Send();
  motor_->held = held;
  for (const auto& thing : std::exchange(passed_, {}))
    Physics::IgnoreCollision(motor_->Controller(), thing, false);
  const auto player = PlayerCharacter::Instance();
  const bool isFree =
      !eye_->inputLocked && !hub_->Dead.IsActive() && !(player && player->IsControlLocked());
  hub_->InputAllowed.Set(!held && isFree);
  if (held) {
    SteadyStack();
    freeYaw_ = eye_->yawLimit;
    return;
  }
  eye_->yawLimit = freeYaw_;
  if (!hub_->Dead.IsActive()) SelectWeapons(true);
  if (shownEffect_) shownEffect_->SetActive(false);
}

/// Or his body would push the stack that he hangs from along, and him with it. As he has run
/// against it, it still slides: his hands stop it.
void JumpAbility::SteadyStack() {
  constexpr float kBelow = 1.8f, kAround = 0.8f;  // metres from the edge: as far as he reaches
  if (!IsLoose(ledge_->AttachedRigidbody())) return;
  const auto stack = Physics::OverlapCapsule(ledgeTop_ + Vector3::Down * kBelow, ledgeTop_, kAround,
                                             1 << Layer::Breakable);
  for (Collider& thing : Alive(stack)) {
    const auto body = thing.AttachedRigidbody();
    if (!IsLoose(body)) continue;
    body->SetVelocity({});
    body->SetAngularVelocity({});
    Physics::IgnoreCollision(motor_->Controller(), &thing);
    passed_.push_back(&thing);
  }
}

void JumpAbility::SelectWeapons(bool wielded) {
  hub_->SelectSlot.Deactivate();
  hub_->SelectSlot.SetPayload(wielded ? 1 : 0);
  hub_->SelectSlot.ActivateFor(0);
}

// ---- Holding on to it --------------------------------------------------------------------------

void JumpAbility::FixedUpdate() {
  if (held_ && ledge_) ledgeBefore_ = ledge_->transform->TransformPoint(ledgePoint_);
}

/// He goes where the ledge goes, which is drawn between its last two steps. He falls when it is
/// gone or turns away, and when something is in his way.
void JumpAbility::FollowLedge() {
  if (!held_ || Time::timeScale == 0) return;
  if (!ledge_ || !ledge_->isActiveAndEnabled()) return LetGo();
  const Transform& ledge = *ledge_->transform;
  constexpr float kMostTurn = 15;  // degrees
  if (Vector3::Angle(ledge.TransformDirection(ledgeSide_), wallNormal_) > kMostTurn) return LetGo();
  const Vector3 place =
      Vector3::Lerp(ledgeBefore_, ledge.TransformPoint(ledgePoint_), Time::stepProgress);
  const Vector3 way = place - ledgeTop_;
  if (way.SqrMagnitude() < 1e-8f) return;

  const float reach = motor_->Controller()->height / 2;
  const RaycastHit wall = Physics::SphereCast(hub_->Position.Get() + Vector3::Up * reach, kHead,
                                              way, reach - kHead + way.Magnitude(), kSeen);
  if (wall && wall.collider != ledge_ && !IsLoose(wall.rigidbody)) return LetGo();
  ledgeTop_ = place;
  hangPosition_ += way;
  if (grip_ == Grip::Hanging) hub_->Position.Set(hub_->Position.Get() + way);
  PlaceLedgeEffect();
}

/// How far his hands go aside: at a crate or a corner one of them would hold on to the air.
float JumpAbility::AsideForHands() const {
  constexpr float kHand = 0.24f, kStep = 0.04f;  // metres from the middle between them
  const Quaternion wall = Quaternion::LookRotation({-wallNormal_.x, 0, -wallNormal_.z});
  const auto holds = [&](float aside) {
    const Vector3 above = ledgeTop_ + wall * Vector3(aside, 0.1f, 0.1f);
    return bool(Physics::Raycast(above, Vector3::Down, 0.4f, kSeen));
  };
  if (holds(-kHand) == holds(kHand)) return 0;
  const float step = holds(kHand) ? kStep : -kStep;
  for (float aside = step; std::abs(aside) < kHand + kStep; aside += step)
    if (holds(aside - kHand) && holds(aside + kHand)) return aside;
  return 0;
}

void JumpAbility::ShowLedgeEffect() {
  if (!ledgeEffect) return;
  handsAside_ = AsideForHands();
  if (!shownEffect_) shownEffect_ = Instantiate(ledgeEffect);
  shownEffect_->SetActive(true);
  if (const auto hands = shownEffect_->GetComponent<ItemViewModel>()) hands->JoinCloak();
  PlaceLedgeEffect();
  const auto animation = shownEffect_->GetComponent<Animation>();
  // From its first moment on: a fade would begin where they lie on the edge.
  if (animation && ledgeEffectClip) animation->Play(ledgeEffectClip->Name());
}

void JumpAbility::PlaceLedgeEffect() {
  if (!shownEffect_) return;
  const Quaternion wall = Quaternion::LookRotation({-wallNormal_.x, 0, -wallNormal_.z});
  shownEffect_->transform->SetPositionAndRotation(
      ledgeTop_ + wall * (ledgeEffectOffset + Vector3::Right * handsAside_), wall);
}

/// From one place to another round the edge: up first, then forwards.
static Vector3 RoundEdge(Vector3 from, Vector3 to, float t) {
  const float up = std::sin(t * Mathf::kPi / 2), ahead = 1 - std::cos(t * Mathf::kPi / 2);
  return {Mathf::Lerp(from.x, to.x, ahead), Mathf::Lerp(from.y, to.y, up),
          Mathf::Lerp(from.z, to.z, ahead)};
}

/// Begins as fast as he came, in metres a second, or his eye would halt in the air.
Routine JumpAbility::HangRoutine(Vector3 speed) {
  constexpr float kLookUp = -22;    // degrees, to his hands
  constexpr float kHandsUp = 0.1f;  // seconds
  grip_ = Grip::Reaching;
  SelectWeapons(false);
  const Quaternion look = eye_->transform->Rotation();
  const Quaternion wall = Quaternion::LookRotation({-wallNormal_.x, 0, -wallNormal_.z});
  const Quaternion atHands = wall * Quaternion::Euler(kLookUp, 0, 0);
  const bool isInside = hub_->FirstPersonView.Get();
  const Vector3 from = hub_->Position.Get() - ledgeTop_;  // which may move meanwhile
  float gap = isInside ? hangOffsetFirstPerson : hangOffset;
  if (IsLoose(ledge_->AttachedRigidbody()))  // or it would have to leave him as he lets go
    gap = std::max(gap, motor_->Controller()->radius + 0.02f);
  const Vector3 to = hangPosition_ - ledgeTop_ + wallNormal_ * gap;
  constexpr float kFastest = 3;  // times the mean; beyond that he would go too far, and back
  const Vector3 ahead{to.x - from.x, 0, to.z - from.z}, came = speed * hangDuration;
  const float square = ahead.SqrMagnitude();
  Vector3 swing =
      square > 0 ? ahead * Mathf::Clamp(Vector3::Dot(came, ahead) / square, 0.f, kFastest) : ahead;
  // Who rises may go on; who falls hangs a little deeper first, if there is room.
  constexpr float kDeeper = 0.5f, kPeak = 4 / 27.f;  // metres; of t (1 - t)^2
  const float down = std::max(0.f, from.y - to.y), reach = down + kDeeper;
  const RaycastHit floor = Physics::Raycast(ledgeTop_ + from, Vector3::Down, reach, kSeen);
  const float room = std::max(0.f, (floor ? floor.distance : reach) - down);
  swing.y = std::max(came.y, -room / kPeak);
  bool showsHands = false;
  for (float t = 0; t < 1;) {
    t = hangDuration > 0 ? std::min(1.f, t + Time::deltaTime / hangDuration) : 1;
    const bool areUp = t == 1 || t * hangDuration >= kHandsUp;
    if (areUp && !std::exchange(showsHands, true)) ShowLedgeEffect();
    const float eased = Mathf::SmoothStep(0, 1, t);
    const Vector3 angles = Quaternion::Slerp(look, atHands, eased).EulerAngles();
    hub_->Rotation.Set({Mathf::DeltaAngle(0, angles.x), Mathf::DeltaAngle(0, angles.y)});
    hub_->Position.Set(ledgeTop_ + Vector3::Lerp(from, to, eased) +
                       swing * (t * (1 - t) * (1 - t)));
    if (t < 1) co_await NextFrame();  // from then on he goes where the ledge goes
  }
  constexpr float kFree = 50;  // degrees that he can look to each side
  const float yaw = hub_->Rotation.Get().y;
  eye_->yawLimit = {yaw - kFree, yaw + kFree};
  grip_ = Grip::Hanging;
}

// ---- Hanging -----------------------------------------------------------------------------------

void JumpAbility::UpdateHang() {
  if (grip_ != Grip::Hanging || Time::timeScale == 0) return;
  constexpr float kMeant = 0.5f;  // whoever holds a stick aside holds it a little up or down, too
  const float wish = hub_->VerticalMoveInput.Get();
  const float legs = motor_->Controller()->height / 2;
  const Vector3 hips = hub_->Position.Get() + Vector3::Up * legs;
  const RaycastHit lift =  // that comes up below him
      Physics::SphereCast(hips, kHead, Vector3::Down, legs - kHead, 1 << Layer::Platform);
  if (wish > kMeant || (lift && lift.collider != ledge_)) {
    move_ = StartCoroutine(ClimbRoutine());
  } else if (wish < -kMeant || InputManager::GetButton(InputActionId::Descend) ||
             InputManager::GetButtonDown(InputActionId::Jump)) {
    LetGo();
  } else if (Vector3 place = hub_->Position.Get(); place.y > hangPosition_.y) {
    place.y = std::max(hangPosition_.y, place.y - hangSinkStep * FrameDelta());
    hub_->Position.Set(place);
  }
}

/// He grabs nothing more before he has landed.
void JumpAbility::LetGo() {
  hub_->LedgeClimb.Deactivate();
  motor_->AddForce(transform->Forward() * -pushOffForce);
}

void JumpAbility::OnStart_Dead() {
  if (held_) LetGo();
}

Routine JumpAbility::ClimbRoutine() {
  const bool hangs = std::exchange(grip_, Grip::PullingUp) == Grip::Hanging;
  const float pitch = hangs ? hub_->Rotation.Get().x : 0;
  hub_->ClimbUp.Send();
  for (const auto& weapon : CachedRoot()->GetComponentsInChildren<FirstPersonWeaponModel>())
    weapon->AddForce({}, {-8, 0, 0});
  const Vector3 from = hub_->Position.Get() - ledgeTop_;
  const Vector3 to = transform->TransformDirection(climbOffset);
  for (float t = 0; t < 1;) {
    co_await NextFrame();
    t = climbDuration > 0 ? std::min(1.f, t + Time::deltaTime / climbDuration) : 1;
    const float way = hangs ? t * t * (2 - t) : t;  // he pulls himself up from rest
    hub_->Position.Set(ledgeTop_ + RoundEdge(from, to, way));
    if (pitch < 0) hub_->Rotation.Set({pitch * (1 - t), hub_->Rotation.Get().y});  // ahead again
  }
  grip_ = Grip::None;
  hub_->LedgeClimb.Deactivate();
  const Vector3 ahead = transform->Forward();
  motor_->AddForce(Vector3(ahead.x, 0.5f, ahead.z) * pushOffForce);
}

}  // namespace halvorn
