/*
 * Draws a beam from its object to the first thing it meets or to its full length, and passes hits
 * on to the EffectShowcaseManager and to rigidbodies. CastBeam measures length_ and then calls the
 * virtual Lay, which AnimatedBeamEffect replaces with a jagged line that a timer rebuilds.
 * Pictures change through NextFrame, which asks the virtual ChooseFrame.
 */
#include "halvorn/effects/showcase/ShowcaseBeams.h"

#include <algorithm>
#include <utility>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/showcase/EffectShowcaseManager.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(EffectBeam,
         FIELDS(hitLayers, maxLength, tilingPerTenUnits, scrollSpeed, frames, frameInterval,
                repeatFrames, startMarker, endMarker, castOnEnableOnly, showcaseEffect,
                impactOffset, pushStrength),
         NEEDS(LineRenderer))
DESCRIBE(AnimatedBeamEffect, FIELDS(jaggedLine, pointsPerTenUnits, jitter, jaggedInterval,
                                    animateFrames, frameStep, randomFrames))

LineRenderer& EffectBeam::Line() const { return *line_; }

void EffectBeam::Awake() {
  line_ = GetComponent<LineRenderer>();
  scrollPhase_ = Looks::Chance().Range(0, 5.f);
}

void EffectBeam::OnEnable() {
  untilImpact_ = 0;
  if (castOnEnableOnly) CastBeam();
  frameIndex_ = 0;
  if (frames.empty()) return;
  NextFrame();
  // NextFrame has shown the first one, so four frames need three more rounds. 0 means without end,
  // which is why a single frame, whose count would come out as 0, gets no timer.
  const int rounds = repeatFrames ? 0 : static_cast<int>(frames.size()) - 1;
  if (frames.size() > 1)
    frameTimer_ = EffectCommon::Begin(frameInterval, rounds, Bind<&EffectBeam::NextFrame>(this));
}

void EffectBeam::OnDisable() { EffectCommon::Drop(frameTimer_); }

void EffectBeam::NextFrame() {
  frameIndex_ = ChooseFrame();
  line_->material()->SetMainTexture(frames[frameIndex_]);
  frameIndex_ = (frameIndex_ + 1) % static_cast<int>(frames.size());
}

void EffectBeam::Update() {
  line_->material()->SetTextureOffset("mainTexture", {Time::time * scrollSpeed + scrollPhase_, 0});
  if (castOnEnableOnly) return;
  untilImpact_ -= Time::deltaTime;
  CastBeam();
}

void EffectBeam::CastBeam() {
  const Vector3 from = transform->Position(), way = transform->Forward();
  const RaycastHit hit = Physics::Raycast(from, way, maxLength, hitLayers);
  // Lay and the texture scale below need this length: 25 metres at a tiling of 1 give 2.5
  // pictures.
  length_ = hit ? hit.distance : maxLength;
  Lay();
  line_->material()->SetTextureScale("mainTexture", {tilingPerTenUnits / 10 * length_, 1});
  if (startMarker) startMarker->SetPosition(from + way * 0.1f);
  if (endMarker) endMarker->SetPosition(from + way * (hit ? length_ - 0.5f : length_));
  if (!hit) return;
  const auto show = EffectShowcaseManager::Instance();
  // A lasting beam makes one impact in a tenth of a second at most; OnEnable zeroes the wait so
  // that the first hit shows at once.
  if (show && untilImpact_ <= 0) {
    constexpr float kImpactInterval = 0.1f;  // seconds, while it lasts
    untilImpact_ = kImpactInterval;
    show->SpawnImpact(showcaseEffect, hit.point + hit.normal * impactOffset);
  }
  // Keeps the push per second the same at any frame rate: at 60 frames a second the factor is 1,
  // at 30 it is 2.
  const float push = castOnEnableOnly ? pushStrength : pushStrength * Time::deltaTime * 60;
  if (hit.rigidbody && push > 0)
    hit.rigidbody->AddForceAtPosition(way * push, hit.point, ForceMode::VelocityChange);
}

void EffectBeam::Lay() {
  line_->SetPositionCount(2);
  line_->SetPosition(0, Vector3::Zero);
  line_->SetPosition(1, Vector3::Forward * length_);
}

void AnimatedBeamEffect::OnEnable() {
  // Before the base class, whose OnEnable may already cast and so call Lay.
  isLaid_ = false;
  EffectBeam::OnEnable();
  sinceFrame_ = 0;
  if (jaggedLine)
    jaggedTimer_ =
        EffectCommon::Begin(jaggedInterval, 0, Bind<&AnimatedBeamEffect::RebuildLine>(this));
}

void AnimatedBeamEffect::OnDisable() {
  EffectBeam::OnDisable();
  EffectCommon::Drop(jaggedTimer_);
}

void AnimatedBeamEffect::Update() {
  EffectBeam::Update();
  sinceFrame_ += Time::deltaTime;
  if (!animateFrames || frames.empty() || sinceFrame_ <= frameStep) return;
  // One step per frame, and the rest is capped: with a step of 0.05, a pause of 0.5 leaves 0.05
  // and not 0.45, so no backlog builds up.
  sinceFrame_ = std::min(sinceFrame_ - frameStep, frameStep);
  NextFrame();
}

void AnimatedBeamEffect::Lay() {
  if (!jaggedLine) return EffectBeam::Lay();
  // Later changes of length wait for the timer's next rebuild.
  if (!std::exchange(isLaid_, true)) RebuildLine();  // not as its last use left it
}

int AnimatedBeamEffect::ChooseFrame() const {
  return randomFrames ? Looks::Chance().Range(0, static_cast<int>(frames.size()))
                      : EffectBeam::ChooseFrame();
}

void AnimatedBeamEffect::RebuildLine() {
  // 50 metres at 4 per ten give 20 points. 3 metres give 1, raised to 2, which also keeps count -
  // 1 below from being zero.
  const int count = Mathf::Max(static_cast<int>(Length() / 10 * pointsPerTenUnits), 2);
  Line().SetPositionCount(count);
  for (int i = 0; i < count; ++i) {
    // The ends stay on the axis, so the line still meets its start and its hit.
    const bool isEnd = i == 0 || i == count - 1;
    const auto aside = [&] { return isEnd ? 0 : Looks::Chance().Range(-jitter, jitter); };
    const float x = aside(), y = aside();
    Line().SetPosition(i, {x, y, Length() * static_cast<float>(i) / static_cast<float>(count - 1)});
  }
}

}  // namespace halvorn
