#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/Matrix4x4.h"
#include "engine/scene/Component.h"

namespace engine {

/// Where an object is, how it is turned and scaled, and what hangs on it. Left-handed, y up, z
/// forward; angles in degrees, Euler angles applied z, x, y.
class Transform : public Component {
 public:
  ~Transform() override;

  Vector3 LocalPosition() const { return localPosition_; }
  Quaternion LocalRotation() const { return localRotation_; }
  Vector3 LocalScale() const { return localScale_; }
  Vector3 LocalEulerAngles() const { return localRotation_.EulerAngles(); }
  void SetLocalPosition(Vector3 position) {
    localPosition_ = position;
    OnPlaced();
    MarkMoved();
  }
  /// All zero means not turned.
  void SetLocalRotation(Quaternion rotation) {
    localRotation_ = rotation.Normalized();
    MarkMoved();
  }
  void SetLocalScale(Vector3 scale) {
    localScale_ = scale;
    MarkMoved();
  }
  void SetLocalEulerAngles(Vector3 degrees) { SetLocalRotation(Quaternion::Euler(degrees)); }

  Vector3 Position() const { return parent_ ? World().position : localPosition_; }
  Quaternion Rotation() const { return parent_ ? World().rotation : localRotation_; }
  Vector3 EulerAngles() const { return Rotation().EulerAngles(); }
  /// World scale along its own axes. What hangs askew in an uneven scale is also sheared, which no
  /// three numbers can tell.
  Vector3 LossyScale() const;
  void SetPosition(Vector3 position);
  void SetRotation(Quaternion rotation);
  void SetEulerAngles(Vector3 degrees) { SetRotation(Quaternion::Euler(degrees)); }
  void SetPositionAndRotation(Vector3 position, Quaternion rotation);

  Vector3 Right() const { return Rotation() * Vector3::Right; }
  Vector3 Up() const { return Rotation() * Vector3::Up; }
  Vector3 Forward() const { return Rotation() * Vector3::Forward; }
  void SetForward(Vector3 direction) { SetRotation(Quaternion::LookRotation(direction)); }
  void SetUp(Vector3 direction) { SetRotation(Quaternion::FromToRotation(Vector3::Up, direction)); }

  /// Along its own axes, or along the world's.
  void Translate(Vector3 way, bool inWorld = false);
  /// Degrees about its own axes, or about the world's.
  void Rotate(Vector3 degrees, bool inWorld = false) { Turn(Quaternion::Euler(degrees), inWorld); }
  void Rotate(Vector3 axis, float degrees, bool inWorld = false) {
    Turn(Quaternion::AngleAxis(degrees, axis), inWorld);
  }
  void LookAt(Vector3 target, Vector3 up = Vector3::Up);

  Vector3 TransformPoint(Vector3 point) const { return LocalToWorld().MultiplyPoint3x4(point); }
  Vector3 InverseTransformPoint(Vector3 point) const;
  /// Turned only.
  Vector3 TransformDirection(Vector3 direction) const { return Rotation() * direction; }
  Vector3 InverseTransformDirection(Vector3 direction) const;
  /// Turned and scaled.
  Vector3 TransformVector(Vector3 vector) const { return LocalToWorld().MultiplyVector(vector); }
  Vector3 InverseTransformVector(Vector3 vector) const;
  const Matrix4x4& LocalToWorld() const { return World().matrix; }
  Matrix4x4 WorldToLocal() const { return LocalToWorld().Inverse(); }

  Ref<Transform> Parent() const { return parent_; }
  Ref<Transform> Root() const;
  /// With `keepWorldPose` false its local pose stays and it moves along with the new parent.
  void SetParent(Ref<Transform> parent, bool keepWorldPose = true);
  bool IsChildOf(const Transform& other) const;  ///< true for itself
  void DetachChildren();

  int ChildCount() const { return static_cast<int>(children_.size()); }
  Ref<Transform> GetChild(int index) const { return children_.at(index); }
  const std::vector<Transform*>& Children() const { return children_; }
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  void SetAsLastSibling() { SetSiblingIndex(1 << 30); }
  /// A child by name, or by a path of names with slashes.
  Ref<Transform> Find(std::string_view path) const;

  /// Goes up whenever its world pose or scale changes, whoever caused it. Compare it with the last
  /// value you saw, and store it after your own writes.
  std::uint32_t ChangeCount() const {
    World();
    return changes_;
  }

  /// Systems that mirror poses (physics, drawing) are told of moved transforms instead of asking
  /// all of them: those watched on a channel gather in its list when they move.
  enum Channel { kPhysics, kDrawing, kChannels };
  void Watch(Channel channel, bool on);
  /// Takes the list of those moved since the last call. Read their poses, or they won't be listed
  /// again.
  static std::vector<Ref<Transform>> TakeMoved(Channel channel);

  TYPE(Transform, Component)

 protected:
  /// Its own values or those of a parent changed; the world pose is worked out when next asked for.
  void MarkMoved() {
    if (!moved_) SpreadMove();
  }

  // For kinds of transforms that place themselves in their parent.
  virtual void OnPlaced() {}         ///< its local position was written
  virtual void OnParentChanged() {}  ///< it hangs on another transform now

 private:
  friend class GameObject;
  friend class Object;
  friend class Scene;
  friend struct Life;
  friend struct Copier;

  struct Pose {
    Matrix4x4 matrix;
    Vector3 position;
    Quaternion rotation;
    Vector3 sides;  ///< -1 along those axes that an odd number of scales mirror, else 1
  };
  const Pose& World() const {
    if (moved_) Settle();
    return world_;
  }
  void Turn(Quaternion turn, bool inWorld);
  void SpreadMove();
  void Settle() const;
  void Attach(Transform* parent);
  void Detach();  ///< from its parent or its scene
  void TakeOver(Transform& before);
  void Place(Transform* parent, bool keepWorldPose);
  std::vector<Transform*>* Siblings() const;
  void OnFieldsChanged() override { MarkMoved(); }

  // What most calls touch stands first, so that it shares a line of the cache.
  mutable bool moved_ = true;
  std::uint8_t watched_ = 0;  ///< a bit a channel
  std::uint8_t listed_ = 0;
  Quaternion localRotation_ = Quaternion::Identity;
  Vector3 localPosition_;
  Vector3 localScale_ = Vector3::One;
  std::vector<Transform*> children_;
  Transform* parent_ = nullptr;
  mutable std::uint32_t changes_ = 0;
  mutable Pose world_;
};

}  // namespace engine
