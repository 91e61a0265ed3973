#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class OffsetFollower;
class TetherEnemy;
class TetherSegment;

/// Holds something away from where it rests for a while, and then lets go of it.
class TimedVectorOverride : public Behaviour {
 public:
  Ref<OffsetFollower> source, target;  ///< whose offset it is, and who holds
  Vector3 vector;                      ///< metres, in the source's space
  float duration = 0.3f;               ///< seconds; 0 ends it

  void Begin() { running_ = true; }
  void SetSwitches();  ///< the target works, in frames and in steps

 protected:
  void Update() override;

 private:
  bool running_ = false;
  float timer_ = 0;

  TYPE(TimedVectorOverride, Behaviour)
};

/// A disc of ink that the serpent comes out of or dives into, one segment after the other: each
/// that is near, and the next one after a while in any case.
class TetherPortal : public Behaviour {
 public:
  Ref<TimedVectorOverride> timedOverride;  ///< ends when the last segment is through
  float radius = 10;                       ///< metres in which it looks for them
  float interval = 0.8f;                   ///< seconds
  float growTime = 0.4f;                   ///< seconds in which it opens, and closes
  std::string openSound;

  Ref<TetherEnemy> owner;
  bool hideMode = false;  ///< they go in; otherwise they come out

  void Close();

 protected:
  void Start() override;
  void Update() override;
  void FixedUpdate() override;

 private:
  void TakeNear();
  void TakeNext();
  void Process(Ref<TetherSegment> segment);
  bool IsThrough(const Ref<TetherSegment>& segment) const;

  std::vector<Ref<TetherSegment>> processed_;
  float timer_ = 0;  ///< seconds since the last one
  float age_ = 0, closedAt_ = 0;

  TYPE(TetherPortal, Behaviour)
};

}  // namespace halvorn
