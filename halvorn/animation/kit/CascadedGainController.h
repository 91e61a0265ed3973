#pragma once

#include "engine/base/Quaternion.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Turns a way into a speed and a speed into a push, each with its limit. All operations give an
/// acceleration; `scale` is the share of its strength that it has now.
struct CascadedGainController {
  float positionGain = 5;         ///< metres per second for each metre
  float speedLimit = 100;         ///< metres per second
  float speedGain = 20;           ///< per second; above 1 / step, 50, it shakes
  float accelerationLimit = 100;  ///< metres per second squared

  float Evaluate(float target, float current, float velocity, float scale = 1) const {
    return EvaluateWithFeedForward(target, current, velocity, 0, scale);
  }
  /// `feedForward` is added to what comes out, below the limit: what gravity takes, say.
  float EvaluateWithFeedForward(float target, float current, float velocity, float feedForward,
                                float scale = 1) const;
  Vector3 EvaluateVector(Vector3 target, Vector3 current, Vector3 velocity, float scale = 1) const;
  /// The same for turning, the short way, with radians in place of metres.
  Vector3 AngularAcceleration(Quaternion target, Quaternion current, Vector3 angularVelocity,
                              float scale = 1) const;
};

}  // namespace halvorn
