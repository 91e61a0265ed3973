#pragma once

#include <string>
#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class AreaDamageActor;
class HingeTween;
class ScalePulseSequence;
class TetherCollapse;
class TetherSegment;
class TetherTarget;

/// How the serpent moves now; its parts say so by the operations below.
enum class TetherState {
  Idle,
  Approach,     ///< from point to point
  Hunt,         ///< the same, faster and faster, level
  Dash,         ///< rises with open jaws, then straight at you
  Cruise,       ///< along the arena's path, then near you
  Shake,        ///< itself, and each second joint
  Orbit,        ///< round you
  Launch,       ///< out of a disc, or into one
  PhaseSwitch,  ///< it has let go; one joint after the other vanishes
  Rebuild       ///< all hang at their anchors
};

/// The serpent: a head that drags a chain of joints on a thread. It flies, dives into discs of ink
/// and lets others out of them, and runs at you; a pillar stops it. Beaten once it falls apart,
/// hangs its joints around the arena, lets the floor sink and comes back heavy, over the ground.
class TetherEnemy : public EnemyBase {
 public:
  // What it is made of.
  Ref<TetherSegment> rootSegment;
  Ref<HingeTween> jaw;
  Ref<AreaDamageActor> contactDamage;  ///< of its head; on while that is fast
  Ref<TetherCollapse> collapse;
  Ref<DamageableBody> coreBody;  ///< its eye; hurts it in both phases
  std::vector<Ref<DamageableBody>> phaseOneBodies, phaseTwoBodies;  ///< plates, then hearts
  Ref<TetherTarget> target;                                         ///< none for that of its room

  // Its health: 25 and then 20 points.
  float phaseOneHealth = 25, phaseTwoHealth = 20;
  float phaseOneBodyShare = 10, phaseTwoBodyShare = 15;  ///< a lost body costs that part of it
  float damageCap = 2, damageShare = 3;  ///< a hit costs at most the first, divided by the second
  std::vector<PartStage> phaseTwoStages;
  Ref<EnemyPart> wallHitPart;  ///< follows when it has run into something

  // Coming and going. Seconds.
  float introDelay = 4;
  float activationDelay = 2;     ///< from its last joint to the fight, or to the next part
  Ref<GameObject> portalPrefab;  ///< has a TetherPortal
  float launchDrive = 0.2f;      ///< metres a second, in each step of the physics, as all drives
  float launchSpeedCap = 6;      ///< metres a second
  Ref<GameObject> minionPrefab;  ///< come out of other discs while it is away; none for nobody
  int mostMinions = 4;           ///< at a time; they fall with it
  float spawnInterval = 0.6f, spawnDelay = 0.4f, spawnTail = 1.5f;
  int minSpawnCount = 2, maxSpawnCount = 4;  ///< the second is excluded

  // Between its phases. Seconds.
  Ref<GameObject> segmentEffectPrefab;  ///< a disc that closes over a joint; a ScalePulseSequence
  float phaseSwitchDelay = 3, phaseSwitchInterval = 0.4f, phaseTwoDelay = 1;

  // Flight.
  float contactSpeed = 12;  ///< metres a second above which its touch hurts
  float turnSpeed = 250, approachDrive = 0.5f;
  float huntMaxDrive = 0.5f, huntDriveRamp = 1, huntTurnSpeed = 110, huntDriveReset = 0.5f;
  float nearDistance = 6;       ///< metres at which it has reached a point
  float velocityBlend = 0.05f;  ///< 0 to 1; how much of its speed bends to its way, each step
  float dashWindup = 1, dashTurnSpeed = 120, liftForce = 10;
  float dashMaxDrive = 1.6f, dashDriveRamp = 50;
  float dashSteer = 0.05f;    ///< it hardly follows you once it runs
  float wallProbeFactor = 3;  ///< of its own radius
  float wallSelfDamage = 5, wallFeedback = 3;
  float cruiseSpeed = 30, cruiseDrive = 0.5f, cruiseTurnSpeed = 120, cruiseRadius = 15;
  float orbitRadius = 30, orbitTurnSpeed = 100, orbitFollowRate = 20;
  float orbitBobForce = 6, orbitBobPeriod = 5;
  float shakeForce = 10, shakeInterval = 1;
  Ref<GameObject> dropPrefab;  ///< comes down on whoever stands too high; a GroundStrike
  float dropCooldown = 3;      ///< seconds

