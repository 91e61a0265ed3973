#pragma once

#include <optional>
#include <string>

#include "engine/base/Color.h"
#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class Animator;
class Rigidbody;
}  // namespace engine

namespace halvorn {

class PlayerCharacter;
class TintGroup;

/// A mine that wakes when the player comes near, and calms down when he gets away in time. One that
/// lies blinks ever faster and bursts; one that is homing flies after him and bursts when it has
/// reached him. Shots make both burst where they are.
class HomingPhysicsObject : public StunPart {
 public:
  float activationRadius = 8;  ///< metres
  float blinkInterval = 1;     ///< seconds, dark; the first time of one that lies
  float blinkOnTime = 0.2f;    ///< seconds, lit
  Color blinkColour{0, 1, 0, 1};
  Ref<GameObject> explosionPrefab;  ///< pooled
  Ref<Animator> animator;           ///< has a number kCalm; found below it if none
  std::string wakeSound, blinkSound, calmSound;

  bool homing = false;
  float maxSpeed = 1;               ///< metres a second that each step of physics adds
  float accelerationTime = 0.4f;    ///< seconds to reach that
  float detonationDistance = 0.2f;  ///< metres
  float turnBlend = 1;              ///< 0 to 1 of the way to its heading that it turns in a step
  float turnRate = 0.01f;           ///< degrees that its heading turns in a step at most

  bool armed = true;  ///< or the player may walk over it

  /// 1 while it rests, 0 while it is after somebody or disarmed.
  static constexpr const char* kCalm = "calm";

  void Arm();
  void Disarm();
  void StopEffects();
  void Detonate();
  bool IsActive() const { return active_; }
  void FallStill() override;

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Wake(Vector3 way);
  void CalmDown();
  bool IsInReach(const PlayerCharacter& player) const;
  Vector3 Middle() const;
  bool HasLost(Vector3 way);
  bool HasReached(const PlayerCharacter& player) const;
  void Chase(Vector3 way);
  std::optional<Vector3> WayBack();
  void Push();
  void BurstWhenShot();
  void ShowBlink(bool lit);
  Routine Fuse();
  Routine Blink();
  Routine EaseTo(float calm, float seconds);

  bool active_ = false;
  float speed_ = 0;      ///< 0 to maxSpeed
  float blindTime_ = 0;  ///< seconds that it has been after him without seeing him
  Vector3 heading_;
  std::optional<Vector3> lastInside_;  ///< none where there are no rooms
  Ref<Rigidbody> body_;
  Ref<TintGroup> tint_;

  TYPE(HomingPhysicsObject, StunPart)
};

}  // namespace halvorn
