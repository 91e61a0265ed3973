/*
 * Scripts presses and releases of named fire actions on a shooting range, interrupts them with
 * pauses, locked controls, disabled weapons or a swap, and checks what was fired, heard or shown.
 * A test fills one or more equip slots, sets actions, and runs the world so that they take effect.
 * It then reads ammunition, last fire time, target health or sounds. Order matters: an action set
 * between two steps belongs to the later one, so moving a step changes the case being tested.
 */
#include "engine/audio/SoundEngine.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponBase.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponShooter.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "tests/halvorn/combat/ShootingRange.h"

namespace halvorn {
namespace {

/// What becomes of a trigger that is held when something else comes up.
class HeldTrigger : public ShootingRange {
 protected:
  // Fills slot 1, whose trigger in these tests is Fire2, while the weapon from Take answers to
  // Fire1. The step lets the world process the new weapon before the test goes on.
  Ref<WeaponController> TakeToo(std::string_view weapon) {
    const auto hand = player->GetEquipSlot(1);
    hand->Equip(Resources::Load<WeaponItem>(weapon));
    world.Step();
    return hand;
  }
  // Counts filled slots whose view model is showing, so a weapon that is put away still has its
  // slot but does not count. The emptiness check must come first, because it keeps the rig of an
  // empty slot from being touched.
  int WeaponsSeen() {
    int count = 0;
    for (const WeaponController& slot : Alive(player->equipSlots))
      count += !slot.IsWeaponEmpty() && slot.weaponRig->WeaponModel()->IsViewModelVisible();
    return count;
  }
};

// The stork fires on release, so ammunition stays at 5 throughout the hold. Neither the start nor
// the end of the pause may pass for a release; only letting go brings it to 4.
TEST_F(HeldTrigger, WaitsWhileTimeStands) {
  const auto hand = Take("weapons/stork");
  InputEvents::SetAction("Fire1");
  world.Run(0.3f);
  PauseController::Instance()->AddPauser(player);
  world.Run(0.3f);
  EXPECT_EQ(hand->ammo, 5) << "no shot as the page opens";
  PauseController::Instance()->RemovePauser(player);
  world.Run(0.3f);
  EXPECT_EQ(hand->ammo, 5);
  InputEvents::SetAction("Fire1", 0);
  world.Step();
  EXPECT_EQ(hand->ammo, 4);
}

// Both weapons play the same event. The first pass checks it with both triggers down and lets go
// of Fire1; the second checks that Fire2 alone still sustains it.
TEST_F(HeldTrigger, IsHeardUntilTheLastHandLetsGo) {
  world.Create<SoundEventManager>();
  SoundEngine::LoadBank("weapons/weapons");
  Take("weapons/hoopoe");
  TakeToo("weapons/hoopoe");
  InputEvents::SetAction("Fire1");
  InputEvents::SetAction("Fire2");
  world.Run(0.3f);
  for (const char* action : {"Fire1", "Fire2"}) {
    EXPECT_TRUE(SoundEngine::IsPlaying("Hoopoe_Fire")) << action << " is held";
    InputEvents::SetAction(action, 0);
    world.Run(0.3f);
  }
  EXPECT_FALSE(SoundEngine::IsPlaying("Hoopoe_Fire"));
}

TEST_F(HeldTrigger, ThrowsNothingWhenAClickClosesAPage) {
  const auto hand = Take("weapons/stork");
  PauseController::Instance()->AddPauser(player);
  InputEvents::SetAction("Fire1");
  world.Run(0.1f);
  InputEvents::SetAction("Fire1", 0);
  PauseController::Instance()->RemovePauser(player);
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 5);
  // No step lies between press and release, so reading only the final state would miss the click.
  // The press has to be remembered until the next frame.
  InputEvents::SetAction("Fire1");
  InputEvents::SetAction("Fire1", 0);
  world.Run(0.1f);
  EXPECT_EQ(hand->ammo, 4) << "a click within a frame is one";
}

// The trigger goes down with the finch and comes up with the stork in the same hand. That release
// must leave all 5 rounds; only a fresh press and release takes one.
TEST_F(HeldTrigger, ThrowsNothingThatCameIntoThatHandSince) {
  for (const bool isOnPage : {false, true}) {
    SCOPED_TRACE(isOnPage ? "on a page" : "from a stand");
    Take("weapons/finch");
    InputEvents::SetAction("Fire1");
    world.Run(0.1f);
    if (isOnPage) PauseController::Instance()->AddPauser(player);
    const auto hand = Take("weapons/stork");
    world.Run(0.1f);
    InputEvents::SetAction("Fire1", 0);
    world.Run(0.1f);
    // On the first pass no pauser was added, so the test relies on this call doing nothing then.
    PauseController::Instance()->RemovePauser(player);
    world.Run(0.1f);
    EXPECT_EQ(hand->ammo, 5);
    Fire(0.1f);
    world.Step();
    EXPECT_EQ(hand->ammo, 4);
  }
}

TEST_F(HeldTrigger, KeepsBackWhatItHoldsWhenHisHandsAreNeeded) {
  const auto hand = Take("weapons/stork");
  const struct {
    const char* what;
    void (*call)(PlayerCharacter& player, bool on);
  } cases[] = {
      {"a page", [](PlayerCharacter& player, bool on) { player.SetMenuOpen(on); }},
      {"a stand", [](PlayerCharacter& player, bool on) { player.SetViewLocked(on); }},
      {"a lever", [](PlayerCharacter& p, bool on) { on ? p.LockControl() : p.UnlockControl(); }},
  };
  for (const auto& [what, call] : cases) {
    SCOPED_TRACE(what);
    // Each pass uses up ammunition, so it is set afresh for the counts of 5 and 4 to hold in every
    // case.
    hand->SetAmmo(5);
    InputEvents::SetAction("Fire1");
    world.Run(0.3f);
    call(*player, true);
    world.Run(0.3f);
    call(*player, false);
    world.Run(0.5f);
    EXPECT_EQ(hand->ammo, 5);
    InputEvents::SetAction("Fire1", 0);
    world.Step();
    EXPECT_EQ(hand->ammo, 4) << "he has held it all the time";
    Fire(0.1f);  // it bursts
    world.Run(1);
  }
}

TEST_F(HeldTrigger, DoesNothingBehindAWeaponThatIsAlone) {
  Take("weapons/hoopoe");
  TakeToo("weapons/peacock");
  const auto victim = Target({0, 1.5f, 12}, 1000);
  Aim({0, 1.5f, 12});
  InputEvents::SetAction("Fire1");
  world.Run(0.3f);
  EXPECT_LT(victim->health, 1000);
  InputEvents::SetAction("Fire2");
  // Damage already under way gets 0.2 s to run out before the health is noted. After that the
  // comparison is exact: not one further hit is allowed.
  world.Run(0.2f);
  const float left = victim->health;
  world.Run(0.6f);
  EXPECT_EQ(victim->health, left);
  EXPECT_FALSE(Object::FindObjectOfType<BeamWeaponEffect>());
  InputEvents::SetAction("Fire2", 0);
  // Fire1 was never released, so the first weapon must resume without a new press.
  world.Run(1);
  EXPECT_LT(victim->health, left) << "it goes on";
  EXPECT_EQ(WeaponsSeen(), 2);
}

// Neither holding nor releasing a trigger may bring a weapon back while weapons are disabled.
// Enabling them must show both again.
TEST_F(HeldTrigger, RaisesNoWeaponWhileHisHandsAreNeeded) {
  Take("weapons/hoopoe");
  TakeToo("weapons/peacock");
  for (const char* trigger : {"Fire1", "Fire2"}) {
    InputEvents::SetAction(trigger);
    world.Run(0.3f);
    player->DisableWeapons();
    world.Run(0.5f);
    EXPECT_EQ(WeaponsSeen(), 0) << trigger;
    InputEvents::SetAction(trigger, 0);
    world.Run(0.5f);
    EXPECT_EQ(WeaponsSeen(), 0) << trigger;
    player->EnableWeapons();
    world.Run(0.5f);
    EXPECT_EQ(WeaponsSeen(), 2);
  }
}

TEST_F(HeldTrigger, IsHeardToEndOnlyWhatHasBegun) {
  world.Create<SoundEventManager>();
  Take("weapons/peacock");
  SoundCapture sounds;
  for (const bool isOpen : {false, true}) {
    // The flag serves as the action's value: the first pass sets 0 and presses nothing, the second
    // presses. The two expected events must therefore both come from the second pass, with one
    // closing although disabling and release both follow.
    InputEvents::SetAction("Fire1", isOpen);
    world.Run(0.3f);
    player->DisableWeapons();
    world.Run(0.5f);
    InputEvents::SetAction("Fire1", 0);
    player->EnableWeapons();
    world.Run(0.5f);
  }
  EXPECT_EQ(sounds.Events(), (std::vector<std::string>{"Peacock_Opens", "Peacock_Closes"}));
}

/// As often as on a quick computer.
TEST_F(HeldTrigger, FiresWhatWasDueBeforeItWasLetGo) {
  const auto hand = Take("weapons/cicada");
  InputEvents::SetAction("Fire1");
  world.Step(0.08f);
  world.Step(0.08f);
  EXPECT_EQ(hand->ammo, 59);
  InputEvents::SetAction("Fire1", 0);
  // The first step after release brings the shot that was already due, from 59 to 58. The other
  // two prove that no more follow.
  for (int i = 0; i < 3; ++i) {
    world.Step(0.08f);
    EXPECT_EQ(hand->ammo, 58);
  }
}

TEST_F(HeldTrigger, LeavesNoShotsForLater) {
  const auto hand = Take("weapons/jay");
  Fire(0.02f);
  player->DisableWeapons();
  // No step separates this from disabling the weapons, so any shot left over from the pull would
  // show as a later time.
  const float fired = hand->lastFireTime;
  world.Run(1);
  player->EnableWeapons();
  world.Run(1);
  EXPECT_EQ(hand->lastFireTime, fired);
}

TEST_F(HeldTrigger, LeavesAnEarlyClickWithTheWeaponItWasMeantFor) {
  const auto hand = Take("weapons/falcon");
  // The second click follows too soon for the falcon to fire again and is left waiting. It must
  // not go off with the goldfinch, whose ammunition has to stay full.
  for (int click = 0; click < 2; ++click) {
    Fire(0.02f);
    world.Run(0.05f);
  }
  Take("weapons/goldfinch");
  world.Run(0.5f);
  EXPECT_EQ(hand->ammo, hand->maxAmmo);
}

/// Quick hands fire the left one right after the right one.
TEST_F(HeldTrigger, KeepsAnEarlyClickForAWeaponThatStandsBack) {
  const auto hand = Take("weapons/finch");
  for (const char* other : {"weapons/falcon", "weapons/peacock"}) {
    TakeToo(other);
    world.Run(1);
    Fire(0.05f, "Fire2");
    // Taken between the two clicks, so a shot from an earlier pass cannot satisfy the check.
    const float clicked = Time::time;
    Fire(0.05f);
    world.Run(0.5f);
    EXPECT_GT(hand->lastFireTime, clicked) << other;
  }
}

TEST_F(HeldTrigger, HoldsOutFansInTurnButNotForEver) {
  const std::string triggers[] = {"Fire1", "Fire2", "Fire3", "Fire4"};
  for (int hand = 0; hand < 4; ++hand)
    player->GetEquipSlot(hand)->Equip(Resources::Load<WeaponItem>("weapons/peacock"));
  float shielded = 0;  // seconds
  // Eight turns of 156 frames make 1248 frames, about 20.8 s at sixty a second. Some 16 s shielded
  // means about 2 s from each turn, so taking turns must not give unbroken cover.
  for (int turn = 0; turn < 8; ++turn) {
    InputEvents::SetAction(triggers[turn % 4]);
    for (int frame = 0; frame < 156; ++frame) {  // until it is empty
      world.Step();
      if (player->AnyEquipSlotActive()) shielded += Time::deltaTime;
    }
    InputEvents::SetAction(triggers[turn % 4], 0);
  }
  EXPECT_NEAR(shielded, 16, 1) << "of 21 seconds";
  world.Run(6);
  for (int hand = 0; hand < 4; ++hand) EXPECT_EQ(player->GetEquipSlot(hand)->AmmoFraction(), 1);
}

TEST_F(HeldTrigger, FiresUnderAShieldThatIsNoFan) {
  const auto hand = Take("weapons/finch");
  TakeToo("weapons/peacock");
  Fire(0.3f, "Fire2");
  world.Run(0.5f);
  // Set on the body directly and not by the peacock, which has been let go by now. Being shielded
  // must not by itself hold back the finch.
  player->body->shieldedUntil = Time::time + 5;
  Fire(0.1f);
  EXPECT_GT(hand->lastFireTime, Time::time - 0.2f);
}

}  // namespace
}  // namespace halvorn
