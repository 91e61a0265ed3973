#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/ScreenLineDrawer.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

// ---- Where -------------------------------------------------------------------------------------

float IndicatorEllipse::Reach(Vector2 way) const {
  return std::pow(std::pow(std::abs(way.x * 2 / size.x), exponent) +
                      std::pow(std::abs(way.y * 2 / size.y), exponent),
                  1 / exponent);
}

bool IndicatorEllipse::Contains(Vector3 point) const {
  return point.z > 0 && Reach(Vector2(point.x, point.y) - centre) < 1;
}

Vector2 IndicatorEllipse::BorderTowards(Vector3 point) const {
  Vector2 way = Vector2(point.x, point.y) - centre;
  if (point.z < 0) way = -way;  // pictures of what is behind are mirrored
  const float reach = Reach(way);
  return reach > 0 ? centre + way / reach : centre - Vector2(0, size.y / 2);
}

bool OffscreenIndicatorEntry::IsCovered(const IndicatorView& view, Vector3 point,
                                        Sight& sight) const {
  if (Time::time < sight.nextLook) return sight.covered;
  constexpr float kInterval = 0.2f;  // seconds
  sight.nextLook = Time::time + kInterval;
  const RaycastHit hit =
      Physics::Linecast(view.camera->transform->Position(), point, view.occlusionMask);
  const Ref<Transform> self = target->body ? target->body->transform : target->transform;
  sight.covered = hit && !hit.collider->transform->IsChildOf(*self);  // its own shell is it
  if (sight.covered && HudIndicatorSettings::Instance()->logOccluders)
    Log::Info(Text(target->Name(), " is covered by ", hit.collider->Name()));
  return sight.covered;
}

/// Notices may leave no room between them and the crosshair.
static bool LiesOnSomething(const IndicatorView& view, Vector2 spot, Vector2 aside) {
  constexpr float kTouch = 0.003f;  // of the picture
  const Vector2 place = spot + Vector2(aside.x / view.area.x, aside.y / view.area.y);
  return std::ranges::any_of(view.taken, [&](const Rect& rect) {
    return place.x > rect.x + kTouch && place.x < rect.Max().x - kTouch &&
           place.y > rect.y + kTouch && place.y < rect.Max().y - kTouch;
  });
}

Vector3 OffscreenIndicatorEntry::SeenPoint() const {
  if (stairs) return *stairs;
  return SmoothMotion::SeenPlace(wayOut ? *wayOut : *target->MarkerTransform());
}

bool OffscreenIndicatorEntry::FindPlaceAtEdge(const IndicatorView& view, Vector2& place) {
  const auto settings = HudIndicatorSettings::Instance();
  const Vector3 point = SeenPoint();
  const Vector3 seen = view.camera->WorldToViewportPoint(point);
  const bool isInside = view.ellipse.Contains(seen);
  const Vector2 spot = isInside ? Vector2(seen.x, seen.y) : RunRound(view.ellipse, seen);
  const bool wasAtRim = std::exchange(isAtRim_, !isInside);
  // What runs past his face or appears elsewhere is there at once; its mark goes there.
  constexpr float kFastest = 400, kLeap = 60;  // degrees and metres a second
  const Vector3 way = point - view.camera->transform->Position();
  const bool isPassing =
      Vector3::Angle(std::exchange(way_, way), way) > kFastest * Time::unscaledDeltaTime ||
      Vector3::Distance(std::exchange(point_, point), point) > kLeap * Time::unscaledDeltaTime;
  if (isPassing && (isInside || !wasAtRim))
    aside_ += Vector2::Scale(spot_ - spot, view.area);
  else if (isInside && wasAtRim)
    aside_ += Vector2::Scale(behind_, view.area);
  spot_ = spot;
  const Vector2 beside(isInside ? Beside() : 0, 0);
  const Vector2 aside = beside + KeepOff(view, spot + Vector2(beside.x / view.area.x, 0));
  place = Vector2::Scale(spot - Vector2(0, 0.5f), view.area) + MoveAside(aside);

  if (!IsClear() && LiesOnSomething(view, spot, aside)) return false;
  const OnScreenMarkers level = settings->onScreenMarkerLevel;
  if (target->markerKind == MarkerKind::OnlyOutside) return !isInside;
  if (level == OnScreenMarkers::Never) return false;
  return !isInside || level == OnScreenMarkers::Always ||
         target->markerKind == MarkerKind::KeptInView || wayOut ||
         (level == OnScreenMarkers::KindOneOrCovered && IsCovered(view, point, sight_));
}

