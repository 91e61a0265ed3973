#pragma once

#include <memory>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/graphics/Renderer.h"

namespace engine {

/// A band through points that always faces the camera.
class LineRenderer : public Renderer {
 public:
  float startWidth = 1, endWidth = 1;
  Color startColor = Color::White, endColor = Color::White;
  Gradient colorGradient;  ///< replaces the two colours when it has keys
  bool useWorldSpace = true;
  bool loop = false;

  int positionCount() const { return static_cast<int>(positions_.size()); }
  void SetPositionCount(int count);
  Vector3 GetPosition(int index) const;           ///< zero when there is none
  void SetPosition(int index, Vector3 position);  ///< ignored when there is none
  const std::vector<Vector3>& Positions() const { return positions_; }
  void SetPositions(std::vector<Vector3> positions) { positions_ = std::move(positions); }

  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override;
  const Matrix4x4& DrawnMatrix() const override;

  LineRenderer();
  ~LineRenderer() override;

 private:
  std::vector<Vector3> positions_{{0, 0, 0}, {0, 0, 1}};
  std::unique_ptr<Mesh> mesh_;

  TYPE(LineRenderer, Renderer)
};

/// A band that its object leaves behind as it moves.
class TrailRenderer : public Renderer {
 public:
  float time = 5;  ///< seconds that a point of it lasts
  float startWidth = 1, endWidth = 0;
  Color startColor = Color::White, endColor = Color::White;
  Gradient colorGradient;          ///< replaces the two colours when it has keys
  float minVertexDistance = 0.1f;  ///< metres between two points
  bool emitting = true;
  bool autodestruct = false;  ///< destroys its object when, after some points, none is left

  int positionCount() const { return static_cast<int>(points_.size()); }
  void Clear() { points_.clear(); }

  Bounds localBounds() const override;
  void Prepare(const Camera& camera) override;
  const Mesh* DrawnMesh() const override;
  const Matrix4x4& DrawnMatrix() const override;

  TrailRenderer();
  ~TrailRenderer() override;

 protected:
  void OnDisable() override;
  void LateUpdate() override;

 private:
  struct Point {
    Vector3 position;
    float born;
  };
  std::vector<Point> points_;  ///< the oldest first
  std::unique_ptr<Mesh> mesh_;

  TYPE(TrailRenderer, Renderer)
};

}  // namespace engine
