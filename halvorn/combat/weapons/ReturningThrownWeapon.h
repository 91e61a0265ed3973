#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Collider;
struct RaycastHit;
}  // namespace engine

namespace halvorn {

class DamageableBody;
class WeaponController;

/// The part of a weapon's model that is thrown: it cuts what it meets, sticks in the first wall and
/// pulls the player there, and comes back into the hand when it is called, or by itself.
class ReturningThrownWeapon : public Behaviour {
 public:
  enum class State { InHand, FlyingOut, Stuck, FlyingBack };

  float maxDistance = 40;  ///< metres from the player; no further
  float rampTime = 0.1f;   ///< seconds until it has its speed and its size
  float maxStuckTime = 4;  ///< seconds that it sticks; 0 until it is called
  float returnDuration = 0.4f;
  float flightScale = 1;  ///< its size in the air
  float radius = 0.3f;    ///< metres to each side that it cuts
  float spin = 0;         ///< degrees a second in the air
  float fallFloor =
      0;  ///< the player falls no faster while it pulls him; metres per step of 1/60 s
  std::string throwSound, catchSound;

  Ref<WeaponController> owner;

  void Use();  ///< throws it, or calls it back
  void Throw();
  void Recall();
  void Catch();  ///< it is in the hand at once
  bool IsOut() const { return state_ == State::FlyingOut || state_ == State::Stuck; }
  bool IsReturning() const { return state_ == State::FlyingBack; }
  float ReturnProgress() const { return returnProgress_; }  ///< 0 to 1; 1 in the hand

 protected:
  void Awake() override;
  void Update() override;
  void LateUpdate() override;
  void FixedUpdate() override;
  void OnDestroy() override;

 private:
  Vector3 OwnerPosition() const;
  Vector3 SizeInHand() const;
  void SetLayer(int layer);
  void Fly(float seconds);
  RaycastHit FindHold(float length) const;
  void Cut(Vector3 way, float length);
  void Stick(const Collider& in, Vector3 normal);
  Vector3 ToHold() const;  ///< the way that it pulls him
  void FlyBack(float seconds);
  void Hold(bool slows);  ///< the player's fall

  State state_ = State::InHand;
  Ref<Transform> hand_;  ///< its place in the model
  Vector3 handPosition_, handScale_;
  Quaternion handRotation_;
  float returnProgress_ = 1;
  Vector3 direction_, start_;
  float time_ = 0;  ///< seconds in its state
  Ref<Transform> stuckIn_;
  Vector3 stuckPlace_;                    ///< on that
  Vector3 overEdge_;                      ///< from there to where it pulls him
  Vector3 offWall_;                       ///< a little way out of what it meets
  std::vector<Ref<DamageableBody>> cut_;  ///< on this way; nobody is cut twice
  bool slowsFall_ = false;

  TYPE(ReturningThrownWeapon, Behaviour)
};

}  // namespace halvorn
