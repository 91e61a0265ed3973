#pragma once

#include <optional>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
class SphereCollider;
class SpringJoint;
}  // namespace engine

namespace halvorn {

class AreaDamageActor;
class ScalePulseSequence;
class SegmentBreakLink;
class StunnableBody;
class TetherEnemy;

/// What a segment does with the one behind it.
enum class TetherSegmentState {
  Follow,    ///< drags it along when the thread is taut
  Pull,      ///< the same over the ground; both are heavy
  Reel,      ///< draws it in until the thread has its length again
  Dropped,   ///< it has let go, and falls
  Anchored,  ///< stands at its anchor
  Vanishing  ///< a disc closes over it; then it stands at its anchor
};

/// Where something was, to be put back there.
struct TetherSegmentPose {
  Vector3 position;
  Quaternion rotation;

  void Apply(Rigidbody& body) const;  ///< at rest
};

/// All of a spring joint, from which it can be made anew.
struct SpringJointSettings {
  float damper = 0, maxDistance = 0, minDistance = 0, spring = 0, tolerance = 0;
  Vector3 anchor;
  bool autoConfigureConnectedAnchor = false;
  Vector3 axis;
  float breakForce = 0, breakTorque = 0;
  Vector3 connectedAnchor;
  Ref<Rigidbody> connectedBody;
  bool enableCollision = false, enablePreprocessing = false;

  static SpringJointSettings Capture(const SpringJoint& joint);
  Ref<SpringJoint> Apply(GameObject& object) const;
};

/// One link of the serpent: a body of its own, with a spring to the next one. What is done to the
/// whole chain begins at its root and goes on along `next`.
class TetherSegment : public Behaviour {
 public:
  bool shortenByRadii = false;        ///< the spring reaches from one surface to the next
  float followFraction = 0.6f;        ///< 0 to 1, each step; 1 drags even when the thread is slack
  float pullGravity = 1;              ///< more weight while it pulls: times its mass
  float dropGravity = 3;              ///< the same when it has let go
  float reelRamp = 4;                 ///< seconds in which it reels twice as fast as at first
  Ref<SegmentBreakLink> breakLink;    ///< cuts it out of the chain; none for the root
  Ref<GameObject> visual;             ///< its plates, in the first phase
  Ref<GameObject> heart;              ///< shines where they were, in the second
  Ref<AreaDamageActor> visualDamage;  ///< hurts while it is fast; may be none
  Ref<GameObject> debrisPrefab;       ///< what is left of it in the end
  Ref<Transform> effectParent;        ///< what protects the machine hangs here

  TetherSegmentState state{};
  Ref<TetherEnemy> owner;
  Ref<Transform> anchor;  ///< its place while the machine changes
  Ref<TetherSegment> next;
  Ref<Rigidbody> body;
  Ref<SpringJoint> joint;  ///< to the next one
  Ref<StunnableBody> stunnableBody;

  bool IsHidden() const { return hidden_; }
  bool IsOnThread() const { return state < TetherSegmentState::Dropped; }
  float WorldRadius() const;
  float RestLength() const { return restLength_; }  ///< metres to the next one
  float DistanceToNext() const;
  Ref<Rigidbody> ConnectedBody() const;

  /// Runs `work` on this one and on all behind it.
  template <class Work>
  void ForChain(Work&& work) {
    for (Ref<TetherSegment> segment = this; segment;) {
      const Ref<TetherSegment> after = segment->next;
      work(*segment);
      segment = after;
    }
  }

  // The same for what is done most.
  void SetOwnerForChain(Ref<TetherEnemy> enemy);
  void SetFollowFractionForChain(float fraction);
  void SetPullGravityForChain(float gravity);
  void SetStateForChain(TetherSegmentState state);
  void SetUseGravityForChain(bool falls);
  void SetSpringForChain(float spring);
  void SetHiddenOnMapForChain(bool hidden);  ///< on the map
  void RestorePoseForChain();                ///< as they were prepared
  void EnableCollidersForChain();            ///< of those that are hidden, for what looks for them
  void StepChain();                          ///< once in each step of the physics
  /// Of what is covered by a share of the way in each ordinary step; slow motion has more of them.
  static float EachStep(float share);

  void Prepare();  ///< lets go of the object that it was made under, and remembers its place
  void Hide(bool disableCollider);
  void Show();
  void SetSpring(float spring);  ///< newtons per metre
  void StopConnectedBody();
  void Detach();       ///< from the thread; it falls
  void BeginVanish();  ///< and appears at its anchor
  void Reattach();     ///< heavy from now on, without plates

  // Further names for the same; the game uses those above.
  void SetChildFlagForChain(bool hidden) { SetHiddenOnMapForChain(hidden); }

 protected:
  void Awake() override;
  void Start() override;

 private:
  void SetIndicatorHidden(bool hidden);
  void SetChildFlag(bool hidden);
  void SetKnown(bool known);
  void BecomeSolid();
  Ref<ScalePulseSequence> PlaceEffect();
  void OnVanished() { Hide(true); }
  void Anchor();
  void OnAnchored();

  void Step();
  void Vanish();
  void DragOverGround(Vector3 way);
  void Lead(Vector3 way);
  void Unfold();
  void Drag(Vector3 way);
  bool ReelIn(Vector3 way);
  void Weigh(float gravity);

  Ref<SphereCollider> sphere_;
  float restLength_ = 0;
  std::vector<Ref<Component>> toggled_;  ///< what Hide has switched off, and is still to come
  std::optional<SpringJointSettings> savedJoint_;
  TetherSegmentPose savedPose_;
  Ref<ScalePulseSequence> effect_;  ///< the disc over it
  float timer_ = 0;                 ///< seconds that it reels, or has been gone
  bool hidden_ = false;

  TYPE(TetherSegment, Behaviour)
};

}  // namespace halvorn
