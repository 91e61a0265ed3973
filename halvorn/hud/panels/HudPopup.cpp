#include "halvorn/hud/panels/HudPopup.h"

#include <algorithm>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

using HudBar = HudPopup::Bar;
RECORD(HudBar, root, graphic, bar, trail)
DESCRIBE(HudPopup, FIELDS(group, nameText, healthText, icon, first, second, hitColour, replaced,
                          shownSound, fadeDuration, fillDuration, trailDelay, flashDuration,
                          itemTimeout, trailSpeed, slowTrailSpeed))

void HudPopup::Start() {
  group->SetAlpha(0);
  if (first.graphic) normalColour_ = first.graphic->color;
  Localizer::LanguageChanged.AddListener(Bind<&HudPopup::Title>(this), {.alwaysActive = true});
}

static bool IsBeaten(const Ref<EnemyBase>& enemy) { return !enemy || enemy->IsDead(); }

/// Whoever is beaten makes room, and so does whoever fell asleep behind him.
static bool IsFighting(const Ref<EnemyBase>& enemy) {
  return !IsBeaten(enemy) && enemy->gameObject->activeInHierarchy();
}

bool HudPopup::IsFight() const { return IsFighting(first.target) || IsFighting(second.target); }

/// Whoever is beaten keeps his bar until the last blow has run off it.
static bool HasBar(const HudBar& bar) {
  return IsFighting(bar.target) || (bar.target && bar.trail->LocalScale().x > 0);
}
static float HealthOf(const HudBar& bar) {
  return IsBeaten(bar.target) ? 0 : bar.target->HealthFraction();
}

/// What is left of all its bodies.
static float HealthOf(const WorldItem& item) {
  if (item.kind != WorldItemKind::Objective) return item.GetLinkedHealth();
  float health = 0, most = 0;
  for (const DamageableBody& body : Alive(item.contentBodies)) {
    health += body.health;
    most += body.maxHealth;
  }
  return most > 0 ? health / most : 0;
}

/// For another one: what the last one lost is no concern of his.
static void Begin(HudBar& bar, float shown) {
  bar.shown = shown;
  bar.trail->SetLocalScale({Mathf::Clamp01(shown), 1, 1});
}

void HudPopup::ShowIcon(Ref<EnemyBase> enemy) {
  const bool joins = IsFighting(first.target) && first.target != enemy;
  Bar& bar = joins ? second : first;
  bar.target = enemy;
  Begin(bar, 0);
  if (joins) return;
  item_ = {};
  elapsed_ = 0;
  isHeard_ = false;
  Title();
}

/// They wake when he comes back.
void HudPopup::TakeUpFight() {
  for (EnemyBase& enemy : Alive(EnemyBase::LiveEnemies()))
    if (enemy.IsHalted() && IsFighting(&enemy) && first.target != &enemy &&
        !IsFighting(second.target))
      ShowIcon(&enemy);
}

/// 1 in the middle of his picture.
static float Attention(const WorldItem& item) {
  const auto eye = Camera::main();
  if (!eye || !item.mainBody) return 0;
  const Vector3 way = item.mainBody->transform->Position() - eye->transform->Position();
  return Vector3::Dot(eye->transform->Forward(), way.Normalized());
}

/// What sits on one thing hurts it while he breaks another: he sees the one that he looks at.
void HudPopup::ShowTextured(Ref<WorldItem> item) {
  if (item->IsGreatMachine()) return Log::Error("Great machines announce themselves", item.Get());
  if (IsFight()) return;
  constexpr float kTogether = 1;  // seconds
  if (item_ && item_ != item && Time::time < first.lastHit + kTogether &&
      Attention(*item_) > Attention(*item))
    return;
  first.target = {};
  if (item_ != item) Begin(first, HealthOf(*item));
  item_ = item;
  first.lastHit = Time::time;
  elapsed_ = fadeDuration + fillDuration;
  Title();
}

void HudPopup::Leave(const WorldItem& item) {
  if (item_.Get() == &item) Forget();
}

void HudPopup::Title() {
  const auto item = first.target ? first.target->identity : item_;
  if (!item) return;
  nameText->text = ToUpper(item->GetLocalizedName());
  if (icon) icon->gameObject->SetActive(bool(item->icon));
  if (icon && item->icon) icon->sprite = item->icon;
}

