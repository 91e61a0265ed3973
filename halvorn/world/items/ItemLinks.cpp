/*
 * Ties items of a level to others in two ways: a tether set claims up to two of them, and a beam
 * links one item or a group. Both choose from a shuffled copy of the level's items and draw
 * through ItemLine. Each tries to fill up in Start and again on LevelReady, so filling must do
 * nothing once enough is linked. Targets carry the claim themselves, by tetherSet or an attached
 * object, and Release takes it back, at the latest from OnDestroy.
 */
#include "halvorn/world/items/ItemLinks.h"

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/effects/movers/SimpleRotator.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonMotor.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/LevelPrefabSettings.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"
#include "halvorn/util/ListUtility.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(TetherLineSet, FIELDS(lineColour, threadPrefab), NEEDS(WorldItem))
DESCRIBE(TrackingBeamProp,
         FIELDS(lineColour, linkPrefab, head, farTurnStep, nearTurnStep, nearDistance, farDistance),
         CALLS(SetFrozen))

static std::vector<Ref<WorldItem>> ShuffledItems() {
  // A copy, so erasing and shuffling leave the level's own list alone. Empty without a level.
  const auto level = LevelManager::Instance();
  auto items = level ? level->worldItems : std::vector<Ref<WorldItem>>();
  std::erase(items, nullptr);
  ListUtility::Shuffle(items);
  return items;
}

// ---- Lines -------------------------------------------------------------------------------------

Ref<LineRenderer> ItemLine::Spawn(Ref<Transform> parent, Color colour) {
  const auto object = Object::Instantiate(LevelPrefabSettings::Instance()->linePrefab, parent);
  const auto line = object ? object->GetComponent<LineRenderer>() : nullptr;
  if (line) line->startColor = line->endColor = colour;
  return line;
}

/// Over what is seen of it.
static Vector3 PlaceOf(const WorldItem& item) {
  Vector3 place = item.transform->Position();
  if (!item.containerSwitch) return place;
  const Vector3 seen = item.containerSwitch->GetAimTransform()->Position();
  return {seen.x, place.y, seen.z};
}

void ItemLine::Place(LineRenderer& line, const WorldItem& from, const WorldItem& to) {
  Place(line, PlaceOf(from), PlaceOf(to));
}

void ItemLine::Place(LineRenderer& line, Vector3 from, Vector3 to) {
  // Both ends get the mean height plus an offset, which keeps the line level: items at 2 and 6 are
  // both drawn at 4 plus propsValueA.
  from.y = to.y = (from.y + to.y) / 2 + GameSettings::Props().propsValueA;
  line.SetPositions({from, to});
}

// ---- Tethers -----------------------------------------------------------------------------------

void TetherLineSet::Start() {
  ownItem_ = GetComponent<WorldItem>();
  LevelManager::LevelReady.AddListener(Bind<&TetherLineSet::FillUp>(this));
  FillUp();
}

/// The others may not be there yet.
void TetherLineSet::FillUp() {
  constexpr int kTethers = 2;
  // A free Objective gets the first tether; the loop then fills up to two from a wider choice.
  // Called again with one tether it adds one more, with two it does nothing.
  if (tethers_.empty()) Link(true);  // some levels are about a great machine alone
  for (int i = TetherCount(); i < kTethers; ++i) Link(false);
}

// Adds at most one tether, to the first fitting item in random order. An item whose tetherSet is
// filled is passed over, so no target is tied twice. If nothing fits, the set stays short until
// the next call.
void TetherLineSet::Link(bool onlyKindZero) {
  for (const auto& item : ShuffledItems()) {
    const bool fits = item->kind == WorldItemKind::Objective ||
                      (!onlyKindZero && item->kind != WorldItemKind::Substitute &&
                       item->kind != WorldItemKind::Machine);
    if (!fits || item->tetherSet || item->IsCollected() || item == ownItem_) continue;
    item->tetherSet = this;
    tethers_.push_back({item, ItemLine::Spawn(transform, lineColour),
                        threadPrefab ? Instantiate(threadPrefab, item->Holder()) : nullptr});
    break;
  }
  UpdateLines();
}

// A target dropped here keeps its tetherSet, so the Link at the end can't choose the same item
// again.
void TetherLineSet::RemoveTarget(Ref<WorldItem> item) {
  const auto found = std::find_if(tethers_.begin(), tethers_.end(),
                                  [&](const Tether& tether) { return tether.target == item; });
  if (found != tethers_.end()) {
    if (found->line) Destroy(found->line->gameObject);
    Destroy(found->thread);
    tethers_.erase(found);
  }
  Link(false);
}

