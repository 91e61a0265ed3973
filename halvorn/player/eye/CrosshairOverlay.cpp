#include "halvorn/player/eye/CrosshairOverlay.h"

#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(CrosshairOverlay, FIELDS(crosshairTexture, hideWhileAiming, hideWhileDead))

void CrosshairOverlay::Awake() { hub_ = FindObjectOfType<PlayerEventHub>(); }
void CrosshairOverlay::OnEnable() {
  if (hub_) hub_->Register(this);
}
void CrosshairOverlay::OnDisable() {
  if (hub_) hub_->Unregister(this);
}

void CrosshairOverlay::OnGUI() {
  if (!crosshairTexture || crosshairHidden) return;
  if (hideWhileAiming && hub_->Aim.IsActive() && hub_->FirstPersonView.Get()) return;
  if (hideWhileDead && hub_->Dead.IsActive()) return;
  const float width = static_cast<float>(crosshairTexture->width());
  const float height = static_cast<float>(crosshairTexture->height());
  GUI::color = crosshairColor->WithAlpha(crosshairColor->a * 0.8f);
  GUI::DrawTexture({(Screen::width() - width) / 2, (Screen::height() - height) / 2, width, height},
                   crosshairTexture);
  GUI::color = Color::White;
}

}  // namespace halvorn
