#pragma once

#include <vector>

#include "engine/base/Delegate.h"
#include "halvorn/combat/damage/HealthComponent.h"

namespace engine {
class Material;
}

namespace halvorn {

class Projectile;
class SpringBoneChain;
class StunnableBody;
class TintGroup;
class WeaponItem;

/// Something that may happen when a body breaks.
struct ChanceEntry {
  Ref<GameObject> object;
  float chance = 1;  ///< 0 to 1
};

/// The hit points of crates, furniture and machines. It flashes when it is hit, and breaks into
/// what its lists say when they run out. Cheats, difficulty and protection change how much.
class DamageableBody : public HealthComponent {
 public:
  // Whose body it is.
  Ref<StunnableBody> stunnableBody;  ///< the actor; none for a prop
  Ref<DamageableBody> parentBody;    ///< takes all damage in its place
  Ref<Transform> targetPoint;        ///< what homing shots aim at; itself if none
  Ref<Projectile> ownerProjectile;   ///< carries it, and doesn't hurt it
  bool homingExcluded = false;       ///< homing shots leave it alone

  // Whether hits count.
  float hitCooldown = 0;        ///< seconds from one hit to the next that counts
  bool invulnerable = false;    ///< for now
  bool itemLocked = false;      ///< while its item is protected
  bool indestructible = false;  ///< for good
  int damageKind = 0;           ///< 1 and 2 are protected by a DamageFactorSource

  // What a hit does.
  bool flashOnHit = false;
  Ref<Material> flashMaterial;  ///< the first moment of a flash; may be none
  float flashTicks = 3;         ///< length of a flash in steps of the physics
  float fadeDuration = 0.3f;    ///< seconds from black back to its own colours after it
  bool hurtSoundOnDamage = false;
  bool wobbleChains = false;  ///< pushes the chains that hang on it
  float wobbleScale = 0.002f;
  float wobbleWindow = 0.5f;                      ///< seconds that a hit pushes them
  float wobbleInSpeed = 60, wobbleOutSpeed = 90;  ///< how fast that begins and ends, per second

  // Getting well again.
  bool regenerate = false;
  float regenAmount = 1;        ///< hit points each time
  float regenInterval = 0.25f;  ///< seconds

  // What happens when it breaks.
  bool breakable = true;         ///< otherwise it only counts as dead
  bool breaksApart = true;       ///< into what its meshes are made of
  Ref<Transform> rootTransform;  ///< what goes then; itself if none
  bool destroyRootOnBreak = true;
  bool deactivateOnBreak = false;              ///< switches its own object off
  Ref<GameObject> breakPrefab;                 ///< takes its place, such as its pieces
  Ref<Transform> breakSpawnPoint;              ///< where; here if none
  Ref<GameObject> deathEffectPrefab;           ///< the same, unless the weapon has one
  std::vector<Ref<GameObject>> revealOnBreak;  ///< switched on and set free
  std::vector<ChanceEntry> revealChances;      ///< the same, by chance
  std::vector<ChanceEntry> spawnChances;       ///< prefabs that may appear
  std::vector<Ref<GameObject>> hideOnBreak;
  std::vector<Ref<GameObject>> destroyWithBody;
  std::vector<Ref<Component>> destroyComponentsWithBody;

  Vector3 lastBlow{0, 0.3f, 0};  ///< in its own space; its pieces fly away from there

  Ref<TintGroup> tintGroup;  ///< what flashes; found below it if none
  bool itemBound = false;    ///< part of a world item

  bool ApplyDamage(const DamageInfo& damage) override;
  /// The same by a weapon that meets it at a point. It also stuns whose body this is. True when it
  /// leaves no hit points. `striker` is who did it, if anybody.
  bool TakeHit(float amount, Vector3 point, Vector3 normal, Ref<WeaponItem> weapon,
               const Ref<StunnableBody>& striker = {});
  /// Lets the player hear when what he strikes takes no harm, so that he aims elsewhere. Also
  /// where a machine or an item has no body at all.
  static void TellIfItHolds(const Ref<StunnableBody>& striker, GameObject& struck);
  using HealthComponent::Kill;
  void Kill();

  /// Nothing protects it, nor the body that takes its damage.
  bool IsIntact() const;
  /// At last, and not by a machine: those hit one another, and what stands before him.
  bool IsHitByPlayer() const;
  bool CanTakeHit() const { return !IsBlocked() && !IsCoolingDown(); }
  bool IsBroken() const { return broken_; }
  bool HasParentBody() const { return bool(parentBody); }
  DamageableBody& Victim() override { return parentBody ? *parentBody : *this; }
  float LossBy(float amount) const;  ///< hit points that a blow takes, as difficulty has it
  Ref<Transform> GetTargetPoint() const;

  void AddDeathCallback(Delegate<void()> callback) { deathCallbacks_.push_back(callback); }
  void AddDestroyedCallback(Delegate<void()> callback) { destroyedCallbacks_.push_back(callback); }
  /// Told how much each time.
  void AddDamagedCallback(Delegate<void(float)> callback) { damagedCallbacks_.push_back(callback); }

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  bool IsBlocked() const { return invulnerable || itemLocked || indestructible; }
  bool IsCoolingDown() const;
  bool LoseHealth(const DamageInfo& damage);
  void ShowHit(const DamageInfo& damage, const WeaponItem* weapon);
  void BreakUp(const WeaponItem* weapon = nullptr);
  void SpawnPieces();
  void DestroyAttachments();

  void StartFlash(float amount);
  void UpdateFlash();
  void EndFlash();
  void UpdateWobble();
  void UpdateRegeneration();

  static constexpr float kNever = -1e9f;

  // Game times.
  float lastHitTime_ = kNever;  ///< of the last one that counted
  float lastWobbleTime_ = kNever;
  float lastRegenTime_ = 0;
  float flashBegin_ = kNever, flashEnd_ = kNever;
  float shownHitTime_ = kNever;
  Vector3 shownHit_;  ///< in the world

  enum class Flash { None, Due, Shown, Fading } flash_ = Flash::None;
  bool broken_ = false;
  Ref<Transform> destroyRoot_;
  std::vector<Ref<SpringBoneChain>> springChains_;
  Vector3 wobbleForce_;

  std::vector<Delegate<void()>> deathCallbacks_, destroyedCallbacks_;
  std::vector<Delegate<void(float)>> damagedCallbacks_;

  TYPE(DamageableBody, HealthComponent)
};

}  // namespace halvorn
