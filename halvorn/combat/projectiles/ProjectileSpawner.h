#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class Projectile;
class StunnableBody;
class WeaponItem;

/// On what a shot leaves behind: sends out further shots in its first frame, to all sides or in a
/// fan, and is gone. The shot configures it.
class ProjectileSpawner : public Behaviour {
 public:
  float spreadRadius = 0;  ///< metres from here to where they begin
  int count = 0;
  Ref<WeaponItem> childWeapon;
  bool overrideSpeed = false;
  float childSpeed = 0;  ///< metres a second
  bool coneMode = false;
  float coneStep = 1, coneSpread = 0;  ///< their product are the degrees between two of a fan

  void Configure(const WeaponItem& weapon, const Projectile& parent);

  /// Evenly over a sphere, from the bottom up; `turn` of them on about the upright axis.
  static std::vector<Vector3> FibonacciDirections(int count, int turn);
  std::vector<Vector3> ConeDirections() const;

 protected:
  void Start() override;

 private:
  int depth_ = 0;  ///< generation of its shots
  Ref<StunnableBody> owner_;

  TYPE(ProjectileSpawner, Behaviour)
};

}  // namespace halvorn
