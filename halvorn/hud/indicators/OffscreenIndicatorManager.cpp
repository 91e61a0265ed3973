#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "engine/base/AtStart.h"
#include "engine/base/Scratch.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/WayUp.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/hud/indicators/HudIndicatorSettings.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/ScreenLineDrawer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/MainCameraHolder.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/devices/InteractableDevice.h"

namespace halvorn {

DESCRIBE(OffscreenIndicatorManager,
         FIELDS(canvasGroup, edgeArea, compassBar, elementPrefab, frame, iconBaseSize, lastMachines,
                crosshairRadius, keptFree),
         MUST_HAVE(canvasGroup, edgeArea, compassBar, elementPrefab))

constexpr float kPeak = 1.2f;  ///< of the ellipse while it pulses
constexpr float kMark = 32;    ///< canvas units: half of a mark of the usual size

/// The same of the largest that there are now.
static float HalfOfLargest() {
  return kMark * HudIndicatorSettings::Instance()->BaseScale() *
         HudIndicatorSettings::ScaleFactor();
}

/// When his eye is where he sees from; before, marks would leap by each step of his body.
AT_START(Frame::On(Frame::kAudio, [] {
  const auto marks = OffscreenIndicatorManager::Instance();
  if (marks && marks->isActiveAndEnabled()) marks->Follow();
}));

void OffscreenIndicatorManager::Follow() {
  const IndicatorMode mode = HudIndicatorSettings::Mode();
  if (std::exchange(appliedMode_, mode) != mode) ApplyMode(mode);
  if (mode == IndicatorMode::Off || !PlayerCharacter::Instance() || !*MainCameraHolder::MainCamera)
    return;
  FollowPlayer();
  FindTakenPlaces();
  if (mode == IndicatorMode::Compass) FitCompass();
  GatherTargets();
  GatherLeaving();
  const IndicatorView view = View(mode);
  DrawFrame(view.ellipse);
  ShowMarks(view, mode);
  if (mode == IndicatorMode::Compass) FadeCompass();
  DropStaleEntries();
  SortMarks();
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
  const bool isOver = player.runMode && LevelManager::IsLevelOver();  // nothing is to be found
  const bool isHidden = isOut || player.IsDead() || isOver;
  if (std::exchange(hidden_, isHidden) == isHidden) return;
  StopCoroutine(fade_);
  fade_ = TweenUtility::FadeCanvasGroup(this, canvasGroup, 0.3f, isHidden ? 0 : 1);
}

void OffscreenIndicatorManager::UseFullLayout() { isInset_ = false; }
void OffscreenIndicatorManager::UseInsetLayout() { isInset_ = true; }

IndicatorEllipse OffscreenIndicatorManager::Ellipse() const {
  const auto settings = HudIndicatorSettings::Instance();
  const Vector2 size = (isInset_ ? settings->insetEllipseSize : settings->fullEllipseSize) * scale_;
  const Vector2 offset = isInset_ ? settings->ellipseCentreOffset : Vector2::Zero;
  // Large ones would leave the screen, all the more in a large display.
  const Vector2 area = RectTransform::Of(*edgeArea)->Size();
  constexpr float kBeak = 1.55f;  // halves of a mark from its middle to its beak's end
  const auto fit = [most = HalfOfLargest() * kBeak](float size, float offset, float area) {
    constexpr float kLeast = 0.1f;  // of the screen
    return Mathf::Clamp(1 - 2 * (most / area + std::abs(offset)), kLeast, size);
  };
  return {Vector2(0.5f, 0.5f) + offset,
          {fit(size.x, offset.x, area.x), fit(size.y, offset.y, area.y)},
          settings->ellipseExponent};
}

/// Seen while it widens.
void OffscreenIndicatorManager::DrawFrame(const IndicatorEllipse& ellipse) const {
  if (!frame) return;
  const auto settings = HudIndicatorSettings::Instance();
  frame->SetEnabled(isInset_ && scale_ > 1 && settings->frameSprite);
  if (!frame->enabled()) return;
  frame->sprite = settings->frameSprite;
  const Color colour = settings->idleColour;
  frame->color = colour.WithAlpha(colour.a * (scale_ - 1) / (kPeak - 1));
  const Ref<RectTransform> rectangle = RectTransform::Of(*frame);
  rectangle->SetAnchorMin(ellipse.centre - ellipse.size / 2);
  rectangle->SetAnchorMax(ellipse.centre + ellipse.size / 2);
}

/// Panels and lists change slowly.
void OffscreenIndicatorManager::FindTakenPlaces() {
  constexpr double kInterval = 0.25;  // seconds
  constexpr float kGap = 8;           // canvas units between marks and plates
  if (Time::unscaledTime < nextSurvey_) return;
  nextSurvey_ = Time::unscaledTime + kInterval;
  taken_.clear();
  const Vector2 screen(static_cast<float>(Screen::width()), static_cast<float>(Screen::height()));
  const float around = kGap + HalfOfLargest();
  const auto take = [&](const RectTransform& panel) {
    const auto group = panel.GetComponent<CanvasGroup>();
    if (!panel.gameObject->activeSelf() || (group && group->Alpha() == 0)) return;
    const auto corners = panel.WorldCorners();
    const Vector2 size = Vector2(corners[2]) - Vector2(corners[0]);
    if (size.x <= 0 || size.y <= 0) return;
    const float unit = size.y / panel.Height(), room = around * unit;  // pixels
    taken_.push_back({(corners[0].x - room) / screen.x, (corners[0].y - room) / screen.y,
                      (size.x + 2 * room) / screen.x, (size.y + 2 * room) / screen.y});
  };
  for (const RectTransform& kept : Alive(keptFree)) {
    if (!kept.gameObject->activeInHierarchy()) continue;
    if (kept.GetComponent<Graphic>()) {
      take(kept);
      continue;
    }
    for (Transform* child : kept.Children())
      if (const RectTransform* panel = RectTransform::Of(child)) take(*panel);
  }
}

/// Lists beside the compass would cover the marks at its ends, so it stops before them; and what
/// stands above it would cover large ones, so it hangs lower.
void OffscreenIndicatorManager::FitCompass() {
  const Ref<RectTransform> bar = RectTransform::Of(*compassBar);
  if (widestCompass_ == 0) {
    widestCompass_ = bar->Width();
    compassHeight_ = bar->AnchoredPosition().y;
    compassOpacity_ = compassBar->color.a;
  }
  const float larger = Mathf::Max(HudIndicatorSettings::ScaleFactor() - 1, 0.f);
  bar->SetAnchoredPosition({bar->AnchoredPosition().x, compassHeight_ - kMark * larger});
  const auto corners = bar->WorldCorners();
  const float height = Mathf::Lerp(corners[0].y, corners[2].y, 0.5f) / Screen::height();
  float half = 0.5f;  // of the picture
  for (const Rect& plate : taken_) {
    const float from = plate.x - 0.5f, to = plate.Max().x - 0.5f;
    if (height > plate.y && height < plate.Max().y && from * to > 0)
      half = Mathf::Min(half, std::min(std::abs(from), std::abs(to)));
  }
  const float unit = (corners[2].x - corners[0].x) / bar->Width();  // pixels
  const float room = 2 * half * Screen::width() / unit;
  constexpr float kLeast = 300, kPace = 600;  // canvas units, and how many a second
  bar->SetSize(Axis::Horizontal,
               Mathf::MoveTowards(bar->Width(), std::clamp(room, kLeast, widestCompass_),
                                  Time::unscaledDeltaTime * kPace));
}

/// A line without marks tells nothing.
void OffscreenIndicatorManager::FadeCompass() const {
  constexpr float kTime = 0.3f;  // seconds
  const bool hasMarks = std::ranges::any_of(entries_, [](const auto& it) { return it->IsSeen(); });
  float& opacity = compassBar->color.a;
  opacity = Mathf::MoveTowards(opacity, hasMarks ? compassOpacity_ : 0,
                               compassOpacity_ * Time::unscaledDeltaTime / kTime);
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
          2 * std::atan(halfHeight * camera->aspect()) * Mathf::kRad2Deg,
          taken_,
          crosshairRadius};
}

