#pragma once

#include "engine/base/Vector.h"
#include "engine/scene/GameObject.h"

namespace engine {

/// What a pointer message tells.
struct PointerEventData {
  Vector2 position;              ///< pixels from the lower left
  Vector2 delta;                 ///< since the last frame
  float scrollDelta = 0;         ///< notches of the wheel
  int button = 0;                ///< 0 left, 1 right, 2 middle
  Ref<GameObject> pointerEnter;  ///< the object under the pointer
};

/// Tells canvas elements what the mouse does on screen canvases, and knows which is selected.
///
/// The topmost graphic that takes the pointer gets it. Enter and exit go to all objects from there
/// up, the others to the first that has a component for them. A locked cursor points at nothing.
struct EventSystem {
  /// Seconds in which a second click may still belong to the first.
  static constexpr float kDoubleClick = 0.5f;

  /// None when nothing is selected.
  static Ref<GameObject> CurrentSelected();
  static void SetSelected(Ref<GameObject> object);
  /// Uses the selected one, as a click would: for keys and pads.
  static void Submit();

  // For one object it is as if the pointer came to it, left it or clicked it.
  static void SendEnter(Ref<GameObject> object);
  static void SendExit(Ref<GameObject> object);
  static void SendClick(Ref<GameObject> object);

  /// The graphics' object under a point on the screen; none beside them, or while GUI has the
  /// pointer.
  static Ref<GameObject> Raycast(Vector2 pixel);

  /// Reads the mouse and sends the messages; a part of each frame.
  static void Update();
};

/// Where a point on the screen lies in the space of a rectangle.
Vector2 ScreenPointToLocalPoint(const Transform& rectangle, Vector2 pixel);

}  // namespace engine
