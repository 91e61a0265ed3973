/*
 * Copies the particles' places into a buffer, lets a kernel work on them, and in a later call
 * reads the buffer back and hands the pushes on with the seeds kept from that sending. Send
 * overwrites both arrays without asking whether one is still out, so call it only after Receive
 * has returned true.
 */
#include "halvorn/effects/fields/SparksOnDevice.h"

#include "engine/graphics/surfaces/ComputeShader.h"
#include "halvorn/effects/fields/LatePushes.h"

namespace halvorn {

bool SparksOnDevice::Receive() {
  since_ += system->lastStep();
  if (!isOut_) return true;
  if (!buffer_->IsReady()) return false;
  buffer_->GetData(sparks_);
  isOut_ = false;
  // Waiting isn't lost: three steps of 0.02 s until the answer make one push worth 0.06 s.
  PushLate(*system, seeds_, [&](std::size_t at) { return sparks_[at].push * since_; });
  since_ = 0;
  return true;
}

void SparksOnDevice::Send(ComputeShader& shader, int kernel, std::span<const float> falloff) {
  const std::vector<Particle>& particles = system->Particles();
  if (particles.empty()) since_ = 0;  // nobody has missed a push
  if (particles.empty() || kernel < 0) return;
  sparks_.resize(particles.size());
  seeds_.resize(particles.size());
  for (std::size_t i = 0; i < particles.size(); ++i) {
    sparks_[i].place = particles[i].position;
    seeds_[i] = particles[i].randomSeed;
  }
  const int count = static_cast<int>(particles.size());
  if (!buffer_ || buffer_->count() < count)
    buffer_ = new ComputeBuffer(Mathf::Max(system->main.maxParticles, count), sizeof(Spark));
  buffer_->SetData(sparks_);
  if (!falloff_) falloff_ = new ComputeBuffer(static_cast<int>(falloff.size()), sizeof(float));
  falloff_->SetData(falloff);
  shader.SetBuffer("sparks", buffer_);
  shader.SetBuffer("falloff", falloff_);
  shader.SetInt("count", count);
  // Rounds up: 64 sparks make one group, 65 make two.
  shader.Dispatch(kernel, (count + 63) / 64, 1, 1);
  isOut_ = true;
}

}  // namespace halvorn
