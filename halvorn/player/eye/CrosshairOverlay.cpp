/*
 * Draws the aiming mark in the middle of the picture: a texture if one is set, else a point in a
 * ring that widens with stray shots and beats on a hit. Other code reports hits, spread and
 * warnings through static calls; spread and warning are used up by the next drawing, while a beat
 * is worked out from the game time of the last hit.
 */
#include "halvorn/player/eye/CrosshairOverlay.h"

#include <cmath>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerEventHub.h"

namespace halvorn {

DESCRIBE(CrosshairOverlay, FIELDS(crosshairTexture, ink, size, hideWhileAiming, hideWhileDead))

constexpr float kComes = 0.3f;  ///< seconds, as long as a page takes to go

// The hub must be on this object or above it; OnEnable and the drawing rely on it.
void CrosshairOverlay::Awake() { hub_ = GetComponentInParent<PlayerEventHub>(); }
void CrosshairOverlay::OnEnable() { hub_->Register(this); }
void CrosshairOverlay::OnDisable() { hub_->Unregister(this); }

void CrosshairOverlay::Answer(bool isKill) {
  // What dies of nine pellets was killed by all of them.
  const bool killedNow = *answersKill_ && Time::time == *answerTime_;
  // Several kills in one frame sound once.
  if (isKill && !killedNow) SoundEventManager::PostEvent("Foe_Beaten");
  // A mere hit that follows a kill within the same frame must not turn the strong beat into a weak
  // one.
  answersKill_ = isKill || killedNow;
  answerTime_ = Time::time;
}

float CrosshairOverlay::Beat() {
  const float length = *answersKill_ ? 0.35f : 0.14f;  // seconds
  const float left = 1 - (Time::time - *answerTime_) / length;
  // A hit 0.07 s ago has half its time left and gives 0.5 * 0.35 = 0.175, so the ring is 17.5
  // percent wider. The upper limit shuts out an answer time that lies ahead of the clock.
  return left > 0 && left <= 1 ? left * (*answersKill_ ? 0.9f : 0.35f) : 0;
}

/// Pixels of a circle so many degrees about the middle of the picture.
static float Across(float degrees) {
  const Ref<Camera> eye = Camera::main();
  // Half the picture's height matches the tangent of half the field of view, and doubling the
  // radius cancels that half. With 90 degrees and 1080 pixels, a stray of 5 degrees is about 94
  // pixels across.
  if (degrees <= 0 || !eye) return 0;
  return Screen::height() * std::tan(degrees * Mathf::kDeg2Rad) /
         std::tan(eye->fieldOfView / 2 * Mathf::kDeg2Rad);
}

void CrosshairOverlay::DrawCentered(Ref<Texture> texture, float size) {
  // The size is a share of both sides, so the texture takes on the shape of the picture: 0.5
  // covers its middle half each way.
  const float width = Screen::width(), height = Screen::height(), edge = 0.5f - size / 2;
  GUI::color = Color::White.WithAlpha(0.8f);
  GUI::DrawTexture({edge * width, edge * height, size * width, size * height}, texture);
  GUI::color = Color::White;
}

/// As large as it is.
void CrosshairOverlay::DrawTexture(float seen) const {
  const float width = crosshairTexture->width(), height = crosshairTexture->height();
  GUI::color = crosshairColor->WithAlpha(crosshairColor->a * 0.8f * seen);
  GUI::DrawTexture({(Screen::width() - width) / 2, (Screen::height() - height) / 2, width, height},
                   crosshairTexture);
  GUI::color = Color::White;
}

void CrosshairOverlay::OnGUI() {
  constexpr Color kLost(0.94f, 0.36f, 0.24f);  // as what is gone of his health
  // Both are taken and reset before any return, or a hidden crosshair would show an old warning or
  // spread when it comes back.
  const bool warns = std::exchange(*warns_, false);
  const float wide = Across(std::exchange(*stray_, 0.f));
  if (crosshairHidden) {
    hiddenAt_ = Time::unscaledTime;
    return;
  }
  if (hideWhileAiming && hub_->Aim.IsActive() && hub_->FirstPersonView.Get()) return;
  if (hideWhileDead && hub_->Dead.IsActive()) return;
  // Half of the 0.3 s after it was last hidden gives 0.5, squared 0.25.
  const float part = std::min((Time::unscaledTime - hiddenAt_) / kComes, 1.f);
  const float seen = part * part;  // or it would lie over the words of a page that fades
  if (crosshairTexture) return DrawTexture(seen);
  const float unit = Screen::height() / 1080.f;
  const auto around = [](float side) {
    return Rect((Screen::width() - side) / 2, (Screen::height() - side) / 2, side, side);
  };
  const float beat = Beat();
  const auto draw = [&](Color color, float more) {
    GUI::color = color.WithAlpha(color.a * seen);
    // The spread is in pixels already and so is not scaled by unit; the beat makes the line
    // thicker as well as the ring wider.
    GUI::DrawEllipse(around(size * (1 + beat) * unit + wide), (2.5f + 4 * beat + more) * unit);
    GUI::DrawEllipse(around((5 + more) * unit));
  };
  // The ink is drawn first and 3 units thicker, so it shows as a rim on both sides of the coloured
  // line.
  draw(ink.WithAlpha(0.55f), 3);
  draw(crosshairColor, 0);
  if (warns) {
    const auto ring = around(size * 2 * unit + wide);
    GUI::color = ink.WithAlpha(0.85f);  // before red walls it is what one sees
    GUI::DrawEllipse(ring, 12 * unit);
    GUI::color = kLost;
    GUI::DrawEllipse(ring, 5 * unit);
  }
  GUI::color = Color::White;
}

}  // namespace halvorn
