#pragma once

#include <memory>

#include "halvorn/core/FrameworkBehaviour.h"

namespace halvorn {

class TransformSpring;

/// Holds a weapon before the player's eye, where the prefab has put it. Two springs let it jump
/// back with each shot and come home again.
class FirstPersonWeaponBase : public FrameworkBehaviour {
 public:
  // Stiffness pulls it home; damping is the part of its speed that a step takes away.
  float recoilPositionStiffness = 0.95f, recoilPositionDamping = 0.25f;
  float recoilRotationStiffness = 0.95f, recoilRotationDamping = 0.25f;

  FirstPersonWeaponBase();
  ~FirstPersonWeaponBase() override;

  /// An empty hand counts as seen.
  bool IsViewModelVisible() const;
  void SetShown(bool shown);
  /// Another model hangs on it now.
  void ShowModel();

  /// Metres and degrees that it jumps in a step.
  void AddRecoilForce(Vector3 position, Vector3 rotation);
  void SnapSprings();  ///< home, at once
  void Refresh();      ///< takes over changed settings

 protected:
  void Awake() override;
  void FixedUpdate() override;

 private:
  bool shown_ = true;
  std::unique_ptr<TransformSpring> positionSpring_, rotationSpring_;

  TYPE(FirstPersonWeaponBase, FrameworkBehaviour)
};

}  // namespace halvorn