  std::string chargeSound;

  std::vector<Ref<TetherSegment>> allSegments;  ///< its head first
  int phase = 1;

  float CurrentHealth() const override { return health_; }
  void Die() override;

  // Sent by its parts.
  void EnterIdle() { Enter(TetherState::Idle); }
  void EnterApproach();
  void EnterHunt();
  void EnterDash();
  void EnterCruise();
  void EnterShake();
  void EnterOrbit();
  void DiveIntoPortal();
  void FlattenVelocity();
  void JawToFirstAngle();
  void JawToSecondAngle();
  void JawToThirdAngle();

  // Told by its portals.
  void StartSpawning();  ///< all of it is hidden
  void Release();        ///< all of it is out

  /// A disc over a joint; none without a prefab.
  Ref<ScalePulseSequence> PlaceDisc(Vector3 place) const;
  bool Hurts(const TetherSegment& segment) const;  ///< whoever it touches
  TetherState State() const { return state_; }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void OnEnable() override;
  void OnDisable() override { WakeSegments(false); }
  void OnDestroy() override;
  void OnInitialised() override;
  Ref<EnemyTarget> PrimaryTarget() const override;
  Routine Wake() override;
  void OnBodyDamaged(float amount) override;

 private:
  // Its life, in TetherEnemy.cpp.
  void Enter(TetherState state);
  void Launch(float factor);
  /// Under the place, or here if there is none.
  void OpenPortal(Ref<Transform> place, bool hideMode);
  void Spawn();
  void OnPlateLost() { Lose(maxHealth_ / phaseOneBodyShare); }
  void OnHeartLost() { Lose(maxHealth_ / phaseTwoBodyShare); }
  void Lose(float points);
  void BeginPhaseSwitch();
  void EnterPhaseTwo();
  void SetOpen(bool open);
  void WakeSegments(bool on);

  // How it moves in each state, in TetherFlight.cpp.
  void StepState();
  void StepApproach();
  void StepHunt();
  void StepDash();
  void StepCruise();
  void StepShake();
  void StepOrbit();
  void StepLaunch();
  void StepPhaseSwitch();
  void DropIfPlayerAbove();
  bool HasRunIntoSomething() const;
  void FreeItself();  ///< dives where it is when something holds it
  void HitWall();
  void SelectPoint();
  Vector3 Around(Vector3 way) const;  ///< the same, but past what stands there
  void Turn(Vector3 way, float degreesPerSecond);
  void Bend(Vector3 way, float share);  ///< its speed stays the same
  void Push(float drive);               ///< forwards

  TetherState state_{};
  float stateTime_ = 0, heldTime_ = 0;  ///< seconds
  float health_ = 1;
  float spawnTime_ = 0;
  float drive_ = 0, drivePerStep_ = 0, lastDropTime_ = 0;
  int spawned_ = 0, toSpawn_ = 0;
  bool launched_ = false, active_ = false, spawning_ = false, activationPending_ = false;
  bool diving_ = false, changing_ = false, onPath_ = false, charging_ = false;
  std::size_t waypoint_ = 0;
  float shakeSign_ = 1;
  Ref<Rigidbody> body_;
  Ref<Transform> currentPoint_;
  Vector3 orbitPoint_, lastPlace_;
  std::vector<Ref<Transform>> spawnPoints_;
  std::vector<Ref<GameObject>> minions_;
  std::vector<Ref<TetherSegment>> toVanish_;

  TYPE(TetherEnemy, EnemyBase)
};

}  // namespace halvorn
