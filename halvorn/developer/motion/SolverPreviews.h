#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

// A limb between the first two children, to try lengths with: seen with `drawGizmos on`.

/// Two joints, as in a bird's leg.
class DoubleBendPreview : public Behaviour {
 public:
  // Metres.
  float upperLength = 5, lowerLength = 5;  ///< of the whole
  float splitLength = 3;                   ///< how much of the upper one stays
  float secondUpperLength = 3, secondLowerLength = 3;
  bool flipBend = false;  ///< the second joint bends the same way as the whole

 protected:
  void OnDrawGizmos() override { DrawGizmos(); }

 private:
  void DrawGizmos() const;

  TYPE(DoubleBendPreview, Behaviour)
};

/// Three bones in a zigzag.
class ThreeBonePreview : public Behaviour {
 public:
  // Metres; half of the middle one lies on each side.
  float firstLength = 5, middleLength = 5, lastLength = 5;

 protected:
  void OnDrawGizmos() override { DrawGizmos(); }

 private:
  void DrawGizmos() const;

  TYPE(ThreeBonePreview, Behaviour)
};

}  // namespace halvorn
