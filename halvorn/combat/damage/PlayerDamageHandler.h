#pragma once

#include "halvorn/combat/damage/HealthComponent.h"

namespace halvorn {

class FirstPersonCameraRig;
class PlayerEventHub;

/// The player's hit points. He gets a moment after each hit in which no other counts, and one last
/// chance: the first deadly hit leaves him a spark of life and slows the time; he is safe from
/// another one again when he has more than one point. When he dies, his run is over.
class PlayerDamageHandler : public HealthComponent {
 public:
  float hitCooldown = 0.25f;        ///< seconds after a hit in which no other counts
  float impactKickScale = 0.02f;    ///< of the view, for each point of damage
  float vibrationDuration = 0.25f;  ///< seconds
  float vibrationLevel = 1;         ///< 0 to 1, of a hard blow
  float healthFractionFloor = 0;    ///< hit points; he never seems to have fewer

  // Falling.
  bool fallDamageEnabled = true;
  float fallDamageThreshold = 0.15f;  ///< speed of a landing that doesn't hurt yet, metres per step
  bool fallDamageKills = false;

  // Health above the maximum is lost after a while.
  float overMaxDelay = 3;      ///< seconds
  float overMaxDecayRate = 3;  ///< points per second

  float lastHitTime = 0;     ///< game time; 0 for never
  float lastAttackTime = 0;  ///< the same, of a hit that was neither a fall nor his own doing

  bool CooldownOver() const;
  /// Several blows at once push no harder than the hardest of them, whichever comes first.
  Vector3 LeftOfPush(Vector3 push);

  float HealthFraction() const;             ///< as he sees it; above 1 if healed beyond it
  static constexpr float kSeenStep = 0.5f;  ///< hit points; he reads his health in such steps
  /// The points that he reads: whole steps, and never 0 while he lives.
  float SeenHealth(float step = kSeenStep) const;
  /// What he loses or gets back, in the same steps.
  static float SeenChange(float points);
  /// What a hit takes, as hard as the player has chosen it: always the same, or by its own strength
  /// and that of the machines here.
  static float OnThisDifficulty(float amount, bool isMachines);
  bool ApplyDamage(const DamageInfo& damage) override;
  /// By a fall or by touch: never more than one point.
  bool TakeDamage(float amount) override;
  /// Whatever protects him.
  void TakeDamageDirect(int amount);
  /// Something throws him that is there for it: he lands unhurt, however high he jumps meanwhile.
  void SpareNextLanding() { landsSoftly_ = true; }
  void Heal(float amount) override;
  void Rest();  ///< between levels: half of his health comes back at least
  void Die() override;
  void ResetHealth() override;
  /// The player gives up.
  void EndRunWithoutDeath();

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  bool CanBeHurt() const;
  void OnEvent_FallImpact(float speed);
  /// What a blow of machines takes. Once they have taken as much as they may on this floor, without
  /// a pause between their blows, he has a moment to get away.
  float LeftOfHurt(float amount);
  void UseLastChance(float& amount, float cooldown);
  void KickView(const DamageInfo& damage);
  void ShowEndScreen();
  void SetLimbsSolid(bool solid);

  Ref<PlayerEventHub> hub_;
  Ref<FirstPersonCameraRig> cameraRig_;
  float hitCooldownEnd_ = 0;
  float pushed_ = 0, pushEnd_ = 0;  ///< how hard he is pushed at once; until when that counts
  float hurt_ = 0, hurtEnd_ = 0;    ///< the same for what machines take
  bool landsSoftly_ = false;        ///< the next time
  float overMaxValue_ = 0;          ///< what is left of health above the maximum
  float overMaxDecayStart_ = 0;     ///< game time; 0 while there is none

  TYPE(PlayerDamageHandler, HealthComponent)
};

}  // namespace halvorn
