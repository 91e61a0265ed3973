#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

class GunnerGroup;
class HingedFlap;
class SteeringArena;

/// The chandelier: it hangs as a lamp and fights as a crown. It flies from stone to stone and drops
/// what burns; three discs under its flaps are its health. Without them it falls, rises once more
/// and is a turret that trembles before each shot.
class SlerpSteeringEnemy : public EnemyBase {
 public:
  Ref<Transform> core;                            ///< what trembles and hangs below the crown
  Ref<Transform> yawPivot, pitchPivot;            ///< its turret
  std::vector<Ref<DamageableBody>> armourBodies;  ///< the discs
  std::vector<Ref<HingedFlap>> flaps;
  Ref<DamageableBody> coreBody;              ///< its health in the second phase
  std::vector<Ref<GameObject>> blinkLights;  ///< six, by turns
  float blinkInterval = 5;                   ///< seconds
  Ref<GameObject> thread;                    ///< it hangs on this until it wakes
  Ref<GunnerGroup> gunnerGroup;              ///< fires in the second phase
  std::vector<PartStage> collapseStages;     ///< of that phase
  Ref<EnemyPart> phaseTwoPart;               ///< begins it

  // The four stages of its waking, in seconds, and how the player's view is shaken.
  float revealDelay = 1, revealTurnTime = 0.6f, revealHoldTime = 0.4f, revealAwakenTime = 1;
  float revealImpulse = 1.5f;

  // Flight.
  float hoverHeight = 14;       ///< metres above the floor
  float travelSpeed = 15;       ///< metres a second
  float chaseFollowRate = 5;    ///< metres a second
  float chaseMinDistance = 12;  ///< metres, level
  float chaseTurnRate = 1.5f;   ///< share of its turn a second
  float driftSpeed = 1;         ///< metres a second that its core trembles

  // Its turret.
  float yawRate = 4, pitchRate = 4;     ///< share of the way a second
  float minPitch = -30, maxPitch = 80;  ///< degrees down

  // Its fall between the phases.
  float fallSeconds = 0.9f, downedTime = 1.6f, riseSeconds = 1.4f;
  float lowHeight = 7.5f;         ///< metres above the floor, from then on
  Ref<GameObject> landingPrefab;  ///< a GroundStrike

  float CurrentHealth() const override;
  void Awaken() override;
  void Die() override;

  // For its attacks, which read from top to bottom.
  void FlyTo(Vector3 goal, float speed);
  bool HasArrived() const;
  void Chase();  ///< it keeps near the player until it is sent elsewhere
  void SinkBy(float metres) { sunk_ = metres; }
  void OpenFlaps(float seconds);
  void CloseFlaps(float seconds);
  void SetAiming(bool aims) { aims_ = aims; }  ///< its turret, at the player
  void Tremble();                              ///< in this frame
  Ref<SteeringArena> Arena() const { return arena_; }
  Vector3 Home() const { return home_; }
  int Phase() const { return phase_; }

 protected:
  void Start() override;
  Routine Wake() override;
  void FixedUpdate() override;
  void Update() override;
  void WhileFalling(float progress) override;

 private:
  void OnDiscLost();
  Routine Collapse();
  Routine FallTo(float height, float seconds);
  void Fly();
  void Face();
  void AimTurret();
  void Blink();
  float Height() const { return floor_ + (phase_ == 1 ? hoverHeight : lowHeight) - sunk_; }

  Ref<SteeringArena> arena_;
  Vector3 home_, goal_, velocity_;
  Vector3 coreRest_;  ///< local
  Quaternion hanging_;
  float floor_ = 0;  ///< height
  float speed_ = 0, sunk_ = 0, fallFrom_ = 0;
  int phase_ = 1;
  bool aims_ = true, chases_ = false, collapsing_ = false;

  TYPE(SlerpSteeringEnemy, EnemyBase)
};

}  // namespace halvorn
