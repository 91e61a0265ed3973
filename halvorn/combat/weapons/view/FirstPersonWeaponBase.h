#pragma once

#include <optional>

#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/util/motion/TransformSpring.h"

namespace halvorn {

class PlayerEventHub;

/// Holds a weapon before the player's eye, where the prefab has put it. Two springs let it jump
/// back with each shot and come home again.
class FirstPersonWeaponBase : public FrameworkBehaviour {
 public:
  // Where it is held; at first where it stands when it wakes. Metres, degrees.
  Vector3 positionOffset{0.15f, -0.15f, -0.15f};
  Vector3 rotationOffset;

  // Stiffness pulls it home; damping is the part of its speed that a step takes away.
  float recoilPositionStiffness = 0.95f;  ///< by the weapon that has fired, whatever its profiles
  float recoilPositionDamping = 0.25f;
  float recoilRotationStiffness = 0.95f, recoilRotationDamping = 0.25f;
  Vector3 recoilRotationRest;  ///< how it is turned between two shots

  /// Holds it, and hangs down from there however it is swung. May be none.
  Ref<Transform> arm;

  Ref<PlayerEventHub> Hub();

  /// An empty hand counts as seen.
  bool IsViewModelVisible() const;
  /// Takes it up, or puts it away.
  virtual void Wield(bool shown);
  /// Another model hangs on it now; it is taken up anew unless it is put away.
  void ShowModel();

  /// Metres and degrees that it jumps in a step.
  virtual void AddRecoilForce(Vector3 position, Vector3 rotation);
  virtual void SnapSprings();  ///< home, at once
  virtual void StopSprings();
  virtual void Refresh();  ///< takes over changed settings
  void OnParametersChanged() override { Refresh(); }

 protected:
  void Awake() override;
  void Start() override;
  void FixedUpdate() override;

  virtual void MakeSprings();
  virtual void UpdateSprings();

  static void Set(std::optional<TransformSpring>& spring, float stiffness, float damping,
                  Vector3 rest);
  static void Snap(std::optional<TransformSpring>& spring, Vector3 rest);

  // Made in Start.
  std::optional<TransformSpring> recoilPositionSpring_, recoilRotationSpring_;
  bool shown_ = true;

 private:
  // What the hub tells. Others see him hold nothing when he is dead.
  void OnStart_Dead();
  void OnStop_Dead();
  void OnStart_SelectSlot();

  Ref<PlayerEventHub> hub_;

  TYPE(FirstPersonWeaponBase, FrameworkBehaviour)
};

}  // namespace halvorn
