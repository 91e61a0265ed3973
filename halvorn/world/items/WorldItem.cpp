#include "halvorn/world/items/WorldItem.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/level/rooms/Room.h"

namespace halvorn {

ENUM(WorldItemKind, Objective, Spawner, BeamGuard, Tethers, Sedative, Restorer, Sealer, Marker,
     Blind, Shuffler, Plain, Illusion, Substitute, Machine, None, Spare)
DESCRIBE(WorldItem,
         FIELDS(kind, nameKey, descriptionFallback, icon, announceRemaining, waitForLastOfKind,
                firstEncounterSet, linkedDefinition, hostModules, avoidsFlaggedSpots,
                mayUseReservedSpots, contentPrefab, collectEffectPrefabs, respawnPrefab))

void WorldItem::Awake() {}
void WorldItem::Start() {}
void WorldItem::Update() {}
void WorldItem::OnDestroy() {}
void WorldItem::Collect() {}
void WorldItem::Consume() {}
void WorldItem::OnBodyHit(Vector3) {}
void WorldItem::AttachLinkedObject(Ref<Object>, Ref<GameObject>) {}
void WorldItem::ReleaseLinkedObject() {}
std::string WorldItem::GetLocalizedName() const { return nameKey; }
std::string WorldItem::GetLocalizedDescription() const { return {}; }
float WorldItem::GetLinkedHealth() const { return 1; }

void CollectedItemLink::HidePrompt() {}
void CollectedItemLink::Dismiss() {}
void CollectedItemLink::SetPromptValue(float value) { progress = value; }

}  // namespace halvorn
