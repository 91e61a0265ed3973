/*
 * Leads between a plain and a chosen look. Show changes highlight and colours at once, while
 * LateUpdate moves and scales gradually from the place kept in Awake.
 */
#include "halvorn/menus/pages/ChosenLook.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"

namespace halvorn {

DESCRIBE(ChosenLook, FIELDS(highlight, graphics, chosenColour, moved, shift, scaled, chosenScale))

constexpr float kTime = 0.08f;  ///< seconds from one look to the other

void ChosenLook::Awake() {
  for (const Graphic& graphic : Alive(graphics)) colours_.push_back(graphic.color);
  if (moved) place_ = moved->AnchoredPosition().x;
}

void ChosenLook::Show(bool chosen) {
  chosen_ = chosen;
  if (highlight) highlight->SetActive(chosen);
  for (std::size_t i = 0; i < colours_.size(); ++i)
    graphics[i]->color = chosen ? chosenColour : colours_[i].Now();
}

void ChosenLook::LateUpdate() {
  // Unscaled time keeps this going while the game's time stands still. A frame of 0.02 s adds
  // 0.25, so four of them go the whole way.
  part_ = Mathf::MoveTowards(part_, chosen_, Time::unscaledDeltaTime / kTime);
  if (moved) moved->SetAnchoredPosition({place_ + shift * part_, moved->AnchoredPosition().y});
  if (scaled) scaled->SetLocalScale(Vector3::One * Mathf::Lerp(1, chosenScale, part_));
}

}  // namespace halvorn
