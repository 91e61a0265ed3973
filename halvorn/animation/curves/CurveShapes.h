#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/animation/curves/CurveChain.h"

namespace engine {
class Mesh;
}

namespace halvorn {

/// A curve as a tube, in the MeshRenderer beside it.
class TubeMeshChain : public CurveChain {
 public:
  int ringSides = 5;
  float radius = 0.5f;              ///< metres
  bool recalculateNormals = false;  ///< for a tube whose sides are not round
  bool capStart = false, capEnd = false;
  bool taper = false;   ///< from `radius` at its start to `endRadius`
  float endRadius = 0;  ///< metres

  void KitUpdate(float dt) override;

 protected:
  void Rebuild() override;
  void OnDestroy() override;
  /// From a point of the curve to its skin.
  virtual Vector3 RadiusOffset(Vector3 direction, int point) const;

 private:
  void TurnRings();
  void AddRing(int point);
  void AddCap(int point, Vector3 normal, float u);
  void Add(Vector3 position, Vector3 normal, Vector2 uv);

  Ref<Mesh> mesh_;
  Matrix4x4 toLocal_;
  std::vector<Quaternion> rings_;  ///< how that of each point is turned

  TYPE(TubeMeshChain, CurveChain)
};

/// A curve as a row of things, one at each of its points: a chain, a spine.
class SegmentObjectChain : public CurveChain {
 public:
  Ref<GameObject> segmentPrefab;
  Vector3 positionOffset;  ///< from its point, as that is turned
  Vector3 eulerAngles;     ///< degrees
  Vector3 segmentScale = Vector3::One;

  void KitUpdate(float dt) override;

 protected:
  void Rebuild() override;

  virtual Vector3 PositionFor(Vector3 point, Quaternion rotation) const {
    return point + rotation * positionOffset;
  }
  virtual Quaternion RotationFor(Quaternion rotation, int /*index*/) const { return rotation; }
  virtual Vector3 ScaleFor(int /*index*/) const { return segmentScale; }

 private:
  TYPE(SegmentObjectChain, CurveChain)
};

}  // namespace halvorn
