#pragma once

#include <array>

#include "engine/base/Vector.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Lets the player's eye follow his body smoothly, which is up a stair within one step, and stops
/// dead.
class SmoothEye {
 public:
  Vector3 seenFrom;  ///< where it has last looked from

  /// Where it is while his body is there.
  Vector3 Above(Vector3 body) const { return body - left_ + Vector3::Up * lead_; }
  void Follow(float lift);                   ///< by a frame; metres that a step carries him up
  void JumpTo(Vector3 body);                 ///< nothing is left to cover
  void GoOnFrom(Vector3 eye, Vector3 body);  ///< whatever his body has done

  // What he has covered in a step, without what the eye takes longer for.
  Vector3 OverGround(Vector3 covered, Vector3 normal);
  Vector3 OverLift(Vector3 covered, float risen);  ///< by himself

 private:
  Vector3 left_;      ///< metres that it still has to cover: stairs, and how he was stopped
  float lead_ = 0;    ///< and metres up that it is ahead, as what carries him goes first
  float stairs_ = 0;  ///< how steep those are that he goes on: metres up for each ahead
  std::array<float, 2> tilts_{};  ///< of the ground in the last two steps, likewise
};

}  // namespace halvorn
