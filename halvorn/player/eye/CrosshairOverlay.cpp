#include "halvorn/player/eye/CrosshairOverlay.h"

#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(CrosshairOverlay, FIELDS(ink, size, hideWhileAiming, hideWhileDead))

void CrosshairOverlay::Awake() { hub_ = GetComponentInParent<PlayerEventHub>(); }
void CrosshairOverlay::OnEnable() { hub_->Register(this); }
void CrosshairOverlay::OnDisable() { hub_->Unregister(this); }

void CrosshairOverlay::OnGUI() {
  if (crosshairHidden) return;
  if (hideWhileAiming && hub_->Aim.IsActive() && hub_->FirstPersonView.Get()) return;
  if (hideWhileDead && hub_->Dead.IsActive()) return;
  const float unit = Screen::height() / 1080.f;
  const auto around = [](float side) {
    return Rect((Screen::width() - side) / 2, (Screen::height() - side) / 2, side, side);
  };
  const auto draw = [&](Color color, float more) {
    GUI::color = color;
    GUI::DrawEllipse(around(size * unit), (2.5f + more) * unit);
    GUI::DrawEllipse(around((5 + more) * unit));
  };
  draw(ink.WithAlpha(0.55f), 3);
  draw(crosshairColor, 0);
  GUI::color = Color::White;
}

}  // namespace halvorn
