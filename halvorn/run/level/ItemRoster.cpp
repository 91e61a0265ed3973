/*
 * Holds the lists from which levels draw rooms, actors and items, and checks them once on waking.
 * Actor lists are cleaned first, both here and in the floor definitions. Then an empty
 * rosterModules is filled from the room prefabs, and only then are the rooms compared with the
 * tags and colours of the places. AllMachines and AllItems join the lists anew on each call, so a
 * caller may change the vector he gets without touching the roster.
 */
#include "halvorn/run/level/ItemRoster.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "halvorn/level/modules/FixedRoomPlacer.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

DESCRIBE(ItemRoster, FIELDS(rosterModules, actorListA, actorListB, actorListC, mountActorList,
                            primaryItem, itemListA, itemListB, itemListC, itemListD))

/// Places keep rooms out by their tags, and "only-kiln" is one that all but the kiln keep out: with
/// a slip on either side the room would just stand anywhere.
static void TellOfUnknownTags(const std::vector<Ref<Room>>& rooms) {
  const auto& places = ContentRollSettings::Instance()->contentPool;
  std::vector<std::string> known, keptOut;
  for (const Ref<Room>& room : rooms)
    known.insert(known.end(), room->tags.begin(), room->tags.end());
  // This runs before the early return below, so even a single place has its own tags compared with
  // those of the rooms.
  for (const RewardDefinition& place : Alive(places))
    for (const std::string& tag : place.excludedModuleTags) {
      keptOut.push_back(tag);
      if (!std::ranges::count(known, tag))
        Log::Error(Text("No room has the tag \"", tag, '"', Suggestion(tag, known)), &place);
    }
  if (places.size() < 2) return;  // there is no other that could keep them out
  // Only the prefix makes a tag matter here: if two places exist and neither excludes "only-kiln",
  // a room with that tag is logged, while a plain "kiln" passes unmentioned.
  for (const Ref<Room>& room : rooms)
    for (const std::string& tag : room->tags)
      if (tag.starts_with("only-") && !std::ranges::count(keptOut, tag))
        Log::Error(Text("No place keeps out the tag \"", tag, '"', Suggestion(tag, keptOut)),
                   room.Get());
}

/// Nothing would take on such a colour.
static void TellOfUnknownPaints(const std::vector<Ref<Room>>& rooms) {
  std::vector<std::string> names;
  for (const Ref<Room>& room : rooms)
    for (const auto& shape : room->GetComponentsInChildren<MeshRenderer>(true)) {
      names.push_back(shape->Name());
      for (const Material& material : Alive(shape->sharedMaterials()))
        names.push_back(material.Name());
    }
  for (const RewardDefinition& place : Alive(ContentRollSettings::Instance()->contentPool))
    for (const PaletteEntry& entry : place.palette) {
      const auto& part = entry.nameFragment;
      // Part of a name is enough, and case counts: "rust" is found in "crate_rust_02" but not in
      // "Rusty".
      if (std::ranges::any_of(names, [&](const auto& it) { return it.find(part) != it.npos; }))
        continue;
      Resources::TellFault(
          place, part,
          Text("Nothing in the rooms is called \"", part, '"', Suggestion(part, names)));
    }
}

/// No level that draws one without an actor would ever stand.
static void CheckActors(std::vector<Ref<ModuleIdentity>>& list, bool isMounted = false) {
  // The predicate logs an entry just before it is dropped, as nothing in the list would tell of it
  // afterwards.
  std::erase_if(list, [](const Ref<ModuleIdentity>& entry) {
    if (!entry->actorBody) Log::Error(Text(entry->Name(), " has no actor"), entry.Get());
    return !entry->actorBody;
  });
  // An entry without tags is reported but stays in the list, unlike one without an actor.
  for (const ModuleIdentity& entry : Alive(list))
    if (entry.actorTags.empty() && !isMounted)
      Log::Error(Text(entry.Name(), " has no actorTags, and levels no spot for it"), &entry);
}

void ItemRoster::Awake() {
  SingletonBehaviour::Awake();
  for (auto* list : {&actorListA, &actorListB, &actorListC}) CheckActors(*list);
  CheckActors(mountActorList, true);
  const auto settings = ContentRollSettings::Instance();
  // A copy, so that the two extra floors can join the loop without being added to the settings.
  auto floors = settings->floorDefinitions;
  floors.insert(floors.end(), {settings->laterFloor, settings->singleChoiceFloor});
  for (FloorDefinition& floor : Alive(floors))
    for (auto* list : {&floor.actorListB, &floor.actorListC, &floor.called}) CheckActors(*list);
  // A list filled by hand is taken as it is, and the tag and colour checks are skipped with it:
  // they would blame places for rooms that were left out on purpose.
  if (!rosterModules.empty()) return;
  rosterModules = Room::Prefabs();
  TellOfUnknownTags(rosterModules);
  TellOfUnknownPaints(rosterModules);
}

std::vector<Ref<ModuleIdentity>> ItemRoster::AllMachines() const {
  auto all = actorListA;
  for (const auto* list : {&actorListB, &actorListC})
    all.insert(all.end(), list->begin(), list->end());
  return all;
}

std::vector<Ref<WorldItem>> ItemRoster::AllItems() const {
  // With a FixedRoomPlacer about, its hostItem is the whole answer and the roster's own lists
  // don't count.
  if (const auto placer = FixedRoomPlacer::Instance()) return {placer->hostItem};
  std::vector<Ref<WorldItem>> all = {primaryItem};
  for (const auto* list : {&itemListA, &itemListB, &itemListC, &itemListD})
    all.insert(all.end(), list->begin(), list->end());
  return all;
}

}  // namespace halvorn
