#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/ScreenLineDrawer.h"
#include "halvorn/level/rooms/RoomArea.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {

DESCRIBE(OffscreenIndicatorManager, FIELDS(canvasGroup, edgeArea, compassBar, elementPrefab,
                                           iconBaseSize, mostShown, lastMachines, crosshairRadius))

void OffscreenIndicatorManager::LateUpdate() {
  const IndicatorMode mode = HudIndicatorSettings::Mode();
  if (std::exchange(appliedMode_, mode) != mode) ApplyMode(mode);
  if (mode == IndicatorMode::Off || !PlayerCharacter::Instance() || !*MainCameraHolder::MainCamera)
    return;
  FollowPlayer();
  GatherTargets();
  ShowMarks(View(mode), mode);
  DropStaleEntries();
}

// ---- The whole ---------------------------------------------------------------------------------

/// Marks of the mode before hang on the wrong thing.
void OffscreenIndicatorManager::ApplyMode(IndicatorMode mode) {
  for (const auto& entry : entries_)
    if (entry->element) Destroy(entry->element->gameObject);
  entries_.clear();
  compassBar->gameObject->SetActive(mode == IndicatorMode::Compass);
  edgeArea->gameObject->SetActive(mode == IndicatorMode::Edge);
}

void OffscreenIndicatorManager::FollowPlayer() {
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const bool isOut = player.outOfPlay && HudIndicatorSettings::Instance()->hideInActiveState;
  const bool isHidden = isOut || player.IsDead();
  if (std::exchange(hidden_, isHidden) == isHidden) return;
  StopCoroutine(fade_);
  fade_ = TweenUtility::FadeCanvasGroup(this, canvasGroup, 0.3f, isHidden ? 0 : 1);
}

IndicatorEllipse OffscreenIndicatorManager::Ellipse() const {
  const auto settings = HudIndicatorSettings::Instance();
  constexpr float kMost = 0.96f;  // of the screen; they would leave it
  const Vector2 size = settings->ellipseSize * scale_;
  return {Vector2(0.5f, 0.5f) + settings->ellipseCentreOffset,
          {std::min(size.x, kMost), std::min(size.y, kMost)},
          settings->ellipseExponent};
}

IndicatorView OffscreenIndicatorManager::View(IndicatorMode mode) const {
  const Ref<Camera>& camera = MainCameraHolder::MainCamera;
  const auto& area = mode == IndicatorMode::Edge ? edgeArea : compassBar;
  const float halfHeight = std::tan(camera->fieldOfView * Mathf::kDeg2Rad / 2);
  return {camera,
          camera->GetComponent<ScreenLineDrawer>(),
          Ellipse(),
          kSolidLayers,
          RectTransform::Of(*area)->Size(),
          2 * std::atan(halfHeight * camera->aspect()) * Mathf::kRad2Deg};
}

void OffscreenIndicatorManager::Pulse(float growTime, float holdTime, float shrinkTime) {
  StopCoroutine(pulse_);
  pulse_ = StartCoroutine(PulseRoutine(growTime, holdTime, shrinkTime));
}

Routine OffscreenIndicatorManager::PulseRoutine(float growTime, float holdTime, float shrinkTime) {
  constexpr float kPeak = 1.2f;
  const float from = scale_;
  for (float time = 0; time < growTime; time += Time::deltaTime) {
    scale_ = TweenUtility::EaseOutCubic(time, from, kPeak - from, growTime);
    co_await NextFrame();
  }
  if (holdTime > 0) co_await Seconds(holdTime);
  for (float time = 0; time < shrinkTime; time += Time::deltaTime) {
    scale_ = TweenUtility::EaseOutQuad(time, kPeak, 1 - kPeak, shrinkTime);
    co_await NextFrame();
  }
  scale_ = 1;
}

bool OffscreenIndicatorManager::IsOnScreen(Vector3 point, float margin) {
  const Ref<Camera>& camera = MainCameraHolder::MainCamera;
  if (!camera) return false;
  const Vector3 place = camera->WorldToViewportPoint(point);
  return place.z > 0 && place.x > margin && place.x < 1 - margin && place.y > 0 &&
         place.y < 1 - margin;
}

// ---- What is marked ----------------------------------------------------------------------------

