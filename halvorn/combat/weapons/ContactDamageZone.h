#pragma once

#include <unordered_map>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

class WeaponController;
class WeaponItem;

/// The place before the player in which his weapon hurts by touch: a trigger that pushes and hurts
/// what it meets, and throws him back from it. ContactZoneDriver switches it on.
class ContactDamageZone : public Behaviour {
 public:
  Ref<Transform> effectParent;   ///< sparks appear here; itself if none
  float defaultBounceSpeed = 0;  ///< metres a second that he is thrown back from loose things
  float defaultBounceForce = 0;  ///< the same that his legs do, in metres per step of 1/60 s
  float effectInterval = 0.1f;   ///< seconds between two sparks

  Ref<WeaponController> owner;  ///< whose weapon it is now; none while it is off

  Ref<WeaponItem> Weapon() const;
  /// Everything in it can be hit at once.
  void Forget();
  /// Bounces as the weapon wants it, or as it does by itself.
  void ApplyWeaponBounce(const WeaponController& controller);
  void ResetBounce();

  /// Something is in it, as in each step of the physics.
  void HandleTriggerContact(Collider& other);

 protected:
  void OnTriggerStay(Collider& other) override { HandleTriggerContact(other); }

 private:
  void Scrape(WeaponItem& weapon);
  void ShowImpact(WeaponItem& weapon);
  void Throw(Collider& other, const WeaponItem& weapon) const;
  void StopPlayer(bool bounces) const;
  void ShakeCamera(const WeaponItem& weapon) const;

  std::unordered_map<Ref<Transform>, float> nextTimeByTarget_;  ///< game time
  float offWallsFrom_ = 0;  ///< the same, if it touches none again
  float nextEffectTime_ = 0;
  float bounceSpeed_ = 0, bounceForce_ = 0;

  TYPE(ContactDamageZone, Behaviour)
};

/// Switches the contact zone on for a weapon, and off when its time is over.
class ContactZoneDriver : public Behaviour {
 public:
  Ref<ContactDamageZone> zone;  ///< its object is inactive by itself

  /// On, or on for longer.
  void Activate(Ref<WeaponController> controller);
  /// Off again, but not before its weapon's time is over: a quick click strikes, too. It stays on
  /// for a blade in his other hand.
  void LetGo(const WeaponController& controller);
  void Deactivate();
  bool IsActive() const { return active_; }

 protected:
  void Awake() override;
  void Update() override;
  void OnDisable() override { Deactivate(); }

 private:
  bool active_ = false;
  std::vector<Ref<WeaponController>> held_;  ///< out for as long as he holds them
  float endTime_ = -1;                       ///< game time; -1 for no end
  float firstEnd_ = 0;                       ///< the same; it lasts at least so long
  Vector3 basePosition_;

  TYPE(ContactZoneDriver, Behaviour)
};

}  // namespace halvorn
