/*
 * Shows things one at a time and breaks them on a click or after a while. Update drives it: a
 * chosen step leads to Show, which clears the last thing and sets up the next; otherwise a click
 * or the end of secondsEach breaks what is whole, and moves on from what is broken. index_,
 * isBroken_ and since_ carry the state between frames.
 */
#include "halvorn/effects/showcase/BreakGallery.h"

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/showcase/ShowcaseHands.h"
#include "halvorn/effects/showcase/ShowcaseWords.h"

namespace halvorn {

DESCRIBE(BreakGallery, FIELDS(things, secondsEach))

void BreakGallery::OnEnable() {
  newcomers_.Begin();
  Show(0);
}

void BreakGallery::Show(int step) {
  newcomers_.Clear();
  const int count = static_cast<int>(things.size());
  if (count == 0) return;
  // Adding count keeps a step back from going negative: of 5 things, step -1 from 0 gives 4. This
  // holds for steps down to -count.
  index_ = (index_ + step + count) % count;
  since_ = 0;
  isBroken_ = false;
  if (things[index_])
    shown_ = Instantiate(things[index_], transform->Position(), transform->Rotation());
}

void BreakGallery::Break() {
  // Set even when there is nothing to break, so that the next click or timeout moves on from an
  // empty entry, too.
  isBroken_ = true;
  since_ = 0;
  if (!shown_) return;
  for (const auto& body : shown_->GetComponentsInChildren<DamageableBody>())
    if (body) body->Kill();
}

void BreakGallery::Update() {
  since_ += Time::deltaTime;
  const bool isOver = secondsEach > 0 && since_ > secondsEach;
  if (const int step = ChosenStep()) return Show(step);
  const bool isClicked = BeginsToFire();
  if (!isClicked && !isOver) return;
  isBroken_ ? Show(1) : Break();
}

void BreakGallery::OnGUI() {
  if (things.empty() || !things[index_]) return;
  const GUIHeight sheet(kSheet);
  const float top = kSheet - 108;  // above the way out, as in a narrow window it reaches below
  GUI::Box({sheet.Width() / 2 - 150, top, 300, 56});
  GUI::Label({0, top + 6, sheet.Width(), 30},
             Localizer::Translate(things[index_]->Name(), Localizer::kThings),
             {.fontSize = 22, .bold = true, .alignment = TextAnchor::UpperCenter});
  GUI::Label(
      {0, top + 36, sheet.Width(), 16},
      Text(index_ + 1, '/', things.size(), "   ",
           SayFor("click or F to break it, arrows to go on", "{0} to break it, arrows to go on")),
      {.fontSize = 11, .alignment = TextAnchor::UpperCenter});
}

}  // namespace halvorn
