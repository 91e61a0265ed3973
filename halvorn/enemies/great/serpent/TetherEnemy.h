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
class TetherCollapse;
class TetherPath;
class TetherPortal;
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
  Orbit,        ///< hangs in the air and keeps its eye on you
  Launch,       ///< out of a disc, or into one
  PhaseSwitch,  ///< it has let go; one joint after the other vanishes
  Rebuild       ///< all hang at their anchors
};

/// The serpent: a head that drags a chain of joints on springs. It flies, dives into discs of ink
/// and lets others out of them, and runs at you; a pillar stops it. Beaten once it falls apart,
/// lays its bones around the arena, lets the floor sink and comes back heavy, over the ground.
///
/// Drives are metres a second, in each step of the physics; blends the share of its speed that
/// bends to its way, 0 to 1, the same.
class TetherEnemy : public EnemyBase {
 public:
  // Coming and going. Seconds.
  float introDelay = 4;
  float combatDelay = 0.25f, activeDelay = 1.2f;  ///< from there to the fight, and to its flight
  float activationDelay = 2;     ///< from its last joint to the fight, or to the next part
  Ref<GameObject> portalPrefab;  ///< has a TetherPortal
  float launchDrive = 0.2f, launchSpeedCap = 3;
  float diveFollowFraction = 1, diveNearDistance = 1, diveVelocityBlend = 0.2f;
  bool skipSpawning = false;     ///< nobody comes while it is away
  Ref<GameObject> minionPrefab;  ///< they come out of other discs
  int mostMinions = 4;           ///< at a time; they fall with it
  float spawnInterval = 0.6f, spawnDelay = 0.4f, spawnTail = 1.5f;
  int minSpawnCount = 2, maxSpawnCount = 4;  ///< the second is excluded
  Ref<GameObject> wardPrefab;  ///< hangs on each joint while they live: nothing hurts it meanwhile
  float longestWard = 12;      ///< seconds
  std::string wardSound, bareSound;

  // What it is made of.
  Ref<TetherSegment> rootSegment;
  Ref<HingeTween> jaw;
  Ref<AreaDamageActor> contactDamage;  ///< of its head; on while that is fast
  Ref<TetherCollapse> collapse;
  Ref<DamageableBody> coreBody;                     ///< its eye; hurts it in both phases
  std::vector<Ref<DamageableBody>> phaseOneBodies;  ///< plates, one for each joint
  std::vector<Ref<DamageableBody>> phaseTwoBodies;  ///< hearts: that of its head, and the same
  Ref<TetherTarget> target;                         ///< none for that of its room
  float chainFollowFraction = 0.05f;
  float chainSpring = 50000;  ///< newtons per metre

  // Its health.
  float phaseOneHealth = 25, phaseTwoHealth = 20;
  float phaseOneBodyShare = 10, phaseTwoBodyShare = 15;  ///< a lost body costs that part of it
  float damageCap = 2, damageShare = 3;  ///< a hit costs at most the first, divided by the second
  std::vector<PartStage> phaseOneStages, phaseTwoStages;
  Ref<EnemyPart> wallHitPart;  ///< follows when it has run into something

  // Between its phases. Seconds.
  Ref<GameObject> segmentEffectPrefab;  ///< a disc that closes over a joint; a ScalePulseSequence
  float phaseSwitchDelay = 3, phaseSwitchInterval = 0.4f, phaseTwoDelay = 1;

  // Flight.
  float contactSpeed = 12;  ///< metres a second above which its touch hurts
  float turnSpeed = 250, approachDrive = 0.5f;
  float huntMaxDrive = 0.5f, huntDriveRamp = 1, huntTurnSpeed = 110;
  float huntDriveReset = 3;  ///< times huntMaxDrive, at each point that it has reached
  float nearDistance = 6;    ///< metres at which it has reached a point
  float velocityBlend = 0.05f;
  float dashWindup = 1, dashTurnSpeed = 120;
  float liftForce = 10;  ///< newtons
  float dashMaxDrive = 2.5f, dashDriveRamp = 50;
  float dashSteer = 0.05f;    ///< it hardly follows you once it runs
  float wallProbeFactor = 3;  ///< of its own radius
  float wallSelfDamage = 5, wallFeedback = 3;
  float cruiseSpeed = 30, cruiseDrive = 30, cruiseTurnSpeed = 20, cruiseRadius = 15;
  float heightBlend = 0.4f;
  float orbitRadius = 30, orbitTurnSpeed = 100, orbitFollowRate = 20;
  float orbitBobForce = 6, orbitBobPeriod = 5;
  float shakeForce = 10, shakeInterval = 1;
  Ref<GameObject> dropPrefab;  ///< comes down on whoever stands too high; a GroundStrike
  float dropCooldown = 3;      ///< seconds

  std::string chargeSound;

  std::vector<Ref<TetherSegment>> allSegments;  ///< its head first
  int phase = 1;

