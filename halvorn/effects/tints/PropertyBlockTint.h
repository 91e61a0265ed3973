#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Static.h"
#include "engine/base/Vector.h"
#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Renderer;
class Texture;
class Texture2D;
}  // namespace engine

namespace halvorn {

/// An icon that floats above something for those who look from above. All share one material and
/// the IconAtlas: only their part of it and their colour are their own. It is gone when its target
/// is.
class PropertyBlockTint : public Behaviour {
 public:
  bool isStatic = false;  ///< it stays where it is
  Ref<Transform> target;
  float heightOffset = 200;    ///< metres above it
  bool fixedRotation = false;  ///< turned by rotationOffset alone
  bool faceTargetUp = false;   ///< lies as its target does
  Vector3 rotationOffset;      ///< degrees
  bool hidden = false;
  PropertyId colorProperty = "color";
  std::vector<Ref<Renderer>> extraRenderers;  ///< take a colour of their own

  void Bind(Ref<Texture> texture);
  void SetColor(Color color);
  void SetColorFor(Ref<Texture> texture, Color color);
  void SetAlpha(float alpha);  ///< of the colour that it has
  void ShowExtras();
  void SetExtrasColor(Color color);
  /// Goes to where its target is. Done each frame, and by whoever has moved the target far.
  void UpdatePlacement();

  static const std::vector<PropertyBlockTint*>& Instances() { return *instances_; }

 protected:
  void Awake() override;
  void OnDestroy() override;
  void Update() override { UpdatePlacement(); }

 private:
  Quaternion Facing() const;
  void OnAtlasPacked(Ref<Texture2D> atlas);

  static inline Static<std::vector<PropertyBlockTint*>> instances_;

  Ref<Renderer> renderer_;
  Ref<Texture2D> iconTexture_;
  Ref<Transform> placedOver_;
  bool showsExtras_ = false;
  std::uint32_t seenMoves_ = 0;  ///< of that target; see Transform::ChangeCount

  TYPE(PropertyBlockTint, Behaviour)
};

}  // namespace halvorn
