#include "halvorn/player/eye/DamageDirectionHud.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/maths/SpatialMath.h"

namespace halvorn {

DESCRIBE(DamageDirectionHud,
         FIELDS(flashTexture, arrowTexture, splatTexture, flashPerDamage, flashTime, lowHealth,
                arrowSize, arrowDepth, popDuration, indicatorLifetime),
         CALLS(OnEvent_DamageTaken, OnStart_Dead, OnStop_Dead))

static void Draw(const Ref<Texture>& texture, Rect place, float opacity) {
  GUI::color = Color::White.WithAlpha(opacity);
  GUI::DrawTexture(place, texture);
  GUI::color = Color::White;
}

void DamageDirectionHud::Awake() { hub_ = GetComponent<PlayerEventHub>(); }
void DamageDirectionHud::OnEnable() { hub_->Register(this); }
void DamageDirectionHud::OnDisable() { hub_->Unregister(this); }

void DamageDirectionHud::OnEvent_DamageTaken(DamageInfo damage) {
  if (damage.amount == 0) {  // he is well again
    flash_ = 0;
    return;
  }
  flash_ = std::min(flash_ + flashPerDamage * damage.amount, 1.f);
  if (!damage.instigator) return;
  const auto known = std::find_if(indicators_.begin(), indicators_.end(),
                                  [&](const auto& it) { return it.source == damage.instigator; });
  if (known == indicators_.end())
    indicators_.push_back({damage.instigator, Time::time});
  else
    known->time = Time::time;
}

/// No death looks like the last.
void DamageDirectionHud::OnStart_Dead() {
  const float more = 1 / Random::Range(4.f, 10.f);
  splat_ = {Random::Range(-more, 0.f), Random::Range(-more, 0.f), 1 + more, 1 + more};
  if (Random::value() < 0.5f)
    splat_ = {splat_.x + splat_.width, splat_.y, -splat_.width, splat_.height};
  if (Random::value() < 0.5f)
    splat_ = {splat_.x, splat_.y + splat_.height, splat_.width, -splat_.height};
}

void DamageDirectionHud::OnStop_Dead() {
  flash_ = 0;
  indicators_.clear();
}

void DamageDirectionHud::OnGUI() {
  DrawFlash();
  DrawIndicators();
  if (!splatTexture || !hub_->Dead.IsActive()) return;
  const float width = Screen::width(), height = Screen::height();
  Draw(splatTexture,
       {splat_.x * width, splat_.y * height, splat_.width * width, splat_.height * height}, 1);
}

void DamageDirectionHud::DrawFlash() {
  flash_ = std::max(flash_ - Time::deltaTime / flashTime, 0.f);
  float opacity = flash_;
  const auto player = PlayerCharacter::Instance();
  if (player && player->runMode && player->HealthFraction() < lowHealth) {
    const float beat = std::abs(std::sin(Time::time * Mathf::kPi));
    opacity = std::max(opacity, 0.35f + 0.25f * beat * beat * beat);
  }
  if (flashTexture && opacity > 0.01f)
    Draw(flashTexture, {0, 0, float(Screen::width()), float(Screen::height())}, opacity);
}

void DamageDirectionHud::DrawIndicators() {
  std::erase_if(indicators_, [&](const Indicator& it) {
    return !it.source || !it.source->gameObject->activeInHierarchy() ||
           Time::time - it.time > indicatorLifetime;
  });
  if (!arrowTexture) return;
  const Vector2 middle(Screen::width() / 2.f, Screen::height() / 2.f);
  const float size = Screen::width() * arrowSize;
  for (const Indicator& it : indicators_) {
    const float age = Time::time - it.time;
    const float in = std::clamp(age / popDuration, 0.f, 1.f);
    const float out = std::clamp((age - popDuration) / (indicatorLifetime - popDuration), 0.f, 1.f);
    const float depth = (in - out * out) * arrowDepth * Screen::height();

    const float angle =
        Mathf::kDeg2Rad * SpatialMath::SignedAngleOnPlane(
                              transform->Position(), transform->Forward(), it.source->Position());
    const Vector2 way(std::sin(angle), -std::cos(angle));
    const float toEdge = std::min(middle.x / std::max(std::abs(way.x), 1e-4f),
                                  middle.y / std::max(std::abs(way.y), 1e-4f));
    const Vector2 at = middle + way * (toEdge + size / 2 - depth);
    Draw(arrowTexture, {at.x - size / 2, at.y - size / 2, size, size}, 0.9f);
  }
}

}  // namespace halvorn
