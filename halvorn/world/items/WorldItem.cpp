/*
 * Runs an item from its entry in the level to its end, and keeps what is needed to bring it back.
 * Awake lists it in the level and builds its content; Update watches the bodies and calls Collect
 * when no independent one is left. Collect takes it off the lists, leaves a CollectedItemLink
 * behind, lets a substitute bring it back if there is one, and destroys it. LeaveLevel lets only
 * one ending through. The link carries prefab, place, spot and HUD icon, and Respawn hands them to
 * a new item.
 */
#include "halvorn/world/items/WorldItem.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Language.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/effects/debris/LooseParts.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/SceneObjectUtility.h"
#include "halvorn/world/EffectPrefabLibrary.h"
#include "halvorn/world/items/ItemLinks.h"
#include "halvorn/world/items/ItemProps.h"
#include "halvorn/world/items/MapIconView.h"

namespace halvorn {

ENUM(WorldItemKind, Objective, Spawner, BeamGuard, Tethers, Sedative, Restorer, Sealer, Marker,
     Blind, Shuffler, Plain, Illusion, Substitute, Machine, None, Spare)
DESCRIBE(WorldItem,
         FIELDS(kind, nameKey, descriptionFallback, icon, takenSound, announceRemaining,
                waitForLastOfKind, firstEncounterSet, hostModules, avoidsFlaggedSpots,
                mayUseReservedSpots, contentPrefab, collectEffectPrefabs, respawnPrefab),
         MUST_HAVE(nameKey, icon, descriptionFallback))

constexpr float kLongNoticeTime = 5;  // seconds

// ---- In the level ------------------------------------------------------------------------------

void WorldItem::Awake() {
  if (const auto level = LevelManager::Instance()) {
    level->worldItems.push_back(this);
    level->ItemsOf(kind).push_back(this);
  }
  SpawnContent();
  if (const auto alerts = LevelAlertManager::Instance()) alerts->UpdateIndicatorFlags();
}

void WorldItem::SpawnContent() {
  Instantiate(contentPrefab, transform);
  contentBodies = GetComponentsInChildren<DamageableBody>();
  if (contentBodies.empty())
    Log::Error(GetComponentInParent<Room>()
                   ? "Built into a room it loses its body: levels place it, at an ItemSpawnPoint"
                   : "Without a DamageableBody it counts as broken from the start",
               this);
  containerSwitch = GetComponentInChildren<StunnableBody>();
  if (const auto mark = GetComponentInChildren<IndicatorTarget>(); mark && !mark->icon)
    mark->icon = icon;
  for (DamageableBody& body : Alive(contentBodies)) {
    body.itemBound = true;
    body.AddDamagedCallback(Bind<&WorldItem::OnBodyHit>(this));
    // The first body that is part of no other; Update holds on to it for as long as it lives.
    if (!mainBody && !body.HasParentBody()) mainBody = &body;
    remains_.insert(remains_.end(), body.revealOnBreak.begin(), body.revealOnBreak.end());
  }
  contentEnemies = GetComponentsInChildren<EnemyBase>();
  for (EnemyBase& enemy : Alive(contentEnemies))
    if (!enemy.identity) enemy.identity = this;
  contentCentre = SceneObjectUtility::AveragePosition(contentBodies);
}

void WorldItem::Start() {
  const auto hud = HudManager::Instance();
  const auto sign = GetComponent<MapIconView>();
  if (icon && sign)
    sign->SetIcon(icon->texture, hud && IsMainThing() ? hud->palette.objective : sign->colour);

  const auto status = LevelStatusHud::Instance();
  // A returned item has been given its old icon by Respawn and needs no second entry.
  if (!hudIcon && status && icon) {
    const auto entry = status->AddEntry();
    entry->SetName("Icon of " + Name());
    hudIcon = entry->GetComponentInChildren<HudIconWidget>(true);
    hudIcon->SetTextures(icon);
    if (kind == WorldItemKind::Tethers) status->Feature(*hudIcon);
  }
  if (hudIcon) hudIcon->ShowName(GetLocalizedName());
}

void WorldItem::Update() {
  // While mainBody lives it decides alone. After that any body that is no part of another keeps
  // the item going. Parts by themselves don't: when only they are left, the item is collected.
  Ref<DamageableBody> left = mainBody;
  for (DamageableBody& body : Alive(contentBodies))
    if (!left && !body.HasParentBody()) left = &body;
  if (!left) return Collect();
  // Remembered in each frame, because Collect needs a place when there are no bodies left to ask.
  contentCentre = left->transform->Position();  // some hop about, and lose parts
}

void WorldItem::OnDestroy() {
  LeaveLevel();
  // Otherwise the icon may outlive the item, since LeaveLink passes it on for a return.
  if (!LevelManager::CanAct() && hudIcon) Destroy(hudIcon->gameObject);  // the whole level goes
}

/// False when it had left already.
bool WorldItem::LeaveLevel() {
  // Collect, Consume and OnDestroy all come through here, and only the first gets true: after
  // Collect has destroyed the object, OnDestroy finds the flag set and changes no list.
  if (std::exchange(collected_, true)) return false;
  if (const auto level = LevelManager::Instance()) {
    std::erase(level->worldItems, Ref(this));
    std::erase(level->ItemsOf(kind), Ref(this));
  }
  return true;
}

void WorldItem::Introduce() {
  if (IsGreatMachine()) return;  // a great machine shows itself for as long as it fights
  if (const auto hud = HudManager::Instance(); hud && hud->popup) hud->popup->ShowTextured(this);
  Explain();
}

void WorldItem::Explain() const {
  // Those with waitForLastOfKind are explained by AnnounceRemaining, when the last is gone.
  if (const auto captions = FirstEncounterTracker::Instance(); captions && !waitForLastOfKind)
    FirstEncounterTracker::Mention(captions->FirstUnseen(firstEncounterSet));
}

void WorldItem::ExplainAll(WorldItemKind kind) {
  if (!LevelManager::CanAct()) return;
  for (const WorldItem& item : Alive(LevelManager::Instance()->ItemsOf(kind))) item.Explain();
}

void WorldItem::ExplainFight() const {
  const auto inventory = RunInventory::Instance();
  const auto captions = OverlayCaptionPanel::Instance();
  if (!inventory || !captions || inventory->ContainsId(nameKey) || firstEncounterSet.empty())
    return;
  const Ref<CaptionSequence> advice = firstEncounterSet.front();
  if (captions->sequence == advice) return;  // he reads it just now
  captions->queuedImage = icon;
  FirstEncounterTracker::Remind(advice, true);
}

void WorldItem::OnBodyHit(float) {
  if (IsGreatMachine()) return;
  // Tied means held by tethers and struck by the player, so damage from elsewhere raises no alarm.
  // An item of the kind Tethers doesn't count as tied.
  const bool isTied = kind != WorldItemKind::Tethers && tetherSet &&
                      std::ranges::any_of(contentBodies, [](const Ref<DamageableBody>& body) {
                        return body && body->IsHitByPlayer();  // else he has touched nothing
                      });
  const auto web = isTied ? tetherSet->GetComponent<WorldItem>() : nullptr;
  if (web) web->Explain();  // before what it is itself: an alarm follows
  Introduce();
  const auto alerts = LevelAlertManager::Instance();
  if (isTied && alerts) alerts->TriggerAlert(transform->Position(), gameObject);
}

bool WorldItem::FitsOn(const ItemSpawnPoint& spot) const {
  // Refused only when both flags are set: an item that avoids flagged spots, at a spot that
  // excludes such items.
  return !avoidsFlaggedSpots || !spot.excludesFlaggedItems;
}

// ---- What protects it --------------------------------------------------------------------------

void WorldItem::AttachLinkedObject(Ref<Object> data, Ref<GameObject> prefab) {
  // The first protection stays until ReleaseLinkedObject; a second call changes nothing, not even
  // linkData_.
  if (std::exchange(isProtected_, true)) return;
  linkData_ = data;
  // An item with an enemy carries the effect on that enemy, and its bodies aren't locked here. Any
  // other has its bodies locked and the prefab hung on its Holder().
  if (!contentEnemies.empty() && contentEnemies[0]) {
    linkedObject_ = contentEnemies[0]->AttachEffect(prefab);
    return;
  }
  SetContentLocked(true);
  linkedObject_ = Instantiate(prefab, Holder());
}

Ref<Transform> WorldItem::Holder() const {
  const Ref<Transform> holder = containerSwitch ? containerSwitch->attachPoint : nullptr;
  return holder ? holder : transform;
}

void WorldItem::ReleaseLinkedObject() {
  if (!std::exchange(isProtected_, false)) return;
  linkData_ = nullptr;
  // Mirrors the branch in AttachLinkedObject: what was put on the enemy is cleared by the enemy,
  // what was made by the item is destroyed by the item.
  if (!contentEnemies.empty() && contentEnemies[0]) {
    contentEnemies[0]->ClearEffects();
    linkedObject_ = nullptr;
    return;
  }
  SetContentLocked(false);
  Destroy(std::exchange(linkedObject_, nullptr));
}

Ref<WorldItem> WorldItem::Guard() const {
  // linkData_ may be empty or no component at all; the cast then gives null, and there is no
  // guard.
  const Ref<Component> link = dynamic_cast<Component*>(linkData_.Get());
  return link ? link->GetComponentInParent<WorldItem>() : nullptr;
}

void WorldItem::TellWhyItHolds() {
  const auto guard = Guard();
  if (!guard) return Introduce();
  ShowNotice(Format(Localizer::Translate("{0} protects it", kHudTexts), guard->GetLocalizedName()),
             kNoticeTime, [guard] { return bool(guard); });
  guard->Explain();
}

void WorldItem::SetContentLocked(bool locked) {
  for (DamageableBody& body : Alive(contentBodies)) body.itemLocked = locked;
}

// ---- Its end -----------------------------------------------------------------------------------

void WorldItem::Consume() {
  // Ends it without effects, notices or a link. Its spot is given back by lowering count, which
  // Collect leaves as it is while its link still names that spot.
  if (!LeaveLevel()) return;
  if (spawnPoint) --spawnPoint->count;
  Destroy(gameObject);
}

void WorldItem::Collect() {
  // Leaving comes first, so that the counts and searches below no longer find this item.
  if (!LeaveLevel()) return;
  if (containerSwitch) containerSwitch->Wake();
  if (const auto tethers = GetComponent<TetherLineSet>()) tethers->Release();
  const auto level = LevelManager::Instance();
  // A substitute can only bring back an item with a respawnPrefab, and neither another substitute
  // nor a great machine.
  const bool mayReturn = respawnPrefab && kind != WorldItemKind::Substitute && !IsGreatMachine();
  const auto& substitutes = level->ItemsOf(WorldItemKind::Substitute);
  const auto substitute = mayReturn && !substitutes.empty() ? substitutes.front() : nullptr;

  const bool moves = kind == WorldItemKind::Machine && containerSwitch;
  const Vector3 place = moves ? containerSwitch->GetAimTransform()->Position() : contentCentre;
  // Each turned a little further, or coins would fly into one another.
  constexpr float kTurn = 40;  // degrees
  Quaternion turned = transform->Rotation();
  // Three effects are turned by 0, 40 and 80 degrees from the item's own rotation.
  for (const auto& effect : collectEffectPrefabs) {
    Instantiate(effect, place, turned);
    turned *= Quaternion::Euler(0, kTurn, 0);
  }
  if (const auto holder = GetComponentInChildren<RuntimePhysicsObject>()) holder->Build();
  // Made before TakePlaceOf, which rewrites it. The list of collected items shares the same link
  // and so has the new place too.
  const auto link = LeaveLink();
  if (substitute) {
    TakePlaceOf(*substitute, *link);
  } else {
    const char* notice = kind == WorldItemKind::Machine ? "{0} is beaten" : "{0} broken";
    ShowNotice(Format(Localizer::Translate(notice, kHudTexts), GetLocalizedName()));
    if (kind != WorldItemKind::Objective) SoundEventManager::PostEvent(takenSound);
  }
  // Has to come before the remains are handed to the spot, as it may add a marker to them.
  TellOthers();
  if (spawnPoint) spawnPoint->remains = std::move(remains_);
  AnnounceRemaining();
  // At last: while the lift speaks, only the latest of what it is to tell next waits.
  if (const auto captions = FirstEncounterTracker::Instance(); captions && substitute)
    captions->ShowOnce(CaptionSettings::Instance()->itemReplaced);
  if (const auto alerts = LevelAlertManager::Instance()) alerts->UpdateIndicatorFlags();
  DropBonus();
  Destroy(gameObject);
}

/// Those that mourn it, and those that were tied to it.
void WorldItem::TellOthers() {
  const auto& mourners = LevelManager::Instance()->ItemsOf(WorldItemKind::Marker);
  const auto mourner =
      mourners.empty() || !mourners[0] ? nullptr : mourners[0]->GetComponent<MarkerProp>();
  if (mourner && !IsMainThing()) remains_.push_back(mourner->PlaceMarker(contentCentre));
  if (tetherSet) tetherSet->RemoveTarget(this);
}

std::shared_ptr<CollectedItemLink> WorldItem::LeaveLink() {
  const auto link = std::make_shared<CollectedItemLink>();
  link->respawnPrefab = respawnPrefab;
  link->position = transform->Position();
  link->eulerAngles = transform->EulerAngles();
  link->spawnPoint = spawnPoint;
  link->containerAimPoint =
      containerSwitch ? containerSwitch->GetAimTransform()->Position() : contentCentre;
  link->collectTime = Time::time;
  if (hudIcon) {
    link->hudIcon = hudIcon;
    hudIcon->Dismiss();
    if (const auto status = LevelStatusHud::Instance()) status->ShowChildren();
  }
  // A great machine's link isn't listed, so it lasts no longer than Collect.
  if (const auto alerts = LevelAlertManager::Instance(); alerts && !IsGreatMachine())
    alerts->collectedItems.push_back(link);
  return link;
}

/// The substitute is gone, and this item is back where it stood.
void WorldItem::TakePlaceOf(WorldItem& substitute, CollectedItemLink& link) const {
  link.position = substitute.transform->Position();
  link.eulerAngles = substitute.transform->EulerAngles();
  // With this item from A and the substitute at B, the link gets B, the substitute is put down for
  // A, and Consume lowers the count of A. B stays counted for the item that returns. Were Consume
  // called before the exchange, it would give back B instead.
  link.spawnPoint = std::exchange(substitute.spawnPoint, spawnPoint);  // its own is free now
  substitute.Consume();
  if (substitute.hudIcon) substitute.hudIcon->Dismiss();
  if (!LevelAlertManager::SpawnFromRecord(link, true)) return;
  ShowNotice(Format(Localizer::Translate("{0} is back", kHudTexts), GetLocalizedName()),
             kLongNoticeTime);
  SoundEventManager::PostEvent(substitute.takenSound);
}

void WorldItem::AnnounceRemaining() const {
  const auto& others = LevelManager::Instance()->ItemsOf(kind);
  // This item has left the list already: of three with the same nameKey, breaking one gives 2
  // left. Others of the kind with another nameKey don't count.
  const auto left = std::count_if(others.begin(), others.end(), [&](const auto& other) {
    return other && other->nameKey == nameKey;
  });
  if (announceRemaining && left > 0)
    ShowNotice(Format(Localizer::Translate("{0}: {1} left", kHudTexts), GetLocalizedName(), left));
  const auto captions = FirstEncounterTracker::Instance();
  if (!captions || (waitForLastOfKind && left > 0)) return;
  if (IsGreatMachine()) return;  // how to fight it comes too late
  // At most one caption for each item, the first that ShowOnce lets through.
  for (const auto& caption : firstEncounterSet)
    if (captions->ShowOnce(caption)) return;
}

void WorldItem::DropBonus() const {
  const DifficultyLevel* difficulty = SaveManager::CurrentDifficulty();
  if (!difficulty || IsMainThing() || !LevelManager::CanAct()) return;
  // A bonusChance of 0.25 drops one for values below 0.25; a chance of 0 drops none.
  if (difficulty->bonusChance <= Random::value()) return;
  const auto& effects = *EffectPrefabLibrary::Instance();
  Instantiate(effects.bonusDrop, contentCentre + transform->Up() * effects.bonusDropHeight,
              Quaternion::Euler(0, Random::Range(0.f, 360.f), 0));
}

// ---- What players read -------------------------------------------------------------------------

std::string WorldItem::GetLocalizedName() const {
  return nameKey.empty() ? "" : Localizer::Translate(nameKey, Localizer::kThings);
}

std::string WorldItem::GetLocalizedDescription() const {
  return Localizer::DescribeThing(nameKey, descriptionFallback);
}

// 0 once mainBody is gone, even if another body still keeps the item going.
float WorldItem::GetLinkedHealth() const { return mainBody ? mainBody->HealthFraction() : 0; }

// ---- Bringing it back --------------------------------------------------------------------------

bool WorldItem::WouldEnclosePlayer(Vector3 place) {
  constexpr float kWidth = 3, kHeight = 5;  // metres to each side
  const auto player = PlayerCharacter::Instance();
  if (!player) return false;
  // Distance on the ground and height are tested apart. 2 metres off in x and 2 in z make about
  // 2.8 and count as inside; 3 and 1 make about 3.2 and don't.
  const Vector3 way = player->transform->Position() - place;
  return std::hypot(way.x, way.z) < kWidth && std::abs(way.y) < kHeight;
}

Ref<WorldItem> CollectedItemLink::Respawn() const {
  const auto object = Object::Instantiate(respawnPrefab, position, Quaternion::Euler(eulerAngles));
  if (!object) return {};
  if (spawnPoint) spawnPoint->ClearRemains();
  const auto item = object->GetComponent<WorldItem>();
  // Passed on so that the new item can come back as well. The icon has to be there before its
  // Start, which would otherwise add a second entry.
  item->respawnPrefab = respawnPrefab;
  item->spawnPoint = spawnPoint;
  item->hudIcon = hudIcon;
  if (hudIcon)
    hudIcon->ShowName(item->GetLocalizedName());  // else it is gone until the item begins
  return item;
}

void CollectedItemLink::HidePrompt() {
  // Works only while there is a claimer, and clears it, so a second call does nothing.
  if (!std::exchange(claimer, nullptr)) return;
  if (hudIcon) hudIcon->Hide();
  if (markerObject) Object::DestroyImmediate(Ref<Object>(markerObject->gameObject));
}

void CollectedItemLink::Dismiss() {
  // Asked before HidePrompt, which clears claimer.
  if (!claimer) return;
  HidePrompt();
  if (hudIcon) hudIcon->Dismiss();
}

void CollectedItemLink::SetPromptValue(float value) {
  progress = value;
  if (hudIcon) hudIcon->SetValue(value);
}

}  // namespace halvorn