constexpr float kWide = 72;  ///< canvas units from mark to mark

/// How far it stands to the right of the way to which others lead, too.
float OffscreenIndicatorEntry::Beside() const {
  return static_cast<float>(before - after) * kWide / 2 * scale_;
}

/// To where it has to stand off its spot: softly, unless it has just come.
Vector2 OffscreenIndicatorEntry::MoveAside(Vector2 aside) {
  constexpr float kPace = 12;  // a second, of what is left of the way
  const float part = presence_ == 0 ? 1 : 1 - std::exp(-kPace * Time::unscaledDeltaTime);
  return aside_ = Vector2::Lerp(aside_, aside, part);
}

/// On the border. What passes behind him changes sides at once; its mark runs there. Right behind
/// him each sway of his head changes them, so there it takes its time.
Vector2 OffscreenIndicatorEntry::RunRound(const IndicatorEllipse& ellipse, Vector3 seen) {
  constexpr float kFastest = 720, kSlowest = 30;  // degrees a second
  constexpr float kEase = 18;    // a second, of what is left of the way: it arrives softly
  constexpr float kSure = 0.5f;  // of the picture that it is off its middle
  const float off = Vector2::Distance(Vector2(seen.x, seen.y), ellipse.centre);
  const float speed = seen.z < 0 ? kFastest * std::min(off / kSure, 1.f) : kFastest;
  const Vector2 border = ellipse.BorderTowards(seen), way = border - ellipse.centre;
  const float angle = std::atan2(way.y, way.x) * Mathf::kRad2Deg;
  const bool runs = presence_ > 0 && isAtRim_;
  const float left = std::abs(Mathf::DeltaAngle(rim_, angle));
  const float pace = std::min(speed, std::max(left * kEase, kSlowest));
  rim_ = runs ? Mathf::MoveTowardsAngle(rim_, angle, pace * Time::unscaledDeltaTime) : angle;
  if (!runs) spread_ = 0;
  const float turn = (rim_ + spread_) * Mathf::kDeg2Rad;
  const Vector2 ahead = ellipse.centre + Vector2(std::cos(turn), std::sin(turn));
  const Vector2 spot =
      rim_ == angle && spread_ == 0 ? border : ellipse.BorderTowards(Vector3(ahead, 1));
  behind_ = spot - border;
  return spot;
}

