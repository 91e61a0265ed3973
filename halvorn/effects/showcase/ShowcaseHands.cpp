/*
 * Joins mouse, keyboard and controller into single answers for the showcase, and keeps no state of
 * its own. PadAxis, PadPresses and PadFires report a controller's input while
 * InputManager::IsUsingJoystick() holds, and zero or false otherwise; BeginsToFire and Fires build
 * on them.
 */
#include "halvorn/effects/showcase/ShowcaseHands.h"

#include "engine/base/Language.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"
#include "engine/ui/Gui.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

// Without a mapped trigger there is no name for {0}, so the words for the mouse serve then too.
std::string SayFor(std::string_view mouse, std::string_view pad) {
  const auto trigger = InputManager::FindActionElementMap(ControllerKind::Joystick, "Fire1");
  if (!InputManager::IsUsingJoystick() || !trigger) return Say(mouse);
  return Format(Say(pad), BindingGlyph::NameOf(*trigger));
}

int ChosenStep() {
  const InputPlayer& player = *InputKit::Player();
  if (Input::GetKeyDown(KeyCode::RightArrow) || player.GetButtonDown("PageRight")) return 1;
  return Input::GetKeyDown(KeyCode::LeftArrow) || player.GetButtonDown("PageLeft") ? -1 : 0;
}

float PadAxis(std::string_view action) {
  return InputManager::IsUsingJoystick() ? InputKit::Player()->GetAxis(action) : 0;
}

bool PadPresses(std::string_view action) {
  return InputManager::IsUsingJoystick() && InputKit::Player()->GetButtonDown(action);
}

static bool PadFires() {
  return InputManager::IsUsingJoystick() && InputKit::Player()->GetButton("Fire1");
}

static constexpr KeyCode kFire = KeyCode::F;

bool BeginsToFire() {
  // A page under the pointer holds back the mouse button alone; F and the trigger fire there too.
  return (Input::GetMouseButtonDown(0) && !GUI::HasPointer()) || Input::GetKeyDown(kFire) ||
         PadPresses("Fire1");
}
// Does not ask about pages: a shot begun beside one goes on when the pointer slides onto it.
bool Fires() { return Input::GetMouseButton(0) || Input::GetKey(kFire) || PadFires(); }

Vector2 AimedPoint() {
  const Vector2 mouse = Input::mousePosition();  // zero until it moves
  if (!InputManager::IsUsingJoystick() && mouse != Vector2::Zero) return mouse;
  return Vector2(Screen::width(), Screen::height()) / 2;
}

}  // namespace halvorn
