#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Mesh;
}

namespace halvorn {

enum class SmoothNormalLength {
  One,
  Even,  ///< half a metre away from each of the faces around, so longer across sharp edges
};

/// Writes into a mesh's vertex colours which way each place points on average. Hard edges have
/// several vertices in one place; what pushes them outwards, such as an outline, keeps them
/// together so. Colours hold -1 to 1 as 0 to 1.
class NormalSmoother : public Behaviour {
 public:
  SmoothNormalLength mode = SmoothNormalLength::Even;
  bool applyOnStart = false;
  bool applyNow = false;  ///< does it once when set by name, then it is false again

  /// To the mesh on this object, for all that show it.
  void Apply();
  void SmoothNormalsToColors(Mesh& mesh) const;

  void OnFieldsChanged() override;

 protected:
  void Start() override;

  TYPE(NormalSmoother, Behaviour)
};

}  // namespace halvorn
