#pragma once

#include <vector>

#include "halvorn/animation/kit/TargetHandle.h"

namespace halvorn {

/// A smooth curve from here to the target: a cable, a tail, a tentacle. It leaves along its own x
/// axis and arrives along the target's. After changes to its fields call MarkDirty: while both ends
/// stay where they are, it rests.
class CurveChain : public TargetHandle {
 public:
  // Metres: how far each end keeps its direction. With both 0 it is straight.
  float startTangentLength = 1, endTangentLength = 1;
  int segmentCount = 10;           ///< it has two points more
  bool lookRotationsOnly = false;  ///< points only look ahead; otherwise they also roll from the
                                   ///< turn of one end to that of the other

  std::vector<Vector3> points;  ///< in the world
  std::vector<Quaternion> rotations;

  void KitUpdate(float dt) override;
  void ComputeCurve(Vector3 start, float startLength, Quaternion startRotation, Vector3 end,
                    float endLength, Quaternion endRotation, std::vector<Vector3>& curve,
                    std::vector<Quaternion>& turns) const;
  static void DrawAxes(Vector3 point, Quaternion rotation, float length);

 protected:
  void Rebuild() override;
  void OnDrawGizmos() override;
  bool HasMoved() const { return moved_; }  ///< in this pass

 private:
  struct End {
    Vector3 position;
    Quaternion rotation;
    bool operator==(const End&) const = default;
  };
  End start_, end_;  ///< of the curve as it lies
  bool rebuilt_ = false, moved_ = false;

  TYPE(CurveChain, TargetHandle)
};

/// Things below it ride on the curve as they lie beside it in the prefab.
class CurveChildBinder : public CurveChain {
 public:
  // One for each child, recorded while the prefab is read.
  std::vector<Vector3> positionOffsets;
  std::vector<Quaternion> rotationOffsets;
  std::vector<int> nearestPoint;

  void KitUpdate(float dt) override;

 protected:
  void OnFieldsChanged() override;
  void Rebuild() override;

 private:
  void ForgetWhatIsGone();
  void Bind(const Transform& child);

  std::vector<Ref<Transform>> riders_;  ///< later children wait for the next Rebuild

  TYPE(CurveChildBinder, CurveChain)
};

}  // namespace halvorn
