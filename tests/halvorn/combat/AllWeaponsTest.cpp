/*
 * Puts each weapon item that has a view model through the same checks, so a new one is covered as
 * soon as its asset can be loaded. Take() clears away what the last weapon left, sets up a target
 * and equips the next; the tests then pull the trigger and read the target's health, the count of
 * shots, the charge or the log. One player and one hand serve for all weapons, so a loop that
 * holds the trigger or changes the damage factor puts that back before it goes on.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ChargeDisc.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What holds for whatever the player can hold.
class AllWeapons : public Arena {
 protected:
  AllWeapons() {
    // Items without a view model are left out, as Take() and several tests look into the model.
    for (const auto& weapon : Resources::LoadAll<WeaponItem>("weapons"))
      if (weapon->viewModelPrefab) weapons.push_back(weapon);
    hand->AddFiredListener(Bind<&Witness::Count>(&fired));
  }

  // Starts a weapon from a known state, which takes about a second of the world's time. The target
  // is new each time, so harm done by the one before doesn't count.
  void Take(Ref<WeaponItem> weapon) {
    Object::Destroy(target ? target->gameObject : nullptr);
    for (const auto& shot : Object::FindObjectsOfType<Projectile>())  // some wait for long
      Object::Destroy(shot->gameObject);
    player->motor->SetPosition({0, 0.1f, 0});
    player->motor->Stop();
    world.Run(0.5f);
    // A contact zone or a rig in the model marks what only reaches a short way. Its target stands
    // at 1.9 instead of 9, or it would never be hit.
    const bool isNear = weapon->contactZone ||
                        weapon->viewModelPrefab->GetComponentInChildren<FirstPersonWeaponRig>(true);
    const auto box = Box({0, 1.5f, isNear ? 1.9f : 9}, {3, 3, 1})->gameObject;
    box->layer = Layer::Breakable;
    target = box->AddComponent<DamageableBody>();
    // Enough to outlast the shooting, so that the harm can be read as maxHealth less health.
    target->health = target->maxHealth = 1000;
    hand->Equip(weapon);
    Aim({0, 1.5f, 10});
    world.Run(0.5f);
    // Reset last, so that nothing fired while the weapon was being taken up is counted.
    fired.count = 0;
  }
  // Returns a difference and leaves the counter alone, so pulls can follow one another without a
  // reset.
  int FiredWhile(float seconds) {
    const int before = fired.count;
    Fire(seconds);
    world.Step();  // some fire when the trigger is let go
    return fired.count - before;
  }

  struct Witness : Tracked {
    int count = 0;
    void Count() { ++count; }
  };
  std::vector<Ref<WeaponItem>> weapons;
  Ref<WeaponController> hand = player->GetEquipSlot(0);
  Ref<DamageableBody> target;
  Witness fired;
  LogCapture log;
};

TEST_F(AllWeapons, FireHurtSpendAndRecover) {
  // If the items failed to load, the loops would have nothing to go through and would pass.
  ASSERT_GE(weapons.size(), 5u);
  for (const auto& weapon : weapons) {
    SCOPED_TRACE(weapon->Name());
    Take(weapon);
    EXPECT_GT(FiredWhile(0.1f), 0);
    // The lowest charge of 90 frames is kept, as a weapon may spend later than the trigger is
    // pulled, or be full again by the end.
    float least = hand->ChargeFraction();
    for (int frame = 0; frame < 90; ++frame) {
      world.Step();
      least = std::min(least, hand->ChargeFraction());
    }
    EXPECT_LT(least, 1) << "It has neither a fireInterval nor an ammoPerShot";
    // An item with no damage of its own still counts as harmful if its model has a rig. Any other
    // without damage must leave the target as it was.
    const bool hurts = weapon->damage > 0 || hand->Model()->GetComponent<FirstPersonWeaponRig>();
    EXPECT_EQ(target->health < target->maxHealth, hurts);
    world.Run(20);
    // After 20 s a weapon that refills must be full, and one that shows its ammo but doesn't
    // refill must still lack what it spent.
    EXPECT_EQ(hand->ChargeFraction() == 1, weapon->Refills() || !weapon->ShowsAmmo());
    EXPECT_EQ(log.Count(LogLevel::Error), 0) << log.Lines().back().text;
  }
}

/// Also by what flies on by itself.
TEST_F(AllWeapons, LetHimHearWhomTheyHaveBeaten) {
  world.Create<SoundEventManager>();
  SoundEngine::LoadBank("weapons/weapons");
  const auto isHeard = [] { return SoundEngine::IsPlaying("Foe_Beaten"); };
  for (const auto& weapon : weapons) {
    if (weapon->damage <= 0) continue;
    SCOPED_TRACE(weapon->Name());
    Take(weapon);
    target->gameObject->AddComponent<StunnableBody>();
    // So little that the first hit ends it, whatever the weapon's damage.
    target->health = 0.1f;
    while (isHeard()) world.Step();
    // The sound of the weapon before has ended by now, so what is heard next is due to this one.
    Fire(0.1f);
    for (int frame = 0; frame < 120 && !isHeard(); ++frame) world.Step();
    EXPECT_TRUE(isHeard());
  }
  while (isHeard()) world.Step();
  const auto jar = world.Spawn("props/jar")->GetComponent<DamageableBody>();
  jar->ApplyDamage({.amount = 1, .instigator = player->transform});
  EXPECT_TRUE(jar->IsDead() && !isHeard()) << "that was nobody";
}

TEST_F(AllWeapons, HurtTwiceAsMuchForWhoIsTwiceAsStrong) {
  for (const auto& weapon : weapons) {
    SCOPED_TRACE(weapon->Name());
    float losses[2];
    for (const int factor : {1, 2}) {
      Take(weapon);
      player->body->damageFactor = static_cast<float>(factor);
      // The same seed for both shots, so that chance doesn't make them differ. Only the factor
      // should.
      Random::InitState(3);
      Fire(0.1f);
      world.Run(2);
      losses[factor - 1] = target->maxHealth - target->health;
    }
    // If the first shot takes 10, the second has to take between 18 and 22.
    EXPECT_NEAR(losses[1], 2 * losses[0], 0.2f * losses[0]);
    player->body->damageFactor = 1;
  }
}

TEST_F(AllWeapons, HurtAsMuchOnAComputerThatStutters) {
  // Otherwise a weapon could run empty within the 6 s, and the ammo would set the harm instead of
  // the rate of fire.
  CheatCommands::infiniteAmmo = true;
  for (const auto& weapon : weapons) {
    if (!weapon->automatic) continue;
    SCOPED_TRACE(weapon->Name());
    // Every other second a frame takes so long, else it takes the usual time.
    const auto harm = [&](float usual, float longest) {
      Take(weapon);
      InputEvents::SetAction("Fire1");
      // With a longest frame of 0.3 s, one begins at about 2 s and moves next to 4, and another
      // begins at about 4 s. That makes two long frames in a run.
      for (float time = 0, next = 2, frame; time < 6; time += frame) {
        frame = time < next ? usual : longest;
        if (time >= next) next += 2;
        world.Step(frame);
      }
      InputEvents::SetAction("Fire1", 0);
      // Gives shots that are still in the air time to arrive.
      world.Run(1);
      return target->maxHealth - target->health;
    };
    const float smooth = harm(1 / 60.f, 1 / 60.f);
    // If the smooth run does 600 of harm, the one with long frames may be off by 12, and the one
    // at ten frames a second by 18.
    EXPECT_NEAR(harm(1 / 60.f, 0.3f), smooth, smooth * 0.02f);
    EXPECT_NEAR(harm(0.1f, 0.1f), smooth, smooth * 0.03f);
  }
}

TEST_F(AllWeapons, ShieldNobodyButTheFan) {
  for (const auto& weapon : weapons) {
    Take(weapon);
    FiredWhile(0.2f);
    InputEvents::SetAction("Fire1");
    world.Run(0.1f);
    player->damageHandler->ResetHealth();
    const bool isHurt = player->damageHandler->ApplyDamage({.amount = 1});
    EXPECT_EQ(isHurt, weapon->Name() != "peacock") << weapon->Name();
    InputEvents::SetAction("Fire1", 0);
  }
}

TEST_F(AllWeapons, MayBePutAwayAndTakenUpWhileTheyFire) {
  for (const auto& weapon : weapons) {
    SCOPED_TRACE(weapon->Name());
    Take(weapon);
    InputEvents::SetAction("Fire1");
    world.Run(0.3f);
    player->DisableWeapons();
    world.Run(0.5f);
    // The trigger is still down. What was under way has had half a second to end, and from here on
    // nothing may be fired.
    const int before = fired.count;
    world.Run(1);
    EXPECT_EQ(fired.count, before);
    player->EnableWeapons();
    world.Run(0.3f);
    InputEvents::SetAction("Fire1", 0);
    world.Run(4);
    int later = 0;  // some pulls only end what it has fired before
    // Stops at the first pull that fires something. Each has 1.5 s after it, so that a weapon
    // which needs to recover isn't taken for a broken one.
    for (int pull = 0; pull < 4 && later == 0; ++pull) {
      later = FiredWhile(0.3f);
      world.Run(1.5f);
    }
    EXPECT_GT(later, 0);
    hand->Equip(weapons.front());  // in the middle of a shot
    world.Run(1);
    EXPECT_EQ(log.Count(LogLevel::Error), 0) << log.Lines().back().text;
  }
}

TEST_F(AllWeapons, ShowMuzzleAndChargeBesideWhatIsAimedAt) {
  const Camera& eye = *player->overlayCamera;
  for (const auto& weapon : weapons) {
    SCOPED_TRACE(weapon->Name());
    Take(weapon);
    const auto disc = hand->Model()->GetComponentInChildren<ChargeDisc>();
    ASSERT_TRUE(disc) << "its model has none that shows what is left in it";
    for (const Vector3 place : {hand->muzzlePoint->Position(), disc->transform->Position()}) {
      const Vector3 seen = eye.WorldToViewportPoint(place);
      // The picture runs from 0 to 1 both ways, so this asks for a place to the right of the
      // middle and in the lower half.
      EXPECT_TRUE(seen.x > 0.55f && seen.x < 0.85f && seen.y > 0.05f && seen.y < 0.5f)
          << seen.x << " " << seen.y;
    }
    const auto parts = hand->Model()->GetComponentsInChildren<Renderer>();
    // Take() has the player aim along z, so z alone can stand for depth here. A part that reached
    // nearer than the near plane would be seen cut open.
    for (const Renderer& part : Alive(parts))
      EXPECT_GT(part.bounds().Min().z, eye.transform->Position().z + eye.nearClipPlane)
          << part.Name();
  }
}

TEST_F(AllWeapons, HangOnAnArmThatIsNeverSeenToEnd) {
  const Camera& eye = *player->overlayCamera;
  for (const auto& weapon : weapons) {
    Take(weapon);
    const auto arm = hand->weaponRig->WeaponModel()->arm;
    InputEvents::SetAction("Fire1");
    float highest = -1;  // 0 is the lower edge of the picture
    for (int frame = 0; frame < 60; ++frame) {
      world.Step();
      // A point below and behind the arm's origin, in the arm's own space, so it follows the arm
      // as it moves in firing. The highest of 60 frames counts, as a single glimpse is enough to
      // fail.
      const Vector3 end = arm->TransformPoint({0, -1.3f, -0.4f});
      highest = std::max(highest, eye.WorldToViewportPoint(end).y);
    }
    InputEvents::SetAction("Fire1", 0);
    EXPECT_LT(highest, 0) << weapon->Name();
  }
}

}  // namespace
}  // namespace halvorn
