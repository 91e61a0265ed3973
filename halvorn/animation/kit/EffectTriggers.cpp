/*
 * Effects are gathered once, in Awake, and fired as a group later, so what is added to the objects
 * afterwards isn't among them. One trigger waits for a call, the other watches the leg of a solver
 * in each Update and fires when it becomes planted.
 */
#include "halvorn/animation/kit/EffectTriggers.h"

#include <utility>

#include "engine/base/Log.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Describe.h"
#include "halvorn/animation/walkers/SolverComponent.h"

namespace halvorn {

DESCRIBE(EffectTrigger, FIELDS(includeChildren, root), CALLS(Fire))
DESCRIBE(FootfallEffectTrigger, FIELDS(solver, root))

void EffectGroup::Gather(const Transform& root, bool withChildren) {
  const GameObject& object = *root.gameObject;
  particleSystems = withChildren ? object.GetComponentsInChildren<ParticleSystem>()
                                 : object.GetComponents<ParticleSystem>();
  receivers = withChildren ? object.GetComponentsInChildren<BindingReceiver>()
                           : object.GetComponents<BindingReceiver>();
}

void EffectGroup::Fire(const Behaviour& caller) const {
  for (ParticleSystem& particles : Alive(particleSystems)) particles.Play();
  for (BindingReceiver& receiver : Alive(receivers)) {
    const auto* behaviour = dynamic_cast<Behaviour*>(&receiver);
    // A receiver that is no Behaviour fails the cast and is passed over as well.
    if (behaviour == &caller || !behaviour || !behaviour->isActiveAndEnabled()) continue;
    Log::Guard("Receive", behaviour, [&] { receiver.Receive(); });
  }
}

void EffectTrigger::Awake() { effects_.Gather(root ? *root : *transform, includeChildren); }

void FootfallEffectTrigger::Awake() {
  if (!solver) solver = GetComponent<SolverComponent>();
  effects_.Gather(root ? *root : *transform, true);
}

void FootfallEffectTrigger::Update() {
  if (!solver) return;
  // Stores the new state and gives back the old one, so a foot that stays down fires once. It has
  // to lift before it can fire again.
  const bool stood = std::exchange(wasPlanted_, solver->leg.planted);
  if (!stood && wasPlanted_) effects_.Fire(*this);
}

}  // namespace halvorn