void OffscreenIndicatorManager::GatherTargets() {
  candidates_.clear();
  if (hidden_) {
    for (const auto& entry : entries_)
      if (entry->target && entry->target->persistent) AddTarget(*entry->target);
    return;
  }
  const PlayerCharacter& player = *PlayerCharacter::Instance();
  const auto area = player.currentArea;
  for (IndicatorTarget& target : Alive(IndicatorTarget::FreeStanding())) {
    const bool isHere = player.runMode ? target.GetRoom() == area : target.persistent;
    if (isHere && HudIndicatorSettings::ShowStaticTarget(target)) AddTarget(target);
  }
  if (area)
    for (const StunnableBody& body : Alive(area->bodies)) AddBody(body);
  const auto level = LevelManager::Instance();
  if (!level || !LevelManager::CanAct()) return;
  const auto left = level->kindOneTrackers.size() + level->kindZeroTrackers.size();
  const bool areFew = left <= static_cast<std::size_t>(lastMachines);
  for (const TargetTracker& tracker : Alive(level->trackers)) {
    const auto& body = tracker.ownBody;
    if (!body || !body->indicatorAnchor) continue;
    if (areFew || body->indicatorAnchor->IsFighting()) AddBody(*body);
  }
}

void OffscreenIndicatorManager::AddBody(const StunnableBody& body) {
  const auto& target = body.indicatorAnchor;
  if (target && body.isActiveAndEnabled() && body.IsAlive() &&
      HudIndicatorSettings::Instance()->ShowBodyKind(body))
    AddTarget(*target);
}

void OffscreenIndicatorManager::AddTarget(IndicatorTarget& target) {
  if (target.hidden) return;
  const float distance = Vector3::Distance(target.transform->Position(),
                                           PlayerCharacter::Instance()->transform->Position());
  constexpr float kPeace = 1000;  // metres that one may be nearer who fights nobody
  candidates_.push_back({&target, target.IsFighting() ? distance : distance + kPeace});
}

void OffscreenIndicatorManager::ShowMarks(const IndicatorView& view, IndicatorMode mode) {
  std::ranges::sort(candidates_, {},
                    [](const Candidate& it) { return std::pair(it.urgency, it.target); });
  const auto doubles = std::ranges::unique(candidates_, {}, &Candidate::target);
  candidates_.erase(doubles.begin(), doubles.end());
  taken_.clear();
  for (const Candidate& candidate : candidates_) {
    OffscreenIndicatorEntry& entry = EntryOf(*candidate.target);
    const bool isAtEdge = mode == IndicatorMode::Edge;
    if (isAtEdge) entry.DrawBoxes(view);
    Vector2 place = isAtEdge ? Vector2() : entry.PlaceOnCompass(view);
    const bool isShown = static_cast<int>(taken_.size()) < mostShown &&
                         (!isAtEdge || entry.FindPlaceAtEdge(view, place)) &&
                         HasRoomFor(place, view, mode);
    if (!isShown) {
      entry.Hide();
      continue;
    }
    taken_.push_back(place);
    if (!entry.element) CreateElement(entry, mode);
    entry.ShowAt(place);
    isAtEdge ? entry.element->HideArrows() : entry.ShowArrows(view);
  }
}

/// Moves it off the crosshair. One mark tells of all that stand behind each other.
bool OffscreenIndicatorManager::HasRoomFor(Vector2& place, const IndicatorView& view,
                                           IndicatorMode mode) const {
  if (mode == IndicatorMode::Edge) {
    const Vector2 middle(view.area.x / 2, 0);
    Vector2 way = place - middle;
    if (way.Magnitude() < crosshairRadius) {
      way = way == Vector2::Zero ? Vector2::Up : way.Normalized();
      place = middle + way * crosshairRadius;
    }
  }
  constexpr float kDisc = 1.5f;  // as wide as so many icons
  const float size = iconBaseSize * kDisc * HudIndicatorSettings::ScaleFactor();
  return std::ranges::none_of(
      taken_, [&](Vector2 other) { return Vector2::Distance(other, place) < size; });
}

OffscreenIndicatorEntry& OffscreenIndicatorManager::EntryOf(IndicatorTarget& target) {
  if (!target.entry) {
    entries_.push_back(std::make_unique<OffscreenIndicatorEntry>());
    entries_.back()->target = &target;
    target.entry = entries_.back().get();
  }
  target.entry->lastFrame = Time::frameCount;
  return *target.entry;
}

void OffscreenIndicatorManager::CreateElement(OffscreenIndicatorEntry& entry,
                                              IndicatorMode mode) const {
  const auto& parent = mode == IndicatorMode::Edge ? edgeArea : compassBar;
  entry.element = Instantiate(elementPrefab, parent->transform);
  entry.element->SetName("Mark of " + entry.target->Name());
  const Ref<Image>& icon = entry.element->icon;
  icon->sprite = entry.target->Icon();
  RectTransform::Of(*icon)->SetSize(Vector2::One * (iconBaseSize * entry.target->iconScale));
}

/// Of those who have left, or are gone.
void OffscreenIndicatorManager::DropStaleEntries() {
  std::erase_if(entries_, [](const auto& entry) {
    const bool isStale = !entry->target || entry->lastFrame != Time::frameCount;
    if (isStale && entry->element) Destroy(entry->element->gameObject);
    return isStale;
  });
}

}  // namespace halvorn
