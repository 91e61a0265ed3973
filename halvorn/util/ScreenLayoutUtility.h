#pragma once

#include "engine/base/Shapes.h"
#include "halvorn/Engine.h"

namespace engine {
class RectTransform;
}

namespace halvorn {

/// Places rectangles of the interface, and finds where things of the world are seen. Screen
/// positions are pixels from the upper left corner.
struct ScreenLayoutUtility {
  static void SetAnchoredX(RectTransform& rect, float x);
  static void SetAnchoredY(RectTransform& rect, float y);
  static void SetAnchoredPosition(RectTransform& rect, float x, float y);
  static void SetWidth(RectTransform& rect, float width);
  static void SetHeight(RectTransform& rect, float height);
  static void SetSize(RectTransform& rect, float width, float height);
  static Rect GetScreenRect(const RectTransform& rect);

  // Through MainCameraHolder's camera.
  static bool IsInFrontOfCamera(Vector3 position);
  static Vector2 WorldToScreenTopLeft(Vector3 position);
  /// Around all corners of the box, also those behind the camera.
  static Rect WorldBoundsToScreenRect(const Bounds& bounds);
};

}  // namespace halvorn
