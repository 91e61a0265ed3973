/*
 * Shows the seconds left on a board above itself, then puts a payload in its place, once. Update
 * counts and turns the board; when the time is up, or when Activate asks for it sooner, Detonate
 * switches off what can be seen and touched, sets up the payload and fires its blast. Start has to
 * come first, as it notes the time and the board's own scale.
 */
#include "halvorn/combat/gadgets/CountdownCharge.h"

#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/zones/PushEffects.h"

namespace halvorn {

DESCRIBE(CountdownCharge, FIELDS(payloadPrefab, payloadColour, payloadStrength, countdown, display),
         CALLS(Activate, Detonate), MUST_HAVE(payloadPrefab))

void CountdownCharge::Start() {
  startTime_ = Time::time;
  if (const auto board = display ? Canvas::Of(*display) : nullptr)
    boardScale_ = board->transform->LocalScale();
}

void CountdownCharge::Update() {
  if (countdown <= 0 || done_) return;
  FaceViewer();
  const float passed = Time::time - startTime_;
  // Rounded to the nearest second: with a countdown of 5 it shows 4 after 0.6 seconds and 0 after
  // 4.6, and the blast comes once 5 have passed.
  const int left = static_cast<int>(countdown) - static_cast<int>(std::nearbyint(passed));
  // The number is kept even without a display, since ShownSeconds returns it.
  if (std::exchange(shownSeconds_, left) != left && display) display->text = Text(left);
  if (passed > countdown) Detonate();
}

/// However it has rolled, the number floats above it.
void CountdownCharge::FaceViewer() const {
  constexpr float kHeight = 0.7f, kFar = 6, kSmallest = 0.2f;  // metres; of its size
  const auto board = display ? Canvas::Of(*display) : nullptr;
  const auto camera = Camera::main();
  if (!board || !camera) return;
  // As it leaves his hand, a number of that size would hide the room.
  const Vector3 seen = SmoothMotion::SeenPlace(*transform);
  const float distance = Vector3::Distance(seen, camera->transform->Position());
  // At 3 metres the number has half its size, from 6 on all of it, and below 1.2 it stays at a
  // fifth. Its height above the charge shrinks along with it.
  const float size = Mathf::Clamp(distance / kFar, kSmallest, 1);
  // Taken from the scale noted in Start, or it would shrink further with each frame.
  board->transform->SetLocalScale(boardScale_ * size);
  // It is drawn along with what rolls below it, between two steps.
  const Quaternion back = SmoothMotion::BackOf(*board->transform).Rotation();
  // The turn that drawing adds is taken off beforehand, so what is seen has just the rotation of
  // the camera.
  board->transform->SetRotation(Quaternion::Inverse(back) * camera->transform->Rotation());
  SmoothMotion::PutWhereSeen(*board->transform, seen + Vector3::Up * (kHeight * size));
}

/// It has burst; only its voice rings out.
void CountdownCharge::Vanish() const {
  for (const auto& shape : GetComponentsInChildren<Renderer>()) shape->SetEnabled(false);
  for (const auto& lamp : GetComponentsInChildren<Light>()) lamp->SetEnabled(false);
  for (const auto& touch : GetComponentsInChildren<Collider>()) touch->SetEnabled(false);
  // With its colliders off it would otherwise fall through the floor.
  if (const auto body = GetComponent<Rigidbody>()) body->SetKinematic(true);
  if (const auto pull = GetComponent<RoomObjectAttractor>())
    pull->SetEnabled(false);  // or it would hold what the blast throws
  if (const auto view = GetComponent<ViewEffects>()) view->SetEnabled(false);
  if (const auto board = display ? Canvas::Of(*display) : nullptr)
    board->gameObject->SetActive(false);
}

void CountdownCharge::Detonate() {
  constexpr float kStay = 1;  // second
  // The countdown and the second use may both lead here; whichever comes second does nothing.
  if (std::exchange(done_, true)) return;
  Vanish();
  Destroy(Ref<Object>(gameObject), kStay);
  const auto payload = Instantiate(payloadPrefab, transform->Position(), Quaternion::Identity);
  if (!payload) return;
  payload->SetActive(true);
  if (const auto pull = payload->GetComponentInChildren<RoomObjectAttractor>())
    pull->strength = payloadStrength;
  if (const auto renderer = payload->GetComponentInChildren<Renderer>())
    SceneObjectUtility::SetMaterialColor(renderer, "color", payloadColour);
  const auto player = PlayerCharacter::Instance();
  const auto blast = payload->GetComponent<Explosion>();
  if (!blast) return;
  // This has to come before the blast goes off, or it would burst without a source.
  if (player) blast->SetSource(player->body, {});
  blast->Detonate();  // at once: until its first frame the hall would lie in the dark
}

}  // namespace halvorn
