#pragma once

#include <string>
#include <vector>

#include "engine/scene/Transform.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/enemies/LiveActorRegistry.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class DamageableBody;
class EnemyGunner;
class EnemyPart;
class IndicatorTarget;
class StunnableBody;
class TransformPoseSet;
class WorldItem;

/// A place that great machines fight around. Rooms made for them hold some.
class EnemyTarget : public Behaviour {
  TYPE(EnemyTarget, Behaviour)
};

/// Where one of these stands, great machines fight around all targets of the scene: it has no
/// rooms.
class LevelPrefabOverride : public SingletonBehaviour<LevelPrefabOverride> {
  TYPE(LevelPrefabOverride, SingletonBehaviour<LevelPrefabOverride>)
};

/// One attack that may be drawn, and when.
struct PartEntry {
  Ref<EnemyPart> part;
  float weight = 1;                            ///< against the others that are possible
  float cooldown = 0;                          ///< seconds since it was last drawn
  float engageDelay = 0;                       ///< seconds since the fight began
  std::vector<Ref<EnemyPart>> blockedAfter{};  ///< parts that it doesn't follow

  float lastUsed = -1;  ///< game time; -1 for never

  bool CanActivate() const;
};

/// What may be drawn while the player is that far away and the machine is that well.
struct PartStage {
  std::vector<PartEntry> entries;
  float minDistance = 0, maxDistance = Mathf::kInfinity;  ///< metres, both excluded
  float minHealth = 0, maxHealth = 1;                     ///< 0 to 1, the first excluded
};

/// Base of the great machines: it is announced, wakes, fights with one part at a time and dies.
///
/// A subclass says how much health is left and how it wakes, calls Initialise from its Start, and
/// Die when its health is used up. What it overrides it usually calls, too.
class EnemyBase : public LiveActorRegistry {
 public:
  std::vector<Ref<EnemyTarget>> targets;  ///< none for those of the room made for it
  std::vector<Ref<DamageableBody>> bodies;
  std::vector<Ref<IndicatorTarget>> indicators;  ///< mark it on the HUD from its awakening on
  std::vector<Ref<Behaviour>> awakenBehaviours;  ///< on from its awakening
  Ref<EnemyGunner> gunnerOverride;               ///< none for the one beside it
  std::vector<Ref<EnemyPart>> openingParts;      ///< the first begins the fight
  std::vector<PartStage> engagedStages;
  bool hookPartWeapons = false;  ///< a part ends when its weapon has fired a volley
  float effectScale = 1;         ///< of what is attached to it
  Ref<Transform> effectParent;
  Ref<GameObject> awakenObject;  ///< appears when it awakes; may be none
  Ref<WorldItem> identity;       ///< what the level counts it as

  // Its end: it falls for a while, then the wreck lies in its place, and last it is gone, which may
  // win the level. What it was worth is there as soon as it lies.
  Ref<GameObject> wreckPrefab;        ///< takes over its pose, where both have a TransformPoseSet
  float fallTime = 0, wreckTime = 0;  ///< seconds

  std::string announceSound, awakeSound, hurtSound, deathSound;  ///< events

  Ref<EnemyPart> queuedPart;                ///< comes next, whatever would be drawn
  std::vector<Ref<Component>> busyObjects;  ///< while there are any, the next part waits
  bool combatStarted = false;
  std::string statusText;  ///< what it does now, for who builds

  static const std::vector<Ref<EnemyBase>>& LiveEnemies() { return *liveEnemies_; }

  virtual float CurrentHealth() const = 0;
  virtual bool HasAnotherLife() const { return false; }  ///< when this health is used up
  float HealthFraction() const;                          ///< 0 to 1
  float MaxHealth() const { return maxHealth_; }

  virtual void Announce();  ///< it is seen and wakes; nothing hurts it yet
  virtual void Awaken();
  virtual void Engage();
  void EngageIfAwake();
  virtual void Die();
  /// It is a wreck now: first its bodies go, which collects its item, and `wreckTime` later the
  /// machine, which may win the level. The other way round nobody would get what it was worth.
  void GoToPieces(Ref<GameObject> wreck = {}, Ref<TransformPoseSet> pose = {});

  /// Ends the current part and draws the next.
  void UpdatePartActivation();

  // How firmly it turns, for those that turn by force; some parts have their own way.
  virtual void SetGains(Vector3 /*gains*/) {}
  virtual void RestoreGains() {}

  Ref<EnemyPart> CurrentPart() const { return currentPart_; }
  float EngageTime() const { return engageTime_; }
  bool IsDead() const override { return dead_; }
  bool IsHalted() const { return announced_ || awake_; }  ///< somebody has **met** it

  // Something that hangs on it, which protects it until it is gone.
  virtual Ref<GameObject> AttachEffect(Ref<GameObject> prefab);
  void ClearEffects();
  static void ScaleEffect(Ref<GameObject> effect, float scale);

 protected:
  void Awake() override;
  void FixedUpdate() override { BaseFixedStep(); }
  void OnDestroy() override;

  void Initialise();
  /// What each physics step does for a machine of any kind; whoever has a FixedUpdate begins with
  /// it.
  void BaseFixedStep();
  /// Each physics step from its announcement until it calls Awaken and Engage: at least a second in
  /// which one sees it wake.
  virtual void WhileAnnounced() {}
  /// Lets it go no further from there.
  static void Leash(Rigidbody& body, Vector3 middle, float radius);
  void HideIndicators(bool hidden);
  void SetVulnerable(bool vulnerable);  ///< all its bodies; they are from its awakening on
  virtual void OnInitialised();
  virtual Ref<EnemyTarget> PrimaryTarget() const;
  virtual Ref<Transform> DistanceReference() const { return transform; }  ///< where it is
  virtual void RefreshPart();
  void SwitchGunner(bool on);
  void ResetPartStartTime() { partStartTime_ = 0; }  ///< the part that waits never shows itself
  virtual void ApplyCurrentPart();
  virtual void OnBodyDestroyed();
  virtual void OnAllBodiesDestroyed();
  virtual void OnBodyDamaged(float amount);
  virtual void WhileFalling(float /*progress*/) {}  ///< each frame after its death, 0 to 1

  float maxHealth_ = 1;
  bool awake_ = false, engaged_ = false, dead_ = false;
  bool partsStopped_ = false;            ///< no part follows
  std::vector<PartStage> activeStages_;  ///< those in force
  Ref<EnemyGunner> gunner_;
  Ref<StunnableBody> stunnableBody_;

 private:
  Routine Fall();
  void FindTargets();
  void HookWeapons();
  void DrawPart();

  static inline Static<std::vector<Ref<EnemyBase>>> liveEnemies_;

  std::vector<Ref<DamageableBody>> parts_;  ///< homing shots look for those that can be hurt
  bool announced_ = false;
  Ref<EnemyPart> currentPart_;
  float partStartTime_ = 0;  ///< game time at which the next part shows itself; 0 for none
  float engageTime_ = 0;     ///< game time
  int destroyedBodies_ = 0;
  float nextHurtSound_ = 0;  ///< game time
  std::vector<Ref<GameObject>> attachedEffects_;

  TYPE(EnemyBase, LiveActorRegistry)
};

}  // namespace halvorn