  float CurrentHealth() const override { return health_; }
  bool HasAnotherLife() const override { return phase == 1; }
  bool IsWarded() const { return wardedUntil_ != 0; }
  void Engage() override;
  void Die() override;
  Ref<GameObject> AttachEffect(Ref<GameObject> prefab) override {
    return AttachEffectToSegments(prefab);
  }

  // Sent by its parts.
  void EnterIdle() { Enter(TetherState::Idle); }
  void EnterApproach();
  void EnterHunt();
  void EnterDash();
  void EnterCruise();
  void EnterShake();
  void EnterOrbit();
  void DiveIntoPortal();
  void LaunchFromPortal() { Launch(4); }
  void FlattenVelocity();
  void ResetChainFollow();
  void JawToFirstAngle();
  void JawToFirstAngleAlt() { JawToFirstAngle(); }
  void JawToSecondAngle();
  void JawToThirdAngle();
  void DropIfPlayerAbove();

  // Told by its portals and segments.
  void StartSpawning();  ///< all of it is hidden
  void Release();        ///< all of it is out
  void ReportAnchored(Ref<TetherSegment> segment);

  /// One on each; gives the first.
  Ref<GameObject> AttachEffectToSegments(Ref<GameObject> prefab);
  bool Hurts(const TetherSegment& segment) const;  ///< whoever it touches
  TetherState State() const { return state_; }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void OnEnable() override { WakeSegments(true); }
  void OnDisable() override { WakeSegments(false); }
  void OnDestroy() override;
  void OnInitialised() override;
  Ref<EnemyTarget> PrimaryTarget() const override;
  void WhileAnnounced() override;
  void OnBodyDamaged(float amount) override;
  void WhileFalling(float progress) override;

 private:
  // Its life, in TetherEnemy.cpp.
  void Enter(TetherState state);
  void Launch(float factor);
  void DiveAt(Transform& place);
  void OpenPortal(Vector3 place, Quaternion rotation, bool hideMode);
  void PassThroughItself();
  void StopBody();
  void OnContact();
  void SpawnMinions();
  void Ward();
  void Unward();
  void OnPlateLost() { Lose(maxHealth_ / phaseOneBodyShare); }
  void OnHeartLost() { Lose(maxHealth_ / phaseTwoBodyShare); }
  void Lose(float points);
  void CheckDeath();
  void BeginPhaseSwitch();
  void EnterPhaseTwo();
  void SetOpen(bool open);
  void WakeSegments(bool on);
  bool IsChanging() const {
    return state_ == TetherState::PhaseSwitch || state_ == TetherState::Rebuild;
  }

  // How it moves in each state, in TetherFlight.cpp.
  void HoldStill();
  void StepState();
  void StepApproach();
  void StepHunt();
  void FollowGround();
  void StepDash();
  void StepCruise();
  void StepShake();
  void StepOrbit();
  void StepLaunch();
  void StepPhaseSwitch();
  void StepRebuild();
  bool HasRunIntoSomething() const;
  void HitWall();
  void LayOutPath(TetherPath& path) const;
  void FollowPath(const TetherPath& path);
  void StayNear(const TetherPath& path);
  void FreeItself();  ///< dives where it is when something holds it
  void SelectPoint();
  Vector3 Around(Vector3 way) const;  ///< the same, but past what stands there
  void Turn(Vector3 way, float degreesPerSecond);
  void Bend(Vector3 way, float share);
  void Push(Vector3 way, float drive);

  TetherState state_{};
  float stateTimer_ = 0, heldTime_ = 0;  ///< seconds
  float introTimer_ = 0;                 ///< seconds
  bool introDone_ = false, active_ = false, activationPending_ = false;
  float health_ = 1;

  Ref<Rigidbody> body_;
  Ref<Transform> currentPoint_;
  Ref<TetherPortal> portal_;  ///< the last one
  float drive_ = 0, drivePerStep_ = 0;
  float turnSpeedNow_ = 0, velocityBlendNow_ = 0, nearDistanceNow_ = 0;
  bool isPushed_ = false;            ///< in this step
  bool capSpeed_ = false;            ///< it approaches without a drive, and not too fast
  bool aimUntilRootHidden_ = false;  ///< on its way into a disc; otherwise until it is seen
  Vector3 launchDirection_, orbitPoint_, lastPlace_;
  bool onPath_ = false;
  std::size_t waypointIndex_ = 0;
  float shakeSign_ = 1;
  float lastDropTime_ = 0;  ///< game time

  bool spawning_ = false;
  float spawnTimer_ = 0;
  int spawnedCount_ = 0, spawnTarget_ = 0;
  std::vector<Ref<Transform>> spawnPoints_;
  std::vector<Ref<GameObject>> minions_;
  float wardedUntil_ = 0;  ///< game time; 0 while it isn't

  std::vector<Ref<TetherSegment>> launchedSegments_, anchoredSegments_;

  TYPE(TetherEnemy, EnemyBase)
};

}  // namespace halvorn
