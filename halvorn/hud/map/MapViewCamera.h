#pragma once

#include "engine/base/Shapes.h"
#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Camera;
class CanvasGroup;
class Image;
class Label;
class RectTransform;
class RenderTexture;
}  // namespace engine

namespace halvorn {

class MapIconView;

/// Draws the level from above, for the overview: a cut through the player's storey, and what marks
/// things over it. There it can be moved, and tells what lies under the pointer. While the entry
/// card is shown it draws what that flies over.
class MapViewCamera : public SingletonBehaviour<MapViewCamera> {
 public:
  float openHeight = 800;               ///< metres above the player
  float cutHeight = 12;                 ///< metres above him; what is higher isn't drawn
  Ref<Camera> levelCamera, signCamera;  ///< draw into one picture

  float zoom = 90;                    ///< metres from the middle to the upper edge
  float minZoom = 35, maxZoom = 260;  ///< the same
  // By keys and sticks, as parts of the zoom in a second; a notch of the wheel counts as a quarter.
  float panSpeed = 1.4f, zoomSpeed = 1;
  Ref<Label> keysText;         ///< tells what moves it and comes nearer; may be none
  Ref<GameObject> roomPrefab;  ///< a plate of a square metre that lies below each hall; may be none
  Ref<RenderTexture> mapTexture, stillTexture;  ///< for the overview, and for the entry card

  // What lies there.
  Ref<RectTransform> mapDisplay;  ///< shows mapTexture
  Ref<Image> cursor;
  float pickRadius = 8;  ///< metres
  Ref<CanvasGroup> infoGroup;
  Ref<Label> titleText, descriptionText;
  Ref<Image> iconImage;

  void ClearPicked() { picked_ = {}; }

 protected:
  void LateUpdate() override;
  void OnDisable() override { StopMoveSound(); }

 private:
  void OpenView();
  void Move();
  void MoveBy(Vector2 way);  ///< metres to the east and north, as far as there is a level
  void KeepHimInView();
  void Drag();
  void SetMoving(bool moves);
  void TellKeys() const;
  void StopMoveSound() { SetMoving(false); }
  bool FindPointer(Vector3& place);
  Ref<MapIconView> Pick(Vector3 place) const;
  void RingRound(const Ref<MapIconView>& found) const;
  void ShowInfo();
  void Draw(Vector3 above, float size, const Ref<RenderTexture>& target);
  void LayRooms(float height);
  void StopDrawing();

  Ref<GameObject> rooms_;  ///< all plates, while it draws
  Bounds level_;           ///< with the player; the overview stays over it
  Vector3 place_;          ///< what that looks down on
  float wholeZoom_ = 1;    ///< from which one sees all of it
  Ref<MapIconView> picked_;
  Vector2 lastMouse_;
  bool wasOpen_ = false, dragging_ = false, moving_ = false;
  bool hasMoved_ = false;  ///< since it was opened

  TYPE(MapViewCamera, SingletonBehaviour<MapViewCamera>)
};

}  // namespace halvorn
