/*
 * Shows at the edges of the picture what harms the player: a dark rim that flashes, discs from the
 * side the damage came from, and at his death spills and a closing iris. Events from the hub only
 * set the state; OnGUI draws it and moves it on by the frame's time as it does so. Game time
 * drives flash, discs and spills, real time the iris.
 */
#include "halvorn/player/eye/DamageDirectionHud.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/picture/UsualWidth.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(DamageDirectionHud,
         FIELDS(ink, flashPerDamage, flashTime, lowHealth, discSize, discDepth, popDuration,
                indicatorLifetime),
         CALLS(OnEvent_DamageTaken, OnStart_Dead, OnStop_Dead))

void DamageDirectionHud::Awake() { hub_ = GetComponent<PlayerEventHub>(); }
void DamageDirectionHud::OnEnable() { hub_->Register(this); }
void DamageDirectionHud::OnDisable() { hub_->Unregister(this); }

void DamageDirectionHud::OnEvent_DamageTaken(DamageInfo damage) {
  if (damage.amount == 0) {  // he is well again
    flash_ = 0;
    return;
  }
  // Hits add up, but no further than a full flash.
  flash_ = std::min(flash_ + flashPerDamage * damage.amount, 1.f);
  // Damage without an origin flashes and gets no disc, as there is no side to show.
  const auto origin = damage.Whence(*transform);
  if (!origin) return;
  const auto source = damage.From(*transform);
  // The same source from about the same side renews its disc; from elsewhere it gets a second one.
  const auto known = std::ranges::find_if(indicators_, [&](const Indicator& it) {
    return it.source == source && AreBeside(it.place, *origin);
  });
  const bool isShot = damage.muzzle.has_value();
  if (known == indicators_.end()) {
    indicators_.push_back({source, *origin, isShot, Time::time});
    return;
  }
  // The start is dated back to keep the present depth: a disc that has faded to 0.25 goes on as
  // one that has a quarter of popDuration behind it, and grows from there.
  known->place = *origin;
  known->isShot = isShot;
  // It comes in from where it is; one that began anew would never come with a quick weapon.
  known->time = Time::time - PartOfDepth(*known) * popDuration;
}

/// As he sees them: one disc shows both.
bool DamageDirectionHud::AreBeside(Vector3 one, Vector3 other) const {
  constexpr float kNear = 20;  // degrees
  const Vector3 here = transform->Position();
  // Heights are left out, since the discs show only the side.
  return Vector3::Angle(SpatialMath::Flatten(one - here), SpatialMath::Flatten(other - here)) <
         kNear;
}

float DamageDirectionHud::PartOfDepth(const Indicator& it) const {
  const float age = Time::time - it.time;
  if (age < popDuration) return age / popDuration;
  // The depth grows evenly to 1 during popDuration, then falls with the square: halfway through
  // the rest it is 0.25. This needs an indicatorLifetime longer than popDuration.
  const float left = 1 - (age - popDuration) / (indicatorLifetime - popDuration);
  return left > 0 ? left * left : 0;  // most of it goes soon, and hides nobody
}

void DamageDirectionHud::OnStart_Dead() {
  deathTime_ = Time::time;
  spilled_ = 0;
  const float turn = Looks::Chance().Range(0.f, 360.f);
  // Each spill has its own sector and lies in the first 0.6 of it, so they never bunch up. With
  // eight, a sector is 45 degrees and neighbours are at least 18 apart; the common turn makes each
  // death look different.
  for (std::size_t i = 0; i < spills_.size(); ++i)
    spills_[i] = {turn + 360 * (i + Looks::Chance().Range(0.f, 0.6f)) / spills_.size(),
                  Looks::Chance().Range(0.25f, 0.6f), Looks::Chance().Range(0.08f, 0.22f)};
}

void DamageDirectionHud::OnStop_Dead() {
  flash_ = 0;
  // The iris is open at once when he lives again, instead of opening over time.
  open_ = 1;
  indicators_.clear();
}

void DamageDirectionHud::OnGUI() {
  // This and the colour are shared by whatever draws next, so both are put back at the end.
  GUI::isBehind = true;  // or it would hide how much health is left
  DrawFlash();
  if (!hub_->Paused.Get()) DrawIndicators();  // they would stand still over the menu
  if (hub_->Dead.IsActive()) DrawDeath();
  DrawIris();
  GUI::isBehind = false;
  GUI::color = Color::White;
}

bool DamageDirectionHud::HasClosed() const {
  constexpr float kNearlyClosed = 0.9f;  // seconds; the page comes half a second later
  return PostProcessFeedbackDriver::IsTransitioning() ||
         (hub_->Dead.IsActive() && Time::time > deathTime_ + kNearlyClosed);
}

