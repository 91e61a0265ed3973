#pragma once

#include <cstdint>
#include <future>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Pushes all particles of the system beside it here and there, a metre from stream to stream. A
/// thread works that out from one frame to the next.
class ThreadedTurbulenceForceField : public Behaviour {
 public:
  float strength = 1;     ///< metres a second, each second
  float scrollSpeed = 1;  ///< how fast the streams change: up to 32 m/s at 1

 protected:
  void Start() override;
  void Update() override;

 private:
  void WorkerPass(Vector3 drift);

  Vector3 seedOffset_;
  std::vector<std::uint32_t> seeds_;  ///< of the particles that the thread has
  std::vector<Vector3> pushes_;       ///< their places, until it is through
  std::future<void> worker_;          ///< the last member: it ends before the others go

  TYPE(ThreadedTurbulenceForceField, Behaviour)
};

}  // namespace halvorn
