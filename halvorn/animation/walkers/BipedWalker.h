#pragma once

#include <vector>

#include "halvorn/animation/kit/CascadedGainController.h"
#include "halvorn/animation/walkers/SteppingLeg.h"

namespace halvorn {

/// How the state of one leg makes others step.
struct LegLinkWiring {
  using Legs = std::vector<SteppingLeg*>;

  static void ClearLinks(const Legs& legs);
  /// For up to three: one after the other.
  static void WireFew(const Legs& legs, float selfGain = 2, float otherGain = 2);
  /// For more: the first half steps together, then the second.
  static void WireMany(const Legs& legs, float strength = 5);
};

/// Holds a body up on its legs, moves it to where it should be and steps under it.
/// Works with numbers alone: its owner brings the body's state and takes force and torque.
class BipedWalker {
 public:
  // The limits of their pushes hold for each foot on the ground; that of turning for all together.
  CascadedGainController positionController{4, 2, 8, 6};
  CascadedGainController heightController{8, 4, 14, 25};  ///< below 14 one leg can't hold it
  CascadedGainController turnController{7, 5, 12, 60};    ///< in radians
  float standHeight = 1;         ///< metres from its feet to its centre, about 0.8 of a leg
  float crouchFactor = 0.85f;    ///< its height when its feet are a stride apart
  float swingTiltAngle = 0.07f;  ///< radians that it leans away from each foot in the air
  float centerHeight = 0;        ///< metres above its centre, about which it tilts
  float swingLeanGain = 0;       ///< metres per second towards the standing foot, for each metre
                                 ///< that the tilt moves its centre: a sailor's walk
  float leanGain = 0.35f;  ///< 0 stays level, 1 leans into a start and a stop as a runner does
  float groundAlign = 0;   ///< 0 stays upright on a slope, 1 follows the ground
  float turnTowardFeetGain = 0;  ///< turns with its feet: 1 shows each step, -1 counters it
  float jumpLead = 0;            ///< seconds that it looks ahead when it bounces off one leg: a run
  float fallReach = 0.8f;  ///< in legs; a push that takes a longer step to catch throws it over

  std::vector<SteppingLeg*> legs;

  // What the owner brings before each step.
  Vector3 position, velocity, angularVelocity;  ///< of its centre of mass
  Quaternion rotation = Quaternion::Identity;
  Vector3 targetPosition;  ///< its height doesn't count
  Quaternion targetRotation = Quaternion::Identity;
  float effort = 1;  ///< 0 to 1: how fast it dares to rise and turn; less while it gets up

  // What he takes afterwards.
  Vector3 force, torque;  ///< as accelerations
  float imbalance = 0;    ///< above 1 it can't stay on its feet

  /// Puts all feet down below it.
  void Reset();
  void Step(float dt);

 private:
  struct Stance {
    float feet = 0;                            ///< on the ground
    float ground = 0, length = 0, spread = 0;  ///< height, metres, strides
    Quaternion tilt = Quaternion::Identity;
    Vector3 lean;  ///< metres per second
  };
  Stance Stand() const;
  Vector3 GroundNormal() const;
  float TurnTowardFeet() const;
  void BodyUpdate(float dt);
  void UpdateLegs();
  void GaitUpdate(float dt);
  void PlaceHips();

  Vector3 desiredVelocity_;  ///< changes no faster than its legs can push
  Vector3 groundVelocity_;   ///< of what carries it
  Vector3 catching_;
  float swing_ = 0.3f;
};

}  // namespace halvorn
