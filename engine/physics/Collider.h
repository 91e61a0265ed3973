#pragma once

#include <vector>

#include "engine/base/Shapes.h"
#include "engine/base/Static.h"
#include "engine/scene/Behaviour.h"

namespace engine {

class Mesh;
class Rigidbody;
struct Form;
struct Solid;

/// A shape that things bump into, or, as a trigger, that notices what enters it. It belongs to the
/// nearest Rigidbody on its object or above; without one it is part of the fixed world, where it
/// may still be moved by its transform.
class Collider : public Behaviour {
 public:
  ~Collider() override;

  bool IsTrigger() const { return isTrigger_; }
  void SetTrigger(bool trigger);

  /// In the world, as things are now; also while it is disabled.
  Bounds WorldBounds() const;
  /// The point itself when it lies inside. For a mesh that isn't convex only its bounds count.
  Vector3 ClosestPoint(Vector3 point) const;
  /// None for parts of the fixed world.
  Ref<Rigidbody> AttachedRigidbody() const;

  /// Shows colliders, bodies and contacts around the main camera: `debugDrawing on` in the console.
  static inline Static<bool> debugDrawing;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnFieldsChanged() override { Changed(); }
  /// Its shape has to be made anew.
  void Changed();

 private:
  friend class PhysicsWorld;

  virtual Form MakeForm() const = 0;
  /// False when fields without a setter say something else by now.
  virtual bool Fits(const Form&) const { return true; }

  bool isTrigger_ = false;
  Solid* solid_ = nullptr;  ///< what stands for it in the physics world

  TYPE(Collider, Behaviour)
};

class BoxCollider : public Collider {
 public:
  Vector3 Center() const { return center_; }
  Vector3 Size() const { return size_; }
  void SetCenter(Vector3 center) { center_ = center, Changed(); }
  void SetSize(Vector3 size) { size_ = size, Changed(); }

 private:
  Form MakeForm() const override;

  Vector3 center_;
  Vector3 size_ = Vector3::One;

  TYPE(BoxCollider, Collider)
};

/// Stays round: of an uneven scale the largest axis counts.
class SphereCollider : public Collider {
 public:
  Vector3 Center() const { return center_; }
  float Radius() const { return radius_; }
  void SetCenter(Vector3 center) { center_ = center, Changed(); }
  void SetRadius(float radius) { radius_ = radius, Changed(); }

 private:
  Form MakeForm() const override;

  Vector3 center_;
  float radius_ = 0.5f;

  TYPE(SphereCollider, Collider)
};

class CapsuleCollider : public Collider {
 public:
  enum class Axis { X, Y, Z };

  Vector3 Center() const { return center_; }
  float Radius() const { return radius_; }
  float Height() const { return height_; }  ///< both round ends included
  Axis Direction() const { return direction_; }
  void SetCenter(Vector3 center) { center_ = center, Changed(); }
  void SetRadius(float radius) { radius_ = radius, Changed(); }
  void SetHeight(float height) { height_ = height, Changed(); }
  void SetDirection(Axis direction) { direction_ = direction, Changed(); }

 private:
  Form MakeForm() const override;

  Vector3 center_;
  float radius_ = 0.5f;
  float height_ = 2;
  Axis direction_ = Axis::Y;

  TYPE(CapsuleCollider, Collider)
};

/// The triangles of a mesh, which only fixed or kinematic things can have, or the convex hull
/// around them, which serves everything and is also solid inside.
class MeshCollider : public Collider {
 public:
  Ref<Mesh> SharedMesh() const { return mesh_; }
  /// Also after the mesh itself was changed.
  void SetSharedMesh(Ref<Mesh> mesh) { mesh_ = mesh, Changed(); }
  bool IsConvex() const { return convex_; }
  void SetConvex(bool convex) { convex_ = convex, Changed(); }

  /// Works out in the background what copies of a prefab will need, so that they come into the
  /// world without delay.
  static void Prepare(const GameObject& prefab);

 private:
  Form MakeForm() const override;

  Ref<Mesh> mesh_;
  bool convex_ = false;

  TYPE(MeshCollider, Collider)
};

/// Ground as a grid of heights. It begins at the object's position and is never turned or scaled.
class TerrainCollider : public Collider {
 public:
  Vector3 Size() const { return size_; }
  int Columns() const { return columns_; }
  /// `columns` heights along x make a row, the rows follow each other along z; each is a share of
  /// `size.y`, 0 to 1.
  void SetHeights(std::vector<float> heights, int columns, Vector3 size);

 private:
  Form MakeForm() const override;

  std::vector<float> heights_;
  int columns_ = 0;
  Vector3 size_ = {100, 10, 100};

  TYPE(TerrainCollider, Collider)
};

}  // namespace engine
