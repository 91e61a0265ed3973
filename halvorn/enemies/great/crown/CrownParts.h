#pragma once

#include <string>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/Switchable.h"

namespace engine {
class Collider;
}

namespace halvorn {

class BeamEmitter;
class DamageableBody;
class EnemyGunner;
class SlerpSteeringEnemy;
class TargetHandle;
class TargetTracker;

/// One of the discs. Its petal is lifted while it has somewhere to reach for, and else lies over
/// it.
class WeakPoint : public Behaviour {
 public:
  Ref<TargetHandle> linked;  ///< its petal
  Vector3 offset;            ///< degrees that the petal is pressed down in the fight

  /// The petal falls shut, a moment later.
  void Arm();
  /// It is lifted again, until the next Arm.
  void Show();
  void Kill();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Press();
  void OnDeath();

  Ref<SlerpSteeringEnemy> enemy_;
  Ref<DamageableBody> body_;
  Ref<Transform> lifted_;  ///< what the petal reaches for then
  bool pending_ = false, timing_ = false;
  float timer_ = 0;  ///< seconds

  TYPE(WeakPoint, Behaviour)
};

/// The two halves of a petal. While the machine hovers they hang below its belly and fold out like
/// an awning.
class HingedFlap : public Behaviour {
 public:
  static constexpr float openAngleA = 40, openAngleB = 90;  ///< degrees about their z axes

  Ref<SlerpSteeringEnemy> owner;  ///< none for the one above it
  Ref<Transform> flapA, flapB;

  void Reattach();  ///< the upper one to the belly, the lower one to that
  void Return();    ///< both to the petal, shut
  void Open();
  void Close();

 protected:
  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  void Turn(float openness);

  float openness_ = 0;  ///< 0 to 1
  bool opening_ = false, closing_ = false;
  Quaternion closedA_, closedB_, openA_, openB_;
  Vector3 restA_, restB_;  ///< where they hang on the petal

  TYPE(HingedFlap, Behaviour)
};

/// Lets a part of the chandelier say what it does meanwhile.
class SteeringCommand : public Behaviour, public Switchable {
 public:
  enum class Kind { Run, Hover, Chase, Sway, Fire, Aim };

  Ref<SlerpSteeringEnemy> owner;
  Kind kind{};
  int minRuns = 4, maxRuns = 6;  ///< flights; the second is excluded
  float value = 30;              ///< degrees down, about which its turret sways

  void SwitchOn() override;
  void SwitchOff() override;

 private:
  TYPE(SteeringCommand, Behaviour)
};

/// The turret's ray: a thin line that harms nobody, and a moment later what burns. A stun ends it.
class SweepDevice : public StunPart {
 public:
  Ref<BeamEmitter> line, beam;
  float warnTime = 1.2f;  ///< seconds of the line
  std::string warnSound;  ///< an event, as long as that

  void SetSweeping(bool sweeping);

 protected:
  void Update() override;
  void OnDisable() override { SetSweeping(false); }

 private:
  bool sweeping_ = false;
  float elapsed_ = 0;  ///< seconds

  TYPE(SweepDevice, StunPart)
};

/// Small gunners that fire together, and what shields the turret until they are let loose.
class GunnerGroup : public Behaviour {
 public:
  std::vector<Ref<EnemyGunner>> gunners;
  std::vector<Ref<Behaviour>> behaviours;  ///< one for each of them, on while it is
  Ref<Collider> collider;                  ///< none for the one beside it
  Ref<TargetTracker> tracker;              ///< the eyes that they share

  void SwitchOn() { Switch(true); }
  void SwitchOff() { Switch(false); }
  void SetGunners(bool on);
  void Unleash();  ///< they fire at any distance, whatever is between

 protected:
  void Start() override;

 private:
  void Switch(bool on);

  TYPE(GunnerGroup, Behaviour)
};

/// Shows something once its body has lost that much.
class DamageThresholdActivator : public Behaviour {
 public:
  std::vector<Ref<GameObject>> objects;
  float threshold = 0.5f;  ///< of its health

 protected:
  void Start() override;

 private:
  void OnDamaged(float amount);

  Ref<DamageableBody> body_;
  bool done_ = false;

  TYPE(DamageThresholdActivator, Behaviour)
};

}  // namespace halvorn
