#include "halvorn/effects/tints/LineMotion.h"

#include <cmath>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(LineTextureScroller, FIELDS(scroll, fitTiling, tilingPerUnit, scrollSpeed, offsetBase))
DESCRIBE(TextureOffsetScroller, FIELDS(materialIndex, duration, delay, interval), CALLS(Run, Back))
DESCRIBE(LightningArc, FIELDS(arcTarget, tilingPerTenUnits, offsetSpeed, pointCount, arcHeight))
DESCRIBE(ShaderTimePulse)

static constexpr const char* kPicture = "mainTexture";
static constexpr const char* kPulse = "emission";

// ---- Lines -------------------------------------------------------------------------------------

void LineTextureScroller::Awake() { line_ = GetComponent<LineRenderer>(); }

void LineTextureScroller::Update() {
  if (!line_) return;
  const auto material = line_->material();
  if (fitTiling) {
    const float length =
        Vector3::Distance(line_->GetPosition(0), line_->GetPosition(line_->positionCount() - 1));
    material->SetTextureScale(kPicture, {tilingPerUnit * length, 1});
  }
  if (scroll) {
    scrolled_ += Time::deltaTime * scrollSpeed;
    material->SetTextureOffset(kPicture, {offsetBase + scrolled_, 0});
  }
}

void LightningArc::Awake() {
  line_ = GetComponent<LineRenderer>();
  randomOffset_ = Looks::Chance().Range(0, 5.f);
}

void LightningArc::LateUpdate() {
  if (!line_ || !arcTarget) return;
  const Vector3 from = transform->Position(), to = arcTarget->Position();
  const int last = Mathf::Max(pointCount, 2) - 1;
  line_->SetPositionCount(last + 1);
  for (int i = 0; i <= last; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(last);
    line_->SetPosition(i, Vector3::Lerp(from, to, share) +
                              transform->Up() * (std::sin(share * Mathf::kPi) * arcHeight));
  }
  const auto material = line_->material();
  material->SetTextureOffset(kPicture, {Time::time * offsetSpeed + randomOffset_, 0});
  material->SetTextureScale(kPicture, {tilingPerTenUnits / 10 * Vector3::Distance(from, to), 1});
}

// ---- Surfaces ----------------------------------------------------------------------------------

void TextureOffsetScroller::OnEnable() {
  if (interval > 0) StartCoroutine(Repeat());
}

Routine TextureOffsetScroller::Repeat() {
  while (true) {
    co_await Seconds(interval);
    Run();
  }
}

void TextureOffsetScroller::Run() { Begin(true); }
void TextureOffsetScroller::Back() { Begin(false); }

void TextureOffsetScroller::Begin(bool forward) {
  StopCoroutine(running_);
  done_ = false;
  running_ = StartCoroutine(Round(forward));
}

Routine TextureOffsetScroller::Round(bool forward) {
  if (forward) {
    co_await Slide(0, 0.5f);
    co_await Seconds(delay);
  }
  co_await Slide(0.5f, 0);
  done_ = true;
}

Routine TextureOffsetScroller::Slide(float from, float to) {
  const auto renderer = GetComponent<Renderer>();
  if (!renderer || materialIndex >= std::ssize(renderer->sharedMaterials())) co_return;
  for (float elapsed = 0; elapsed < duration;) {
    elapsed += Time::deltaTime;
    const float at = Mathf::Lerp(from, to, elapsed / duration);
    renderer->materials()[materialIndex]->SetTextureOffset(kPicture, {at, 0});
    co_await EndOfFrame();
  }
}

void ShaderTimePulse::Awake() { renderers_ = GetComponentsInChildren<Renderer>(); }

void ShaderTimePulse::Update() {
  static const PropertyId pulse = kPulse;
  const float light = Mathf::Max(std::sin(Time::time), 0.f);
  for (Renderer& renderer : Alive(renderers_)) renderer.material()->SetFloat(pulse, light);
}

}  // namespace halvorn
