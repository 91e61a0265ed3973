#pragma once

#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/GroundStrike.h"

namespace engine {
class Collider;
class Joint;
class Material;
class Renderer;
class Rigidbody;
class SpringJoint;
}  // namespace engine

namespace halvorn {

class AnimatorStateActor;
class BreakApartArena;
class BreakApartDeathSequence;
class CubicTrajectory;
class EyeBeam;
class KeyframedLimb;
class LocalRotationSlerp;
class PosedLimb;
class SpringTargetFollower;
class TintGroup;

/// What the walker does. Numbers that are missing stand still like Idle.
enum class BreakApartState : int {
  Idle = 0,
  LegAssault = 1,  ///< one leg after the other comes down where you are
  Follow = 2,

  // It hangs at home and burns you with its eye.
  GrabApproach = 3,
  GrabHold = 4,
  GrabReturn = 5,

  Wander = 9,  ///< and shoots
  BeamSweep = 10,

  // It hangs over you and falls.
  Lift = 11,
  Rise = 12,
  Chase = 13,
  Slam = 15,
  Descend = 16,
  ReturnHome = 17,
  Hang = 18,

  Settle = 19,  ///< after either of these two
};

/// How much a spring swings.
struct BreakApartDamper {
  Ref<SpringJoint> spring;
  float normal = 0.2f;  ///< newton seconds per metre, while it walks
};

/// The walker: a hull on four long legs, with a flower of plates round its eye. Its weak points
/// show one at a time, and each that breaks takes a plate along.
///
/// It has a root and a body. While it walks, the root is moved, and the body follows as if on
/// springs; while it flies, physics moves the body. Its attacks are states, which its parts begin
/// by the operations below; BreakApartSteps.cpp has what happens in each of them.
class BreakApartEnemy : public EnemyBase {
 public:
  BreakApartState state{};

  // What it is made of.
  Ref<Transform> bodyRoot;                 ///< below an object that stays where the machine began
  Ref<Rigidbody> body;                     ///< of the machine itself
  Ref<SpringTargetFollower> bodyFollower;  ///< brings the body to the root
  Ref<DamageableBody> mainBody;            ///< has as much health as all `bodies` together
  std::vector<Ref<KeyframedLimb>> legs;
  std::vector<Ref<PosedLimb>> limbs;            ///< what they do on the ground
  std::vector<Ref<CubicTrajectory>> movers;     ///< and in the air, where they trail behind
  float moverSpeed = 7, moverSpringSpeed = 14;  ///< share of their way a second; tense
  float swayPeriod = 3;                         ///< seconds in which they rock
  Vector2 swayAmplitudesA{8, 12};               ///< degrees, of their two inner joints
  Vector2 swayAmplitudesB{3, 5};                ///< the same when they are tense
  Ref<Component> rendererRoot;                  ///< what is seen below it has two layers
  std::vector<Ref<AnimatorStateActor>> animatedParts;
  std::vector<Ref<Behaviour>> fightBehaviours;  ///< on from its first fight on
  std::vector<Ref<TintGroup>> rendererGroups;   ///< off at its death; the first is hidden, too

  // Weak points.
  std::vector<Ref<DamageableBody>> weakPoints, shieldedBodies;
  std::vector<Ref<Material>> weakPointMaterials;  ///< of the one that is shown
  float destroyedInvokeDelay = 3;                 ///< seconds from one that breaks to the next

  // Before it fights. Seconds and degrees.
  bool startsDormant = false;  ///< it is made ready once, and sleeps as soon as nobody is near
  float unlinkDelay = 0.1f, dormantHideDelay = 3;
  float announceCombatDelay = 0, announceOpenDelay = 0, announceOpenTime = 0, awakenDelay = 0.4f;
  float wobbleAmplitude = 15, wobblePeriod = 0.4f;
  Vector3 shakePayload;  ///< of the player's view: sideways, up and down, seconds
  Ref<EnemyPart> awakenPart;
  Ref<IndicatorTarget> indicator;
  std::vector<Ref<Collider>> awakenColliders;
  std::vector<Ref<Joint>> relinkedJoints;  ///< let go while it is put into its place

  // Its plates. They are tweened while it wakes, and swing in its attacks.
  std::vector<Ref<Transform>> flapTransforms;
  Ref<Transform> scaledPart;  ///< grows with them
  float openAngle = 50, openDuration = 0.3f, openScaleY = 1.2f;
  std::vector<Ref<LocalRotationSlerp>> flaps;
  std::vector<Ref<Transform>> flapClosedTargets, flapOpenTargets, flapSweepTargets;
  float flapTime = 3;  ///< seconds
  std::string openSound, closeSound, sweepSound;

