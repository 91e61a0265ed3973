/*
 * Moves a target object with the walking keys and, if there is a camera beside it, takes over the
 * view from the player. Update decides each frame whether it steers and passes that to
 * SetSteering, which does the switching of cameras and the locking of the player only when the
 * answer changes. Moving and the on-screen toggles depend on that same state. OnDisable ends the
 * steering, so that darkened cameras and a held player are given back.
 */
#include "halvorn/developer/FreeFlyCamera.h"

#include "engine/animation/Animation.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Transform.h"
#include "engine/services/Console.h"
#include "engine/ui/Gui.h"
#include "halvorn/animation/springs/SpringBoneChain.h"
#include "halvorn/core/InputService.h"
#include "halvorn/core/LoadingTaskQueue.h"
#include "halvorn/developer/motion/DemoInput.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

DESCRIBE(FreeFlyCamera, FIELDS(target, turnSpeed, moveSpeed, looksAround), CALLS(FlyFreely),
         MUST_HAVE(target))

// ---- In place of the player's eye --------------------------------------------------------------

void FreeFlyCamera::FlyFreely() {
  static Static<Ref<GameObject>> eye;
  // A living eye means this is the second call, which removes it.
  if (*eye) return Destroy(*eye);
  eye = Instantiate(Resources::Load<GameObject>("game/free-eye"));
  DontDestroyOnLoad(*eye);
  (*eye)->GetComponent<Camera>()->SetEnabled(false);
  (*eye)->GetComponent<FreeFlyCamera>()->fromPlayer_ = true;
}

void FreeFlyCamera::LookFromPlayer() {
  const auto main = Camera::main();
  if (!main) return;
  // Takes over pitch and yaw but drops any roll, so flying starts upright.
  const Vector3 look = main->transform->EulerAngles();
  transform->SetPosition(main->transform->Position());
  transform->SetRotation(Quaternion::Euler({look.x, look.y, 0}));
}

/// Whoever flies while a scene loads goes on in the new one.
static bool IsSceneLoading() {
  const auto loader = SceneLoader::Instance();
  return LoadingTaskQueue::IsLoading() || (loader && loader->isLoading);
}

void FreeFlyCamera::SetSteering(bool steers) {
  if (std::exchange(steers_, steers) == steers) return;
  const auto own = GetComponent<Camera>();
  if (!own) return;
  // Done before any camera is switched, while the main one is still the player's view.
  if (steers && fromPlayer_) LookFromPlayer();
  own->SetEnabled(steers);
  const auto player = PlayerCharacter::Instance();
  if (!steers) {
    for (Camera& camera : Alive(dark_)) camera.SetEnabled(true);
    dark_.clear();
    // Lets go of the player only if this object took hold of him; the exchange also clears the
    // mark for next time.
    if (!std::exchange(holdsPlayer_, false) || !player) return;
    player->SetCameraDetached(false);
    return player->UnlockControl();
  }
  const auto cameras = Camera::AllCameras();
  for (Camera& camera : Alive(cameras)) {
    // Cameras that draw into a texture go on, as they don't cover the screen. Only those switched
    // off here are remembered and later switched on again.
    if (&camera == own.Get() || camera.targetTexture) continue;
    camera.SetEnabled(false);
    dark_.push_back(&camera);
  }
  // A player whose control is already locked is left alone, as unlocking him later would undo
  // someone else's lock.
  holdsPlayer_ = player && !player->IsControlLocked();
  if (!holdsPlayer_) return;
  player->LockControl();
  player->SetCameraDetached(true);
}

void FreeFlyCamera::OnDisable() { SetSteering(false); }

// ---- Flying ------------------------------------------------------------------------------------

void FreeFlyCamera::Update() {
  const auto choice = GetComponent<SelectionToggle>();
  SetSteering((!choice || choice->selected) && !(fromPlayer_ && IsSceneLoading()));
  const auto console = Console::Instance();
  // An open console stops the movement but not the steering, so the view stays and the player
  // remains held while one types.
  if (!target || !steers_ || (console && console->IsOpen())) return;
  // With looksAround the flight runs on unscaled time, so slowed game time doesn't slow it.
  const float seconds = looksAround ? Time::unscaledDeltaTime : Time::deltaTime;
  const float haste = Input::GetKey(KeyCode::LeftShift) ? 5 : 1;
  const float turn = Input::GetAxis(InputService::kMoveX) * turnSpeed * seconds;
  const float way = Input::GetAxis(InputService::kMoveY) * moveSpeed * haste * seconds;
  if (looksAround)
    LookAround();
  else
    target->transform->Rotate({0, turn, 0});
  target->transform->Translate(transform->Forward() * way, true);
}

/// Upright, however far up or down it looks.
void FreeFlyCamera::LookAround() {
  constexpr float kLook = 7, kSteepest = 89;  // degrees
  const float seconds = Time::unscaledDeltaTime;
  const Transform& eye = *target->transform;
  // Turns an angle such as 350 into -10. Clamped as it is, 350 would become 89 and throw the view
  // from slightly up to straight down.
  const float pitch = Mathf::DeltaAngle(0, eye.EulerAngles().x);
  const float down = pitch - Input::GetAxis(InputService::kLookY) * kLook;
  // The mouse part is not multiplied by time, because it is already a distance moved in this
  // frame; the keys give a rate and need it.
  const float yaw = eye.EulerAngles().y + Input::GetAxis(InputService::kLookX) * kLook +
                    Input::GetAxis(InputService::kMoveX) * turnSpeed * 0.4f * seconds;
  target->transform->SetRotation(
      Quaternion::Euler({Mathf::Clamp(down, -kSteepest, kSteepest), yaw, 0}));

  const auto between = [](KeyCode plus, KeyCode minus) {
    // Gives 1, 0 or -1; both keys together cancel out.
    return static_cast<float>(Input::GetKey(plus) - Input::GetKey(minus));
  };
  const float haste = Input::GetKey(KeyCode::LeftShift) ? 5 : 1;
  const Vector3 aside = eye.Right() * between(KeyCode::E, KeyCode::Q) +
                        Vector3::Up * between(KeyCode::Space, KeyCode::C);
  target->transform->Translate(aside * (moveSpeed * haste * seconds), true);
}

// ---- What moves by itself ----------------------------------------------------------------------

static void ShowToggle(Rect place, std::string_view text, Ref<Behaviour> behaviour) {
  behaviour->SetEnabled(
      GUI::Toggle(place, behaviour->enabled(), Localizer::Translate(text, "Motion")));
}

void FreeFlyCamera::OnGUI() {
  if (!target || !steers_) return;
  const GUIHeight sheet(720);
  const auto chains = target->GetComponents<SpringBoneChain>();
  if (!looksAround) GUI::Box({40, 46, 180, chains.size() < 3 ? 50.f : 120.f});
  GUI::Label({50, 50, 200, 20}, looksAround ? "W S  A D  Q E  Space C: fly    Shift: faster"
                                            : Localizer::Translate("Body", "Motion"));
  if (const auto animation = target->GetComponent<Animation>())
    ShowToggle({50, 70, 160, 20}, "Animation", animation);
  // The toggles below use chains 0 to 2, so fewer than three get none.
  if (chains.size() < 3) return;
  GUI::Label({50, 100, 200, 20}, Localizer::Translate("Loose parts", "Motion"));
  ShowToggle({50, 120, 100, 20}, "First pair", chains[0]);
  // The second chain has no toggle of its own and follows the first.
  chains[1]->SetEnabled(chains[0]->enabled());
  ShowToggle({50, 140, 100, 20}, "Third", chains[2]);
}

}  // namespace halvorn
