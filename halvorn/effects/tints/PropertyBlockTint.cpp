/*
 * Draws icons over their targets, with what differs between them kept in each renderer's property
 * block. Bind registers a texture with the IconAtlas, and OnAtlasPacked writes its rectangle,
 * either at once or when the next Pack calls it. Colours go into the same blocks, so the order of
 * colour and picture doesn't matter. UpdatePlacement follows the target and does little while that
 * stands still.
 */
#include "halvorn/effects/tints/PropertyBlockTint.h"

#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "halvorn/effects/tints/IconAtlas.h"

namespace halvorn {

DESCRIBE(PropertyBlockTint,
         FIELDS(isStatic, target, heightOffset, fixedRotation, faceTargetUp, rotationOffset, hidden,
                colorProperty, extraRenderers),
         NEEDS(Renderer))

/// Leaves what else the renderer has of its own.
template <class Write>
static void Change(Renderer& renderer, Write write) {
  MaterialPropertyBlock block;
  renderer.GetPropertyBlock(block);
  write(block);
  renderer.SetPropertyBlock(block);
}

void PropertyBlockTint::Awake() {
  renderer_ = GetComponent<Renderer>();
  // Mesh renderers that come without a mesh get a quad; other kinds of renderer are left alone.
  const auto flatten = [](const Ref<Renderer>& renderer) {
    if (auto* shape = dynamic_cast<MeshRenderer*>(renderer.Get()); shape && !shape->sharedMesh())
      shape->SetSharedMesh(Mesh::Primitive(PrimitiveType::Quad));
  };
  flatten(renderer_);
  for (const Ref<Renderer>& extra : extraRenderers) flatten(extra);
  IconAtlas::Instance().Packed.Add(engine::Bind<&PropertyBlockTint::OnAtlasPacked>(this));
  instances_->push_back(this);
}

void PropertyBlockTint::OnDestroy() { std::erase(*instances_, this); }

void PropertyBlockTint::Bind(Ref<Texture> texture) {
  iconTexture_ = dynamic_cast<Texture2D*>(texture.Get());
  // A new icon has no rectangle yet; its picture is set when the atlas is packed and calls
  // OnAtlasPacked.
  if (Rect rect; iconTexture_ && IconAtlas::Instance().Register(iconTexture_, rect))
    OnAtlasPacked(IconAtlas::Instance().Atlas());
}

void PropertyBlockTint::OnAtlasPacked(Ref<Texture2D> atlas) {
  Rect rect;
  if (!iconTexture_ || !IconAtlas::Instance().TryGetRect(iconTexture_, rect)) return;
  Change(*renderer_, [&](auto& block) {
    block.SetTexture("mainTexture", atlas);
    // Size first, then corner: an icon a quarter as wide and high as the atlas, at (0.5, 0), gives
    // (0.25, 0.25, 0.5, 0).
    block.SetVector("mainTextureTiling", Vector4(rect.width, rect.height, rect.x, rect.y));
  });
}

void PropertyBlockTint::SetColor(Color color) {
  Change(*renderer_, [&](auto& block) { block.SetColor(colorProperty, color); });
}

void PropertyBlockTint::SetColorFor(Ref<Texture> texture, Color color) {
  Bind(texture);
  SetColor(color);
}

void PropertyBlockTint::SetAlpha(float alpha) {
  Change(*renderer_, [&](auto& block) {
    block.SetColor(colorProperty, Color(block.GetVector(colorProperty)).WithAlpha(alpha));
  });
}

void PropertyBlockTint::ShowExtras() {
  showsExtras_ = true;
  for (Renderer& renderer : Alive(extraRenderers)) renderer.SetEnabled(!hidden);
}

void PropertyBlockTint::SetExtrasColor(Color color) {
  for (Renderer& renderer : Alive(extraRenderers))
    Change(renderer, [&](auto& block) { block.SetColor(colorProperty, color); });
}

void PropertyBlockTint::UpdatePlacement() {
  // A static one stays even without a target, and hidden isn't applied to its renderer here.
  if (isStatic) return;
  if (!target) return Destroy(Ref<Object>(gameObject));
  // Equal means that the renderer's state contradicts hidden, so renderers are switched only when
  // that changes.
  if (renderer_->enabled() == hidden) {
    renderer_->SetEnabled(!hidden);
    for (Renderer& renderer : Alive(extraRenderers)) renderer.SetEnabled(showsExtras_ && !hidden);
  }
  if (hidden) return;
  const std::uint32_t moves = target->ChangeCount();
  // The target is compared as well as its count, since another target may happen to have the same
  // count. A change of heightOffset or rotation settings alone shows only once the target moves.
  if (std::exchange(placedOver_, target) == target && moves == seenMoves_) return;  // most stand
  seenMoves_ = moves;
  transform->SetPositionAndRotation(target->Position() + Vector3::Up * heightOffset, Facing());
}

Quaternion PropertyBlockTint::Facing() const {
  // Looks straight down, with the target's up axis as the icon's top. fixedRotation takes
  // precedence over this.
  if (!fixedRotation && faceTargetUp) return Quaternion::LookRotation(-Vector3::Up, target->Up());
  const float heading = fixedRotation ? 0 : target->EulerAngles().y;
  // The 90 degrees lay the icon flat; a rotationOffset of (0, 45, 0) with fixedRotation gives (90,
  // 45, 0).
  return Quaternion::Euler(rotationOffset + Vector3(90, heading, 0));
}

}  // namespace halvorn
