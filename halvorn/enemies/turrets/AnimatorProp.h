#pragma once

#include <string>
#include <vector>

#include "halvorn/enemies/HummingPart.h"
#include "halvorn/util/FloatRange.h"

namespace engine {
class Animator;
}

namespace halvorn {

class WeaponController;

/// A turret under a lid: fires while it is closed, and can be hurt only while it is open.
class AnimatorProp : public HummingPart, public IStunPartListener {
 public:
  float closedTime = 3;                    ///< seconds; it fires from the middle of them on
  float openTime = 3;                      ///< seconds
  TuningIntRange volleyRange{2, 5};        ///< salvos
  float volleyInterval = 0.15f;            ///< seconds after each
  float triggerDistance = 40;              ///< metres
  std::vector<Ref<Transform>> firePoints;  ///< all fire in each salvo
  Ref<WeaponController> weapon;
  Ref<GameObject> warning;  ///< seen from half a second before it fires until it has done; or none
  std::string openSound, closeSound, warnSound;

  /// Its animator's triggers, and the states that they lead to.
  static constexpr const char* kOpen = "Open";
  static constexpr const char* kClosed = "Closed";
  /// Lets it open or close, whatever it was told before and hasn't done yet.
  static void Show(Animator& animator, bool open);

  /// Stays open until it is let go.
  void SetHeldOpen(bool held);
  void SetStunned(bool stunned) override { SetHeldOpen(stunned); }
  bool IsOpen() const { return open_; }

 protected:
  void Awake() override;
  void Update() override;

 private:
  enum class State { Asleep, Closed, Open, Held };

  void Turn(State state);
  void SetOpen(bool open);
  void ShowWarning(bool shown);
  Routine Volley();

  State state_{};
  float timer_ = 0;
  bool volleyFired_ = false;
  bool open_ = false;
  Ref<DamageableBody> body_;
  Ref<Animator> animator_;

  TYPE(AnimatorProp, HummingPart)
};

}  // namespace halvorn
