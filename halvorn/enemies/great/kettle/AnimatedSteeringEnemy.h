#pragma once

#include <vector>

#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

class EnemyArena;
class HatchCycler;
class SentryHead;
class SpringSlide;

/// The kettle: a drum on short legs with hatches round it and a head on top. It follows you with
/// its eye and fires at whom it has seen for two seconds: keep behind something. What shines behind
/// open hatches can be hurt. At last its cover flies off, then its head, and the core is bare.
class AnimatedSteeringEnemy : public EnemyBase {
 public:
  // What can be hurt.
  float health = 300;            ///< hit points of all behind its hatches
  Ref<DamageableBody> mainBody;  ///< the core, which is bare after that
  float phaseOneDamageFactor = 2, phaseTwoDamageFactor = 0.75f;
  float phaseTwoHealthFraction = 0.4f;  ///< 0 to 1; below it the second phase begins

  // How it answers, each time that it has taken so much.
  float damageChunk = 40;                    ///< hit points
  int chunksForSpecialPart = 3;              ///< every so manieth time, in the first phase
  Ref<EnemyPart> reactionPart, specialPart;  ///< may be none
  Ref<EnemyPart> phaseTwoOpeningPart, corePart;

  // Its pieces.
  Ref<SentryHead> head;
  Ref<HatchCycler> hatchCycler;                ///< runs in the second phase
  std::vector<Ref<Transform>> legs;            ///< slide along y
  Ref<GameObject> coverObject;                 ///< flies off in the second phase
  Ref<SpringSlide> coreSlide;                  ///< lifts the core out of it at last
  std::vector<Ref<SpringSlide>> springSlides;  ///< rise when it wakes
  float announceDelay = 1,
        announceLength = 1.6f;  ///< seconds until its head looks up, and it fights

  // Walking.
  float standOffDistance = 14;  ///< metres that it wants between you and itself
  float followRate = 2.5f;      ///< metres a second
  float turnRate = 35;          ///< degrees a second
  float phaseTwoFollowRate = 4, phaseTwoTurnRate = 50;
  float legAmplitude = 1.2f, legPeriod = 0.9f;  ///< metres; seconds a step takes

  float CurrentHealth() const override;
  void Awaken() override;
  void Die() override;

  // For its attacks, which give back what they take.
  void BeginPursuit() { pursues_ = true; }
  void StopMoving() { pursues_ = false; }
  void Open();  ///< all hatches
  void Close();
  void PullLegs(float metres);  ///< all of them, into the drum
  void PumpLegs(float phase);   ///< by pairs; 1 is a whole step of both
  void Glare();                 ///< its head has found you, wherever you are
  void GlareEnd();
  Vector3 Inside(Vector3 place) const;  ///< its hall
  float BaseHeight() const { return baseHeight_; }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void FixedUpdate() override;
  Routine Wake() override;
  void OnBodyDamaged(float amount) override;
  void ApplyCurrentPart() override;

 private:
  void CountDamageChunk(float amount);
  void BeginPhaseTwo();
  void BareCore();
  void Pursue();

  Ref<EnemyArena> arena_;
  float baseHeight_ = 0;  ///< metres, in the world
  int phase_ = 1;
  bool pursues_ = true, opened_ = false, bare_ = false;
  float step_ = 0;         ///< how far its legs are in their steps
  float damageTotal_ = 0;  ///< towards the next answer
  int chunkCount_ = 0;

  TYPE(AnimatedSteeringEnemy, EnemyBase)
};

}  // namespace halvorn