  // Walking. Rates are shares of the way a second.
  float followRate = 1, followTurnRate = 40, followDistance = 13;
  float followClampX = 30, followClampZ = 30;  ///< metres from where it began
  float wanderSpeed = 4, wanderArriveDistance = 1;
  float legInterval = 1.2f;  ///< seconds from one leg that joins in to the next

  // Its eye.
  Ref<EyeBeam> beam;
  float grabBeamValue = 0, sweepBeamValue = 34;  ///< degrees that it swings
  float animatorsOffDelay = 3;                   ///< seconds of the sweep
  float sweepFollowDistance = 35;                ///< metres

  // Flying home and burning. Seconds and metres.
  float arriveDistance = 1, travelTime = 2, travelExponent = 2;
  Ref<Transform> head, grabAnchor;                ///< turns to the player; where that is held
  Ref<Transform> grabBodyRotation;                ///< the body is turned as this is
  Ref<Transform> reparentedPart, reparentTarget;  ///< goes with the head from then on
  float headTurnRate = 1;
  float grabWait = 0.3f, grabOpenTime = 1, grabDuration = 25, settleTime = 0.8f;

  // Falling. Heights are those of places, times seconds.
  Ref<Transform> restHeightRef, liftHeightRefEarly, liftHeightRefLate;
  float liftHoldTime = 0.7f, liftShakeTime = 0.8f, liftWaitTime = 0.2f;
  float liftTurnRate = 90;
  float liftPush = 1000;  ///< metres per second squared, down to its root
  float rollWobbleAmplitude = 10, rollWobblePeriod = 1;
  Vector2 rollRandomRange{0.5f, 1.2f};
  Ref<GameObject> pullerPrefab;  ///< flies to where it will come home; has a PullToTarget
  Ref<Transform> pullerSpawnPoint;
  float riseTime = 1.2f;
  float chaseSpeed = 11, chaseTime = 4, uprightRate = 1, spinRate = 1;
  float closeDistance = 3;
  Ref<Behaviour> chaseZone, slamZone;  ///< on while it hunts, and while it falls and lies
  Ref<GameObject> slamMarkPrefab;      ///< a GroundStrike that waits to be told
  float slamWait = 0.4f, slamTime = 2, slamPush = 300;
  std::string slamSound;  ///< ends as it lands
  Ref<Transform> slamProbe;
  float slamShakeStrength = 1;
  float finalPhaseTime = 30, finalPhaseLead = 5;  ///< then it goes home
  float descendTime = 1.2f, descendSettle = 0.4f;

  // Tense while it flies.
  std::vector<Ref<SpringJoint>> springs;
  float springNormal = 10, springTense = 100;
  std::vector<BreakApartDamper> dampers;
  std::vector<Ref<Transform>> rollTransforms;  ///< turned about their z axes, in degrees:
  float rollNormal = 0, rollStart = 0, rollTense = 0;

  // Its end. Metres a second, from below it; then per second.
  Ref<BreakApartDeathSequence> deathSequence;
  float deathBlast = 8, deathBlastMain = 2, deadPush = 10;
  Ref<GameObject> landPrefab;  ///< a GroundStrike, where it strikes the floor

  float CurrentHealth() const override;
  void Announce() override;
  void Awaken() override;
  void Engage() override;
  void Die() override;

  // For its parts, and whoever else directs it.
  void EnterIdle() { state = BreakApartState::Idle; }
  void BeginLegAssault();
  void EngageLegsInTurn();
  void ResetLegs();
  void BeginWander();
  void BeginBeamSweep();
  void EndBeamSweep();
  void BeginGrab();
  void BeginGrabHold();
  void SnapToGrabPoint();
  void BeginHoverAssault();
  void BreakOff();  ///< whatever it does in the air ends, and it comes down
  void LegsRaiseAndAim();
  void LegsLower();
  void LegsRaiseAndSway();
  void LegsEndSway();
  void OpenFlaps();
  void CloseFlaps();
  void EnableFightBehaviours();
  void SetBodyFollower(bool on);
  void WakeFromDormancy() { woken_ = true; }
  void StopAnimatedParts();
  void RecomputeHealth();