void OffscreenIndicatorEntry::KeepApart(std::vector<OffscreenIndicatorEntry*>& marks) {
  constexpr float kWide = 14, kHigh = 9;  // degrees that a mark takes above or below, and aside
  constexpr float kPace = 8;              // a second, of what is left of the way
  constexpr int kRounds = 12;
  struct Place {
    OffscreenIndicatorEntry* mark;
    float home, now;  ///< degrees from the lowest point
  };
  static std::vector<Place> places;  // kept, so that it allocates nothing
  places.clear();
  for (OffscreenIndicatorEntry* mark : marks) {
    const float home = Mathf::DeltaAngle(-90, mark->rim_);
    places.push_back({mark, home, home});
  }
  // In the order in which they stand, until that is far from how they belong; else they would
  // change places all the time.
  const auto order = [](const Place& place) { return place.home + place.mark->spread_ / 2; };
  std::ranges::sort(places, std::less(), order);
  for (int round = 0; round < kRounds && places.size() > 1; ++round)
    for (std::size_t i = 0; i < places.size(); ++i) {
      Place &a = places[i], &b = places[(i + 1) % places.size()];
      const float turn = i + 1 < places.size() ? 0 : 360;  // the last one stands beside the first
      const float size = (a.mark->element->transform->LocalScale().x +
                          b.mark->element->transform->LocalScale().x) /
                         2;
      const float aside = std::abs(std::sin((a.now + b.now + turn) / 2 * Mathf::kDeg2Rad));
      const float lacking = Mathf::Lerp(kWide, kHigh, aside) * size - (b.now + turn - a.now);
      if (lacking <= 0) continue;
      a.now -= lacking / 2;
      b.now += lacking / 2;
    }
  const float part = 1 - std::exp(-kPace * Time::unscaledDeltaTime);
  for (const Place& place : places)
    place.mark->spread_ = Mathf::Lerp(place.mark->spread_, place.now - place.home, part);
}

/// The parts of a way, 0 at its beginning and 1 at its end, between which it is in a rectangle.
static std::pair<float, float> Crossing(Vector2 from, Vector2 way, const Rect& rect) {
  float enters = -Mathf::kInfinity, leaves = Mathf::kInfinity;
  const auto cut = [&](float start, float step, float low, float high) {
    if (std::abs(step) < 1e-5f) {
      if (start < low || start > high) leaves = -Mathf::kInfinity;
      return;
    }
    const float a = (low - start) / step, b = (high - start) / step;
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
  };
  cut(from.x, way.x, rect.x, rect.Max().x);
  cut(from.y, way.y, rect.y, rect.Max().y);
  return {enters, leaves};
}

/// How far a mark has to stand off a spot: towards the middle from whatever is to be read there,
/// and away from the crosshair. In canvas units.
Vector2 OffscreenIndicatorEntry::KeepOff(const IndicatorView& view, Vector2 spot) const {
  constexpr float kBeak = 12;  // canvas units by which a beak reaches into the room round a plate
  const Vector2 middle(0.5f, 0.5f), way = spot - middle;
  const float beak = isAtRim_ ? kBeak * scale_ : 0;
  const Vector2 more(beak / view.area.x, beak / view.area.y);
  float reach = 1;
  for (bool isMoved = true; isMoved;) {  // off one it may come to lie on the next
    isMoved = false;
    for (const Rect& rect : view.taken) {
      const auto [enters, leaves] =
          Crossing(middle, way, Rect::MinMax(rect.Min() - more, rect.Max() + more));
      if (enters <= 0 || enters >= reach || leaves <= reach) continue;
      reach = enters;
      isMoved = true;
    }
  }
  const Vector2 whole = Vector2::Scale(way, view.area);
  Vector2 kept = whole * reach;
  if (const float distance = kept.Magnitude(); distance < view.crosshairRadius)
    kept = (distance == 0 ? Vector2::Up : kept / distance) * view.crosshairRadius;
  return kept - whole;
}

/// What passes behind him goes from one end to the other, which nobody sees. Whoever is about to
/// strike stays at its end meanwhile, and is seen.
Vector2 OffscreenIndicatorEntry::PlaceOnCompass(const IndicatorView& view) {
  const Transform& eye = *view.camera->transform;
  const Vector3 ahead = eye.Forward(), way = SeenPoint() - eye.Position();
  const float turn = Mathf::DeltaAngle(std::atan2(ahead.x, ahead.z) * Mathf::kRad2Deg,
                                       std::atan2(way.x, way.z) * Mathf::kRad2Deg);
  constexpr float kBehind = 15;  // degrees
  beside_ = Mathf::Clamp01((180 - std::abs(turn)) / kBehind);
  if (beside_ == 1 || !Warns()) isRight_ = turn > 0;
  if (Warns()) beside_ = 1;
  const float aside = Mathf::Min(std::abs(turn) / view.horizontalFov, 1.f);
  const Vector2 spot((1 + (isRight_ ? aside : -aside)) * view.area.x * 0.5f, 0);
  const float rim = static_cast<float>(before + after) * kWide / 2 * scale_;  // all have room
  const float middle = Mathf::Clamp(spot.x, rim, Mathf::Max(view.area.x - rim, rim));
  return spot + MoveAside({middle - spot.x + Beside(), 0});
}

