#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What a new curve looks like.
inline std::vector<Vector3> StraightCurve() { return {{1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}; }

/// One curve, pulled by its two middle points. Points are kept in its own space and told in the
/// world.
class CubicBezierCurve : public Behaviour {
 public:
  std::vector<Vector3> points = StraightCurve();

  Vector3 GetPoint(float t) const;
  Vector3 GetVelocity(float t) const;   ///< metres over the whole curve
  Vector3 GetDirection(float t) const;  ///< of length 1, or zero where it stands still
  void Reset() { points = StraightCurve(); }

 protected:
  void Awake() override;
  void OnDrawGizmos() override;

 private:
  TYPE(CubicBezierCurve, Behaviour)
};

/// How the two tangent points beside a joint hang together.
enum class ControlPointMode {
  Free,
  Aligned,   ///< opposite, each at its own distance
  Mirrored,  ///< opposite, at the same distance
};

/// Curves joined end to end. Every third control point is a joint that the spline goes through;
/// those beside it are its tangent points. They are kept in its own space; points and velocities
/// are told in the world, for t from 0 to 1.
class BezierSpline : public Behaviour {
 public:
  Vector3 GetPoint(float t) const;
  Vector3 GetVelocity(float t) const;   ///< metres over one curve
  Vector3 GetDirection(float t) const;  ///< of length 1, or zero where it stands still

  int CurveCount() const { return (ControlPointCount() - 1) / 3; }
  int ControlPointCount() const { return static_cast<int>(points_.size()); }
  Vector3 GetControlPoint(int index) const { return points_.at(index); }
  /// A joint takes its tangent points along; a tangent point may move the one beyond its joint.
  void SetControlPoint(int index, Vector3 point);
  ControlPointMode GetControlPointMode(int index) const { return modes_.at((index + 1) / 3); }
  void SetControlPointMode(int index, ControlPointMode mode);

  /// Closed: the last joint lies on the first.
  bool Loop() const { return loop_; }
  void SetLoop(bool loop);

  void AddCurve();
  void Reset();

 protected:
  void Awake() override;
  void OnDrawGizmos() override;

 private:
  struct Place {
    int first;  ///< control point of a curve
    float t;    ///< along that curve
  };
  Place Find(float t) const;
  void EnforceMode(int index);

  std::vector<Vector3> points_ = StraightCurve();
  std::vector<ControlPointMode> modes_{ControlPointMode::Free,
                                       ControlPointMode::Free};  ///< by joint
  bool loop_ = false;

  TYPE(BezierSpline, Behaviour)
};

}  // namespace halvorn
