#pragma once

#include "engine/base/Matrix4x4.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// Shows an object, with all that hangs on it, on its way between the last two fixed steps. What
/// moves in steps would jerk along at any other frame rate; nothing but the picture changes. What
/// hangs on it and moves in steps by itself has one of its own.
class SmoothMotion : public Behaviour {
 public:
  bool turnsOnly = false;  ///< what carries it moves in frames, and it turns in steps on that
  bool onCarrier = false;  ///< the same, and it moves in steps there, too

  /// From where it is to where it is seen.
  Matrix4x4 Back() const;
  /// The same for something that may hang on one of these.
  static Matrix4x4 BackOf(const Transform& what);
  /// Where that, or a point in its space, is seen.
  static Vector3 SeenPlace(const Transform& what, Vector3 point = Vector3::Zero);
  /// The other way round: it is seen at that place in this frame.
  static void PutWhereSeen(Transform& what, Vector3 place);
  /// What sticks in something, but is not its child, is shown for this frame where that is seen.
  static void ShowOn(const Transform& ground, const Ref<Transform>& what);
  /// It has been put elsewhere, and nobody sees it on its way there.
  void Jump() { isNew_ = true; }

  static void RememberAll();  ///< before each fixed step

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void LateUpdate() override;

 private:
  void Remember();
  bool Stands() const;  ///< since before the last step
  Matrix4x4 BackOnCarrier() const;

  Vector3 position_, localPosition_;  ///< before the last step
  Quaternion rotation_, localRotation_;
  bool isNew_ = true;  ///< or back from a pool, and may be put elsewhere before it is first seen
  bool isCarried_ = false;  ///< by another

  TYPE(SmoothMotion, Behaviour)
};

}  // namespace engine
