#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/base/Vector.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class ComputeBuffer;
class ComputeShader;
class ParticleSystem;
}  // namespace engine

namespace halvorn {

/// Sends particles to the graphics device, and pushes them by what comes back when it is there.
class SparksOnDevice {
 public:
  Ref<ParticleSystem> system;

  /// False while a former sending is still out: then there is nothing to describe to the kernel.
  bool Receive();
  void Send(ComputeShader& shader, int kernel, std::span<const float> falloff);

 private:
  /// As the kernel knows it.
  struct Spark {
    Vector3 place;
    float weight = 1;
    Vector3 push;  ///< metres a second, each second
    float unused = 0;
  };

  Ref<ComputeBuffer> buffer_, falloff_;
  std::vector<Spark> sparks_;
  std::vector<std::uint32_t> seeds_;  ///< tell who is who when some have died meanwhile
  float since_ = 0;                   ///< seconds that the last pushes have to last for
  bool isOut_ = false;
};

}  // namespace halvorn
