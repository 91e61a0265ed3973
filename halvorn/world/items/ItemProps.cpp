/*
 * Gives items three behaviours: covering the level's map, leaving a marker at a spot, and hopping
 * between places. The map cover is one shared SpriteEffect, so when an item is stunned, woken or
 * destroyed, its visibility is decided by whether any such item is still awake. Hopping runs on a
 * single timer that Update reads as waiting, shrinking, moving and growing. Stunning arrives
 * through SetStunned and holds back the next hop, but not one under way.
 */
#include "halvorn/world/items/ItemProps.h"

#include <algorithm>
#include <utility>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/movers/SimpleRotator.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/map/SpriteEffect.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/util/SharedHelpers.h"
#include "halvorn/util/objects/HierarchyUtility.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(SpriteEffectItem)
DESCRIBE(MarkerProp, FIELDS(markerPrefab), MUST_HAVE(markerPrefab))
DESCRIBE(HoppingProp, FIELDS(hopObject, hopPoints, hopInterval, scaleTime, hopSound, randomSpin),
         MUST_HAVE(hopObject, hopPoints))

// ---- Illusion ----------------------------------------------------------------------------------

void SpriteEffectItem::Update() {
  const auto level = LevelManager::Instance();
  if (started_ || !level || !level->IsBuilt()) return;
  // Set before the steps that can fail, so this setup is tried once per item.
  started_ = true;
  if (!SpriteEffect::Instance()) Instantiate(LevelPrefabSettings::Instance()->spriteEffectPrefab);
  turning_ = TurningParts(*this);
  const auto cover = SpriteEffect::Instance();
  if (!cover) return;
  cover->SetVisible(true);
  cover->BakeTexture();
}

/// Whether another one, or this, hides the map now.
bool SpriteEffectItem::IsAnyAwake() const {
  const auto level = LevelManager::Instance();
  // Counts this item too, so callers must set isStunned_ first. With two awake, stunning one keeps
  // the map covered; stunning the second uncovers it.
  return level &&
         std::ranges::any_of(level->ItemsOf(WorldItemKind::Illusion), [](const auto& item) {
           const auto veil = item ? item->template GetComponent<SpriteEffectItem>() : nullptr;
           return veil && !veil->isStunned_;
         });
}

void SpriteEffectItem::OnDestroy() {
  // The level may still list this item while it is being destroyed; marked as stunned, it no
  // longer counts.
  isStunned_ = true;
  const auto cover = SpriteEffect::Instance();
  if (cover && LevelManager::CanAct()) cover->SetVisible(IsAnyAwake());
}

void SpriteEffectItem::SetStunned(bool stunned) {
  isStunned_ = stunned;
  const auto cover = SpriteEffect::Instance();
  if (!cover) return;
  cover->SetVisible(IsAnyAwake());
  turning_.SetMoving(!stunned);
}

// ---- Marker ------------------------------------------------------------------------------------

Ref<GameObject> MarkerProp::PlaceMarker(Vector3 position) const {
  const auto marker = Instantiate(markerPrefab, position, Quaternion::Identity);
  // A copy of an inactive prefab would start inactive too.
  if (marker) marker->SetActive(true);
  FirstEncounterTracker::Mention(CaptionSettings::Instance()->itemMarked);
  return marker;
}

// ---- Hopping -----------------------------------------------------------------------------------

void HoppingProp::Start() {
  spinner_ = GetComponentInChildren<SimpleRotator>();
  // Null places must go before IsFree and the index below use the list.
  std::erase(hopPoints, nullptr);
  if (!hopObject || hopPoints.empty()) return;
  if (!IsFree(0)) ChoosePlace();
  hopObject->transform->SetPosition(hopPoints[pointIndex_]->Position());
}

/// Asked each time, as its level may have set it down somewhere else.
bool HoppingProp::IsFree(int place) const {
  constexpr float kSize = 0.5f;  // metres
  return !SceneObjectUtility::IsTaken(hopPoints[place]->Position(), kSize);
}

/// Another one, if there is any.
void HoppingProp::ChoosePlace() {
  std::vector<int> others;
  for (int place = 0; place < static_cast<int>(hopPoints.size()); ++place)
    if (place != pointIndex_ && IsFree(place)) others.push_back(place);
  // With no other place free the index stays, and it comes back where it was.
  if (!others.empty()) pointIndex_ = SharedHelpers::RandomElement(others);
}

void HoppingProp::SetStunned(bool stunned) {
  active_ = !stunned;
  if (spinner_) stunned ? spinner_->Stop() : spinner_->Resume();
}

void HoppingProp::Update() {
  const bool isHopping = hopTimer_ > hopInterval;  // it comes to an end, or it would stay small
  if ((!active_ && !isHopping) || !hopObject) return;
  hopTimer_ += Time::deltaTime;
  // With hopInterval 4 and scaleTime 0.3 it waits until the timer passes 4, shrinks until 4.3,
  // moves in the first frame from then on and grows until 4.6. moved_ is tested before the end, so
  // a long frame that jumps past 4.6 still makes the hop, and the next one finishes it.
  const float time = hopTimer_ - hopInterval;
  if (time <= 0) return;
  constexpr float kLeast = 0.01f;  // a body of no size at all can't be in the world
  float size = 1;
  if (time < scaleTime) {
    size = TweenUtility::EaseInBack(time, 1, -1, scaleTime);
  } else if (!std::exchange(moved_, true)) {
    Hop();
    size = 0;  // for a frame it is nowhere, or one would see it leap
  } else if (time >= 2 * scaleTime) {
    // size is still 1 here, so the last frame restores the full size exactly, wherever the easing
    // had got to.
    hopTimer_ = 0;
    moved_ = false;
  } else {
    size = TweenUtility::EaseOutBack(time - scaleTime, 0, 1, scaleTime);
  }
  HierarchyUtility::Resize(*hopObject->transform, std::max(size, kLeast), parts_);
}

/// With a single place it only comes back there.
void HoppingProp::Hop() {
  if (!hopPoints.empty()) {
    ChoosePlace();
    hopObject->transform->SetPosition(hopPoints[pointIndex_]->Position());
  }
  if (randomSpin && spinner_) {
    // Gives an axis in the x-y plane, at most 3 long.
    const Vector2 axis = Random::insideUnitCircle() * 3;
    spinner_->axis = {axis.x, axis.y, 0};
  }
  SoundEventManager::PostEvent(hopSound, gameObject);
}

}  // namespace halvorn
