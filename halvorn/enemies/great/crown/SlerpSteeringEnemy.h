#pragma once

#include <string>
#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/GroundStrike.h"

namespace engine {
class ParticleSystem;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class GunnerGroup;
class HingedFlap;
class MotionKitBehaviour;
class RendererTint;
class SpringTargetFollower;
class SteeringArena;
class SweepDevice;
class TextureOffsetScroller;
class VolumetricLightRenderer;
class WeakPoint;
class WeaponController;

/// The chandelier: it hangs as a lamp and fights as a crown.
///
/// Its own object stays in the middle of the hall. `body` leads: it flies where the machine should
/// be, and what one sees and hits follows it on springs. Only while it hovers nothing leads it, and
/// it drifts. Three discs under its petals are its health; without them it falls, rises once more
/// and is a turret that trembles before each shot. Its parts tell it what to do by
/// SteeringCommands.
class SlerpSteeringEnemy : public EnemyBase {
 public:
  // What it is built of.
  Ref<Transform> core;               ///< its middle, which trembles
  Ref<Transform> belly;              ///< what it drops falls from here, and its petals hang on it
  Ref<Transform> body;               ///< leads
  Ref<Rigidbody> rigidbody;          ///< follows
  Ref<SpringTargetFollower> aimRig;  ///< lets it follow
  Ref<Behaviour> aimBehaviour;       ///< on together with that; may be none
  std::vector<Ref<DamageableBody>> armourBodies;  ///< the discs
  float bodyHealth = 10;                          ///< of each of them
  Ref<DamageableBody> coreBody;                   ///< its health in the second phase
  std::vector<Ref<GameObject>> blinkLights;       ///< six, by turns
  float blinkInterval = 5;                        ///< seconds
  Ref<GunnerGroup> gunnerGroup;
  float weakPointFlashTime = 0.3f;  ///< seconds that a disc is still seen when its petal falls shut

  // Its waking, in four stages of so many seconds.
  Ref<Transform> revealPivot;  ///< it hangs on this, turned about z
  float revealDelay = 0, revealTurnTime = 0, revealHoldTime = 0, revealAwakenTime = 0;
  float revealImpulse = 10;             ///< how the player's view is shaken when it has turned over
  Ref<GameObject> revealObject;         ///< shown before the last stage, as the rest of these
  Ref<Behaviour> revealBehaviour;       ///< switched on
  Ref<RendererTint> glowSwitch;         ///< was dark until then
  Ref<TextureOffsetScroller> scroller;  ///< its eye, which opens

  // Attack runs: it flies to one of the hall's points, sinks, drops something, rises and rests.
  float travelSpeed = 0;                              ///< metres a second
  float faceTurnRate = 0;                             ///< share of its turn a second
  float slowTurnFactor = 0.2f, attackTurnFactor = 1;  ///< of that, before it drops and from then on
  float minHopDistance = 6;                           ///< metres
  float arriveDistance = 6;                           ///< metres
  float hoverHeight = 1.25f;  ///< metres above its own object, as the next two
  float lowHeight = 0, dropHeight = 0;
  float descendDelay = 2, descendTime = 2, dropDelay = 0.5f, dropInterval = 0.5f,
        recoverTime = 0.5f;        ///< seconds
  Ref<GameObject> dropPrefab;      ///< a GroundStrike
  int minDrops = 3, maxDrops = 6;  ///< each time; the second is excluded
  float groundTolerance = 0.1f;    ///< metres below its height at which it counts as risen

  // Chasing: it keeps near the player and turns to him by fits and starts.
  float chaseTurnRate = 0, chaseFollowRate = 0;    ///< shares of its turn and its way a second
  float chaseMinDistance = 0;                      ///< metres, level
  float chaseTurnTime = 0.4f, chasePauseTime = 0;  ///< seconds
  float keepDistance = 0, keepDistanceRate = 0;  ///< metres, level, and the share of its way there

  // Hovering: its petals open, and it drifts. Pushes are in metres per second squared.
  float hoverTime = 22;                     ///< seconds
  float hoverLeadIn = 0;                    ///< seconds in which they open
  float hoverForce = 0, hoverDownPush = 0;  ///< level, and the share of it downwards
  float settleDuration = 0;                 ///< seconds in which they close and it finds its place
  float liftForce = 0;

  // Its turret.
  Ref<Transform> aimOrigin, yawPivot, pitchPivot;
  float yawRate = 1, pitchRate = 1;         ///< share of the way a second
  float minPitch = -30, maxPitch = 30;      ///< degrees down
  Ref<SweepDevice> sweepDevice;             ///< burns while it sways; may be none
  float swayPeriod = 0;                     ///< seconds of a whole turn
  float swayCentre = 0, swayAmplitude = 0;  ///< degrees down

  // Its fall, without discs.
  Ref<GameObject> alertObject, downedObject;  ///< shown
  Ref<GameObject> landingPrefab;              ///< a GroundStrike that waits, where it comes down
  std::vector<Ref<ParticleSystem>> emitters;  ///< silent until then
  float downedTime = 1;                       ///< seconds
  float uprightRate = 1;                      ///< share of the way a second
  float riseForce = 4;                        ///< metres per second squared
  float airDamping = 3;                       ///< share of its speed a second, above the floor
  float landSpeed = 1;                        ///< metres a second at which it has risen

