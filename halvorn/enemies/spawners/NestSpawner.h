#pragma once

#include <string>
#include <vector>

#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/enemies/Successor.h"

namespace engine {
class Animator;
class ParticleSystem;
}  // namespace engine

namespace halvorn {

class ScalePingPong;

/// Breeds while the player is near: opens, lets some out one after the other, and closes. Nothing
/// hurts it before it has opened for the first time, and it doesn't get well any more once it is
/// empty: what reaches it barely, such as from far below, ends it too.
class NestSpawner : public StunPart, public IStunPartListener, public Successor {
 public:
  // Seconds.
  float closedWaitMin = 2, closedWaitMax = 4;
  float openDelayMin = 0.5f, openDelayMax = 1;  ///< from its opening to the first one
  float spawnInterval = 0.8f;
  float batchCooldown = 2;  ///< from the last one until it closes

  int spawnCountMin = 2, spawnCountMax = 4;  ///< each time; the second is excluded
  int mostAlive = 6;                         ///< of its brood; then it waits
  int mostEver = 12;                         ///< then it is empty
  float triggerDistance = 40;                ///< metres
  Ref<GameObject> prefab;
  std::vector<Ref<Transform>> spawnPoints;
  Vector3 hop;  ///< metres a second, as its point is turned, with which each one comes out
  Ref<ParticleSystem> particles;  ///< while they come out; may be none
  Ref<ScalePingPong> heart;       ///< beats until it is empty; may be none
  std::string openSound;

  /// Its animator's triggers, and the states that they lead to.
  static constexpr const char* kOpen = "Open";
  static constexpr const char* kClose = "Closed";

  /// Time stands still for it.
  void SetPaused(bool paused);
  void SetStunned(bool stunned) override { SetPaused(stunned); }
  bool IsOpen() const { return state_ == State::Open; }
  void TakeAfter(const GameObject& last) override;

 protected:
  void Start() override;
  void Update() override;

 private:
  enum class State { Idle, Armed, Open };

  void Open();
  void Close(State next);
  void Breed();
  bool IsFull();
  void SpawnOne();
  void RunDry();
  Vector3 FreePlace(Vector3 place) const;
  Vector3 HopFrom(const Transform& point) const;

  State state_{};
  float clock_ = 0;  ///< its own; the times below are by it
  float nextAt_ = 0;
  int left_ = 0;  ///< to come out before it closes
  std::vector<Ref<Transform>> freePoints_;
  std::vector<Ref<GameObject>> brood_;
  int bred_ = 0;  ///< ever
  bool paused_ = false;
  float savedSpeed_ = 1;
  Ref<Animator> animator_;
  Ref<DamageableBody> body_;

  TYPE(NestSpawner, StunPart)
};

}  // namespace halvorn
