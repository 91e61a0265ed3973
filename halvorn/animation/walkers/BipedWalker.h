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
  /// For two that are never both in the air.
  static void WirePair(const Legs& legs);
  /// The first and the second step together, then the third and the fourth: a trot.
  static void WireAlternating(const Legs& legs);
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
  float swingTiltRotationScale = 1;  ///< 0 only walks as if it tilted
  float leanGain = 0.35f;  ///< 0 stays level, 1 leans into a start and a stop as a runner does
  float groundAlign = 0;   ///< 0 stays upright on a slope, 1 follows the ground
  float turnTowardFeetGain = 0;     ///< turns with its feet: 1 shows each step, -1 counters it
  bool scaleTurnByDistance = true;  ///< it turns less so as it arrives
  float turnDistance = 1;           ///< metres from where it should be; from here on it does
  float jumpLead = 0;      ///< seconds that it looks ahead when it bounces off one leg: a run
  float fallReach = 0.8f;  ///< in legs; a push that takes a longer step to catch throws it over

  // How much the state of its legs makes them step, see LegLinkWiring. Up to three legs go by the
  // first two, more by the third.
  float selfStanceGain = 2, otherStanceGain = 2, linkStrength = 5;
  bool pushWhenBothPlanted = false;  ///< steps sooner when it has left both feet behind
  bool crossLinkFeet = true;         ///< two feet keep to their own sides of one another
  float phaseOffset = 0.5f;   ///< how far the second of two feet is ahead, in whole gaits: it
                              ///< limps at 0.3
  bool recordValues = false;  ///< its legs write down how they do

  // What is seen of it may turn and roll with its feet, while it stays steady itself.
  Vector3 visualOffset{0, -0.5f, 0};  ///< metres from its centre, about which that turns
  float visualRotationBlend = 0;      ///< 0 not at all, 1 as its hips would

  std::vector<SteppingLeg*> legs;

  // What the owner brings before each step.
  Vector3 position, velocity, angularVelocity;  ///< of its centre of mass
  Quaternion rotation = Quaternion::Identity;
  Vector3 targetPosition;  ///< its height doesn't count
  Quaternion targetRotation = Quaternion::Identity;
  bool leaps = false;  ///< off the ground by its own will: it holds its feet until it comes down
  float effort = 1;    ///< 0 to 1: how fast it dares to rise and turn; less while it gets up

  // What he takes afterwards.
  Vector3 force, torque;  ///< as accelerations
  float imbalance = 0;    ///< above 1 it can't stay on its feet
  Vector3 visualPosition;
  Quaternion visualRotation = Quaternion::Identity;

  /// Of the plane through its feet.
  Vector3 NormalUnderFeet() const;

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
  float TurnTowardFeet() const;
  void BodyUpdate(float dt);
  void UpdateLegs();
  void GaitUpdate(float dt);
  void PlaceHips();
  void KeepFeetApart();
  void KeepRhythm();
  void UrgeEach();
  void UrgeBoth();
  void UpdateFeetRotation();

  Vector3 desiredVelocity_;  ///< changes no faster than its legs can push
  Vector3 groundVelocity_;   ///< of what carries it
  Vector3 catching_;
  Quaternion feetRotation_ = Quaternion::Identity;
  Quaternion visualRelativeRotation_ = Quaternion::Identity;
};

}  // namespace halvorn