void OffscreenIndicatorEntry::ShowArrows(const IndicatorView& view) const {
  const auto settings = HudIndicatorSettings::Instance();
  const Vector3 position = stairs ? *stairs : (wayOut ? wayOut : target->transform)->Position();
  float least = -settings->heightThreshold, most = settings->heightThreshold;
  float height = position.y - PlayerCharacter::Instance()->transform->Position().y;
  if (settings->arrowsFromView) {
    height = view.camera->WorldToViewportPoint(position).y;
    least = 0;
    most = 1;
  }
  if (height < least)
    element->ShowBelow();
  else if (height > most)
    element->ShowAbove();
  else
    element->HideArrows();
}

void OffscreenIndicatorEntry::PointOut(const IndicatorView& view) const {
  const Vector2 way = Vector2::Scale(spot_ - view.ellipse.centre, view.area);
  element->Point(isAtRim_, std::atan2(way.y, way.x) * Mathf::kRad2Deg);
}

// ---- How it looks ------------------------------------------------------------------------------

bool OffscreenIndicatorEntry::Fade(bool shown) {
  constexpr float kTime = 0.2f, kLinger = 0.8f;  // seconds
  constexpr float kAimed = 0.15f;                // of the picture, from its middle
  constexpr float kClose = 12;                   // metres
  if (shown) {
    neededTime_ = Time::time;
    ledHim_ = isAtRim_;
  }
  // A mark that stays would lie on the eye that he aims at, once he has turned to it, or as it
  // comes out of cover right before him. No pillar hides a great machine for long either.
  const bool isFound =
      ledHim_ ? Vector2::Distance(spot_, {0.5f, 0.5f}) < kAimed : Distance() < kClose;
  const bool isGreat = target->body && target->body->kind == BodyKind::GreatMachine;
  shown |= !isFound && !isGreat && presence_ > 0 && Time::time < neededTime_ + kLinger;
  presence_ = Mathf::MoveTowards(presence_, shown ? 1 : 0, Time::deltaTime / kTime);
  return presence_ > 0;
}

void OffscreenIndicatorEntry::ShowAt(Vector2 place) {
  element->gameObject->SetActive(true);
  RectTransform::Of(*element)->SetAnchoredPosition(place);
  UpdateColour();
  element->Show(HudIndicatorSettings::Instance()->reshownAlpha);
  constexpr float kPace = 3;  // a second; whether he fights changes at once
  const bool wasSeen = element->group && (element->group->Alpha() > 0 || beside_ < 1);
  const float step = wasSeen ? kPace * Time::unscaledDeltaTime : Mathf::kInfinity;
  strength_ = Mathf::MoveTowards(strength_, Strength(), step);
  UpdateScale(step);
  if (element->group) element->group->SetAlpha(presence_ * strength_ * beside_);
}

void OffscreenIndicatorEntry::Hide() {
  if (!element || !element->gameObject->activeSelf()) return;
  element->Hide();
  element->gameObject->SetActive(false);
}

float OffscreenIndicatorEntry::Distance() const {
  return Vector3::Distance(target->transform->Position(),
                           PlayerCharacter::Instance()->transform->Position());
}

bool OffscreenIndicatorEntry::Fights() const {
  constexpr float kCalm = 1.5f;  // seconds
  return target->IsFighting() || Time::time < foughtTime + kCalm;
}

bool OffscreenIndicatorEntry::Warns() const {
  constexpr float kBlink = 0.25f;  // seconds that the shortest warning is seen
  return Time::time < warnedTime + kBlink;
}