  bool IsGrabbing() const;
  bool IsHoverAssault() const;
  Ref<BreakApartArena> Arena() const { return arena_; }

 protected:
  void Start() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
  void Update() override;
  void FixedUpdate() override;
  void OnInitialised() override;
  void WhileAnnounced() override;
  void OnBodyDestroyed() override;
  void OnBodyDamaged(float amount) override;

 private:
  // Its life.
  void PassThroughItself();
  bool WaitsDormant();
  void PrepareFight();
  void OpenForAnnouncement();
  static void Hide(DamageableBody& point);
  void RevealWeakPoint();
  void GrowWeakPoint();
  void LosePlate();
  void FallApart();
  void PushDown();

  // How it is held together.
  void SetPhysicsMode(bool on);
  void SetSpringMode(bool on);
  void SetRollAngle(float degrees);
  void RollBack();
  void SetRendererLayer(int layer);
  void SetDampers(bool inAir);
  void SetMoverBehaviours(bool on);
  void LetLimbsTrail();
  void LetLimbsHang(bool hang);
  void SaveBodyPose();
  void RestoreLimbPoses();
  void SwingFlapsOpen();
  void SwingFlapsSweep();
  void SwingFlapsClosed();
  void SwingFlaps(bool open, const std::vector<Ref<Transform>>& targets, const std::string& sound);
  void TweenFlaps(float angle, float scaleY, float duration);

  // How it moves; in BreakApartSteps.cpp, as all that follows.
  void PlaceBody(const Transform& at);
  void HoldBody(const Transform& at);
  void SetBodyHeight(float height);
  void SetRootHeight(const Transform& reference);
  void PutRootBelowBody();
  void FacePlayer(float turnRate);
  /// Gives how many metres it is still from where it wants to be.
  float FollowPlayer(float rate, float turnRate, float distance);
  Vector3 NextWanderPoint() const;
  void WanderStep(float speed, float arriveDistance);
  void ChaseStep();
  void BeginTravel(float time);
  void TravelTo(const Transform& goal, float time);
  bool HasArrivedAt(const Transform& goal) const;
  Routine TurnHeadBack();

  void WalkStep();
  bool IsBeyondLegs() const;
  bool IsStamping() const;
  bool IsHeldByLeg() const;
  void WanderAndShoot();

  void GrabStep();
  void GrabApproachStep();
  void GrabHoldStep();
  void GrabReturnStep();
  void BeginSettle();
  void SettleStep();

  void HoverStep();
  void LiftStep();
  void BeginRise();
  void SpawnPuller();
  void RiseStep();
  void HuntStep();
  void MarkFloor();
  void RemoveMark();
  void BeginSlam();
  void SlamStep();
  void Land();
  void EndSlam();
  void DescendStep();

  Ref<BreakApartArena> arena_;
  Ref<Transform> ground_;  ///< the object above its root

  bool woken_ = false;  ///< it needn't wait any more
  bool jointsRelinked_ = false;
  float dormantTimer_ = 0, announceTimer_ = 0;  ///< seconds
  bool announceOpened_ = false;
  Vector3 wobbleEuler_;
  bool flapsOpen_ = false;
  Ref<DamageableBody> shownPoint_;
  float nextRevealTime_ = 0;  ///< game time; 0 for none

  bool physicsMode_ = false, springMode_ = false;
  Vector3 savedBodyPosition_;
  Quaternion savedBodyRotation_;
  std::vector<Ref<Behaviour>> moverBehaviours_;
  std::vector<Ref<Renderer>> renderers_;
  std::vector<Ref<Rigidbody>> allBodies_;

  float stateTimer_ = 0, sweepTimer_ = 0, phaseTimer_ = 0, fightTimer_ = 0;  ///< seconds
  float currentTravelTime_ = 0, startHeight_ = 0;
  bool finalPhase_ = false, slamShakeDone_ = false, animatorsOff_ = false;
  Quaternion faceRotation_;
  std::size_t legsEngaged_ = 0;
  float nextLegTime_ = 0;  ///< game time
  Vector3 wanderTarget_;
  std::vector<Ref<Transform>> candidatePoints_;
  Ref<Transform> lastPullTarget_;
  Ref<GameObject> puller_;
  Ref<GroundStrike> mark_;
  FallSense fall_;  ///< once it is beaten

  TYPE(BreakApartEnemy, EnemyBase)
};

}  // namespace halvorn
