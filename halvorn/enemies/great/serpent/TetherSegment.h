#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
class SphereCollider;
}  // namespace engine

namespace halvorn {

class AreaDamageActor;
class TetherEnemy;

/// What a segment does with the one behind it.
enum class TetherSegmentState {
  Follow,    ///< drags it along when the thread is taut
  Pull,      ///< the same over the ground; both are heavy
  Reel,      ///< draws it in until the thread has its length again
  Dropped,   ///< it has let go, and falls
  Vanishing  ///< a disc closes over it; then it stands at its anchor
};

/// One link of the serpent: a body of its own, on a thread to the next one. What is done to the
/// whole chain begins at its root and goes on along `next`.
class TetherSegment : public Behaviour {
 public:
  Ref<TetherSegment> next;       ///< behind it; none for the last
  float followFraction = 0.6f;   ///< 0 to 1; how exactly the next one keeps its distance
  float pullGravity = 1;         ///< more weight while it pulls, of its own
  float dropGravity = 3;         ///< the same when it has let go
  float reelSpeed = 12;          ///< metres a second, at first
  float reelRamp = 4;            ///< seconds in which that doubles
  Ref<GameObject> visual;        ///< its plates, in the first phase
  Ref<GameObject> heart;         ///< shines where they were
  Ref<AreaDamageActor> touch;    ///< hurts while it is fast; may be none
  Ref<GameObject> debrisPrefab;  ///< what is left of it in the end
  Ref<Transform> effectParent;   ///< what protects the machine hangs here

  TetherSegmentState state{};
  Ref<TetherEnemy> owner;
  Ref<Transform> anchor;  ///< its place while the machine changes
  Ref<Rigidbody> body;

  bool IsHidden() const { return hidden_; }
  bool IsAnchored() const { return anchored_; }
  float WorldRadius() const;
  float RestLength() const { return restLength_; }  ///< metres to the next one
  float DistanceToNext() const;

  /// Runs `work` on this one and on all behind it.
  template <class Work>
  void ForChain(Work&& work) {
    for (Ref<TetherSegment> segment = this; segment;) {
      const Ref<TetherSegment> after = segment->next;
      work(*segment);
      segment = after;
    }
  }

  void Prepare();  ///< lets go of the object that it was made under
  void Hide();     ///< unseen, and nothing touches it
  void Show(Vector3 place, Quaternion rotation);
  void Detach();       ///< from the thread; it falls
  void BeginVanish();  ///< and appears at its anchor
  void Reattach();     ///< heavy from now on, without plates

  /// Of the whole chain, once in each step of the physics.
  void StepChain();

 protected:
  void Awake() override;
  void Start() override;

 private:
  void SetSeen(bool seen);
  void Open();
  void DragNext();
  void Stand();

  Ref<SphereCollider> sphere_;
  std::vector<Ref<Behaviour>> toggled_;  ///< what Hide has switched off
  float restLength_ = 0;
  float reeled_ = 0;  ///< seconds
  bool hidden_ = false, anchored_ = false;

  TYPE(TetherSegment, Behaviour)
};

}  // namespace halvorn