/// It fights the player, or is the next to be found.
bool OffscreenIndicatorEntry::IsClear() const { return sought || Fights(); }

/// What he need not look for is faint, and near ones are told from far ones at a glance.
float OffscreenIndicatorEntry::Strength() const {
  constexpr float kFaint = 0.6f;
  const auto settings = HudIndicatorSettings::Instance();
  if (IsClear()) return 1;
  return kFaint *
         Mathf::Lerp(1, settings->farAlpha, Mathf::Clamp01(Distance() / settings->fadeDistance));
}

void OffscreenIndicatorEntry::UpdateScale(float step) {
  const auto settings = HudIndicatorSettings::Instance();
  float scale = settings->BaseScale();
  if (settings->distanceScaling) {
    const float near = settings->scaleDistance / Mathf::Max(Distance(), 0.001f);
    constexpr float kSought = 0.7f, kAside = 0.7f;  // the smallest of those, the largest of others
    const float least = sought ? kSought : settings->minScale;
    const float most = IsClear() ? scale : std::max(kAside, settings->minScale);
    scale = Mathf::Max(Mathf::Min(near, most), least) * HudIndicatorSettings::ScaleFactor();
  }
  scale_ = Mathf::MoveTowards(scale_, scale, step);
  element->transform->SetLocalScale({scale_, scale_, 1});
}

void OffscreenIndicatorEntry::UpdateColour() {
  const auto settings = HudIndicatorSettings::Instance();
  const bool hasEyes = target->body && target->body->tracker;
  if (settings->engagedColours && target->Warns()) warnedTime = Time::time;
  if (Warns())
    element->SetWarning();
  else if (hasEyes && settings->idleColours && !sought && !target->IsAwake())
    element->SetIdle();
  else if (hasEyes && settings->engagedColours && target->IsFighting())
    element->SetEngaged();
  else
    element->SetNormal();
}

// ---- Frames ------------------------------------------------------------------------------------

/// Without any given, one frame goes round all that is seen of it.
void OffscreenIndicatorEntry::GatherFramed() {
  const bool isSame = given_ == target->renderers;
  if (isSame && (!given_.empty() || Time::time < nextGathering_)) return;
  constexpr float kInterval = 1;  // seconds; it may lose parts, or get some
  nextGathering_ = Time::time + kInterval;
  given_ = target->renderers;
  if (!given_.empty()) {
    framed_.clear();
    for (std::size_t i = 0; i < given_.size(); ++i)
      framed_.push_back({.parts = {given_[i]}, .anchor = target->GetAnchor(i)});
    return;
  }
  framed_.resize(1);
  framed_[0].parts.clear();
  framed_[0].anchor = target->anchor ? target->anchor : target->MarkerTransform();
  const Ref<Transform> root = target->body ? target->body->GetVisualRoot() : target->transform;
  for (const Ref<Renderer>& part : root->GetComponentsInChildren<Renderer>())
    if (dynamic_cast<MeshRenderer*>(part.Get()) || dynamic_cast<SkinnedMeshRenderer*>(part.Get()))
      framed_[0].parts.push_back(part);
}

void OffscreenIndicatorEntry::DrawBoxes(const IndicatorView& view) {
  if (!HudIndicatorSettings::Instance()->drawBoxes || !view.lines) return;
  GatherFramed();
  const bool isMuted =
      !target->IsAlive() || !HudIndicatorSettings::HasColouredBoxes() || target->IsTargetActive();
  if (target->pulse)
    target->pulseValue = std::sin(Time::time * target->pulseFrequency) * target->pulseAmplitude;
  for (Framed& framed : framed_) {
    Bounds bounds;
    int parts = 0;
    for (const Renderer& part : Alive(framed.parts))
      if (part.isActiveAndEnabled())
        parts++ == 0 ? void(bounds = part.bounds()) : bounds.Encapsulate(part.bounds());
    if (parts == 0 || !view.ellipse.Contains(view.camera->WorldToViewportPoint(bounds.center))) {
      framed.extents = {};  // the next frame grows from a point
      continue;
    }
    const Vector3 looked = framed.anchor ? framed.anchor->Position() : bounds.center;
    const bool isCovered = !isMuted && IsCovered(view, looked, framed.sight);
    DrawBox(view, framed, bounds, isMuted || isCovered,
            target->boxSize + (isMuted ? 0 : target->pulseValue));
  }
}

