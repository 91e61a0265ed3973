#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/animation/kit/GroundProbe.h"

namespace halvorn {

// Beside a WalkerBodyComponent: how it finds its ground. Without any it takes the first thing below
// its hips.

/// For those that never leave the world's floor: the cheapest.
class FlatProbeProvider : public Behaviour {
 protected:
  void Start() override;

 private:
  TYPE(FlatProbeProvider, Behaviour)
};

class RaycastProbeProvider : public Behaviour {
 public:
  RaycastGroundProbe probe;

 protected:
  void Start() override;

 private:
  TYPE(RaycastProbeProvider, Behaviour)
};

class MultiHitProbeProvider : public Behaviour {
 public:
  MultiHitGroundProbe probe;

 protected:
  void Start() override;

 private:
  TYPE(MultiHitProbeProvider, Behaviour)
};

}  // namespace halvorn
