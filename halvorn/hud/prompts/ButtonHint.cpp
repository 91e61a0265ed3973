#include "halvorn/hud/prompts/ButtonHint.h"

#include <algorithm>
#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/ScreenLayoutUtility.h"

namespace halvorn {

DESCRIBE(ButtonHint, FIELDS(group, key))

void ButtonHint::SetAction(std::string_view action) {
  gameObject->SetActive(true);
  key->SetAction(std::string(action));
}

/// On the screen, in pixels.
static Rect PlaceOf(const Component& part) {
  const auto corners = RectTransform::Of(part)->WorldCorners();
  return Rect::MinMax(Vector2(corners[0]), Vector2(corners[2]));
}

void ButtonHint::ChooseRow() {
  const Rect own = PlaceOf(*key);
  int row = 0;
  const Ref<Transform> hand = transform->Parent();
  for (const Transform* other : hand->Parent()->Children()) {
    if (other == hand.Get()) break;
    const auto hint = other->GetComponentInChildren<ButtonHint>();
    if (!hint || hint->group->Alpha() == 0 || hint->row_ != row) continue;
    const Rect its = PlaceOf(*hint->key);
    if (its.x < own.Max().x && own.x < its.Max().x) ++row;
  }
  RectTransform& place = *RectTransform::Of(*this);
  constexpr float kGap = 4;
  const float up = (place.Height() + kGap) * static_cast<float>(row - std::exchange(row_, row));
  if (up != 0) ScreenLayoutUtility::SetAnchoredY(place, place.AnchoredPosition().y + up);
  // Up there it has room above the other hand, and needs none of the middle. Below it begins no
  // further left than his hands do: his health stands there.
  RectTransform& name = *RectTransform::Of(*key);
  const float beyond = std::max(name.Width() - place.Width(), 0.f) / 2;
  const Rect room = PlaceOf(*this);
  const float unit = (room.Max().x - room.x) / place.Width();  // pixels
  const float lacking = (PlaceOf(*hand->Parent()).x - room.x) / unit + beyond;
  constexpr float kEdge = 48;  // of the screen; as far from it as his hands
  const float cutOff = (room.Max().x - static_cast<float>(Screen::width())) / unit + beyond + kEdge;
  ScreenLayoutUtility::SetAnchoredX(name, row > 0       ? -beyond
                                          : lacking > 0 ? lacking
                                                        : -std::max(cutOff, 0.f));
}

/// Somebody speaks while the game waits, and in a large display his words need that place.
static bool IsCovered(const Component& key) {
  const auto told = OverlayCaptionPanel::Instance();
  if (!told || !told->panel || !told->IsOverlayActive() || !told->PausesGame()) return false;
  return PlaceOf(key).Overlaps(PlaceOf(*told->panel));
}

void ButtonHint::Update() {
  const auto saves = SaveManager::Instance();
  if (!saves) return;
  const std::string known = Text("Used ", key->actionName);  // among what he has been told
  // At the base and on the way into a level his hands are down.
  const auto player = PlayerCharacter::Instance();
  const bool isArmed = player && !player->weaponsDisabled;
  // And gadgets do nothing until he has left the entry. What he has put down waits for the same
  // button; a weapon's shots do that too often to say so each time.
  const auto level = LevelManager::Instance();
  const bool isGadget = key->actionName == "UseGadget";
  const bool isHeard = !isGadget || (level && level->timeRunning);
  const auto plate = isGadget ? GetComponentInParent<WeaponHudPanel>() : nullptr;
  const bool isAsked = plate && plate->LacksRoomToTell();
  const bool isWanted = isAsked || !saves->profile.HasSeen(known);
  isShown_ = isArmed && isHeard && isWanted && !IsCovered(*key);
  if (isShown_) ChooseRow();
  constexpr float kPace = 5;  // a second
  group->FadeTowards(isShown_ ? 1 : 0, kPace * Time::unscaledDeltaTime);
  // Whoever clicks in a menu, or closes it by that, hasn't fired.
  const bool isPaused = PauseController::IsPlayerPaused();
  const bool isFree = !std::exchange(wasPaused_, isPaused) && !isPaused;
  if (isShown_ && isFree && LevelManager::CanAct() && !HudManager::IsInputBlocked() &&
      InputManager::Player()->GetButtonDown(key->actionName))
    saves->profile.MarkSeen(known);
}

}  // namespace halvorn
