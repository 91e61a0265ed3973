/*
 * Checks what a blow, a shot or a fall takes from the player, and what he sees, hears and feels of
 * it. The fixture gives him ten points, so expected values can be read as plain sums. Hit sends
 * damage straight to the handler and steps the world once, while other tests let a weapon or a
 * fall do the harm. Since a hit shuts out the next for a moment, tests wait between blows that
 * both have to count. Floors, saves and difficulty are put in place before the blows whose size
 * depends on them.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputSensitivityScaler.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/eye/DamageDirectionHud.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class PlayerDamage : public Arena {
 protected:
  PlayerDamage() { health->maxHealth = health->health = 10; }  // whoever he goes as
  // The step moves the clock on by a frame, so a loop of Hit calls also lets time pass.
  void Hit(float amount, Ref<Transform> by = {}) {
    health->ApplyDamage({.amount = amount, .instigator = by});
    world.Step();
  }
  /// He has slow motion in his last stand.
  void RunReal(float seconds) {
    // Counts frames at 60 to the second instead of reading Time::time, so slow motion doesn't
    // change how many steps are made: 0.2 s is about 12 steps at whatever time scale.
    for (float left = seconds; left > 0; left -= 1 / 60.f) world.Step();
  }

  Ref<PlayerDamageHandler> health = player->damageHandler;
};

TEST_F(PlayerDamage, LeavesAMomentAfterEachHit) {
  Hit(2);
  // This blow falls into the pause after the first and is lost whole: 10 - 2 = 8, not 6.
  Hit(2);
  EXPECT_EQ(health->health, 8);
  world.Run(health->hitCooldown);
  Hit(2);
  EXPECT_EQ(health->health, 6);
}

TEST_F(PlayerDamage, IsTheSameOnEachFloorIfItIsSet) {
  FloorDefinition deep;
  deep.skill = 1;
  ContentRoller choice;
  choice.floorDefinition = &deep;
  level->levelChoice = &choice;
  const Ref<Transform> machine = world.Create("Machine", {0, 1, 15})->transform;
  Hit(1, machine);
  EXPECT_LT(health->health, 8.5f) << "they hit harder there";
  health->ResetHealth();
  CheatCommands::difficultyOverride = 1;
  // Lets the pause after the first hit run out, or the next one would be lost.
  world.Run(0.3f);
  Hit(3, machine);
  // With the override the floor's skill no longer counts: 3 points cost 1 here, while 1 point cost
  // more than 1.5 before.
  EXPECT_EQ(health->health, 9);
}

TEST_F(PlayerDamage, IsGentlerWhereAFirstGreatMachineIsStillToBeLearned) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>();
  world.Create<RunInventory>();
  const Ref<Transform> machine = world.Create("Machine", {0, 1, 15})->transform;
  const auto hurt = [&] {
    // Healing first makes each measurement start from ten, and the wait keeps the hit from being
    // swallowed, so the result is what one point of damage really costs.
    health->ResetHealth();
    world.Run(0.3f);
    Hit(1, machine);
    return 10 - health->health;
  };
  for (const int depth : {3, 5}) {
    const auto floor = Resources::Load<FloorDefinition>(Text("levels/floor-", depth));
    float before = 0;
    // Goes on until one point costs the floor's full measure, 1 + 0.8 * skill: 1.4 for a skill of
    // 0.5. The 0.01 leaves room for rounding.
    for (int times = 0; before < 1 + 0.8f * floor->skill - 0.01f; ++times) {
      // A new roller is made in each round because the gentleness is fixed for a roller: the
      // second hurt() below gives the same number even after the defeat is reported.
      ContentRoller choice(1, depth, floor, Resources::Load<RewardDefinition>("levels/kiln"));
      level->levelChoice = &choice;
      const float now = hurt();
      // An ASSERT, because it leaves the test: if the damage stopped growing, the loop would not
      // come to its end.
      ASSERT_GT(now, before) << "each time that he has beaten it";
      EXPECT_LT(now, times ? before + 0.35f : 0.9f) << "but little by little";
      RunInventory::ReportDefeat(choice.entries.front().source);
      EXPECT_EQ(hurt(), now) << "what still comes after it";
      before = now;
      // The roller dies at the end of this round, so the level must let go of its address first.
      level->levelChoice = {};
    }
  }
}

TEST_F(PlayerDamage, LeavesTimeToAnswerOnDeepFloors) {
  const Ref<Transform> machine = world.Create("Machine", {0, 1, 15})->transform;
  const auto later = ContentRollSettings::Instance()->laterFloor;
  ContentRoller choice;
  level->levelChoice = &choice;
  for (const int depth : {7, 8, 13, 30}) {
    const auto floor = Object::Instantiate(later);
    // Works on a copy, so the shared later floor keeps its own values as the base for the next
    // depth.
    floor->depth = depth;
    floor->ScaleFrom(*later);
    choice.floorDefinition = floor;
    for (const float blow : {2.5f, 0.4f}) {  // a blast, and one of many small shots
      health->ResetHealth();
      // Waits out the protection left over from the previous round, which would otherwise hold
      // back the first blows.
      world.Run(2.1f);
      const float begin = Time::time;
      while (health->health > 4.01f) Hit(blow, machine);
      // However large the blows are, the loss stops at six of the ten points. The blast must not
      // go past 4 and the small shots must not creep past it.
      EXPECT_NEAR(health->health, 4, 0.01f) << "on floor " << depth;
      EXPECT_LT(Time::time - begin, 1.5f);
      // The blows go on without a break, which shows that they don't wear the protection down. It
      // holds for 1.9 s after he reaches 4 and has ended some 0.2 s later.
      for (const float end = Time::time + 1.9f; Time::time < end;) Hit(blow, machine);
      EXPECT_NEAR(health->health, 4, 0.01f) << "on floor " << depth;
      world.Run(0.2f);
      Hit(blow, machine);
      EXPECT_LT(health->health, 3.5f) << "on floor " << depth;
    }
  }
}

TEST_F(PlayerDamage, ComesFromTheShotsOfMachines) {
  auto machine = world.Create("Machine", {0, 1, 15});
  // Turned about to face back along z, since the muzzle is the machine's own transform and the
  // shot leaves along its forward axis.
  machine->transform->SetEulerAngles({0, 180, 0});
  machine->AddComponent<StunnableBody>();
  auto gun = machine->AddComponent<WeaponController>();
  gun->heldItem = Resources::Load<WeaponItem>("weapons/finch");
  gun->firePoint = machine->transform;
  world.Step();
  EXPECT_TRUE(gun->TryFire());
  world.Run(0.3f);
  EXPECT_EQ(health->health, 7);
  EXPECT_EQ(health->LastInstigator(), machine->transform);
  EXPECT_EQ(player->GetComponent<DamageDirectionHud>()->IndicatorCount(), 1);
}

/// Great machines reach round him: the Serpent's hearts spit from all sides.
TEST_F(PlayerDamage, IsShownWhereItsShotWasFired) {
  const auto machine = world.Create("Machine", {0, 1, 15});
  machine->AddComponent<StunnableBody>();
  const auto gun = machine->AddComponent<WeaponController>();
  gun->heldItem = Resources::Load<WeaponItem>("weapons/finch");
  for (const float side : {-1.f, 1.f}) {
    gun->firePoint = world.Create("Muzzle", {side * 9, 1, 0})->transform;
    // Each muzzle looks inwards: at x = -9 the yaw is 90 degrees, towards +x, and at x = 9 it is
    // -90. The machine itself stands ahead, and harm from ahead gives no roll, so a roll shows
    // that the place of firing counts.
    gun->firePoint->SetEulerAngles({0, side * -90, 0});
    // Lifts the weapon's own wait between shots, so the second muzzle can fire at once.
    gun->nextFireTime = 0;
    world.Step();
    EXPECT_TRUE(gun->TryFire());
    float turned = 0;
    for (int frame = 0; frame < 30; ++frame) {
      world.Step();
      // DeltaAngle turns a reading such as 359 into -1. The largest value over the frames is kept,
      // because the roll fades again.
      const float roll = Mathf::DeltaAngle(0, player->cameraRig->EulerAngles().z);
      turned = std::max(turned, std::abs(roll));
    }
    EXPECT_GT(turned, 0.5f);
  }
  // Both shots come from one machine, yet there are two marks, one for each place of firing.
  EXPECT_EQ(player->GetComponent<DamageDirectionHud>()->IndicatorCount(), 2);
}

TEST_F(PlayerDamage, DoesNothingBeforeTheLevelBegins) {
  level->timeRunning = false;
  Hit(2);
  EXPECT_EQ(health->health, 10);
}

TEST_F(PlayerDamage, NeverHurriesATimeThatIsSlowerThanHisLastChance) {
  PauseController::Instance()->SetNormalTimeScale(0.2f);
  Hit(50);
  // Seven seconds is longer than the whole slow motion, so both its start and its end are watched.
  // Neither may raise 0.2 to 0.5 or to 1.
  for (int second = 0; second < 7; ++second) {
    RunReal(1);
    EXPECT_EQ(Time::timeScale, 0.2f);
  }
}

TEST_F(PlayerDamage, SlowsNoTimeAndNoSoundOnceHeHasLeftInHisLastChance) {
  world.Create<AudioStateController>();
  SoundCapture sound;
  Hit(50);
  RunReal(0.5f);
  EXPECT_EQ(Time::timeScale, 0.5f);
  EXPECT_EQ(sound.States().back(), "Music/Last_Chance");
  // He goes in the middle of the slow motion, so its end can't depend on his own updates.
  Object::Destroy(player->gameObject);
  RunReal(2);
  EXPECT_EQ(Time::timeScale, 1);
  EXPECT_EQ(sound.States().back(), "Music/Calm");
}

TEST_F(PlayerDamage, SparesWhoHasJustComeFromElsewhere) {
  player->MoveToPosition({0, 0.1f, 5});
  world.Step();
  Hit(2);
  EXPECT_EQ(health->health, 10);
  world.Run(player->teleportRecoverTime);
  Hit(2);
  EXPECT_EQ(health->health, 8);
}

TEST_F(PlayerDamage, GivesOneLastChanceInSlowMotion) {
  world.Create<SaveFiles>();
  // A reference into the manager, so the change of sensitivity further down reaches the running
  // game.
  GameOptions& options = world.Create<SaveManager>()->options;
  player->lastStandFeedbackScale = 1.25f;
  Hit(50);
  EXPECT_NEAR(health->health, 0.1f, 1e-4f);
  RunReal(0.2f);
  EXPECT_EQ(Time::timeScale, 0.5f);
  // Still on its way up to 1.25 at this moment, so just the direction is checked.
  EXPECT_GT(InputSensitivityScaler::Multiplier(), 1);
  RunReal(1);
  EXPECT_EQ(InputSensitivityScaler::Multiplier(), 1.25f);
  player->SetMenuOpen(true);  // no way to another one
  options.lookSensitivity = 2;
  RunReal(0.2f);
  player->SetMenuOpen(false);
  // The last stand multiplies the player's own setting: 2 * 1.25 = 2.5. Once it is over, 2
  // remains.
  EXPECT_EQ(InputSensitivityScaler::Multiplier(), 2.5f);
  RunReal(5);
  EXPECT_EQ(Time::timeScale, 1);
  EXPECT_EQ(InputSensitivityScaler::Multiplier(), 2);
  // He has not been healed since, so the same blow that left him 0.1 before now kills him.
  Hit(50);
  EXPECT_TRUE(player->IsDead());
  EXPECT_FALSE(player->hub->InputAllowed.Get());
  const Vector3 before = Position();
  Walk(0.5f);
  EXPECT_LT(Vector3::Distance(Position(), before), 0.01f);
}

TEST_F(PlayerDamage, LetsNothingLeapAsHisLastChanceComesAndGoes) {
  InputEvents::SetAction("MoveY");
  world.Run(1);
  const auto& eye = player->cameraRig->transform;
  Hit(50);
  world.Step();
  Vector3 last = eye->Position();
  float slowest = 100, fastest = 0, slowestTime = 1;
  for (int frame = 0; frame < 144 * 5; ++frame) {
    world.Step(1 / 144.f);
    // Way and frame time must shrink together. At half speed a step of 1/144 s counts as 1/288 s
    // and he moves about 2.2 cm, which is still 6.3 m/s; a mismatch in one frame would show as a
    // leap.
    const float speed = (eye->Position().z - last.z) / Time::deltaTime;
    last = eye->Position();
    slowest = std::min(slowest, speed);
    fastest = std::max(fastest, speed);
    slowestTime = std::min(slowestTime, Time::timeScale);
  }
  InputEvents::SetAction("MoveY", 0);
  EXPECT_EQ(slowestTime, 0.5f);
  EXPECT_EQ(Time::timeScale, 1);
  EXPECT_GT(slowest, 5);  // he runs at 6.3 metres a second
  EXPECT_LT(fastest, 8);
}

TEST_F(PlayerDamage, ReadiesTheLastChanceAgainWhenHeIsWell) {
  Hit(50);
  health->Heal(5);
  RunReal(2);
  EXPECT_EQ(Time::timeScale, 1);
  Hit(50);
  EXPECT_FALSE(player->IsDead());
}

TEST_F(PlayerDamage, TurnsTheViewAwayFromWhoDidIt) {
  auto left = world.Create("Left", {-10, 1, 0})->transform;
  auto ahead = world.Create("Ahead", {0, 1, 10})->transform;
  const auto roll = [&] {
    world.Run(0.05f);
    return Mathf::DeltaAngle(0, player->cameraRig->EulerAngles().z);
  };
  Hit(3, ahead);
  EXPECT_NEAR(roll(), 0, 0.1f);
  world.Run(2);
  // Here the instigator is the player himself, so the direction has to be taken from the source.
  health->ApplyDamage({.amount = 3, .instigator = player->transform, .source = ahead});
  EXPECT_NEAR(roll(), 0, 0.1f) << "his own blast hurts him from where it is";
  world.Run(2);
  Hit(3, left);
  EXPECT_GT(std::abs(roll()), 0.5f);
  world.Run(2);
  // Three hits of 3 have left him 1 point. Without healing, the 9 would set off the last chance
  // instead of being a plain heavy hit.
  health->ResetHealth();
  Hit(9, left);
  world.Run(0.07f);
  EXPECT_LT(std::abs(roll()), 8) << "it must not topple";
}

TEST_F(PlayerDamage, ShowsOneMarkForEachAttacker) {
  const auto hud = player->GetComponent<DamageDirectionHud>();
  const Ref<Transform> first = world.Create("First", {-10, 1, 0})->transform;
  const Ref<Transform> second = world.Create("Second", {10, 1, 0})->transform;
  // The second hit from the same attacker renews his mark, and the one without an attacker flashes
  // but gets no mark, so four hits make two.
  for (const Ref<Transform>& by : {first, first, second, {}}) {
    world.Run(0.26f);
    Hit(1, by);
  }
  EXPECT_EQ(hud->IndicatorCount(), 2);
  EXPECT_GT(hud->FlashStrength(), 0);
  Object::DestroyImmediate(first->gameObject);
  world.Step();
  EXPECT_EQ(hud->IndicatorCount(), 2) << "one wants to know it of the fallen and of blasts, too";
  world.Run(hud->indicatorLifetime);
  EXPECT_EQ(hud->IndicatorCount(), 0);
  health->ResetHealth();
  EXPECT_EQ(hud->FlashStrength(), 0);
}

TEST_F(PlayerDamage, ShakesHisHandsAsHardAsItHits) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Guide")->id, 1);
  world.Step();
  // The first two pairs lie on a line that rises by about 0.47 for each point of damage; 3 points
  // lie beyond its end, and the strength stays at 1. Together the blows cost 3.9, too little for
  // the last chance.
  for (const auto& [blow, level] : {std::pair(0.15f, 0.37f), {0.75f, 0.65f}, {3, 1}}) {
    world.Run(0.5f);
    Hit(blow);
    EXPECT_NEAR(pad->VibrationLevel(0), level, 0.01f) << blow;
  }
}

TEST_F(PlayerDamage, HurtsWhoFallsMoreThanAStorey) {
  // The harmless height comes first, so he still has ten points when the second fall takes one.
  for (const auto& [height, left] : {std::pair{24.f, 10.f}, {34.f, 9.f}}) {
    player->motor->SetPosition({0, height, 0});
    world.Run(4);
    EXPECT_NEAR(health->health, left, 0.01f) << "from " << height;
  }
}

TEST_F(PlayerDamage, LeavesHisLastChanceToWhoSurvivesAFall) {
  world.Create<SaveFiles>();
  world.Create<SaveManager>()->profile.difficultyIndex = 0;  // where falls, too, take less
  health->health = 0.9f;
  player->motor->SetPosition({0, 34, 0});
  world.Run(4);
  // The fall costs 0.65 here instead of 1. The full point would have been deadly at 0.9, so the
  // last chance must be judged by the reduced damage.
  EXPECT_NEAR(health->health, 0.25f, 0.01f);
  EXPECT_FALSE(player->lethalProtectionUsed);
}

TEST_F(PlayerDamage, IsKnownSoonAfterAFallBegins) {
  for (const float height : {12.f, 34.f}) {
    player->motor->SetPosition({0, height, 0});
    world.Run(0.3f);
    EXPECT_EQ(player->motor->WillLandFasterThan(health->fallDamageThreshold), height > 30);
    world.Run(4);
    EXPECT_FALSE(player->motor->WillLandFasterThan(0)) << "he stands";
  }
}

TEST_F(PlayerDamage, SparesWhoIsHeldUpBeforeHeLands) {
  player->motor->SetPosition({0, 34, 0});
  world.Run(1.5f);
  EXPECT_TRUE(player->motor->WillLandFasterThan(health->fallDamageThreshold));
  // Set while the warning is already on: the forecast has to follow the present speed and be taken
  // back, not stay as it was when the fall began.
  player->hub->FallSpeedFloor.Set(-0.1f);  // as on a hook
  world.Run(0.1f);
  EXPECT_FALSE(player->motor->WillLandFasterThan(health->fallDamageThreshold));
  world.Run(4);
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_EQ(health->health, 10);
}

TEST_F(PlayerDamage, ReadsInStepsThatRoundingLeavesAlone) {
  health->maxHealth = 22;
  // Taking 0.6f five times from 20 gives about 17 with a small rounding error. Strict rounding up
  // or down could carry that to a neighbouring step, and he would read a wrong number.
  for (const float points : {6.5f, 13.f, 20 - 0.6f - 0.6f - 0.6f - 0.6f - 0.6f}) {
    health->health = points;
    EXPECT_NEAR(health->SeenHealth(), points, 1e-4f);
  }
}

TEST_F(PlayerDamage, LosesWhatIsMoreThanHealthy) {
  health->overhealFactor = 2;
  health->Heal(2);
  // The surplus stays whole for 3.5 s and is gone half a second later, down to maxHealth and no
  // further.
  world.Run(3.5f);
  EXPECT_EQ(health->health, 12);
  world.Run(0.5f);
  EXPECT_EQ(health->health, 10);
}

}  // namespace
}  // namespace halvorn
