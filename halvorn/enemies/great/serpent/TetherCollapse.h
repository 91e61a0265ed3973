#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

class DamageableBody;
class HingeTween;
class ItemViewModel;
class TetherEnemy;
class TetherSegment;
class WeaponController;

/// The serpent's end: it rears up once more while its segments burst from the tail on, and hangs
/// there; its head pales and bursts last.
class TetherCollapse : public Behaviour {
 public:
  /// Its jaws; gone once they stand wide open, and the head bursts where it was.
  Ref<HingeTween> marker;
  // Seconds.
  float shatterDelay = 0.6f, shatterInterval = 0.2f;
  float fadeDelay = 0.4f, fadeDuration = 1.2f;  ///< of the head, after the others
  float holdTime = 0.2f;                        ///< white
  float rearHeight = 0;                         ///< metres that its head rises

  float Duration(std::size_t segments) const;
  void Begin(TetherEnemy& owner);
  void ShatterHead();  ///< once that time is over, in the frame in which the owner goes

 protected:
  void FixedUpdate() override;

 private:
  void Shatter(const TetherSegment& segment, const Transform& place) const;
  void FadeHead(const TetherSegment& head);
  void RearUp(TetherSegment& head);

  Ref<Transform> shatterPoint_;
  float rearSpeed_ = 0;                    ///< metres a second
  std::vector<Ref<TetherSegment>> queue_;  ///< the tail first
  float timer_ = 0;
  bool fadePrepared_ = false;

  TYPE(TetherCollapse, Behaviour)
};

/// Cuts its segment out of the chain when the heart of it breaks; what is behind it closes up.
class SegmentBreakLink : public Behaviour {
 public:
  Ref<DamageableBody> body;      ///< its plates
  Ref<WeaponController> weapon;  ///< fires from the segments by turns; may be none
  Ref<ItemViewModel> weaponKey;  ///< where that is on this one
  bool keepChain = false;        ///< nobody closes up

  void Break();
  void DestroyBody();  ///< bursts its plates, once

 private:
  void LeaveChain(TetherSegment& segment) const;

  bool bodyDestroyed_ = false;

  TYPE(SegmentBreakLink, Behaviour)
};

/// The thread through all segments that are seen.
class TetherLine : public Behaviour {
 public:
  Ref<TetherEnemy> owner;
  bool drawing = false;
  Ref<LineRenderer> line;  ///< none for the one beside it

 protected:
  void Start() override;
  void LateUpdate() override;

 private:
  std::vector<Vector3> points_;

  TYPE(TetherLine, Behaviour)
};

}  // namespace halvorn
