/*
 * Arms the player, sets up a damageable box or a prop, and fires at it, so that a weapon test is
 * left with a few lines. The helpers work on the arena's own player and world and hand back a
 * reference that the test reads later. Take has to come before Seize, which just aims and fires
 * whatever is in hand.
 */
#pragma once

#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/HeldPhysicsObject.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {

/// An arena with things to shoot at.
class ShootingRange : public Arena {
 protected:
  /// Into the player's first hand.
  Ref<WeaponController> Take(std::string_view weapon) {
    const auto hand = player->GetEquipSlot(0);
    hand->Equip(Resources::Load<WeaponItem>(weapon));
    world.Step();
    return hand;
  }
  /// A box of a metre.
  Ref<DamageableBody> Target(Vector3 center, float hitPoints = 10, int layer = Layer::Breakable) {
    const auto box = Box(center, Vector3::One);
    box->gameObject->layer = layer;
    const auto body = box->gameObject->AddComponent<DamageableBody>();
    body->health = body->maxHealth = hitPoints;
    return body;
  }
  Ref<Rigidbody> Crate(Vector3 at) {
    const auto crate = world.Spawn("props/crate", at)->GetComponent<Rigidbody>();
    // The crate may have moved a little from the given place by the time it is returned.
    world.Run(0.2f);
    return crate;
  }
  /// With a Pelican.
  Ref<HeldPhysicsObject> Seize(Rigidbody& crate) {
    Aim(crate.Position());
    Fire(0.1f);
    return crate.GetComponent<HeldPhysicsObject>();
  }
};

}  // namespace halvorn
