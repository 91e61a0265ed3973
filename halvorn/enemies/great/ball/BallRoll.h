#pragma once

#include "halvorn/enemies/great/EnemyAttack.h"

namespace engine {
class Rigidbody;
}

namespace halvorn {

class GravityToggleEnemy;
class GroundStrike;

/// The ball comes down and rolls at you, several times. It spins on the spot before it sets off:
/// step aside then, or stand before something that stops it. Each second time it sets off to where
/// you run: turn round then. Afterwards it lies there with its open eye to you, and longer if it
/// has run into something.
class BallRoll : public EnemyAttack {
 public:
  Ref<GravityToggleEnemy> ball;
  Ref<GameObject> landPrefab;  ///< a GroundStrike that waits
  Ref<GameObject> dustPrefab;  ///< where it sets off
  int rolls = 3;
  float radius = 8;                     ///< metres
  float reach = 18;                     ///< metres from the middle of its place that it rolls
  float aimTime = 1.3f;                 ///< seconds that it spins first
  float speed = 24, acceleration = 40;  ///< metres a second, and that a second
  float lead = 1;                       ///< 0 to 1; of his way that it foresees each second time
  float restTime = 1.6f, dazedTime = 3.2f;    ///< seconds
  float damage = 2, push = 0.45f, shake = 0;  ///< of whom it meets, and of his view
  std::string rollSound, restSound;           ///< events: it is heard from the first to the second
  std::string crashSound;

  /// Level, where it rolls or is about to; none while it does neither.
  Vector3 Way() const { return comes_ ? way_ : Vector3::Zero; }

 protected:
  Routine Attack() override;
  void Restore() override;

 private:
  void Hold(bool on);
  Routine Brake(Vector3 drift);
  Routine ComeDown(Vector3 drift);
  Routine Aim(float lead);
  Vector3 WayToMeet(float lead) const;
  Routine Roll();
  Routine Bounce();
  Routine Rest(float seconds);
  Routine GoUp();
  void Turn(float metres);
  void MeetPlayer(float margin);

  Ref<Rigidbody> body_;
  Ref<GroundStrike> mark_;  ///< until it is down
  bool comes_ = false, holds_ = false, hasMet_ = false, hasCrashed_ = false;
  float height_ = 0;                ///< metres, in the world, from where it came down
  Vector3 way_ = Vector3::Forward;  ///< level

  TYPE(BallRoll, EnemyAttack)
};

}  // namespace halvorn
