#pragma once

#include <vector>

#include "engine/base/Random.h"
#include "engine/scene/Routine.h"
#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

class EnemyArena;
class GroundStrike;
class HatchCycler;
class IndicatorTarget;
class LocalRotationSlerp;
class SentryHead;
class SpringSlide;
class SpringTargetFollower;
class Switchable;
class WeaponController;

/// The kettle: a drum on short legs with hatches round it and a head on top. Its parts tell it what
/// to do by name. It follows you with its eye and fires at whom it has seen for two seconds: keep
/// behind something. What shines can be hurt. It comes down where its mark stands still.
///
/// Its place (`body`) moves as it wants to; what one sees hangs on that by a spring, is kicked
/// about and gives way on its legs.
class AnimatedSteeringEnemy : public EnemyBase {
 public:
  // What can be hurt: what is behind its hatches, and the fire below it.
  float health = 40;             ///< hit points
  Ref<DamageableBody> mainBody;  ///< the fire; in the first phase only while it is open or glares
  float phaseOneDamageFactor = 2, phaseTwoDamageFactor = 0.75f;
  float phaseTwoHealthFraction = 0.4f;  ///< 0 to 1; below it the second phase begins
  Ref<DamageableBody> coreObject;       ///< appears when its health is used up; the last to break

  // How it answers, each time that it has taken so much.
  float damageChunk = 0;                     ///< hit points
  int chunksForSpecialPart = 0;              ///< every so manieth time, in the first phase
  Ref<EnemyPart> reactionPart, specialPart;  ///< may be none

  // The second phase.
  std::vector<PartStage> phaseTwoStages;
  std::vector<PartStage> coreStages;  ///< once only its core is left
  Ref<EnemyPart> phaseTwoOpeningPart;
  Ref<GameObject> phaseOneModel, phaseTwoModel;  ///< the second takes the place of the first
  Ref<HatchCycler> hatchCycler;                  ///< runs then

  // Its pieces.
  Ref<Transform> body;
  Ref<SpringTargetFollower> aimDriver;  ///< the spring on which all of it hangs
  Ref<GameObject> coverObject;          ///< over the fire while it is shut; may be none
  Ref<IndicatorTarget> indicatorBody;   ///< frames the fire while it can be hurt; may be none
  Ref<SentryHead> head;
  std::vector<Ref<WeaponController>> weapons;    ///< on while its head has found you
  std::vector<Ref<Behaviour>> linkedBehaviours;  ///< the same
  std::vector<Ref<Transform>> legs;              ///< slide along y; by turns the odd and the even
  Ref<GameObject> slideObject;                   ///< goes up and down, as its parts say
  float slideHeightA = 0, slideHeightB = 0;      ///< metres, local
  float slideDuration = 1;                       ///< seconds
  Ref<GameObject> landPrefab, stampPrefab;       ///< GroundStrikes that wait
  std::string chargeSound;                       ///< an event, as long as its fall

  // Waking.
  std::vector<Ref<SpringSlide>> springSlides;              ///< rise at once
  float announceDelay = 0;                                 ///< seconds until it looks up
  Ref<Switchable> announceEffect;                          ///< on from then
  Ref<LocalRotationSlerp> announceRotator;                 ///< turns to its rest then
  float announceLength = 0;                                ///< seconds from there until it fights
  Ref<LocalRotationSlerp> awakenRotatorA, awakenRotatorB;  ///< turn as it begins to fight
  Ref<Transform> awakenTargetA, awakenTargetB;

  // Following.
  float followRate = 0;        ///< share of the way that it goes in a second
  float turnRate = 0;          ///< degrees a second
  float standOffDistance = 0;  ///< metres that it wants between you and itself on the ground
  /// Metres from the middle of its arena that it walks; it leaps further, and comes back.
  float walkRadius = 100;
  float minPitch = -30, maxPitch = 30;  ///< degrees that it leans back and forward
  float phaseTwoFollowRate = 0, phaseTwoTurnRate = 0;
  float stepHeight = 1.2f;  ///< metres that it lifts its legs as it walks

