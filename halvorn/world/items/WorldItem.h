#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Sprite;
}

namespace halvorn {

class CaptionSequence;
class DamageableBody;
class EnemyBase;
class HudIconWidget;
class ItemSpawnPoint;
class Room;
class StunnableBody;
class TetherLineSet;
struct CollectedItemLink;

/// What an item does to its level while it is there.
enum class WorldItemKind : int {
  Objective = 0,  ///< nothing; the level is about these
  Spawner = 1,    ///< sends machines when there is an alert
  BeamGuard = 2,  ///< protects others by its beam
  Tethers = 3,    ///< ties itself to others; no alerts
  Sedative = 4,   ///< some machines sleep
  Restorer = 5,   ///< brings collected items back
  Sealer = 6,     ///< keeps devices sealed
  Marker = 7,     ///< leaves a mark where another one was collected
  Blind = 8,      ///< machines don't notice the player
  Shuffler = 9,   ///< swaps the places of all items
  Plain = 10,
  Illusion = 11,    ///< a picture over the picture
  Substitute = 12,  ///< is taken in the place of another one, which comes back here
  Machine = 13,     ///< a great machine that has to be beaten
  None = 14,
  Spare = 15,
};

/// Something that a level is about: bodies to be broken, and it is collected when the last of them
/// is gone. The level manager knows all that are left.
class WorldItem : public Behaviour {
 public:
  WorldItemKind kind{};
  std::string nameKey;              ///< what it is called, in the base language
  std::string descriptionFallback;  ///< the same; without it there is no description
  Ref<Sprite> icon;
  std::string takenSound = "Item_Taken";
  bool announceRemaining = false;  ///< says how many of its kind are left
  bool waitForLastOfKind = false;  ///< its captions come only with the last one
  std::vector<Ref<CaptionSequence>> firstEncounterSet;  ///< the first that is new to the player

  // Where it may stand.
  std::vector<Ref<Room>> hostModules;  ///< rooms made for it; prefabs
  bool avoidsFlaggedSpots = false;
  bool mayUseReservedSpots = false;

  Ref<GameObject> contentPrefab;                      ///< its bodies
  std::vector<Ref<GameObject>> collectEffectPrefabs;  ///< appear when it is collected
  Ref<GameObject> respawnPrefab;                      ///< itself; set by whoever places it

  // In the level.
  std::vector<Ref<DamageableBody>> contentBodies;
  Ref<DamageableBody> mainBody;
  std::vector<Ref<EnemyBase>> contentEnemies;  ///< great machines
  Ref<StunnableBody> containerSwitch;          ///< the body that holds it; may be none
  Ref<ItemSpawnPoint> spawnPoint;
  Ref<HudIconWidget> hudIcon;
  Ref<TetherLineSet> tetherSet;  ///< leads here; may be none
  Vector3 contentCentre;         ///< where its coins leap out

  void Collect();
  /// Takes it out of the level without a word.
  void Consume();
  bool IsCollected() const { return collected_; }
  /// What is wide would stick in the wall at some spots.
  bool FitsOn(const ItemSpawnPoint& spot) const;
  /// Whether the player stands where one is to appear. He would be stuck in it.
  static bool WouldEnclosePlayer(Vector3 place);

  /// Nothing hurts its bodies until it is released. What shows that hangs on it; may be none.
  void AttachLinkedObject(Ref<Object> data, Ref<GameObject> prefab);
  void ReleaseLinkedObject();
  Ref<Transform> Holder() const;  ///< of what hangs on it
  bool HasLinkedObject() const { return isProtected_; }
  Ref<Object> LinkData() const { return linkData_; }
  Ref<WorldItem> Guard() const;  ///< that protects it; may be none
  /// To be called when the player strikes it in vain: names what protects it, or what it is.
  void TellWhyItHolds();
  /// What it does is good to know while it still stands. Told once, when nobody speaks.
  void Explain() const;
  /// The same for those in the level, once he feels what they do: they may be far off.
  static void ExplainAll(WorldItemKind kind);
  /// How to fight a great machine, as it wakes: he was told as he came into its level, minutes ago.
  /// Whoever has beaten it once knows.
  void ExplainFight() const;

  std::string GetLocalizedName() const;
  std::string GetLocalizedDescription() const;
  float GetLinkedHealth() const;  ///< 0 to 1
  bool IsGreatMachine() const { return kind == WorldItemKind::Machine; }
  /// Whether the level is about it.
  bool IsMainThing() const { return kind == WorldItemKind::Objective || IsGreatMachine(); }

  // Further names for the same; the game uses those above.
  bool IsKindThirteen() const { return IsGreatMachine(); }
  bool IsKindZeroOrThirteen() const { return IsMainThing(); }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  void SpawnContent();
  void Introduce();
  void OnBodyHit(float amount);
  void SetContentLocked(bool locked);
  bool LeaveLevel();
  std::shared_ptr<CollectedItemLink> LeaveLink();
  void TakePlaceOf(WorldItem& substitute, CollectedItemLink& link) const;
  void TellOthers();
  void AnnounceRemaining() const;
  void DropBonus() const;

  bool collected_ = false;
  std::vector<Ref<GameObject>> remains_;  ///< of its bodies, once they are broken
  bool isProtected_ = false;
  Ref<GameObject> linkedObject_;  ///< shows it
  Ref<Object> linkData_;

  TYPE(WorldItem, Behaviour)
};

/// What is left of a collected item: enough to bring it back.
struct CollectedItemLink : Tracked {
  Ref<GameObject> respawnPrefab;
  Ref<HudIconWidget> hudIcon;
  Vector3 position, eulerAngles;
  Ref<ItemSpawnPoint> spawnPoint;
  Vector3 containerAimPoint;
  float collectTime = 0;  ///< game time

  // Of those who bring it back.
  Ref<Component> markerObject;  ///< shows the place
  Ref<Object> claimer;          ///< who works on it; may be none
  float progress = 0;           ///< 0 to 1

  /// Brings it back. None when nobody knows its prefab.
  Ref<WorldItem> Respawn() const;
  void HidePrompt();  ///< nobody works on it any more
  void Dismiss();     ///< the same, and nobody ever will
  void SetPromptValue(float value);
};

}  // namespace halvorn
