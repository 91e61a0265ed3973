#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/core/BindingReceiver.h"

namespace engine {
class ParticleSystem;
}

namespace halvorn {

class SolverComponent;

/// Particles and receivers that go off together.
struct EffectGroup {
  std::vector<Ref<ParticleSystem>> particleSystems;
  std::vector<Ref<BindingReceiver>> receivers;

  void Gather(const Transform& root, bool withChildren);
  /// Leaves out receivers that are switched off, and the caller.
  void Fire(const Behaviour& caller) const;
};

/// Goes off when it is told to.
class EffectTrigger : public Behaviour {
 public:
  bool includeChildren = false;
  Ref<Transform> root;  ///< whose effects they are; none for its own object

  void Fire() { effects_.Fire(*this); }

 protected:
  void Awake() override;

 private:
  EffectGroup effects_;

  TYPE(EffectTrigger, Behaviour)
};

/// Goes off when a foot comes down.
class FootfallEffectTrigger : public Behaviour {
 public:
  Ref<SolverComponent> solver;  ///< none for the one beside it
  Ref<Transform> root;          ///< with all below it; none for its own object

 protected:
  void Awake() override;
  void Update() override;

 private:
  EffectGroup effects_;
  bool wasPlanted_ = true;  ///< whoever is put there hasn't trodden yet

  TYPE(FootfallEffectTrigger, Behaviour)
};

}  // namespace halvorn
