/*
 * Moves pictures along lines and surfaces, mostly by setting texture offsets each frame. The
 * eyelid works as a small state machine: Reveal or a timer starts a coroutine that slides the
 * offset between 0, open, and 0.5, closed, and EndMove hands control back to Update. While armed_
 * is false, Update starts no blink. The lines are fitted to where their ends are now, and the
 * pulse writes one value to the renderers found at Awake.
 */
#include "halvorn/effects/tints/LineMotion.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"
#include "halvorn/util/objects/RendererStateCache.h"

namespace halvorn {

DESCRIBE(LineTextureScroller, FIELDS(scroll, fitTiling, tilingPerUnit, scrollSpeed, offsetBase),
         NEEDS(LineRenderer))
DESCRIBE(TextureOffsetScroller,
         FIELDS(materialIndex, minDelay, maxDelay, slideTime, holdTime, revealed), CALLS(Reveal),
         NEEDS(Renderer))
DESCRIBE(LightningArc, FIELDS(arcTarget, tilingPerTenUnits, offsetSpeed, pointCount, arcHeight),
         NEEDS(LineRenderer), MUST_HAVE(arcTarget))
DESCRIBE(ShaderTimePulse)

static constexpr const char* kPicture = "mainTexture";
static constexpr const char* kPulse = "emission";

// ---- Lines -------------------------------------------------------------------------------------

void LineTextureScroller::Awake() { line_ = GetComponent<LineRenderer>(); }

void LineTextureScroller::Update() {
  if (!line_) return;
  const auto material = line_->material();
  if (fitTiling) {
    // Only the first and last points count, not the bends between them: ends 3 metres apart at a
    // tilingPerUnit of 2 show 6 pictures.
    const float length =
        Vector3::Distance(line_->GetPosition(0), line_->GetPosition(line_->positionCount() - 1));
    material->SetTextureScale(kPicture, {tilingPerUnit * length, 1});
  }
  if (scroll) {
    // Summing up step by step lets scrollSpeed change on the way without a jump in the picture.
    scrolled_ += Time::deltaTime * scrollSpeed;
    material->SetTextureOffset(kPicture, {offsetBase + scrolled_, 0});
  }
}

void LightningArc::Awake() {
  line_ = GetComponent<LineRenderer>();
  // A start of its own keeps several arcs from running in step, since they all read the same
  // clock.
  randomOffset_ = Looks::Chance().Range(0, 5.f);
}

void LightningArc::LateUpdate() {
  if (!line_) return;
  if (!arcTarget) return line_->SetPositionCount(0);
  const Vector3 from = SmoothMotion::SeenPlace(*transform),
                to = SmoothMotion::SeenPlace(*arcTarget);
  // At least two points, so that the division by last below is never one by 0.
  const int last = Mathf::Max(pointCount, 2) - 1;
  line_->SetPositionCount(last + 1);
  for (int i = 0; i <= last; ++i) {
    // The share runs from 0 to 1, and the sine is 0 at both, so the ends stay on their places.
    // With 5 points and an arcHeight of 2 the second rises about 1.41 metres and the middle one 2.
    const float share = static_cast<float>(i) / static_cast<float>(last);
    line_->SetPosition(i, Vector3::Lerp(from, to, share) +
                              transform->Up() * (std::sin(share * Mathf::kPi) * arcHeight));
  }
  const auto material = line_->material();
  material->SetTextureOffset(kPicture, {Time::time * offsetSpeed + randomOffset_, 0});
  material->SetTextureScale(kPicture, {tilingPerTenUnits / 10 * Vector3::Distance(from, to), 1});
}

// ---- Surfaces ----------------------------------------------------------------------------------

void TextureOffsetScroller::Start() {
  const auto renderer = GetComponent<Renderer>();
  // With an index past the last material there is no lid, and SetOffset does nothing.
  if (renderer && materialIndex < std::ssize(renderer->sharedMaterials()))
    lid_ = RendererStateCache::OwnMaterials(*renderer)[materialIndex];
  delay_ = Looks::Chance().Range(minDelay, maxDelay);
  SetOffset(revealed ? 0 : 0.5f);
}

void TextureOffsetScroller::SetOffset(float offset) {
  if (lid_) lid_->SetTextureOffset(kPicture, {offset, 0});
}

void TextureOffsetScroller::Reveal() { StartCoroutine(Open()); }

/// What is asleep moves no further, and has to wake with its eye open.
void TextureOffsetScroller::OnDisable() {
  if (armed_) return;
  StopAllCoroutines();
  EndMove();
}

void TextureOffsetScroller::EndMove() {
  // Both a finished move and one cut short end here: open, with the wait for the next blink
  // counted from 0.
  SetOffset(0);
  timer_ = 0;
  armed_ = revealed = true;
}

Routine TextureOffsetScroller::Open() {
  armed_ = false;
  co_await Slide(0.5f, 0);
  EndMove();
}

void TextureOffsetScroller::Update() {
  if (!revealed || !armed_) return;
  timer_ += Time::deltaTime;
  if (timer_ < delay_) return;
  // Blink doesn't clear this itself, as Open does; without it the next frame would start another
  // blink.
  armed_ = false;
  StartCoroutine(Blink());
}

Routine TextureOffsetScroller::Blink() {
  co_await Slide(0, 0.5f);
  co_await Seconds(holdTime);
  co_await Slide(0.5f, 0);
  EndMove();
}

Routine TextureOffsetScroller::Slide(float from, float to) {
  // With a slideTime of 0 the loop is skipped, and the offset stays as it was until EndMove sets
  // it.
  for (float elapsed = 0; elapsed < slideTime;) {
    elapsed += Time::deltaTime;
    SetOffset(Mathf::Lerp(from, to, elapsed / slideTime));
    co_await EndOfFrame();
  }
}

void ShaderTimePulse::Awake() { renderers_ = GetComponentsInChildren<Renderer>(); }

void ShaderTimePulse::Update() {
  static const PropertyId pulse = kPulse;
  // The negative half of the wave is cut off: about 3.14 seconds of light, then as long dark, in
  // step for all objects.
  const float light = Mathf::Max(std::sin(Time::time), 0.f);
  for (Renderer& renderer : Alive(renderers_)) renderer.material()->SetFloat(pulse, light);
}

}  // namespace halvorn
