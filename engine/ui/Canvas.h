#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/ui/RectTransform.h"

namespace engine {

enum class RenderMode { ScreenSpaceOverlay = 0, WorldSpace = 2 };

/// Shows the images and texts below it: over the picture, or as a board in the world. What stands
/// later in the tree lies above. A screen canvas fills the screen; world positions below it are
/// pixels from the lower left. Needs a RectTransform, as everything on it does.
///
/// Nothing has to be told of changes: what is written counts from the next frame on.
class Canvas : public Behaviour {
 public:
  RenderMode renderMode = RenderMode::ScreenSpaceOverlay;
  int sortingOrder = 0;  ///< higher ones lie above

  /// Brings all layouts up to date now, and the sizes of screen canvases with them.
  static void ForceUpdateCanvases();

  /// The outermost canvas that shows a component; none without one.
  static Ref<Canvas> Of(const Component& component);
  /// Adds the outermost ones that the screen shows now, from back to front.
  static void ListOnScreen(std::vector<Canvas*>& shown);

 protected:
  void OnEnable() override;

 private:
  void TakePlace();  ///< on the whole screen, or on a board in the world

  TYPE(Canvas, Behaviour)
};

/// Makes a screen canvas larger or smaller with the screen, so that it always has at least this
/// size in its own units. Without one a unit is a pixel.
class CanvasScaler : public Behaviour {
 public:
  Vector2 referenceResolution{1920, 1080};

  TYPE(CanvasScaler, Behaviour)
};

/// Fades everything on its object and below, and takes it out of reach of the pointer.
class CanvasGroup : public Behaviour {
 public:
  bool interactable = true;    ///< buttons below can be used
  bool blocksRaycasts = true;  ///< the pointer meets what is below

  /// 0 to 1; clamped when it is set, else kept as it is.
  float Alpha() const { return alpha_; }
  void SetAlpha(float alpha) { alpha_ = Mathf::Clamp01(alpha); }
  /// Nearer to that by at most so much.
  void FadeTowards(float alpha, float most) { SetAlpha(Mathf::MoveTowards(alpha_, alpha, most)); }

  /// Whether all groups above an object, its own included, let it be used.
  static bool AllowsUse(const GameObject& object);

 private:
  void OnFieldsChanged() override { SetAlpha(alpha_); }

  float alpha_ = 1;

  TYPE(CanvasGroup, Behaviour)
};

/// Hides what its children show outside of its rectangle.
class RectMask : public Behaviour {
  TYPE(RectMask, Behaviour)
};

}  // namespace engine
