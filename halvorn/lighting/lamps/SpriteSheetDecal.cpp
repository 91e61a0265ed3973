/*
 * Shows one random tile of a sheet on a quad and fades it out. Awake keeps the untouched texture
 * corners and alpha, and each enabling starts from these, so reuse doesn't add up.
 */
#include "halvorn/lighting/lamps/SpriteSheetDecal.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "halvorn/util/Looks.h"

namespace halvorn {

DESCRIBE(SpriteSheetDecal, FIELDS(lifetime, fadePercent, columns, rows, randomRotation),
         NEEDS(MeshRenderer))

void SpriteSheetDecal::Awake() {
  const auto renderer = GetComponent<MeshRenderer>();
  material_ = renderer->material();
  tint_ = material_->color();
  startAlpha_ = tint_.a;
  tileCorners_ = renderer->mesh()->uv;
}

void SpriteSheetDecal::OnEnable() {
  const int across = std::max(static_cast<int>(columns), 1),
            up = std::max(static_cast<int>(rows), 1);
  const int tile = Looks::Chance().Range(0, across * up);
  const Vector2 corner(static_cast<float>(tile % across), static_cast<float>(tile / across));
  const Ref<Mesh> mesh = GetComponent<MeshRenderer>()->mesh();
  for (std::size_t i = 0; i < tileCorners_.size(); ++i) {
    const Vector2 at = corner + tileCorners_[i];
    // With 4 columns and 2 rows, tile 6 has its corner at (2, 1), so the quad's corners 0 and 1
    // become 0.5 and 0.75 across, and 0.5 and 1 up.
    mesh->uv[i] = {at.x / static_cast<float>(across), at.y / static_cast<float>(up)};
  }
  mesh->Changed();
  if (randomRotation) transform->Rotate(Vector3::Forward, Looks::Chance().Range(0.f, 360.f));
  timeLeft_ = lifetime;
  // Two fades at once would both take time from timeLeft_.
  StopAllCoroutines();
  StartCoroutine(FadeRoutine());
}

Routine SpriteSheetDecal::FadeRoutine() {
  const float fadeDuration = fadePercent / 100 * lifetime;
  tint_.a = startAlpha_;
  material_->SetColor(tint_);
  while (timeLeft_ > 0) {
    timeLeft_ -= Time::deltaTime;
    // With the defaults the fade takes the last 8 of 10 s; with 4 s left, half the alpha remains.
    if (timeLeft_ <= fadeDuration) {
      tint_.a = startAlpha_ * Mathf::Clamp01(timeLeft_ / fadeDuration);
      material_->SetColor(tint_);
    }
    co_await NextFrame();
  }
}

}  // namespace halvorn
