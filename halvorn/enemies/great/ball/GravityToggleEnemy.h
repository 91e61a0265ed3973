#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace engine {
class InverseKinematics;
class Material;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class AimProbe;
class FlyingAgent;
class PidRotationDriver;
class RendererTint;

/// Where the ball fights, and how high.
class GravityToggleTarget : public EnemyTarget {
 public:
  Ref<Transform> ceilingMarker, floorMarker;

  TYPE(GravityToggleTarget, EnemyTarget)
};

/// The ball: twelve eyes round a core, of which one is open. It hangs asleep, drops when somebody
/// comes, and then flies by force. It fires with the open eye: stand in its way and shoot into it.
/// Between its volleys it keeps that turned aside: come near, where it turns loosely, and run
/// round.
class GravityToggleEnemy : public EnemyBase {
 public:
  Ref<DamageableBody> core;                       ///< nothing hurts it; breaks with the last eye
  std::vector<Ref<DamageableBody>> armourBodies;  ///< the eyes; each looks out along its z
  std::vector<Ref<Material>> exposedMaterials, coveredMaterials;  ///< of their lids
  std::vector<Ref<InverseKinematics>> ikComponents;               ///< from its awakening on
  float eyeAngle = 125;            ///< degrees from you that it holds the open eye between volleys
  float eyeSpeed = 320;            ///< degrees a second that it rolls it to you and back
  Vector3 aimGains{30, 0, 0.08f};  ///< how firmly it looks at you while it fires, however near
  Ref<Transform> front;        ///< turns to the side that looks at you then; its gun is below it
  Ref<Transform> shine;        ///< a light before the open eye: one sees on which side it is
  Ref<GameObject> landPrefab;  ///< a GroundStrike, where it drops
  Ref<GravityToggleTarget> target;  ///< none for the one of its hall
  float leashRadius = 30;           ///< metres from there that it may fly

  // Waking, in seconds from its announcement.
  std::vector<Ref<RendererTint>> tints;  ///< black while it sleeps
  float tintDelay = 1;                   ///< until they light up
  float awakenDelay = 3;                 ///< until it flies
  Ref<AimProbe> aimProbe;                ///< lets the player use it until then; may be none
  Ref<GameObject> introObject;           ///< seen from its announcement on
  Ref<GameObject> deathObject;           ///< seen from its death on

  // How far its lids stand out, in metres.
  float asleepSlide = -1.3f, openSlide = 0.8f;
  float aimSlide = 1.6f;  ///< of all that are shut, while it is about to fire

  float CurrentHealth() const override;
  void Announce() override;
  void Awaken() override;
  void Die() override;
  void SetGains(Vector3 gains) override { gains_ = gains; }
  void RestoreGains() override { SetGains(defaultGains_); }

 protected:
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  void WhileAnnounced() override;
  void OnInitialised() override;
  Ref<EnemyTarget> PrimaryTarget() const override;
  void ApplyCurrentPart() override;
  void OnBodyDestroyed() override;
  void OnAllBodiesDestroyed() override;

 private:
  void ChooseExposedBody();
  void SlideLids();
  void RollEye();
  void HoldFirmly();
  bool IsFiring() const;
  void SetFlying(bool flies);

  Ref<FlyingAgent> agent_;
  Ref<PidRotationDriver> pidDriver_;
  Ref<Rigidbody> body_;
  Vector3 defaultGains_, gains_;  ///< the latter as its part wants it
  Ref<DamageableBody> exposed_;
  float restAngle_ = 0, angle_ = 0;  ///< degrees from you, of the open eye
  float announceTimer_ = 0;          ///< seconds
  bool tintsStarted_ = false;

  TYPE(GravityToggleEnemy, EnemyBase)
};

}  // namespace halvorn
