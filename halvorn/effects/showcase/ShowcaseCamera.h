#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ShowcaseClickSpawner;
class ShowcaseItemList;

/// Follows the mouse at a fixed distance from the eye, or on what is nearer there.
class MouseFollowPoint : public Behaviour {
 public:
  float followSpeed = 8;  ///< share of the way a second
  float distance = 5;     ///< metres

 protected:
  void Update() override;

  TYPE(MouseFollowPoint, Behaviour)
};

/// Turns about what is on show, and chooses it: the mouse turns, and so do A, D, W and S; with
/// Shift up and down go nearer or farther; the wheel steps through the effects, R goes back to
/// where it was.
class ShowcaseCameraOrbit : public Behaviour {
 public:
  Ref<Transform> pivot, cameraTransform;
  Vector3 lookAtPoint{0, 3, 0};
  float zoomSpeed = 12, orbitSpeed = 90;                 ///< metres, degrees a second, by keys
  float mouseZoom = 0.02f, mouseOrbit = 0.06f;           ///< metres, degrees a pixel
  float positionSharpness = 12, rotationSharpness = 12;  ///< how soon it is where it should be
  Vector2 pitchLimits{-8, 60};                           ///< degrees

  std::vector<Ref<GameObject>> environments;  ///< one of them is there at a time
  int environmentIndex = 0;
  Ref<ShowcaseItemList> groupA;      ///< shows one effect
  Ref<ShowcaseClickSpawner> groupB;  ///< leaves effects where one clicks
  int groupMode = 0;                 ///< 0 for the first, 1 for the second
  Ref<MouseFollowPoint> placementCursor;
  bool lightsVisible = true, highQuality = true;
  Ref<GameObject> highQualityObject;                  ///< only there in high quality; may be none
  std::vector<Ref<Behaviour>> highQualityBehaviours;  ///< the same

  void ResetView();
  void SelectGroup(int group);
  void SelectEnvironment(int index);
  void SetLightsVisible(bool visible);
  void SetHighQuality(bool high);
  void SetTimeScale(float scale);

  /// As far as a pull of that sharpness brings something within so many seconds.
  static Vector3 Damp(Vector3 from, Vector3 to, float sharpness, float seconds);

 protected:
  void Start() override;
  void Update() override;
  void OnGUI() override;
  void OnDestroy() override;

 private:
  Ref<ShowcaseItemList> Group() const;
  void Look();
  void Choose();
  void UpdateCursor();

  Vector3 startPosition_, startAngles_;  ///< of camera and pivot
  Vector3 targetPosition_, targetAngles_;
  Vector3 angles_;
  Vector2 lastMouse_;
  bool isChoosing_ = false;  ///< the mouse is for the page
  int qualityBefore_ = 0;

  TYPE(ShowcaseCameraOrbit, Behaviour)
};

}  // namespace halvorn
