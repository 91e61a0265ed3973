#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DamageableBody;
class TetherEnemy;
class TetherSegment;

/// The serpent's end: its segments burst from the tail on, its head pales and bursts last.
class TetherCollapse : public Behaviour {
 public:
  // Seconds.
  float shatterDelay = 0.6f, shatterInterval = 0.2f;
  float fadeDelay = 0.4f, fadeDuration = 1.2f;  ///< of the head, after the others
  float holdTime = 0.2f;                        ///< white

  float Duration(std::size_t segments) const;
  void Begin(TetherEnemy& owner);

 private:
  Routine Collapse(std::vector<Ref<TetherSegment>> segments);

  TYPE(TetherCollapse, Behaviour)
};

/// On a segment's heart: when that breaks, the segment leaves the chain and what is behind it
/// closes up.
class SegmentBreakLink : public Behaviour {
 public:
  bool keepChain = false;  ///< nobody closes up

  void Break();

 protected:
  void Start() override;

 private:
  Ref<TetherSegment> segment_;

  TYPE(SegmentBreakLink, Behaviour)
};

/// The thread through all segments that are seen; its object has the LineRenderer.
class TetherLine : public Behaviour {
 public:
  Ref<TetherEnemy> owner;

 protected:
  void LateUpdate() override;

 private:
  std::vector<Vector3> points_;

  TYPE(TetherLine, Behaviour)
};

}  // namespace halvorn
