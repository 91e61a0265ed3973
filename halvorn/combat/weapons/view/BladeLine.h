#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

class FirstPersonWeaponModel;

/// The line that a blade cuts into the air where it is swung. Its own object is the blade's tip.
class BladeLine : public Behaviour {
 public:
  Ref<LineRenderer> line;   ///< in its own space, which becomes that of his eye
  float time = 0.08f;       ///< seconds that it stays
  float swingTime = 0.14f;  ///< seconds of a swing that cut; then the blade is on its way home

 protected:
  void Start() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  struct Point {
    Vector3 place;  ///< as his eye sees it
    float age;      ///< seconds
  };
  void Draw();

  Ref<Transform> eye_;  ///< none on a stand
  Ref<FirstPersonWeaponModel> hand_;
  std::vector<Point> points_;
  Vector3 last_;
  float swung_ = 0;  ///< seconds since the swing began

  TYPE(BladeLine, Behaviour)
};

}  // namespace halvorn
