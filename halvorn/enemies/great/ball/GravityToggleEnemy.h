#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace engine {
class Light;
class Material;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class FlyingAgent;
class PidRotationDriver;

/// Where the ball fights, and how high.
class GravityToggleTarget : public EnemyTarget {
 public:
  Ref<Transform> ceilingMarker, floorMarker;

  TYPE(GravityToggleTarget, EnemyTarget)
};

/// The ball: twelve eyes round a core, of which one is open. It hangs asleep, drops when somebody
/// comes, and then flies by force. Between its attacks it turns the open eye away from you: come
/// near, where it turns loosely, and run round it.
class GravityToggleEnemy : public EnemyBase {
 public:
  Ref<DamageableBody> core;                       ///< nothing hurts it; breaks with the last eye
  std::vector<Ref<DamageableBody>> armourBodies;  ///< the eyes; each looks out along its z
  std::vector<Ref<Material>> exposedMaterials, coveredMaterials;  ///< of their lids
  Ref<Transform> muzzle;                                          ///< goes to the eye that is open
  Ref<Light> glow;                  ///< on it; shines while it takes aim
  Ref<GameObject> landPrefab;       ///< a GroundStrike, where it drops
  Ref<GravityToggleTarget> target;  ///< none for the one of its hall
  float leashRadius = 30;           ///< metres from there that it may fly

  // Waking, in seconds from its announcement.
  float tintDelay = 1;    ///< its lids turn white
  float awakenDelay = 3;  ///< it flies

  // How far its lids stand out, in metres.
  float asleepSlide = -1.3f, openSlide = 0.8f, aimSlide = 1.6f;

  float CurrentHealth() const override;
  void Awaken() override;
  void Die() override;
  void SetGains(Vector3 gains) override;
  void RestoreGains() override { SetGains(defaultGains_); }

  // For its attacks.
  /// The open eye looks at you, or so many degrees beside you.
  void LookWithEye(float aside = 0);
  void HideEye();
  void TakeAim(bool aims);  ///< it comes out and shines
  bool SeesPlayer() const;  ///< the open eye does

 protected:
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  Routine Wake() override;
  void OnInitialised() override;
  Ref<EnemyTarget> PrimaryTarget() const override;
  void ApplyCurrentPart() override;
  void OnBodyDestroyed() override;
  void OnAllBodiesDestroyed() override;

 private:
  void ChooseExposedBody();
  void Paint(const DamageableBody& eye, const std::vector<Ref<Material>>& materials) const;
  void SlideLids();
  void KeepNear();
  void SetFlying(bool flies);

  Ref<FlyingAgent> agent_;
  Ref<PidRotationDriver> driver_;
  Ref<Rigidbody> body_;
  Vector3 defaultGains_;
  Ref<DamageableBody> exposed_;
  bool litUp_ = false;  ///< its lids are white
  float litAt_ = 0;     ///< game time
  bool aims_ = false;

  TYPE(GravityToggleEnemy, EnemyBase)
};

}  // namespace halvorn
