#pragma once

#include <string>
#include <vector>

#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"
#include "halvorn/level/layout/LayoutParameters.h"
#include "halvorn/level/rooms/PaletteEntry.h"

namespace engine {
class Sprite;
}

namespace halvorn {

class CaptionSequence;
class ModuleIdentity;
class WorldItem;
enum class WorldItemKind;

/// A world item that a level will hold. Data names the item's prefab.
struct ContentEntry {
  Ref<WorldItem> source;
  std::string nameKey;  ///< finds it among the items that levels may hold
  Ref<Sprite> icon;
  WorldItemKind kind{14};  ///< 14 for none

  ContentEntry() = default;
  explicit ContentEntry(Ref<WorldItem> item);
  bool IsEmpty() const { return nameKey.empty(); }
  bool IsMainThing() const;  ///< the level is about it

  // Further names for the same; the game uses those above.
  bool IsKindZeroOrThirteen() const { return IsMainThing(); }
};

/// A kind of actors, as an objective names it. Data names the actor's prefab.
struct ActorTypeEntry {
  Ref<ModuleIdentity> source;
  std::string bodyKey;  ///< which all bodies of this kind carry

  ActorTypeEntry() = default;
  explicit ActorTypeEntry(Ref<ModuleIdentity> source);
  std::string Name() const;
};

/// What a level is about: a place with its colours, items and dangers. Its scene has the same name.
class RewardDefinition : public Asset {
 public:
  std::string titleKey;
  bool textIsLiteral = false;  ///< shown as it is, without translation
  std::string descriptionFallback;
  OwnColor colour;                                      ///< of its node on the map, wherever he is
  std::string musicEvent;                               ///< of its levels; empty for the usual one
  std::vector<Ref<CaptionSequence>> firstEncounterSet;  ///< tell of it, once each

  bool skipSealing = false;  ///< no device is sealed
  bool noAlarm = false;      ///< alerts are not seen

  std::vector<LayoutKind> layoutKinds;     ///< that it may take; empty for all
  std::vector<ActorTypeEntry> actorTypes;  ///< that objectives may ask for

  ContentEntry mainEntry;                       ///< always the first one
  std::vector<ContentEntry> fixedEntries;       ///< all there is on a floor with fixed content
  std::vector<ContentEntry> requiredEntries;    ///< in every level
  std::vector<ContentEntry> optionalEntries;    ///< fill it up, together with the required ones
  std::vector<ContentEntry> leadPool;           ///< one of these is the first on some floors
  std::vector<ContentEntry> leadPoolFloorFive;  ///< the same on floor 5

  // Factors on what the floor gives.
  float spawnScale = 1;     ///< actors
  float itemPickScale = 1;  ///< gadgets
  float weaponPickScale = 1;
  float entryBonusScale = 1;  ///< pickups
  float deviceRate = 1;       ///< keys for each sealed device
  float timeScale = 1;
  float sealingScale = 1;

  std::vector<std::string> excludedModuleTags;  ///< rooms with one of these don't stand there
  std::string paletteKey;             ///< the colours of the place; empty for the usual ones
  std::vector<PaletteEntry> palette;  ///< exchanges further ones

  const std::string& Id() const { return Name(); }  ///< what saved runs call it
  std::string SceneName() const;
  std::string Title() const;
  std::string Description() const;

  TYPE(RewardDefinition, Asset)
};

}  // namespace halvorn
