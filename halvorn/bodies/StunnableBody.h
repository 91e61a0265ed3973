#pragma once

#include <vector>

#include "engine/scene/Transform.h"
#include "halvorn/bodies/DormancySwitch.h"

namespace halvorn {

class ColourHighlightSwitch;
class DamageableBody;
class FlyingAgent;
class IndicatorTarget;
class NavNode;
class TargetTracker;
class WeaponController;

/// Beside a StunnableBody: hears when it is stunned and when it recovers.
struct IStunListener {
  virtual ~IStunListener() = default;
  virtual void OnStunEnded() = 0;
  virtual void OnStunStarted() = 0;
};

/// For stun parts that do more than to stop.
struct IStunPartListener {
  virtual ~IStunPartListener() = default;
  virtual void SetStunned(bool stunned) = 0;
};

/// Base of what stops while its body is stunned: it is disabled, or told if it is an
/// IStunPartListener. Its routines would go on, so whoever has some ends them in FallStill.
class StunPart : public Behaviour {
 public:
  /// Puts out whatever shows or sounds only while it acts: as it is switched off, and again when
  /// its object wakes while it stays off, since all that belongs to that comes back.
  virtual void FallStill() {}

 protected:
  void OnDisable() override { FallStill(); }

  TYPE(StunPart, Behaviour)
};

/// The body of everything that acts: of enemies, of the player, of things that move by themselves.
/// The level knows it, it can be stunned, and it falls asleep where nobody is near.
class StunnableBody : public DormancySwitch {
 public:
  bool isPlayerBody = false;  ///< the level doesn't count it

  // Points of it; each falls back on the next best.
  Ref<Transform> attachPoint;  ///< where something hangs on it
  Ref<Transform> visualRoot;   ///< of its model
  Ref<Transform> centreAnchor;
  Ref<Transform> aimAnchor;  ///< what is aimed at

  Ref<DamageableBody> damageBody;  ///< its hit points; none for what can't die

  // What a stun looks like.
  Ref<ColourHighlightSwitch> stunHighlight;
  Ref<GameObject> stunEffectParent;
  float stunEffectScale = 1;

  // What weapons do to it, and through it.
  float appearRate = 1;      ///< of appearFraction, per second
  float appearFraction = 0;  ///< 0 to 1; rises by itself, weapons may lower it; nothing goes by it
  float damageFactor = 1;    ///< of what its shots and beams do
  float pushFactor = 1;      ///< of what pushes it
  float fireRateBonus = 0;   ///< 0 to 1
  float accuracyBonus = 0;   ///< 0 to 1
  bool harmsActors = true;   ///< its blasts hurt machines too
  bool harmsItself = false;  ///< its shots hurt itself
  float shieldedUntil = 0;   ///< game time; see IsShielded
  Ref<WeaponController> lastFiringController;
  int firstCounter = 0, secondCounter = 0;  ///< above 0 while blasts, or pulses, pass it by

  /// Marks it on the HUD; may be none.
  Ref<IndicatorTarget> indicatorAnchor;

  bool isStunned = false;
  Ref<TargetTracker> tracker;  ///< its eyes; may be none
  Ref<FlyingAgent> flyingAgent;

  // Stuns. Some bodies take only those by force.
  void StunFor(float seconds, bool force = false);              ///< longer if it is stunned already
  void KnockDown(float seconds, bool force = false);            ///< it falls, too
  void KnockDownFromEffect(float seconds, bool force = false);  ///< the same, unseen
  void DropDead();                                              ///< until EndStunNow
  void EndStunNow();
  /// What acts in it stands still until all who hold it have let go, as in a stun, but it neither
  /// falls nor shows it.
  void SetHeld(bool held);
  /// The level is over: what has hit points breaks, props fall.
  void FallAtLevelEnd();

  void SwitchPart(Behaviour& script, bool on) override;

  /// Puts it elsewhere, unless he would see it go or come. Whether it has.
  bool GoUnseen(Vector3 place);
  /// To the nearest spot where it could have begun, as soon as he doesn't see it, or after a while
  /// all the same. Whether there is one.
  bool ComeBack();

  bool IsAlive() const;
  bool CanBeHit() const;  ///< not while it waits in the floor
  /// What it fires, or what it stands in, keeps all harm off it at this moment.
  bool IsShielded() const;
  bool HasFirstCounter() const { return firstCounter > 0; }
  bool HasSecondCounter() const { return secondCounter > 0; }
  Ref<Transform> GetAimTransform() const;
  Ref<Transform> GetVisualRoot() const { return visualRoot ? visualRoot : transform; }
  Ref<Transform> GetCentre() const { return centreAnchor ? centreAnchor : transform; }

  // What runs only while the player is in its room.
  void ResumeRoomBehaviours();
  void SuspendRoomBehaviours();

  /// A noise of its own.
  void AlertNearby();
  /// Every actor nearer than the radius goes after its source.
  static void AlertActorsWithin(Ref<StunnableBody> source, float radius);

 protected:
  void FixedUpdate() override;
  void Awake() override;
  void OnDestroy() override;

 private:
  bool Refuses(bool force) const;
  void Fall(float seconds, bool force, bool withEffect);
  void LoseHold();
  void BeginStun(bool withEffect);
  void EndStun();
  void SetPartsStunned(bool stunned);
  void Stop(Behaviour& part);
  void SpawnStunEffect();
  void EndStunEffect();

  bool IsWorthWaking(const NavNode& next) const;
  bool MaySleep(const NavNode& next) const;
  bool IsNearPassage() const;
  void SwitchRoomBehaviours(bool on);
  void StayInReach();
  bool IsLost();
  bool MayVanish() const;

  bool heldDown_ = false;                     ///< no time ends the stun, and no further one counts
  bool falls_ = false, usedGravity_ = false;  ///< in a stun; before it
  float stunEndTime_ = 0;                     ///< game time; 0 without an end
  float nextCheck_ = 0;                       ///< game time, of where it is
  int holders_ = 0;                           ///< who haven't let it go yet
  int secondsLost_ = 0;                       ///< in a row, where nobody reaches it
  Ref<GameObject> stunEffect_;
  std::vector<Ref<StunPart>> stunParts_;
  std::vector<Ref<Behaviour>> stopped_;  ///< until it is neither stunned nor held
  Ref<IStunListener> stunListener_;

  TYPE(StunnableBody, DormancySwitch)
};

}  // namespace halvorn