/// Two sheets with round openings, one behind the other.
void DamageDirectionHud::DrawFlash() {
  // A full flash is gone after flashTime seconds.
  flash_ = std::max(flash_ - Time::deltaTime / flashTime, 0.f);
  const auto player = PlayerCharacter::Instance();
  if (player && player->runMode && player->HealthFraction() < lowHealth && !HasClosed()) {
    // One beat a second; the cube keeps it low for most of the time with a short peak. The flash
    // stays between 0.4 and 0.6, unless a hit has made it stronger.
    const float beat = std::abs(std::sin(Time::time * Mathf::kPi));
    flash_ = std::max(flash_, 0.4f + 0.2f * beat * beat * beat);
  }
  if (flash_ <= 0) return;
  const float width = Screen::width(), height = Screen::height();
  const float rim = height / 2;  // covers the corners; a wider line would be no ellipse inside
  for (const float behind : {0.f, 0.05f}) {
    // 1.42 of the picture just leaves the corners free.
    const float open = 1.42f - 0.35f * flash_ + behind;
    // The line runs along the middle of its width, so adding the rim leaves an opening of just
    // open times the picture. At a full flash that is 1.07, and 1.12 for the darker sheet.
    const Vector2 size(open * width + rim, open * height + rim);
    GUI::color = ink.WithAlpha(behind > 0 ? 0.85f : 0.45f);
    GUI::DrawEllipse({(width - size.x) / 2, (height - size.y) / 2, size.x, size.y}, rim);
  }
}

void DamageDirectionHud::DrawDisc(float degrees, float size, float depth) {
  const Vector2 middle(Screen::width() / 2.f, Screen::height() / 2.f);
  const float angle = degrees * Mathf::kDeg2Rad;
  // 0 degrees points up and 90 to the right, as y grows downwards on the screen.
  const Vector2 way(std::sin(angle), -std::cos(angle));
  // The way from the middle to the nearer edge in this direction: in a picture of 1920 by 1080 it
  // is 960 to the right and 540 up. The small limit keeps a direction along one axis from dividing
  // by 0.
  const float toEdge = std::min(middle.x / std::max(std::abs(way.x), 1e-4f),
                                middle.y / std::max(std::abs(way.y), 1e-4f));
  // The disc reaches depth pixels into the picture; at 0 it only touches the edge, and below 0 it
  // stays outside.
  const Vector2 at = middle + way * (toEdge + size / 2 - depth);
  GUI::DrawEllipse({at.x - size / 2, at.y - size / 2, size, size});
}

/// In pixels: discs grow no further with a wider picture, or they would cover it.
static float WidthForDiscs() {
  return UsualWidth(Screen::width(), Screen::height()) * Screen::width();
}

void DamageDirectionHud::DrawIndicators() {
  std::erase_if(indicators_,
                [&](const Indicator& it) { return Time::time - it.time > indicatorLifetime; });
  const float width = WidthForDiscs(), height = Screen::height();
  for (Indicator& it : indicators_) {
    // A source that is no longer active is let go, and its disc fades where it last was.
    if (it.source && !it.source->gameObject->activeInHierarchy()) it.source = {};
    // The disc follows an attacker who moves, but a shot stays tied to the place it came from.
    if (it.source && !it.isShot) it.place = it.source->Position();
    const float depth = PartOfDepth(it) * discDepth * height;
    // Worked out anew in each frame, so the discs wander along the edge as he turns.
    const float angle =
        SpatialMath::SignedAngleOnPlane(transform->Position(), transform->Forward(), it.place);
    GUI::color = ink.WithAlpha(0.45f);
    DrawDisc(angle, width * discSize, depth);
    GUI::color = ink.WithAlpha(0.9f);
    DrawDisc(angle, width * discSize * 0.9f, depth * 0.7f);
  }
}

void DamageDirectionHud::DrawDeath() {
  const float width = WidthForDiscs();
  const bool leave = HasClosed();
  // The spills come in within 0.35 s and draw back within 0.45 s once the picture counts as
  // closed.
  spilled_ =
      Mathf::MoveTowards(spilled_, leave ? 0.f : 1.f, Time::deltaTime / (leave ? 0.45f : 0.35f));
  // The easing runs a little past 1 before it settles, so the spills splash in and sink back.
  const float in = TweenUtility::EaseOutBack(spilled_, 0, 1, 1);
  const float outside = 0.2f * Screen::width();  // clear of the corners, too
  GUI::color = ink;
  // At 0 the disc is a fifth of the picture's width beyond the edge, at 1 it reaches its own depth
  // inside.
  for (const Spill& spill : spills_)
    DrawDisc(spill.angle, spill.size * width, spill.depth * in * width - outside * (1 - in));
}

/// Time stands still as soon as the page is there.
void DamageDirectionHud::DrawIris() {
  const bool closes = hub_->Dead.IsActive() && !PostProcessFeedbackDriver::IsTransitioning();
  const float step = Time::unscaledDeltaTime / (closes ? 1.3f : 0.8f);
  open_ = Mathf::MoveTowards(open_, closes ? 0.f : 1.f, step);
  // The iris moves on even when it is not drawn because the driver has effects, so open_ stays
  // right if that changes.
  if (open_ == 1 || PostProcessFeedbackDriver::HasEffects()) return;
  const float width = Screen::width(), height = Screen::height();
  const float across = std::hypot(width, height), size = across * (1 + open_);
  GUI::color = ink;
  // The opening is open_ times the diagonal: at 1 it just clears the corners, at 0.5 it is half as
  // wide.
  GUI::DrawEllipse({(width - size) / 2, (height - size) / 2, size, size}, open_ > 0 ? across : 0);
}

}  // namespace halvorn
