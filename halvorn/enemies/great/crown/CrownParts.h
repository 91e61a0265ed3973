#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class DamageableBody;
class EnemyGunner;
class TargetTracker;

/// Two plates before a weak point, like an awning: the upper one lifts, the lower one folds out.
class HingedFlap : public Behaviour {
 public:
  Ref<Transform> flapA, flapB;             ///< the second hangs on the first
  Ref<DamageableBody> guardedBody;         ///< can be hurt while they are open; may be gone
  float openAngleA = 40, openAngleB = 90;  ///< degrees about their z axes

  void Open(float seconds) { Turn(1, seconds); }
  void Close(float seconds) { Turn(0, seconds); }
  void BreakOff();  ///< both fall, and nothing guards any more

 protected:
  void Update() override;

 private:
  void Turn(float openness, float seconds);

  float openness_ = 0, goal_ = 0, rate_ = 0;

  TYPE(HingedFlap, Behaviour)
};

/// Small gunners that share their machine's eyes and fire together.
class GunnerGroup : public Behaviour {
 public:
  std::vector<Ref<EnemyGunner>> gunners;
  Ref<TargetTracker> tracker;

  void SwitchOn() { Switch(true); }
  void SwitchOff() { Switch(false); }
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

  TYPE(DamageThresholdActivator, Behaviour)
};

}  // namespace halvorn