void TetherLineSet::UpdateLines() {
  for (const Tether& tether : tethers_)
    if (tether.line && tether.target && ownItem_)
      ItemLine::Place(*tether.line, *ownItem_, *tether.target);
}

void TetherLineSet::Release() {
  // Emptied before the loop, so a second Release, as from OnDestroy, can't clear a tetherSet that
  // another set has filled since.
  for (const Tether& tether : std::exchange(tethers_, {})) {
    if (tether.target) tether.target->tetherSet = nullptr;
    Destroy(tether.thread);
  }
}

// ---- Beam --------------------------------------------------------------------------------------

void TrackingBeamProp::Start() {
  ownItem_ = GetComponentInParent<WorldItem>();
  rotator_ = GetComponentInChildren<SimpleRotator>();
  if (rotator_) rotator_->DisableRotation();
  LevelManager::LevelReady.AddListener(Bind<&TrackingBeamProp::FillUp>(this));
  FillUp();
}

void TrackingBeamProp::FillUp() {
  // The second call is the fallback: it returns at once when the first has found an Objective.
  Link(true);
  Link(false);
}

/// The level asks for one of these to be the first, so it must not be protected.
static bool IsAskedForFirst(const WorldItem& item) {
  // Not checked for null: Link asks about items from ShuffledItems, which has none without a
  // level.
  const auto level = LevelManager::Instance();
  if (!level->levelChoice) return false;
  const auto& goals = level->levelChoice->modifiers;
  return std::any_of(goals.begin(), goals.end(), [&](const RunModifier& goal) {
    const auto* entry = dynamic_cast<const ContentEntryDefinition*>(goal.definition.Get());
    return entry && entry->mode == ContentEntryDefinition::First &&
           goal.pickedEntry.kind == item.kind;
  });
}

void TrackingBeamProp::Link(bool preferred) {
  if (!linkedItems_.empty()) return;
  const auto items = ShuffledItems();
  for (const auto& item : items) {
    // Two guards that protect each other could never be beaten.
    if (item->kind == WorldItemKind::BeamGuard || item->kind == WorldItemKind::Substitute) continue;
    if (item->HasLinkedObject() || item->IsCollected() || IsAskedForFirst(*item)) continue;
    // Whoever comes into the hall of a great machine is to fight it, not to wonder why it sleeps.
    if (item->IsGreatMachine()) continue;
    if (preferred && item->kind != WorldItemKind::Objective) continue;
    Attach(*item);
    // If the chosen item has waitForLastOfKind, the others with that flag are attached too, unless
    // linked already. The chosen one went in first, so it is linkedItems_[0], where the line ends.
    for (const auto& other : items)  // those that only count together
      if (item->waitForLastOfKind && other->waitForLastOfKind && !other->HasLinkedObject())
        Attach(*other);
    return UpdateBeamLines();
  }
}

void TrackingBeamProp::Attach(WorldItem& item) {
  linkedItems_.push_back(&item);
  item.AttachLinkedObject(this, linkPrefab);
}

void TrackingBeamProp::UpdateBeamLines() {
  if (linkedItems_.empty() || !linkedItems_[0] || !ownItem_) return;
  // Not on the body, or the map would only show it to who is in the same room.
  if (!line_) line_ = ItemLine::Spawn(ownItem_->transform, lineColour);
  if (line_) ItemLine::Place(*line_, *ownItem_, *linkedItems_[0]);
}

void TrackingBeamProp::Release() {
  if (!LevelManager::CanAct()) return;
  if (line_) Destroy(line_->gameObject);
  for (WorldItem& item : Alive(linkedItems_)) item.ReleaseLinkedObject();
  linkedItems_.clear();
}

void TrackingBeamProp::Update() {
  const auto player = PlayerCharacter::Instance();
  if (frozen_ || Time::timeScale == 0 || !head) return;
  if (!player || !player->IsInCurrentArea(gameObject)) {
    if (rotator_) rotator_->RotateStep();
    return;
  }
  Vector3 way = player->motor->SmoothPosition() - head->Position();
  // Keeps the head level; otherwise it would tilt towards a player at another height.
  way.y = 0;
  if (way == Vector3::Zero) return;
  // Blends the step by distance, then scales it from 1/60 s to this frame. With nearDistance 2,
  // farDistance 10 and the player 6 away, far is 0.5; steps of 0.4 near and 0.2 far give 0.3
  // degrees, which a frame of 1/30 s doubles to 0.6.
  const float far = Mathf::InverseLerp(nearDistance, farDistance, way.Magnitude());
  const float step = Mathf::Lerp(nearTurnStep, farTurnStep, far) * Time::deltaTime * 60;
  head->SetRotation(
      Quaternion::RotateTowards(head->Rotation(), Quaternion::LookRotation(way), step));
}

}  // namespace halvorn
