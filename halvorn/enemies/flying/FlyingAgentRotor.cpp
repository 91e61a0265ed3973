/*
 * Winds a ring up and down with what its agent is doing, and gives light, sound and sparks to
 * match. Update asks the agent each frame, moves spin_ towards its top speed or lets it die away,
 * and passes the same answer on to the renderers and the cue. OnCollisionEnter later reads that
 * spin_, or the body's speed, to tell whether a hit is hard enough for sparks. FallStill ends all
 * of it at once.
 */
#include "halvorn/enemies/flying/FlyingAgentRotor.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {

DESCRIBE(FlyingAgentRotor,
         FIELDS(rotor, spinAcceleration, spinDecay, chargeRenderers, minImpactSpeed, impactPrefab),
         NEEDS(FlyingAgent))

void FlyingAgentRotor::Awake() {
  agent_ = GetComponent<FlyingAgent>();
  body_ = GetComponent<Rigidbody>();
}

void FlyingAgentRotor::Update() {
  if (!agent_) return;
  charging_ = agent_->IsCharging();
  const bool spinning = charging_ || agent_->IsWaiting();
  constexpr float kFastest = 40;  // degrees a frame; beyond that its three teeth seem to turn back
  const float frames = Time::deltaTime * 60;
  // Counted in sixtieths of a second, so the frame rate doesn't matter: at 30 frames a second
  // frames is 2, and a decay of 0.95 leaves 0.9025, as two shorter frames would.
  spin_ = spinning ? std::min(spin_ + spinAcceleration * frames, kFastest)
                   : spin_ * std::pow(spinDecay, frames);
  // The turn needs its own limit: a spin of 30 is allowed, but over a frame twice as long it would
  // make 60 degrees.
  if (rotor) rotor->transform->Rotate({0, -std::min(spin_ * frames, kFastest), 0});
  for (Renderer& renderer : Alive(chargeRenderers)) renderer.SetEnabled(spinning);
  SetCue(charging_ ? kCharge : spinning ? kSpin : kSteady);
}

/// Whoever is stunned as it spins up isn't about to charge any more.
void FlyingAgentRotor::FallStill() {
  spin_ = 0;
  for (Renderer& renderer : Alive(chargeRenderers)) renderer.SetEnabled(false);
  SetCue(kSteady);
}

void FlyingAgentRotor::SetCue(Cue cue) {
  // Update calls this every frame, so a sound starts only when the cue changes. As cue_ begins at
  // kNone, the first call always plays one.
  if (std::exchange(cue_, cue) != cue) SoundLibrary::PlayCueByType(cue, gameObject);
}

void FlyingAgentRotor::OnCollisionEnter(const Collision& collision) {
  const bool isFast =
      spin_ > 0.3f * spinAcceleration || (body_ && body_->Velocity().Magnitude() > minImpactSpeed);
  const bool isWall = kFirmLayers.Contains(collision.gameObject->layer);
  // The first contact gives the place, and an empty list has none to read.
  if (isFast && isWall && !collision.contacts.empty())
    ObjectPool::SpawnAt(impactPrefab, collision.contacts.front().point, Looks::Chance().rotation());
}

}  // namespace halvorn