void HudPopup::Update() {
  if (Time::timeScale == 0) return;
  if (item_ && Time::time > first.lastHit + itemTimeout) Forget();
  LevelManager::CanAct() ? TakeUpFight() : Forget();
  const bool isVisible = item_ || IsFight();
  Fade(isVisible);
  isWatched_ |= isVisible;
  if (!isVisible) return ShowEnd();
  if (!item_ && !HasBar(first)) {  // who is left has the upper one
    first.target = std::exchange(second.target, {});
    Begin(first, 0);
    Title();
  }
  elapsed_ += Time::deltaTime;
  if (!item_ && elapsed_ > fadeDuration && !std::exchange(isHeard_, true))
    SoundEventManager::PostEvent(shownSound);
  ShowBars();
  ShowHealth();
}

/// One goes before the other comes, or one would read both at once.
void HudPopup::Fade(bool isVisible) {
  const float step = fadeDuration > 0 ? Time::deltaTime / fadeDuration : 1;
  constexpr float kHaste = 3;  // so that no bar comes late
  const bool hasRoom = !replaced || replaced->Alpha() == 0;
  group->FadeTowards(isVisible && hasRoom, step);
  const bool isBack = !isVisible && group->Alpha() == 0;
  if (replaced) replaced->FadeTowards(isBack, isBack ? step : step * kHaste);
}

/// The second one is that of another machine, or of the life that this one still has.
void HudPopup::ShowBars() {
  UpdateBar(first, item_ ? HealthOf(*item_) : HealthOf(first));
  const bool isPair = HasBar(second);
  if (!isPair) second.target = {};
  const bool hasMore = !isPair && !item_ && first.target->HasAnotherLife();
  second.root->SetActive(isPair || hasMore);
  if (isPair || hasMore) UpdateBar(second, isPair ? HealthOf(second) : 1);
}

/// Nobody is shown any more, though he may still stand.
void HudPopup::Forget() {
  item_ = {};
  first.target = second.target = {};
  isWatched_ = false;
}

/// The last blow takes all that was left, while the panel fades. Whoever has left the fight finds
/// the rest as he left it.
void HudPopup::ShowEnd() {
  if (!isWatched_) return;
  if (group->Alpha() == 0) {
    const bool goesOn = !IsBeaten(first.target) || !IsBeaten(second.target);
    if (const auto music = AudioStateController::Instance(); music && goesOn)
      music->EndPendingMusic();
    return Forget();
  }
  UpdateBar(first, HealthOf(first));
  if (second.target) UpdateBar(second, HealthOf(second));
  if (first.target) ShowHealth();
}

/// Once the bars have filled, and not between one life and the next.
void HudPopup::ShowHealth() {
  const float left = item_ ? 0 : first.target->CurrentHealth();
  const bool isShown = !item_ && elapsed_ > fadeDuration + fillDuration &&
                       (left > 0 || !first.target->HasAnotherLife());
  const int least = left > 0;  // whoever fights on has something left
  const int health = isShown ? std::max(static_cast<int>(left), least) : -1;
  const int before = std::exchange(shownHealth_, health);
  if (before == health) return;
  healthText->text =
      isShown ? Text(health, " / ", static_cast<int>(first.target->MaxHealth())) : "";
  if (const auto music = AudioStateController::Instance(); music && before < 0 && isShown)
    music->PlayPendingMusic();
}

void HudPopup::UpdateBar(Bar& bar, float fraction) {
  const float filled =
      fillDuration > 0 ? Mathf::Clamp01((elapsed_ - fadeDuration) / fillDuration) : 1;
  if (fraction < bar.shown) bar.lastHit = Time::time;
  bar.shown = fraction;
  const float now = std::min(Mathf::Clamp01(fraction), filled);
  bar.bar->SetLocalScale({now, 1, 1});
  MoveTrail(bar, now);
  bar.graphic->color = Time::time < bar.lastHit + flashDuration ? hitColour : normalColour_;
}

void HudPopup::MoveTrail(Bar& bar, float now) const {
  const float trail = bar.trail->LocalScale().x;
  if (trail > now && Time::time <= bar.lastHit + trailDelay) return;
  constexpr float kLittle = 0.1f;
  if (trail - now > kLittle)
    bar.trailPace = trailSpeed;
  else if (bar.trailPace == 0)
    bar.trailPace = slowTrailSpeed;
  const float next =
      trail < now ? now : Mathf::MoveTowards(trail, now, bar.trailPace * Time::deltaTime);
  if (next == now) bar.trailPace = 0;
  bar.trail->SetLocalScale({next, 1, 1});
}

}  // namespace halvorn
