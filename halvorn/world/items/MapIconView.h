#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Texture;
}

namespace halvorn {

class PropertyBlockTint;
class StunnableBody;

/// Shows its object on the map: an icon that floats high above it, where the map's camera sees it.
/// It stays there while the hall of its object sleeps.
class MapIconView : public Behaviour {
 public:
  Ref<Texture> iconTexture;    ///< that of the prefab if none
  Ref<GameObject> iconPrefab;  ///< that of the settings if none; one with a Label can say something
  float iconScale = 5;         ///< metres
  float iconHeight = 480;      ///< metres above it, and 20 more: higher than players see
  bool flatRotation = false;   ///< north stays up
  bool faceRotation = false;   ///< turns as its object lies
  bool scaleWithObject = false;
  bool showIconRenderer = false, showAllRenderers = false;
  bool useColour = false;
  Color colour{0, 0, 0, 0};

  /// Makes all of them larger, for a map that shows much at once.
  static void Magnify(float times);
  /// All there are.
  static const std::vector<Ref<MapIconView>>& All() { return *all_; }

  void SetIcon(Ref<Texture> texture, Color colour);
  void ShowText(const std::string& text);
  /// Its object has moved or grown.
  void ScaleModel();
  /// For things that are used up.
  void DestroyWithIcon();

  Ref<PropertyBlockTint> GetTint() const { return tint_; }
  void SetTint(Ref<PropertyBlockTint> tint) { tint_ = tint; }
  Ref<Transform> GetFollowedTransform() const;
  Ref<GameObject> GetIconObject() const { return icon_; }

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { RemoveIcon(); }
  virtual Ref<GameObject> GetIconPrefab() const;

 private:
  void FindBodies();
  void FollowNextBody();
  void FollowBody();
  void Resize();
  void RemoveIcon();

  static inline Static<float> magnification_{1.f};
  static inline Static<std::vector<Ref<MapIconView>>> all_;

  Ref<GameObject> icon_;
  Ref<PropertyBlockTint> tint_;
  std::vector<Ref<StunnableBody>> bodies_;  ///< it marks the first; none for things without
  float referenceScale_ = 1;

  TYPE(MapIconView, Behaviour)
};

}  // namespace halvorn