  // The second phase.
  std::vector<PartStage> collapseStages;
  Ref<EnemyPart> phaseTwoPart;                ///< begins it
  std::vector<Ref<GameObject>> layerTargets;  ///< the first can be hit from now on
  std::vector<Ref<Behaviour>> phaseTwoEnabled;
  std::vector<Ref<Collider>> phaseTwoColliders;    ///< on from now on
  std::vector<Ref<GameObject>> phaseTwoDestroyed;  ///< fall off
  std::vector<Ref<GameObject>> phaseTwoShown;
  float phaseTwoMass = 120, phaseTwoDrag = 0, phaseTwoAngularDrag = 0.2f;
  Ref<VolumetricLightRenderer> light;  ///< what its turret looks at; off unless it aims
  float aimLightValue = 5;             ///< how bright it is then
  Ref<WeaponController> weapon;
  float chargeTime = 1.2f, fireTime = 0;  ///< seconds until the core trembles, and until it fires
  float driftSpeed = 1;                   ///< metres a second that it trembles
  float driftInterval = 0.1f;             ///< seconds each way
  std::string chargeSound;                ///< an event: before it drops something and before a shot

  std::vector<Ref<WeakPoint>> weakPoints;  ///< those that are left; they enter themselves

  float CurrentHealth() const override;
  bool HasAnotherLife() const override { return collapseState_ <= CollapseState::Downed; }
  void Announce() override;
  void Awaken() override;
  void Engage() override;
  void Die() override;

  // What its parts tell it, and take back.
  void SetAttackRuns(int runs) { attackRunsLeft_ = runs; }
  void BeginAttackRun();
  void EndAttackRun();
  void BeginHover();
  void EndHover();
  void BeginChase();
  void EndChase();
  void BeginSway();
  void EndSway();
  void BeginFiring();  ///< one shot
  void EndFiring();
  void BeginAim();
  void EndAim();
  void TriggerArenaAlarm();
  void StandDown();   ///< nothing leads it any more, and its petals open
  void CloseFlaps();  ///< its petals
  void StandUp();     ///< from where it has drifted to

  void OnWeakPointLost(Ref<WeakPoint> point);

 protected:
  void Start() override;
  void FixedUpdate() override;
  void OnInitialised() override;
  void WhileAnnounced() override;
  void OnBodyDamaged(float amount) override;
  void OnBodyDestroyed() override;
  void OnAllBodiesDestroyed() override;
  Ref<Transform> DistanceReference() const override { return core; }

 private:
  enum class CollapseState { None, Downed, Recovering, PhaseTwo, Dead };
  enum class Task { None, Run, Hover, Chase, Sway };  ///< how it moves, as its part says
  enum class AttackStep { Choose, Fly, Hang, Sink, Drop, Rise, Return, Done };
  enum class Shot { None, Pales, Charges, Fired };

  // Its life, in SlerpSteeringEnemy.cpp.
  void LightLamps(float share);
  void TurnOver();
  void Reveal();
  void SaveEmissionRates();
  void Blink();
  void Collapse();
  void StepCollapse();
  void LeadMark();
  void Recover();
  void KeepUpright();
  void BeginPhaseTwo();
  void StepFiring();
  void SetFollowing(bool on);

  // How it moves, in SteeringFlight.cpp.
  void RestLamps();
  void StepTurret();
  void Aim();
  void Sway();
  void Pitch(float degrees);
  void StepMovement();
  void StepRun();
  void Enter(AttackStep step);
  void ChooseDestination();
  void SetOut(AttackStep step);  ///< for its destination
  bool Fly();                    ///< true when it is there
  void Arrive();
  void BeginDrops();
  void DropOne();
  void Rise();
  void TakeBackDrops();
  void StepHover();
  void Settle();
  void StepChase();
  float ChaseHeight(Vector3 prey) const;
  void KeepDistance();
  void SetBodyHeight(float height);
  void Face(Vector3 place, float rate);
  void JitterCore();
  void CalmCore();
  float FlightHeight() const;

  Ref<SteeringArena> arena_;
  std::vector<Ref<MotionKitBehaviour>> limbSolvers_;
  std::vector<Ref<HingedFlap>> flaps_;

  float health_ = 0;  ///< in the first phase
  float revealTimer_ = 0;
  bool revealTurned_ = false;
  Vector3 pivotRestEuler_;
  float blinkTimer_ = 0;
  int blinkPhase_ = 0;

  Task task_{};
  bool aimAtPlayer_ = true;
  float stepTimer_ = 0;  ///< seconds in what it does now

  AttackStep attackStep_{};
  int attackRunsLeft_ = 0, dropsThisRun_ = 0, dropsMade_ = 0;
  Vector3 destination_, travelStart_;
  float travelDistance_ = 0;
  std::vector<Vector2> usedDropSpots_;
  std::vector<Ref<GroundStrike>> drops_;
  Ref<GroundStrike> mark_;  ///< where it falls without its discs
  FallSense fall_;

  float chaseTimer_ = 0, chasePauseEnd_ = 0;
  Vector3 push_;
  bool settling_ = false;
  float settleStart_ = 0;  ///< game time
  Quaternion savedRotation_;

  Vector3 driftDirection_, coreRest_;
  bool trembles_ = false;  ///< it did in the last step
  float driftTimer_ = 0;
  Shot shot_{};

  CollapseState collapseState_{};
  bool collapsing_ = false;
  int weakPointsLost_ = 0;
  std::vector<float> savedEmissionRates_;
  float usualIntensity_ = 0, usualExtinction_ = 0;

  TYPE(SlerpSteeringEnemy, EnemyBase)
};

}  // namespace halvorn
