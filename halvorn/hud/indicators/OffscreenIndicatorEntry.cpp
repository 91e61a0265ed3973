#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"

#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Physics.h"
#include "engine/scene/GameObject.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/Layers.h"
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

/// What lies in between changes slowly.
bool OffscreenIndicatorEntry::IsCovered(const IndicatorView& view, Vector3 point) {
  if (Time::time < nextLook_) return covered_;
  constexpr float kInterval = 0.2f;  // seconds
  nextLook_ = Time::time + kInterval;
  const RaycastHit hit =
      Physics::Linecast(view.camera->transform->Position(), point, view.occlusionMask);
  covered_ = bool(hit);
  if (hit && HudIndicatorSettings::Instance()->logOccluders)
    Log::Info(Text(target->Name(), " is covered by ", hit.collider->Name()));
  return covered_;
}

bool OffscreenIndicatorEntry::FindPlaceAtEdge(const IndicatorView& view, Vector2& place) {
  const Vector3 point = target->MarkerTransform()->Position();
  const Vector3 seen = view.camera->WorldToViewportPoint(point);
  const bool isInside = view.ellipse.Contains(seen);
  if (isInside) {
    const OnScreenMarkers level = HudIndicatorSettings::Instance()->onScreenMarkerLevel;
    if (level == OnScreenMarkers::Never || target->markerKind == MarkerKind::OnlyOutside)
      return false;
    const bool isKept = level == OnScreenMarkers::Always ||
                        target->markerKind == MarkerKind::KeptInView ||
                        (level == OnScreenMarkers::KindOneOrCovered && IsCovered(view, point));
    if (!isKept) return false;
  }
  const Vector2 spot = isInside ? Vector2(seen.x, seen.y) : view.ellipse.BorderTowards(seen);
  place = Vector2::Scale(spot - Vector2(0, 0.5f), view.area);
  return true;
}

Vector2 OffscreenIndicatorEntry::PlaceOnCompass(const IndicatorView& view) const {
  const Vector3 ahead = view.camera->transform->Forward();
  const Vector3 way =
      target->transform->Position() - PlayerCharacter::Instance()->transform->Position();
  const float turn = Mathf::DeltaAngle(std::atan2(ahead.x, ahead.z) * Mathf::kRad2Deg,
                                       std::atan2(way.x, way.z) * Mathf::kRad2Deg);
  const float side = Mathf::Clamp(turn / view.horizontalFov, -1.0f, 1.0f);
  return {(side + 1) * view.area.x * 0.5f, 0};
}

