#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/ground/Detour.h"
#include "halvorn/enemies/ground/GroundLeap.h"
#include "halvorn/enemies/ground/GroundSense.h"
#include "halvorn/enemies/ground/GroundWalk.h"
#include "halvorn/enemies/ground/Stroll.h"

namespace engine {
class Animation;
}

namespace halvorn {

class WalkerBodyComponent;
class WalkerFall;

/// Strolls through its room from node to node until it has noticed somebody. Then it runs at him,
/// crouches, leaps, and backs off for the next time.
class WanderingCreature : public StunPart {
 public:
  Ref<Transform> eye;             ///< where it looks from; none for its own place
  Ref<Transform> landingProbe;    ///< its feet; none for its own place
  Ref<Transform> waypointMarker;  ///< lies where it strolls to; may be none
  Ref<Animation> clips;           ///< has the five below

  std::string alertClip = "alert", crouchClip = "crouch", jumpClip = "jump", idleClip = "idle",
              walkClip = "walk";

  // Metres, seconds, degrees.
  float walkSpeed = 2, chaseSpeed = 6, airSpeed = 10;
  float acceleration = 10, deceleration = 6;
  float turnRate = 240;
  float pauseTime = 3;       ///< at each node
  float arriveDistance = 1;  ///< so near to a node it is there

  float weave = 0;  ///< degrees to each side that it runs from afar, so that it is harder to hit

  float pounceRange = 3;
  float pounceForce = 10;  ///< newtons upwards, for a step of physics
  float leapLead = 0;      ///< 0 to 1; of its target's way that it foresees
  float crouchTime = 0;    ///< from the moment that it is near enough until it leaps
  float restTime = 0;      ///< after it has landed; it backs off meanwhile
  std::string crouchSound;
  std::vector<Ref<Behaviour>> leapBehaviours;  ///< on while it is in the air

  bool IsAirborne() const { return walk_.leaps; }
  void FallStill() override;

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Play(const std::string& clip) const;

  Vector3 TargetWay() const;
  void Chase();
  void Hurry(bool on);
  Vector3 GoAlongEdge(Vector3 way);
  bool KeepsAway(float distance);
  bool Climbs(Vector3 way);
  bool IsCrouched() const { return leapAt_ != 0; }
  bool IsReady(Vector3 leap) const;
  bool CanLeap(Vector3 way, Vector3 meeting) const;
  bool Circle(Vector3 way);
  bool IsFree(Vector3 way, Vector3 aside) const;
  bool LeavesCorner(Vector3 way);
  bool WantsElsewhere() const { return Time::time < elsewhereUntil_; }
  bool TriesElsewhere(Vector3 way);
  bool Sidle(float side);
  void Crouch(Vector3 way);
  void StayCrouched();
  void WindUp();
  Vector3 Foreseen(float distance) const;
  float Weave() const;
  void Land();
  bool HasFallenShort() const;
  void Leap();
  void SetAirborne(bool airborne);
  void EndLeap();
  void GiveUpLeap();

  void WatchWay();
  bool IsWithinReach(Vector3 way) const;
  Routine SeekWay();
  bool FollowsDetour();

  void Wander();
  void CalmDown();
  void Pause();

  GroundSense ground_;
  GroundWalk walk_;
  Stroll stroll_;
  GroundLeap leap_;
  Detour detour_;
  Ref<TargetTracker> tracker_;
  Ref<Rigidbody> body_;
  Ref<WalkerFall> fall_;           ///< may be none
  Ref<WalkerBodyComponent> legs_;  ///< may be none
  bool hasHome_ = false;
  bool alerted_ = false;
  bool stands_ = false;  ///< between two ways of its stroll
  float pauseTimer_ = 0;

  static inline Static<float> nextTurnAt_;  ///< game time; they leap one after the other
  float phase_ = 0;                         ///< 0 to 1; each weaves in its own time
  float leapAt_ = 0;                        ///< game time; 0 while it doesn't crouch
  float windsAt_ = 0;                       ///< game time; when it is heard again before it leaps
  float restUntil_ = 0;                     ///< game time
  bool backsOff_ = false;
  Vector3 leaptAt_, leaptAlong_;  ///< where he was as it leapt at him, and the way
  float elsewhereUntil_ = 0;      ///< game time; after a leap in vain it tries another place
  float roundSide_ = 1;           ///< -1 or 1; to its left or right

  static inline Static<RoutineHandle> search_;  ///< for a path; one of them at a time

  TYPE(WanderingCreature, StunPart)
};

}  // namespace halvorn