/// In pixels from the lower left.
Rect OffscreenIndicatorEntry::ScreenRectOfBounds(const Camera& camera, Framed& framed,
                                                 const Bounds& bounds, float scale) {
  constexpr float kRate = 60;  // frames a second for which it is set
  const float left = std::pow(1 - HudIndicatorSettings::Instance()->extentSmoothing,
                              kRate * Time::unscaledDeltaTime);
  Vector3& extents = framed.extents;
  extents = Vector3::Lerp(bounds.extents * scale, extents, left);
  Vector2 least(Mathf::kInfinity, Mathf::kInfinity), most = -least;
  const Bounds box(bounds.center, extents * 2);
  for (int corner = 0; corner < 8; ++corner) {
    const Vector3 at = camera.WorldToScreenPoint(box.Corner(corner));
    if (at.z <= 0) return {};  // he stands in it
    least = {Mathf::Min(least.x, at.x), Mathf::Min(least.y, at.y)};
    most = {Mathf::Max(most.x, at.x), Mathf::Max(most.y, at.y)};
  }
  return {least, most - least};
}

void OffscreenIndicatorEntry::DrawBox(const IndicatorView& view, Framed& framed,
                                      const Bounds& bounds, bool muted, float size) const {
  const auto settings = HudIndicatorSettings::Instance();
  const StunnableBody* body = target->body.Get();
  const float scale = (muted ? settings->mutedBoundsScale : settings->boundsScale) * size;
  const Rect rect = ScreenRectOfBounds(*view.camera, framed, bounds, scale);
  if (rect.width <= 0) return;
  Color colour = muted ? settings->mutedColour : settings->ColourForBody(body);
  colour.a *= Strength();
  const bool isThick = settings->DrawFullBox(body);
  const Vector2 screen(static_cast<float>(view.camera->pixelWidth()),
                       static_cast<float>(view.camera->pixelHeight()));
  const auto part = [&](Vector2 point) { return Vector2(point.x / screen.x, point.y / screen.y); };
  const auto drawCorner = [&](Vector2 from, Vector2 corner, Vector2 to) {
    view.lines->AddCorner(part(from), part(corner), part(to), colour, isThick);
  };
  const float longest = settings->maxBracketLength * HudIndicatorSettings::PixelSize(screen.y);
  const float arm = Mathf::Min(Mathf::Min(rect.width, rect.height) / 3, longest);
  const Vector2 corners[] = {
      rect.Min(), {rect.x, rect.Max().y}, rect.Max(), {rect.Max().x, rect.y}};
  for (int i = 0; i < 4; ++i) {
    const Vector2 corner = corners[i], next = corners[(i + 1) % 4], last = corners[(i + 3) % 4];
    const Vector2 ahead = corner + (next - corner).Normalized() * arm;
    const Vector2 back = corner + (last - corner).Normalized() * arm;
    switch (settings->boxStyle) {
      case IndicatorBoxStyle::Corners:
        drawCorner(back, corner, ahead);
        break;
      case IndicatorBoxStyle::Diagonals:
        isThick ? view.lines->AddThickLine(part(back), part(ahead), colour)
                : view.lines->AddLine(part(back), part(ahead), colour);
        break;
      case IndicatorBoxStyle::Frame:
        drawCorner((last + corner) / 2, corner, (corner + next) / 2);
    }
  }
}

}  // namespace halvorn