  // Up and down.
  float riseHeight = 7, riseDuration = 1;  ///< metres; seconds, also of the way back
  float lungeHeight = 16, lungeDuration = 1;
  float lungeForce = 0;  ///< metres per second squared by which it ducks first

  // Hopping and whirling; kicks in metres a second.
  float hopInterval = 0.25f, hopForce = 5;
  float spinKickInterval = 0, spinKickForce = 0;
  float spinSpeed = 0;                       ///< degrees a second
  float legAmplitude = 4, legPeriod = 0.6f;  ///< metres; seconds a step of all takes
  float legRetractDuration = 1;              ///< seconds

  float CurrentHealth() const override;  ///< with the core
  void Awaken() override;
  void Engage() override;
  void Die() override;

  // What its parts ask for.
  void StopMoving() { state_ = State::Idle; }
  void BeginPursuit() { state_ = State::Pursue; }
  void BeginSpin();  ///< whirls round and stamps
  void EndSpin();
  void Rise();
  void Lunge();  ///< the same, higher; if it is open it hops up there
  void ReturnToBase();
  void SlideToA() { Slide(slideHeightA); }
  void SlideToB() { Slide(slideHeightB); }
  void SlideToMinusB() { Slide(-slideHeightB); }
  void BeginPulse();  ///< its head has found you, wherever you are
  void EndPulse();
  void Open();
  void Close();

 protected:
  void Awake() override;
  void Start() override;
  void FixedUpdate() override;
  void Update() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;
  void WhileAnnounced() override;
  void OnBodyDamaged(float amount) override;
  void ApplyCurrentPart() override;

 private:
  enum class State { Idle, Pursue, Hop, Spin };
  enum class VerticalMove { None, Rise, Lunge, Return };
  struct Leap {
    VerticalMove move = VerticalMove::None;
    float height = 0, duration = 0, force = 0;  ///< metres; seconds; metres per second squared
  };

  void Reveal();
  void TakeScaledDamage(float amount, float scale);
  void CountDamageChunk(float amount);
  void BeginPhaseTwo();
  void BareCore();
  void FrameFlame(bool framed);
  void SwitchWeapons();
  void MoveCover();
  void Slide(float height);

  void BeginLeap(Leap leap);
  void BeginMove(Leap leap);
  void MoveVertically();
  void Pursue();
  void Spin();
  void Kick(float interval, float force);
  void KeepInside();
  void FallDown();  ///< beaten in the air
  void LeadMark();
  void MoveLegs();
  bool IsInAir() const { return bool(mark_); }
  bool IsComingDown() const { return IsInAir() && moveTargetHeight_ == baseHeight_; }

  State state_{};
  int phase_ = 1;
  float fullHealth_ = 0;  ///< without the core
  float baseHeight_ = 0;  ///< metres, in the world
  Ref<EnemyArena> arena_;

  VerticalMove verticalMove_{};
  float moveStartHeight_ = 0, moveTargetHeight_ = 0;  ///< metres, in the world
  float moveDuration_ = 0, moveTimer_ = 0;            ///< seconds
  float moveForceFactor_ = 0;
  Ref<GroundStrike> mark_;  ///< where it will come down
  Leap nextLeap_;           ///< begins when it has

  float kickTimer_ = 0;  ///< seconds
  bool kickUpward_ = false;
  float stepTimer_ = 0;     ///< in periods of its legs
  int steps_ = 0;           ///< half periods of this spin that it has counted
  float legLifts_[2] = {};  ///< metres; of every other leg, and of those between
  RandomStream chance_;

  float announceTimer_ = 0;  ///< seconds
  bool revealDone_ = false;
  bool opened_ = false, weaponsOn_ = true;
  float damageTotal_ = 0;  ///< towards the next answer
  int chunkCount_ = 0;
  RoutineHandle slideRoutine_;

  TYPE(AnimatedSteeringEnemy, EnemyBase)
};

}  // namespace halvorn