void OffscreenIndicatorEntry::ShowArrows(const IndicatorView& view) const {
  const auto settings = HudIndicatorSettings::Instance();
  const Vector3 position = target->transform->Position();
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

// ---- How it looks ------------------------------------------------------------------------------

void OffscreenIndicatorEntry::ShowAt(Vector2 place) {
  element->gameObject->SetActive(true);
  RectTransform::Of(*element)->SetAnchoredPosition(place);
  UpdateScale();
  UpdateColour();
  element->Show(HudIndicatorSettings::Instance()->reshownAlpha);
}

void OffscreenIndicatorEntry::Hide() {
  if (!element || !element->gameObject->activeSelf()) return;
  element->Hide();
  element->gameObject->SetActive(false);
}

void OffscreenIndicatorEntry::UpdateScale() const {
  const auto settings = HudIndicatorSettings::Instance();
  float scale = settings->BaseScale();
  if (settings->distanceScaling) {
    const float distance = Vector3::Distance(target->transform->Position(),
                                             PlayerCharacter::Instance()->transform->Position());
    const float near = settings->scaleDistance / Mathf::Max(distance, 0.001f);
    scale = Mathf::Max(Mathf::Min(near, scale), settings->minScale) *
            HudIndicatorSettings::ScaleFactor();
  }
  element->transform->SetLocalScale({scale, scale, 1});
}

void OffscreenIndicatorEntry::UpdateColour() const {
  const auto settings = HudIndicatorSettings::Instance();
  const bool hasEyes = target->body && target->body->tracker;
  if (hasEyes && settings->idleColours && !target->IsAwake())
    element->SetIdle();
  else if (hasEyes && settings->engagedColours && target->IsFighting())
    element->SetEngaged();
  else
    element->SetNormal();
}

// ---- Frames ------------------------------------------------------------------------------------

void OffscreenIndicatorEntry::DrawBoxes(const IndicatorView& view) {
  if (!HudIndicatorSettings::Instance()->drawBoxes || !view.lines) return;
  const bool isMuted = !target->IsAlive() || !HudIndicatorSettings::HasColouredBoxes();
  const float pulse =
      target->pulse ? std::sin(Time::time * target->pulseFrequency) * target->pulseAmplitude : 0;
  for (std::size_t i = 0; i < target->renderers.size(); ++i) {
    const Ref<Renderer>& renderer = target->renderers[i];
    if (!renderer) continue;
    if (!view.ellipse.Contains(
            view.camera->WorldToViewportPoint(renderer->transform->Position()))) {
      extents_[renderer] = {};  // the next frame grows from a point
      continue;
    }
    const bool isCovered = isMuted || IsCovered(view, target->GetAnchor(i)->Position());
    DrawBox(view, *renderer, isCovered, target->boxSize + (isMuted ? 0 : pulse));
  }
}

/// In pixels from the lower left.
Rect OffscreenIndicatorEntry::ScreenRectOfBounds(const Camera& camera, const Renderer& renderer,
                                                 float scale) {
  const Bounds bounds = renderer.bounds();
  const Vector3 next = bounds.extents * scale;
  Vector3& extents = extents_.try_emplace(Ref(&renderer), next).first->second;
  extents = Vector3::Lerp(extents, next, HudIndicatorSettings::Instance()->extentSmoothing);
  Vector2 least(Mathf::kInfinity, Mathf::kInfinity), most = -least;
  for (int corner = 0; corner < 8; ++corner) {
    const Vector3 sides(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    const Vector3 at = camera.WorldToScreenPoint(bounds.center + Vector3::Scale(extents, sides));
    least = {Mathf::Min(least.x, at.x), Mathf::Min(least.y, at.y)};
    most = {Mathf::Max(most.x, at.x), Mathf::Max(most.y, at.y)};
  }
  return {least, most - least};
}

void OffscreenIndicatorEntry::DrawBox(const IndicatorView& view, const Renderer& renderer,
                                      bool muted, float size) {
  const auto settings = HudIndicatorSettings::Instance();
  const StunnableBody* body = target->body.Get();
  const float scale = (muted ? settings->mutedBoundsScale : settings->boundsScale) * size;
  const Rect rect = ScreenRectOfBounds(*view.camera, renderer, scale);
  const Color colour = muted ? settings->mutedColour : settings->ColourForBody(body);
  const bool isThick = settings->DrawFullBox(body);
  const Vector2 screen(static_cast<float>(view.camera->pixelWidth()),
                       static_cast<float>(view.camera->pixelHeight()));
  const auto draw = [&](Vector2 from, Vector2 to) {
    const auto part = [&](Vector2 point) {
      return Vector2(point.x / screen.x, point.y / screen.y);
    };
    isThick ? view.lines->AddThickLine(part(from), part(to), colour)
            : view.lines->AddLine(part(from), part(to), colour);
  };
  const float arm = Mathf::Min(Mathf::Min(rect.width, rect.height) / 3, settings->maxBracketLength);
  const Vector2 corners[] = {
      rect.Min(), {rect.x, rect.Max().y}, rect.Max(), {rect.Max().x, rect.y}};
  for (int i = 0; i < 4; ++i) {
    const Vector2 corner = corners[i], next = corners[(i + 1) % 4], last = corners[(i + 3) % 4];
    const Vector2 ahead = corner + (next - corner).Normalized() * arm;
    const Vector2 back = corner + (last - corner).Normalized() * arm;
    switch (settings->boxStyle) {
      case IndicatorBoxStyle::Corners:
        draw(corner, ahead);
        draw(corner, back);
        break;
      case IndicatorBoxStyle::Diagonals:
        draw(back, ahead);
        break;
      case IndicatorBoxStyle::Frame:
        draw(corner, next);
    }
  }
}

}  // namespace halvorn
