#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ModuleIdentity;
class SpatialGridTag;

/// Brings machines into the level, again and again: near the player while he has somebody to fight,
/// or else somewhere. In the children of world items that answer an alarm.
class RandomPrefabSpawner : public Behaviour {
 public:
  float interval = 5;                        ///< seconds from one to the next
  int mostCalls = 0;                         ///< also at alarms; 0 for no end
  std::vector<Ref<ModuleIdentity>> ownList;  ///< whom it brings; none for those of the floor
  Ref<Transform> spawnPoint;                 ///< where the next one is announced
  Ref<GameObject> markerPrefab;              ///< by this; a ScaleDownAndDestroy in it counts down
  float markerAt = 0.5f;                     ///< of the interval
  std::string callSound;                     ///< an event, each time that it brings somebody
  int defaultCount = 3;                      ///< that come at an alarm
  bool active = true;

  /// The level is full enough without more of them.
  static bool CanSpawn();
  void SpawnMany(int count);  ///< where the player is
  void SpawnDefault() { SpawnMany(defaultCount); }
  bool IsOutOfBreath() const { return mostCalls > 0 && calls_ >= mostCalls; }

 protected:
  void Start() override;
  void FixedUpdate() override;
  void OnDestroy() override { Destroy(marker_); }  // nobody comes any more

 private:
  const std::vector<Ref<ModuleIdentity>>& Actors() const;
  /// In his room, before his eyes if there is a place, or as near to it as may be: nothing comes
  /// into quiet rooms, and some are full.
  Ref<SpatialGridTag> PickPoint(const ModuleIdentity& entry, bool nearPlayer) const;
  void Announce(Ref<ModuleIdentity> entry, Ref<SpatialGridTag> point) const;
  void Bring(Ref<ModuleIdentity> entry, bool nearPlayer) const;
  Ref<GameObject> SpawnMarker(Vector3 position, Quaternion rotation, float seconds) const;

  float timer_ = 0;
  int calls_ = 0;
  Ref<ModuleIdentity> chosen_;
  Ref<GameObject> preview_, marker_;
  bool isAnnounced_ = false;  ///< by its marker

  TYPE(RandomPrefabSpawner, Behaviour)
};

}  // namespace halvorn
