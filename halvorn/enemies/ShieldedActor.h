#pragma once

#include <string>
#include <vector>

#include "halvorn/enemies/LiveActorRegistry.h"
#include "halvorn/enemies/Successor.h"
#include "halvorn/enemies/Switchable.h"

namespace engine {
class Material;
class Renderer;
}  // namespace engine

namespace halvorn {

class BounceSurface;
class DamageableBody;
class ShieldSwitch;
class TargetTracker;

/// On each machine that has to be beaten, with shields or without: it counts for the level while
/// this is on, and is heard when it sees somebody or loses him.
class ShieldedActor : public LiveActorRegistry, public Successor {
 public:
  std::string targetLostEvent;  ///< sound events
  std::string targetFoundEvent;
  // What its shields look like while they are on, and off; none to let them be.
  Ref<Material> shieldMaterial, normalMaterial;
  Ref<Material> shieldMaterial2, normalMaterial2;  ///< of their second renderers
  std::vector<Ref<ShieldSwitch>> shieldsA, shieldsB;

  /// Both groups.
  const std::vector<Ref<ShieldSwitch>>& Shields() const { return shields_; }
  void TakeAfter(const GameObject& last) override;

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  Ref<TargetTracker> tracker_;
  bool hadTarget_ = false;
  std::vector<Ref<ShieldSwitch>> shields_;

  TYPE(ShieldedActor, LiveActorRegistry)
};

/// One of its shields. While it is on, the body that carries it can't be hurt, and throws shots
/// back if it has a BounceSurface.
class ShieldSwitch : public Behaviour, public Switchable {
 public:
  Ref<ShieldedActor> owner;
  Ref<Renderer> secondRenderer;  ///< may be none

  void SwitchOn() override { Switch(true); }
  void SwitchOff() override { Switch(false); }

 protected:
  void Start() override;

 private:
  void Switch(bool on);

  Ref<DamageableBody> body_;
  Ref<BounceSurface> mirror_;
  Ref<Renderer> mainRenderer_;

  TYPE(ShieldSwitch, Behaviour)
};

}  // namespace halvorn
