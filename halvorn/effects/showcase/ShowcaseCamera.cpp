/*
 * Runs the viewer's camera and its panel: orbit and zoom, the environments, two lists of items,
 * quality and time. Look gathers input into targets and eases the camera towards them, while
 * choices go through the Select and Set methods, which keep the fields and the scene in step. The
 * camera and the cursor run on unscaled time, so they still move when time is slowed or halted.
 */
#include "halvorn/effects/showcase/ShowcaseCamera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/input/InputKit.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/effects/showcase/ShowcaseItems.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"
#include "halvorn/platform/input/InputManager.h"

namespace halvorn {

DESCRIBE(MouseFollowPoint, FIELDS(followSpeed, distance))
DESCRIBE(ShowcaseCameraOrbit,
         FIELDS(pivot, cameraTransform, lookAtPoint, zoomSpeed, orbitSpeed, mouseZoom, mouseOrbit,
                positionSharpness, rotationSharpness, pitchLimits, environments, environmentIndex,
                groupA, groupB, groupMode, placementCursor, lightsVisible, highQuality,
                highQualityObject, highQualityBehaviours),
         CALLS(ResetView, SelectGroup, SelectEnvironment, SetLightsVisible, SetHighQuality,
               SetTimeScale))

constexpr float kPageWidth = 250;  // from the left, in pixels of a window kSheet high

void MouseFollowPoint::Update() {
  const auto camera = Camera::main();
  if (!camera) return;
  const Vector2 point = AimedPoint();
  // The line from the camera ends at this depth, so something farther off isn't hit and the target
  // stays here.
  const Vector3 far = camera->ScreenToWorldPoint({point.x, point.y, distance});
  const RaycastHit hit = Physics::Linecast(camera->transform->Position(), far);
  transform->SetPosition(Vector3::Lerp(transform->Position(), hit ? hit.point : far,
                                       Time::unscaledDeltaTime * followSpeed));
}

// ---- What one sees -----------------------------------------------------------------------------

Vector3 ShowcaseCameraOrbit::Damp(Vector3 from, Vector3 to, float sharpness, float seconds) {
  // The exponent makes the result independent of the frame rate: sharpness 5 covers 39 % of the
  // way in one step of 0.1 s, and as much in two of 0.05 s.
  return Vector3::Lerp(from, to, 1 - std::exp(-sharpness * seconds));
}

void ShowcaseCameraOrbit::Start() {
  startPosition_ = targetPosition_ = cameraTransform->LocalPosition();
  startAngles_ = pivot->LocalEulerAngles();
  // 350 becomes -10, so that the clamp against pitchLimits in Look compares signed angles.
  startAngles_.x = Mathf::DeltaAngle(0, startAngles_.x);  // it may look up from below
  targetAngles_ = angles_ = startAngles_;
  // Read before SetHighQuality below changes the level, as OnDestroy puts this one back.
  qualityBefore_ = QualitySettings::GetQualityLevel();
  if (groupA) groupA->Initialise();
  if (groupB) groupB->Initialise();
  lastMouse_ = Input::mousePosition();
  SelectEnvironment(environmentIndex);
  SelectGroup(groupMode);
  SetHighQuality(highQuality && qualityBefore_ > 0);  // a weak computer isn't asked for more
}

void ShowcaseCameraOrbit::OnDestroy() {
  // Both settings are global and would outlast this object.
  Time::timeScale = 1;
  QualitySettings::SetQualityLevel(qualityBefore_);
}

void ShowcaseCameraOrbit::ResetView() {
  targetPosition_ = startPosition_;
  targetAngles_ = startAngles_;
  // At 370 with a start of 0 the angle becomes 10, which looks the same but leaves 10 degrees to
  // turn back and not 370.
  angles_.y = startAngles_.y + Mathf::DeltaAngle(startAngles_.y, angles_.y);  // the short way
}

void ShowcaseCameraOrbit::Update() {
  Look();
  Choose();
}

static float Axis(KeyCode more, KeyCode less) {
  return static_cast<float>(Input::GetKey(more)) - static_cast<float>(Input::GetKey(less));
}

void ShowcaseCameraOrbit::Look() {
  const float seconds = Time::unscaledDeltaTime;
  const float aside = Axis(KeyCode::A, KeyCode::D) - PadAxis("MapX");
  const float up = Axis(KeyCode::W, KeyCode::S) + PadAxis("MapY");
  const Vector2 mouse = Input::mousePosition();
  // Taken on each frame, also while the panel has the mouse, or the view would jump by all the
  // movement made there.
  const Vector2 from = std::exchange(lastMouse_, mouse);
  // From sheet units to pixels: in a window twice kSheet high the page is 500 wide.
  const float page = kPageWidth * Screen::height() / kSheet;
  // Over it, or just off it, also with what he drags from there.
  isChoosing_ = std::min(mouse.x, from.x) < page || (isChoosing_ && Input::GetMouseButton(0));
  const Vector2 moved = isChoosing_ ? Vector2() : mouse - from;
  if (Input::GetKey(KeyCode::LeftShift)) {
    targetPosition_.z += zoomSpeed * up * seconds + mouseZoom * moved.y;
  } else {
    targetAngles_.y += orbitSpeed * aside * seconds + mouseOrbit * moved.x;
    targetAngles_.x =
        Mathf::Clamp(targetAngles_.x + orbitSpeed * up * seconds - mouseOrbit * moved.y,
                     pitchLimits.x, pitchLimits.y);
  }
  constexpr float kNearest = -3;  // or a stick that is held would fly past it all, and turn back
  const float nearer = zoomSpeed * PadAxis("MoveY") * seconds;
  // Moving back is always let through; moving in stops once z has reached -3.
  if (nearer < 0 || targetPosition_.z < kNearest) targetPosition_.z += nearer;
  if (Input::GetKeyDown(KeyCode::R)) ResetView();
  cameraTransform->SetLocalPosition(
      Damp(cameraTransform->LocalPosition(), targetPosition_, positionSharpness, seconds));
  angles_ = Damp(angles_, targetAngles_, rotationSharpness, seconds);
  pivot->SetLocalEulerAngles(angles_);
  cameraTransform->LookAt(lookAtPoint);
}

// ---- What is on show ---------------------------------------------------------------------------

Ref<ShowcaseItemList> ShowcaseCameraOrbit::Group() const {
  const auto group = groupMode == 1 ? Ref<ShowcaseItemList>(groupB) : groupA;
  // A list that is switched off counts as none, so input and panel pass it over.
  return group && group->gameObject->activeInHierarchy() ? group : nullptr;
}

void ShowcaseCameraOrbit::Choose() {
  const InputPlayer& player = *InputKit::Player();
  const int count = static_cast<int>(environments.size());
  const int step = player.GetButtonDown("PageDown") - player.GetButtonDown("PageUp");
  // count is added so that a step back from the first wraps to the last: (0 - 1 + 4) % 4 is 3.
  if (step != 0 && count > 0) SelectEnvironment((environmentIndex + step + count) % count);
  const auto group = Group();
  if (!group) return;
  const float wheel = Input::mouseScrollDelta();
  const int next = ChosenStep();
  if (wheel < 0 || next > 0) group->Next();
  if (wheel > 0 || next < 0) group->Previous();
  if (groupMode != 1) return;
  if (Input::GetKey(KeyCode::R)) groupB->PickRandom();
  // The right button places on each frame that it is held, except when the GUI has the pointer.
  if (BeginsToFire() || (Input::GetMouseButton(1) && !GUI::HasPointer()))
    groupB->SpawnAtScreenPoint(AimedPoint(), placementCursor ? placementCursor->distance : 5);
}

void ShowcaseCameraOrbit::SelectGroup(int group) {
  // Set first, as UpdateCursor reads it. A number other than 0 or 1 leaves both lists off, and
  // Group then gives none.
  groupMode = group;
  if (groupB && group != 1) groupB->DestroyAllSpawned();
  if (groupA) groupA->gameObject->SetActive(group == 0);
  if (groupB) groupB->gameObject->SetActive(group == 1);
  UpdateCursor();
}

void ShowcaseCameraOrbit::UpdateCursor() {
  if (placementCursor) placementCursor->gameObject->SetActive(groupMode == 1 && highQuality);
}

void ShowcaseCameraOrbit::SelectEnvironment(int index) {
  // An index outside the list switches all of them off. With 2 of four, the passes below switch 0,
  // 1 and 3 off, then 2 on.
  environmentIndex = index;
  // What one leaves clears up first: it would take what the next has just set up with it.
  for (const bool on : {false, true})
    for (int i = 0; i < std::ssize(environments); ++i)
      if (environments[i] && (i == index) == on) environments[i]->SetActive(on);
}

void ShowcaseCameraOrbit::SetLightsVisible(bool visible) {
  lightsVisible = visible;
  // Also reaches the list that is off, so that it agrees once SelectGroup switches to it.
  if (groupA) groupA->SetLightsActive(visible);
  if (groupB) groupB->SetLightsActive(visible);
}

void ShowcaseCameraOrbit::SetHighQuality(bool high) {
  highQuality = high;
  const int best = static_cast<int>(QualitySettings::names().size()) - 1;
  QualitySettings::SetQualityLevel(high ? best : 0);
  for (const auto& camera : cameraTransform->GetComponentsInChildren<Camera>())
    camera->allowHDR = high;
  if (highQualityObject) highQualityObject->SetActive(high);
  for (Behaviour& part : Alive(highQualityBehaviours)) part.SetEnabled(high);
  // Overrides what the panel's own switch for the lights had set.
  SetLightsVisible(high);
  UpdateCursor();
}

void ShowcaseCameraOrbit::SetTimeScale(float scale) { Time::timeScale = scale; }

void ShowcaseCameraOrbit::OnGUI() {
  const GUIHeight sheet(kSheet);
  float y = 12;
  // Each call hands out the next row, 26 further down and 22 high, which leaves a gap of 4.
  const auto row = [&] { return Rect{20, std::exchange(y, y + 26), 220, 22}; };
  const bool usesPad = InputManager::IsUsingJoystick();
  // Has to match the calls of row() below: three environments, a group and a mouse give 3 + 10 + 1
  // = 14 rows, and a box 372 high.
  const auto rows = environments.size() + (Group() ? 10 : 5) + !usesPad;
  GUI::Box({10, 6, kPageWidth - 10, static_cast<float>(rows) * 26 + 8});
  // A click on the toggle that is already on would turn it off, and is ignored.
  for (int i = 0; i < std::ssize(environments); ++i)
    if (environments[i] &&
        GUI::Toggle(row(), i == environmentIndex, Say(environments[i]->Name())) &&
        i != environmentIndex)
      SelectEnvironment(i);
  GUI::Label(row(), Text(Say("Time"), "  x ", Mathf::Round(Time::timeScale * 100) / 100),
             {.fontSize = 13});
  if (const float scale = GUI::Slider(row(), Time::timeScale, 0, 2); scale != Time::timeScale)
    SetTimeScale(scale);
  if (GUI::Toggle(row(), highQuality, Say("High quality")) != highQuality)
    SetHighQuality(!highQuality);
  if (GUI::Button(row(), Say(usesPad ? "Back to where it was" : "Back to where it was (R)")))
    ResetView();
  GUI::Label(
      row(),
      Say(usesPad ? "Sticks: turn, nearer. D-pad: choose" : "The mouse turns, with Shift nearer"),
      {.fontSize = 12});
  if (!usesPad) GUI::Label(row(), Say("Space: few frames a second"), {.fontSize = 12});
  // Fetched once, so that the rows below stay with one list even when a toggle among them changes
  // groupMode.
  const auto group = Group();
  if (!group) return;
  if (GUI::Toggle(row(), groupMode == 0, Say("One by one")) && groupMode != 0) SelectGroup(0);
  if (GUI::Toggle(row(), groupMode == 1, Say("Where I click")) && groupMode != 1) SelectGroup(1);
  if (GUI::Toggle(row(), lightsVisible, Say("Lights")) != lightsVisible)
    SetLightsVisible(!lightsVisible);
  if (GUI::Button(row(), group->LabelText())) group->Next();
  GUI::Label(row(), Text(group->ParticleCount(), ' ', Say("particles")), {.fontSize = 12});
}

}  // namespace halvorn