void OffscreenIndicatorManager::Pulse(float growTime, float holdTime, float shrinkTime) {
  if (!gameObject->activeInHierarchy()) return;  // nobody sees the marks
  StopCoroutine(pulse_);
  pulse_ = StartCoroutine(PulseRoutine(growTime, holdTime, shrinkTime));
}

Routine OffscreenIndicatorManager::PulseRoutine(float growTime, float holdTime, float shrinkTime) {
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

static bool Fights(const IndicatorTarget& target) {
  return target.entry ? target.entry->Fights() : target.IsFighting();
}

void OffscreenIndicatorManager::GatherTargets() {
  targets_.clear();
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
  if (!player.runMode) return;  // the base may stand in a hall of the level that he has left
  if (area)
    for (const StunnableBody& body : Alive(area->bodies)) AddBody(body);
  const auto level = LevelManager::Instance();
  if (!level || !LevelManager::CanAct()) return;
  areFew_ = level->MachinesLeft() <= lastMachines;
  for (const TargetTracker& tracker : Alive(level->trackers)) {
    const auto& body = tracker.ownBody;
    if (!body || !body->indicatorAnchor) continue;
    if (areFew_ || Fights(*body->indicatorAnchor)) AddBody(*body);
  }
  ShowTheWayOn();
}

/// Whether it must be beaten.
static bool Counts(const TargetTracker* tracker) { return tracker && tracker->trackerKind <= 1; }

/// Whether it is what he looks for now: first of all, what he can walk to. At the base nothing else
/// has a mark.
bool OffscreenIndicatorManager::IsSought(const IndicatorTarget& target) const {
  if (!PlayerCharacter::Instance()->runMode) return true;
  if (!target.body || target.body == next_) return bool(target.body);
  return areFew_ && Counts(target.body->tracker.Get()) &&
         (!staysInside_ || ways_.LeadTo(target.body));
}

/// Asked anew: since the last frame he may have gone through one.
Ref<Transform> OffscreenIndicatorManager::WayOn() const {
  if (!next_ || !next_->indicatorAnchor) return nullptr;
  const auto& mark = next_->indicatorAnchor->entry;
  const Ref<Transform> last = mark ? mark->wayOut : nullptr;
  WaysOn ways;
  ways.Find(*PlayerCharacter::Instance(), last);
  return ways.To(next_, last);
}

/// While nobody fights him, the nearest machine shows where to go; one of his hall, if there is
/// any, and else one that he can walk to.
void OffscreenIndicatorManager::ShowTheWayOn() {
  const bool isLed = next_ && next_->indicatorAnchor && next_->indicatorAnchor->entry;
  ways_.Find(*PlayerCharacter::Instance(), isLed ? next_->indicatorAnchor->entry->wayOut : nullptr);
  // A great machine that wakes before him has no mark yet, but he needs none to another one.
  const auto fights = [](const Ref<TargetTracker>& tracker) {
    const auto body = Counts(tracker.Get()) ? tracker->ownBody : nullptr;
    return body && body->indicatorAnchor && Fights(*body->indicatorAnchor);
  };
  if (std::ranges::any_of(LevelManager::Instance()->trackers, fights)) {
    next_ = {};
    return;
  }
  Scratch<std::vector<Ref<StunnableBody>>> machines;
  for (const IndicatorTarget* target : targets_)
    if (target->body && Counts(target->body->tracker.Get())) machines->push_back(target->body);
  const bool isAnyHere = !machines->empty();
  if (!isAnyHere)
    for (const TargetTracker& tracker : Alive(LevelManager::Instance()->trackers))
      if (Counts(&tracker) && !(tracker.ownBody && HeldPhysicsObject::IsInHand(*tracker.ownBody)))
        machines->push_back(tracker.ownBody);
  const auto isInReach = [&](const auto& machine) { return ways_.LeadTo(machine); };
  staysInside_ = std::ranges::any_of(*machines, isInReach);
  if (staysInside_) std::erase_if(*machines, std::not_fn(isInReach));
  if (!next_ || !next_->IsAlive() || !std::ranges::count(*machines, next_))
    next_ = ways_.Nearest(*machines);
  if (next_ && !isAnyHere) AddBody(*next_);
}

/// Marks of machines in other halls don't point through walls, but stand at the way there; unless
/// one fights him. Whoever stands between two ways sees the mark stay where it is.
Ref<Transform> OffscreenIndicatorManager::WayTo(const OffscreenIndicatorEntry& entry) const {
  if (!PlayerCharacter::Instance()->runMode || !entry.sought || entry.Fights()) return nullptr;
  return ways_.To(entry.target->body, entry.wayOut);
}

/// To the foot of the stairs, if there are any. While those are looked for it stays where it was,
/// or it would leap up to the door first; and a new one waits. Whether it can be seen.
bool OffscreenIndicatorManager::Lead(OffscreenIndicatorEntry& entry) const {
  constexpr float kAbove = 1.5f;  // metres
  const Ref<Transform> wayOut = WayTo(entry);
  const auto door = wayOut ? wayOut->GetComponent<InteractableDevice>() : nullptr;
  const WayUp* stairs = door ? &WayUp::To(*door) : nullptr;
  if (stairs && stairs->IsUnknown()) return entry.IsSeen();
  const Vector3* foot = stairs ? stairs->Foot() : nullptr;
  entry.wayOut = wayOut;
  entry.stairs = foot ? std::optional(*foot + Vector3::Up * kAbove) : std::nullopt;
  return true;
}

/// Who walks along the border of two rooms sees no mark go out that comes back at once.
void OffscreenIndicatorManager::GatherLeaving() {
  staying_ = targets_.size();
  if (hidden_) return;
  for (const auto& entry : entries_)
    if (entry->target && entry->IsSeen() && entry->target->IsAlive()) AddTarget(*entry->target);
}

/// Great machines get their marks when they awaken, and aren't there while their hall sleeps; but
/// whoever has to find one needs its mark before.
bool OffscreenIndicatorManager::LeadsToSleeper(const IndicatorTarget& target) const {
  return target.body && target.body->kind == BodyKind::GreatMachine && target.IsAlive() &&
         !target.IsAwake() && IsSought(target);
}

void OffscreenIndicatorManager::AddBody(const StunnableBody& body) {
  const auto& target = body.indicatorAnchor;
  if (target && (body.isActiveAndEnabled() || LeadsToSleeper(*target)) && body.IsAlive() &&
      HudIndicatorSettings::Instance()->ShowBodyKind(body))
    AddTarget(*target);
}

void OffscreenIndicatorManager::AddTarget(IndicatorTarget& target) {
  if (target.hidden && !LeadsToSleeper(target)) return;
  if (!std::ranges::count(targets_, &target)) targets_.push_back(&target);
}

/// Marks that lead to one way stand side by side there, or only the nearest could be read.
void OffscreenIndicatorManager::LineUp(OffscreenIndicatorEntry& entry) const {
  entry.before = entry.after = 0;
  bool isBefore = true;
  for (std::size_t i = 0; i < staying_ && entry.wayOut; ++i) {
    const auto& other = targets_[i]->entry;
    if (other.Get() == &entry)
      isBefore = false;
    else if (other && other->wayOut == entry.wayOut)
      ++(isBefore ? entry.before : entry.after);
  }
}

void OffscreenIndicatorManager::ShowMarks(const IndicatorView& view, IndicatorMode mode) {
  const bool isAtEdge = mode == IndicatorMode::Edge;
  for (std::size_t i = 0; i < targets_.size(); ++i) {
    OffscreenIndicatorEntry& entry = EntryOf(*targets_[i]);
    entry.sought = IsSought(*targets_[i]);
    if (targets_[i]->IsFighting()) entry.foughtTime = Time::time;
    const bool stays = i < staying_ && Lead(entry);  // else it would leap as it fades
    if (isAtEdge && stays) entry.DrawBoxes(view);
    if (stays) LineUp(entry);
    Vector2 place = isAtEdge ? Vector2() : entry.PlaceOnCompass(view);
    const bool isShown = !isAtEdge || entry.FindPlaceAtEdge(view, place);
    if (!entry.Fade(isShown && stays)) {
      entry.Hide();
      continue;
    }
    if (!entry.element) CreateElement(entry, mode);
    entry.ShowAt(place);
    isAtEdge ? entry.PointOut(view) : entry.ShowArrows(view);
  }
  if (!isAtEdge) return;
  Scratch<std::vector<OffscreenIndicatorEntry*>> atRim;
  for (const auto& entry : entries_)
    if (entry->StandsAtRim()) atRim->push_back(entry.get());
  OffscreenIndicatorEntry::KeepApart(*atRim);
}

/// The nearest ones lie on top, and above these who is about to strike: the ends of a compass hold
/// all that are behind him.
void OffscreenIndicatorManager::SortMarks() {
  const Vector3 player = PlayerCharacter::Instance()->transform->Position();
  std::ranges::sort(entries_, std::greater(), [&](const auto& entry) {
    constexpr float kPeace = 1000;  // metres that those seem further off who fight nobody
    const float distance = Vector3::Distance(entry->target->transform->Position(), player);
    return distance + (entry->Warns() ? -kPeace : entry->Fights() ? 0 : kPeace);
  });
  int below = -1;
  for (const auto& entry : entries_) {
    if (!entry->element) continue;
    if (entry->element->transform->SiblingIndex() < below)
      entry->element->transform->SetAsLastSibling();
    below = entry->element->transform->SiblingIndex();
  }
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
    if (isStale && entry->element) entry->element->Leave();
    return isStale;
  });
}

}  // namespace halvorn
