#pragma once

#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

class BreakApartArena;
class BreakApartDeathSequence;
class KeyframedLimb;
class LocalRotationSlerp;

/// The walker: a hull on four long legs. Its weak points show one at a time; each that breaks takes
/// one of its plates along.
class BreakApartEnemy : public EnemyBase {
 public:
  std::vector<Ref<KeyframedLimb>> legs;
  std::vector<Ref<Transform>> flaps;  ///< its plates' hinges; open about x
  float openAngle = -50;              ///< degrees
  float openDuration = 0.3f;          ///< seconds

  Ref<DamageableBody> mainBody;                 ///< of its hull; nothing hurts that
  std::vector<Ref<DamageableBody>> weakPoints;  ///< their health is the machine's
  float weakPointGrowTime = 1;                  ///< seconds
  float weakPointDelay = 3;                     ///< from one that breaks to the next

  // How it wakes, in seconds.
  float announceOpenTime = 1.6f, closeTime = 1.2f, awakenDelay = 0.4f;
  float shakeStrength = 0.5f;  ///< of the player's view meanwhile

  // How it walks.
  float standHeight = 11;     ///< metres above the floor
  float followRate = 4;       ///< metres a second
  float followTurnRate = 40;  ///< degrees a second
  float followDistance = 13;  ///< metres that it keeps
  float breath = 0.3f;        ///< metres that it rises and sinks

  // How its jointed limbs rock, in two ways.
  float swayPeriod = 3;            ///< seconds
  Vector2 swayAmplitudesA{8, 12};  ///< degrees, of their two inner joints
  Vector2 swayAmplitudesB{3, 5};

  Ref<BreakApartDeathSequence> deathSequence;

  float CurrentHealth() const override;
  void Awaken() override;
  void Die() override;

  // For its attacks, which give back what they take.
  void SetWalking(bool walks) { walks_ = walks; }
  void SetFlying(bool flies);  ///< its legs hang, and it is moved from outside
  void OpenFlaps(bool open) { opens_ = open; }

  float FloorHeight() const { return floor_; }
  Ref<BreakApartArena> Arena() const { return arena_; }

 protected:
  void Start() override;
  Routine Wake() override;
  void FixedUpdate() override;
  void Update() override;
  void WhileFalling(float progress) override;

 private:
  void OnWeakPointLost();
  Routine ShowWeakPoint(float delay);
  void FollowPlayer();
  void MoveFlaps();

  Ref<BreakApartArena> arena_;
  float floor_ = 0, fallFrom_ = 0;
  float openness_ = 0;
  std::size_t shown_ = 0;  ///< weak points so far
  bool walks_ = false, flies_ = false, opens_ = false;

  TYPE(BreakApartEnemy, EnemyBase)
};

/// Its end: its plates and legs go one after the other, and the hull pales from black to white.
class BreakApartDeathSequence : public Behaviour {
 public:
  std::vector<Ref<GameObject>> pieces;  ///< in the order in which they go
  Ref<GameObject> effectPrefab;         ///< where each was
  float firstDelay = 0.4f, pieceInterval = 0.25f, fadeDuration = 1.4f;  ///< seconds

  float Duration() const;
  void Trigger();

 private:
  Routine GoToPieces();

  TYPE(BreakApartDeathSequence, Behaviour)
};

}  // namespace halvorn
