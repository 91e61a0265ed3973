#include "halvorn/hud/panels/HudPopup.h"

#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

using HudBar = HudPopup::Bar;
RECORD(HudBar, root, graphic, bar, trail)
DESCRIBE(HudPopup, FIELDS(group, nameText, healthText, icon, first, second, hitColour, fadeDuration,
                          fillDuration, trailDelay, flashDuration, itemTimeout, trailSpeed))

void HudPopup::Start() {
  group->SetAlpha(0);
  if (first.graphic) normalColour_ = first.graphic->color;
}

/// Whoever has died or gone makes room.
static bool IsFighting(const Ref<EnemyBase>& enemy) { return enemy && !enemy->IsDead(); }

bool HudPopup::IsVisible() const {
  return item_ || IsFighting(first.target) || IsFighting(second.target);
}

void HudPopup::ShowIcon(Ref<EnemyBase> enemy) {
  const bool joins = IsFighting(first.target) && first.target != enemy;
  Bar& bar = joins ? second : first;
  bar.target = enemy;
  bar.shown = 0;
  if (joins) return;
  item_ = {};
  elapsed_ = 0;
  Title(enemy->identity.Get());
}

void HudPopup::ShowTextured(Ref<WorldItem> item) {
  if (IsFighting(first.target) || item->IsKindThirteen()) return;
  if (item_ != item) first.shown = item->GetLinkedHealth();
  item_ = item;
  first.lastHit = Time::time;
  elapsed_ = fadeDuration + fillDuration;
  Title(item.Get());
}

void HudPopup::Title(const WorldItem* item) {
  if (!item) return;
  nameText->text = ToUpper(item->GetLocalizedName());
  if (icon) icon->gameObject->SetActive(bool(item->icon));
  if (icon && item->icon) icon->sprite = item->icon;
}

void HudPopup::Update() {
  if (Time::timeScale == 0) return;
  if (item_ && Time::time > first.lastHit + itemTimeout) item_ = {};
  const bool isVisible = IsVisible();
  group->SetAlpha(Mathf::MoveTowards(group->Alpha(), isVisible, Time::deltaTime / fadeDuration));
  if (!isVisible) return;
  if (!IsFighting(first.target) && IsFighting(second.target))
    std::swap(first.target, second.target);  // the one that is left has the upper bar
  elapsed_ += Time::deltaTime;

  UpdateBar(first, item_ ? item_->GetLinkedHealth() : first.target->HealthFraction());
  second.root->SetActive(IsFighting(second.target));
  if (IsFighting(second.target)) UpdateBar(second, second.target->HealthFraction());

  const int health = item_ ? -1 : std::max(static_cast<int>(first.target->CurrentHealth()), 0);
  if (std::exchange(shownHealth_, health) == health) return;
  healthText->text = health < 0 ? "" : Text(health);
}

void HudPopup::UpdateBar(Bar& bar, float fraction) {
  const float filled = Mathf::Clamp01((elapsed_ - fadeDuration) / fillDuration);
  if (fraction < bar.shown) bar.lastHit = Time::time;
  bar.shown = fraction;
  const float now = std::min(Mathf::Clamp01(fraction), filled);
  bar.bar->SetLocalScale({now, 1, 1});
  const float trail = bar.trail->LocalScale().x;
  const bool follows = trail < now || Time::time > bar.lastHit + trailDelay;
  if (follows)
    bar.trail->SetLocalScale(
        {trail < now ? now : Mathf::MoveTowards(trail, now, trailSpeed * Time::deltaTime), 1, 1});
  bar.graphic->color = Time::time < bar.lastHit + flashDuration ? hitColour : normalColour_;
}

}  // namespace halvorn
