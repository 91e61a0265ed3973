/*
 * Gives the walker beside it its way of finding ground: at Start each provider passes a copy of a
 * probe to SetGroundProbe, which has the legs wired anew.
 */
#include "halvorn/animation/walkers/ProbeProviders.h"

#include "engine/scene/Describe.h"
#include "halvorn/animation/walkers/WalkerBodyComponent.h"

namespace halvorn {

DESCRIBE(FlatProbeProvider, NEEDS(WalkerBodyComponent))
DESCRIBE(RaycastProbeProvider, FIELDS(probe), NEEDS(WalkerBodyComponent))
DESCRIBE(MultiHitProbeProvider, FIELDS(probe), NEEDS(WalkerBodyComponent))

template <class Probe>
static void Provide(const Component& beside, const Probe& probe) {
  // The legs share this copy, so changes to a provider's own probe after Start don't reach them.
  if (const auto walker = beside.GetComponent<WalkerBodyComponent>())
    walker->SetGroundProbe(std::make_shared<Probe>(probe));
}

void FlatProbeProvider::Start() { Provide(*this, FlatGroundProbe()); }
void RaycastProbeProvider::Start() { Provide(*this, probe); }
void MultiHitProbeProvider::Start() { Provide(*this, probe); }

}  // namespace halvorn
