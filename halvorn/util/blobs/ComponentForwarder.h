#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class VoxelMeshGenerator;

/// Passes one call on to whatever grows the mesh of its object: for events, which needn't know of
/// which kind that is.
class ComponentForwarder : public Behaviour {
 public:
  void Forward();

 protected:
  void Start() override;

 private:
  Ref<VoxelMeshGenerator> sibling_;

  TYPE(ComponentForwarder, Behaviour)
};

}  // namespace halvorn
