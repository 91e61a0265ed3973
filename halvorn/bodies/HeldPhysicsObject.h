#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class HealthComponent;
class SimplePoseKeeper;
class StunnableBody;
class WeaponController;
class WeaponItem;

/// Can be seized by a beam, carried before the weapon, and thrown at others, which hurts both.
/// After its flight it is its own master again. It is disabled until somebody seizes it.
class HeldPhysicsObject : public Behaviour {
 public:
  Ref<StunnableBody> body;                      ///< of an actor; none for a prop
  Ref<GameObject> linkPrefab;                   ///< hangs on it until its flight is over
  std::vector<Ref<Behaviour>> heldBehaviours;   ///< off until then
  std::vector<Ref<GameObject>> hideWhileHeld;   ///< the same
  std::vector<Ref<Renderer>> hiddenRenderers;   ///< not seen while it is held
  std::vector<Ref<Renderer>> swappedRenderers;  ///< in the weapon's holdMaterial meanwhile
  Ref<HealthComponent> selfDamageTarget;        ///< scratched by its blows, which it survives then

  /// Comes to the weapon, which throws it with its next shot.
  void HoldInBeam(Ref<WeaponController> holder);
  void Launch();
  /// At once, to where his holder has leapt: whoever stays behind falls asleep.
  void Follow();
  bool IsHeld() const { return state_ == State::Pulled || state_ == State::Carried; }
  bool IsFlying() const { return state_ == State::Thrown; }
  /// Nobody looks for a machine that he carries about.
  static bool IsInHand(const Component& machine);

 protected:
  void FixedUpdate() override;
  void LateUpdate() override;
  void OnCollisionEnter(const Collision& strike) override;
  void OnDestroy() override;

 private:
  enum class State { Free, Pulled, Carried, Thrown };
  struct SavedMaterials {
    Ref<Renderer> renderer;
    std::vector<Ref<Material>> materials;
  };

  void Measure();
  Vector3 Middle() const;
  void Put(Vector3 place);
  const Transform& Hand() const;
  float HandSide() const;
  float OverOthers() const;
  Vector3 OffGround(Vector3 place) const;
  Vector3 OffWalls(Vector3 place) const;
  Vector3 HoldPlace();
  bool IsHandSeen() const;
  Vector3 BelowView() const;
  Vector3 AimPoint() const;
  void Pull(float seconds);
  bool IsHolderAble() const;
  void ShowHeld(bool held);
  void SetSolid(bool solid);
  void SetSmooth(bool smooth);
  bool IsBehindWall() const;
  Vector3 PlaceBeside();
  Vector3 PlaceToThrow();
  void Throw(float speed);
  void HurtItself();
  void Restore();

  State state_ = State::Free;
  Ref<WeaponController> holder_;
  Ref<WeaponItem> weapon_;  ///< that has seized it
  Ref<Rigidbody> rigidbody_;
  Ref<SimplePoseKeeper> limbs_;  ///< limp while it is held; may be none
  float size_ = 0;               ///< metres from its middle to its sides
  Vector3 middle_;               ///< in its own space; machines have their place at their feet
  Vector3 startPlace_, place_;   ///< of its middle
  float pullDistance_ = 0, pullProgress_ = 0;  ///< metres
  float side_ = 1;                             ///< of his that it is held on; -1 is the left
  float yaw_ = 0;         ///< degrees; how its holder was turned in the last frame
  bool isDue_ = false;    ///< it is to be thrown as soon as it is out of the wall
  float flightTime_ = 0;  ///< seconds
  bool struckSomething_ = false;
  float nextScratchTime_ = 0;  ///< game time

  // In flight, before it met anything.
  Vector3 velocity_, spin_;
  Quaternion turn_;

  // How it was before.
  float drag_ = 0, angularDrag_ = 0;
  bool usedGravity_ = false, wasContinuous_ = false;
  std::vector<Ref<Collider>> colliders_;
  std::vector<Ref<GameObject>> hidden_;
  std::vector<SavedMaterials> materials_;
  Ref<GameObject> link_;

  TYPE(HeldPhysicsObject, Behaviour)
};

}  // namespace halvorn
