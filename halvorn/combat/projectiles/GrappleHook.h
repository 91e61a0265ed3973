#pragma once

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Collider;
class LineRenderer;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;
class WeaponController;
class WeaponItem;

/// A hook on a rope. It anchors in the first thing that it meets, or in the air as far off as that
/// is, and pulls the player there as long as he holds the trigger.
class GrappleHook : public Behaviour {
 public:
  float releaseDistance = 2;  ///< metres; nearer than that it lets go
  float maxLength = 40;       ///< metres of rope
  float launchForce = 0;      ///< newtons, for a step of physics
  float pullStrength = 0;     ///< added to his speed in each step, in metres per step of 1/60 s
  float fallFloor = 0;        ///< he falls no faster meanwhile; the same unit
  Ref<LineRenderer> rope;     ///< from the hook to the weapon

  void Launch(Ref<WeaponController> controller);
  void Attach();
  void Release();
  bool IsAttached() const { return attached_; }

  /// Adds to his speed, and plucks him off the floor, which would only let him be dragged along.
  /// On his way over an edge his legs may not take him below it.
  static void PullPlayer(PlayerCharacter& player, Vector3 way, float strength, bool goesOverEdge);
  /// Once he is up before the edge: lands him behind it, whether his legs help or would take him
  /// on.
  static void SwingOver(Vector3 overEdge);
  /// From a hold to where it pulls him: up before a wall whose edge he can grab then. Straight on
  /// he would end below a gallery. `way` is the one from him to the hold.
  static Vector3 OverEdge(const Collider& held, Vector3 place, Vector3 normal, Vector3 way);

  /// Whether what it holds on to is elsewhere all at once, more than ten metres off. He would be
  /// pulled there through the level.
  static bool HasLeapt(Vector3 from, Vector3 to) { return Vector3::Distance(from, to) > 10; }

 protected:
  void FixedUpdate() override;
  void LateUpdate() override;
  void OnCollisionEnter(const Collision& contact) override;
  void OnDestroy() override;

 private:
  Vector3 ToHook() const;
  bool MustLetGo(float distance) const;
  void Pull(Vector3 way) const;
  void SetFallFloor(float speed) const;

  Ref<WeaponController> controller_;
  Ref<WeaponItem> weapon_;  ///< that it belongs to; the hand may hold another by now
  Ref<Rigidbody> body_;
  float reach_ = 0;  ///< metres at which it anchors in the air
  bool attached_ = false;
  Ref<Transform> anchor_;  ///< what it holds on to; none in the air
  Vector3 anchorPlace_;    ///< on that
  Vector3 overEdge_;
  Vector3 ropeMid_;  ///< where the rope ends, which lags behind the weapon

  TYPE(GrappleHook, Behaviour)
};

}  // namespace halvorn
