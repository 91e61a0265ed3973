/*
 * Sets gunners and related enemies against a player in an arena and checks how they see, warn,
 * aim, fire, lose plates and fall. A test spawns its enemy, often through Meet, puts boxes in the
 * way where sight or shots are to be blocked, and lets time run. The outcome is then read from the
 * player's health, the enemy's tracker or its weapon. Frames are counted at 60 to the second. The
 * last test plays one whole fight twice and compares the ends exactly.
 */
#include "engine/animation/Animation.h"
#include "engine/animation/Animator.h"
#include "engine/audio/SoundEngine.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "halvorn/bodies/DormancySwitch.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/enemies/ActorTuning.h"
#include "halvorn/enemies/AnimatorStateActor.h"
#include "halvorn/enemies/PlateLoss.h"
#include "halvorn/enemies/ShieldedActor.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/enemies/turrets/PopUpHousing.h"
#include "halvorn/enemies/turrets/TurretDeployRig.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/AudioStateController.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/world/items/MapIconView.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Gunner : public Arena {
 protected:
  // Turns the enemy half round, towards negative z, where the player is. A test in which it has to
  // turn by itself spawns it directly instead.
  Ref<GameObject> Meet(Vector3 place) {
    return world.Spawn("enemies/gunner/gunner", place, Quaternion::Euler({0, 180, 0}));
  }
};

TEST_F(Gunner, WarnsBeforeItHurts) {
  const auto gunner = Meet({0, 0, 18})->GetComponent<EnemyGunner>();
  float charged = 0;
  // Stops at the first damage, so `charged` holds only the charging before it; 0.45 seconds are
  // about 27 frames.
  for (int frame = 0; frame < 600 && player->HealthFraction() == 1; ++frame) {
    world.Step();
    if (gunner->IsCharging()) charged += 1 / 60.f;
  }
  EXPECT_LT(player->HealthFraction(), 1);
  EXPECT_GE(charged, 0.45f);
}

TEST_F(Gunner, BreathesUntilItSeesSomebody) {
  // A wall between the two, so the gunner stays without a target until the test gives it one.
  Box({0, 3, 9}, {30, 6, 1});
  const auto gunner = Meet({0, 0, 18});
  const auto breath = gunner->GetComponent<AnimatorStateActor>();
  const auto steam = gunner->GetComponentInChildren<ParticleSystem>();
  int breaths = 0;
  for (int frame = 0; frame < 540; ++frame) {
    const float before = steam->emission.rateOverTime;
    world.Step();
    // Counts the moments at which the rate rises from zero, so a breath that lasts many frames
    // counts once. Two must begin in 9 seconds.
    breaths += before == 0 && steam->emission.rateOverTime > 0;
  }
  EXPECT_EQ(breaths, 2);
  while (!breath->IsEmitting()) world.Step();
  world.Run(0.5f);
  // Given half a second into a breath, so the breath has to break off at the next step and not run
  // to its end.
  gunner->GetComponent<TargetTracker>()->SetTarget(player->body);
  for (int frame = 0; frame < 300; ++frame) {
    world.Step();
    EXPECT_FALSE(breath->IsEmitting());
  }
  breath->Deactivate();
  while (!breath->IsEmitting()) world.Step();
  world.Run(0.5f);
  EXPECT_TRUE(breath->animator->GetCurrentState().IsName("Open"));
}

TEST_F(Gunner, SeesNobodyBehindAWall) {
  Box({0, 3, 9}, {30, 6, 1});
  const auto tracker = Meet({0, 0, 18})->GetComponent<TargetTracker>();
  world.Run(3);
  EXPECT_FALSE(tracker->HasTarget());
  EXPECT_EQ(player->HealthFraction(), 1);
}

TEST_F(Gunner, MakesTheMusicFightOnlyWhileItDoes) {
  world.Create<AudioStateController>();
  SoundCapture sounds;
  // Goes through all captured states and keeps the last that belongs to the music; it is empty if
  // there was none.
  const auto music = [&] {
    std::string last;
    for (const std::string& state : sounds.States())
      if (state.starts_with("Music/")) last = state;
    return last;
  };
  // The wall hides him, so the fall below is the only thing that hurts him and must not count as a
  // fight.
  Box({0, 3, 5}, {30, 6, 1});
  const auto gunner = Meet({0, 0, 10});
  player->hub->FallImpact.Send(1);
  EXPECT_LT(player->HealthFraction(), 1);
  world.Run(3);
  EXPECT_NE(music(), "Music/Fight") << "he only fell";
  const auto sleeper = gunner->GetComponent<DormancySwitch>();
  // Sleep is tried first and death second, since a killed gunner couldn't be woken for another
  // round.
  for (const bool falls : {false, true}) {
    sleeper->Wake();
    gunner->GetComponent<TargetTracker>()->SetTarget(player->body);
    world.Run(1.5f);
    EXPECT_EQ(music(), "Music/Fight");
    falls ? gunner->GetComponent<DamageableBody>()->Kill() : sleeper->Sleep();
    world.Run(4);
    EXPECT_EQ(music(), "Music/Calm") << falls;
  }
}

TEST_F(Gunner, SeesWhoStandsRightBelowIt) {
  // The box reaches up to y 4, where the gunner stands, one metre behind its front edge at z 6.
  Box({0, 2, 8}, {4, 4, 4});
  const auto tracker = Meet({0, 4, 7})->GetComponent<TargetTracker>();
  world.Run(1.5f);
  EXPECT_TRUE(tracker->HasTarget());
}

/// It sees his chest, but its shots are thicker than its glance.
TEST_F(Gunner, ShootsPastTheEdgeThatHeStandsBehind) {
  // The box covers x 0.05 to 2.05, so its edge is only 5 centimetres beside the straight line
  // between them.
  Box({1.05f, 3, 6}, {2, 6, 0.5f});
  Meet({0, 0, 900});  // or the level ends with the first of them
  for (const char* name : {"enemies/gunner/gunner", "enemies/marksman/marksman"}) {
    player->motor->SetPosition({});  // shots push him
    player->damageHandler->ResetHealth();
    const auto machine = world.Spawn(name, {0, 0, 18}, Quaternion::Euler({0, 180, 0}));
    world.Run(8);
    EXPECT_LT(player->HealthFraction(), 1) << name;
    // Switched off, so that in the second round only the marksman can hurt him.
    machine->SetActive(false);
  }
}

TEST_F(Gunner, HitsTheWallThatItsBarrelReachesThrough) {
  const auto gunner = Meet({0, 0, 18})->GetComponent<EnemyGunner>();
  world.Run(0.5f);
  const float muzzle = gunner->weapon->firePoint->Position().z;
  // The wall spans 0.05 to 0.15 behind the muzzle, so the muzzle is already on his side while the
  // gunner stands on the other.
  Box({0, 3, muzzle + 0.1f}, {30, 6, 0.1f});
  gunner->ForceFire();
  world.Run(6);
  // Proves that a shot was fired; without it, an unhurt player would show nothing.
  EXPECT_GT(gunner->weapon->lastFireTime, 0);
  EXPECT_EQ(player->HealthFraction(), 1);
}

TEST_F(Gunner, AimsFromWhereItHasRisenTo) {
  const auto marksman = world.Spawn("enemies/marksman/marksman", {0, 0, 18});
  const Transform& pivot = *marksman->GetComponent<EnemyGunner>()->pivot->transform;
  const float folded = pivot.Position().y;
  // Lifts the part by hand; the pivot must rise by the same 0.7, or shots would be aimed from the
  // folded height.
  marksman->GetComponent<TurretDeployRig>()->yawPart->SetLocalPosition({0, 0.7f, 0});
  world.Run(0.1f);
  EXPECT_NEAR(pivot.Position().y, folded + 0.7f, 0.001f);
}

/// Each time that it comes up, not only the first.
TEST_F(Gunner, ChargesFromTheBeginningAfterItHasHidden) {
  const auto mole = world.Spawn("enemies/mole/mole", {0, 0, 12});
  const auto gunner = mole->GetComponent<EnemyGunner>();
  // A charge takes 1 second but it stays up for only 0.5, so no charge can finish. If the halves
  // were added up, it would fire the second time, and lastFireTime wouldn't be 0.
  gunner->chargeTime = 1;
  mole->GetComponent<PopUpHousing>()->activeDuration = 0.5f;
  int charges = 0;
  for (int frame = 0; frame < 900; ++frame) {
    const bool charged = gunner->IsCharging();
    world.Step();
    charges += !charged && gunner->IsCharging();
  }
  EXPECT_GT(charges, 1);
  EXPECT_EQ(gunner->weapon->lastFireTime, 0);
}

TEST_F(Gunner, FoldsUpAgainFromWhereItIs) {
  const auto marksman = world.Spawn("enemies/marksman/marksman", {0, 0, 18});
  const auto tracker = marksman->GetComponent<TargetTracker>();
  const auto barrel =
      marksman->GetComponent<TurretDeployRig>()->animation->transform->Find("Barrel");
  // With no sight range it finds nobody by itself, and the target changes only as the loop says.
  tracker->sightRange = 0;
  float leap = 0;
  for (int frame = 0; frame < 120; ++frame) {  // he comes and goes
    const float last = barrel->LocalPosition().z;
    // Changes every 12 frames, or 0.2 seconds: frames 0 to 11 set the target, 12 to 23 clear it,
    // and frame 30 sets it again.
    frame / 12 % 2 ? tracker->ClearTarget() : tracker->SetTarget(player->body);
    world.Step();
    leap = std::max(leap, std::abs(barrel->LocalPosition().z - last));
  }
  // The barrel must move, but never so far in one frame that it jumps to the start of the other
  // animation.
  EXPECT_GT(leap, 0.05f);
  EXPECT_LT(leap, 0.15f);
}

TEST_F(Gunner, FallsToThePlayersShotsAndEndsTheLevel) {
  const auto gunner = Meet({0, 0, 12});
  for (int shot = 0; shot < 20 && gunner; ++shot) {
    Aim(gunner->GetComponent<StunnableBody>()->GetAimTransform()->Position());
    Fire(0.4f);
  }
  EXPECT_FALSE(gunner);
  EXPECT_TRUE(level->levelCleared);
}

TEST_F(Gunner, TurnsToWhomItSeesBeforeItFires) {
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 18})->GetComponent<EnemyGunner>();
  int frames = 0;
  do world.Step();
  while (gunner->weapon->lastFireTime <= 0 && ++frames < 300);
  EXPECT_LT(gunner->muzzle->Forward().z, -0.95f);
  EXPECT_LT(frames, 110);
}

TEST_F(Gunner, StandsStillWhileItIsStunned) {
  const auto gunner = Meet({0, 0, 18});
  world.Run(0.5f);
  ASSERT_TRUE(gunner->GetComponent<TargetTracker>()->HasTarget());
  gunner->GetComponent<StunnableBody>()->StunFor(3);
  // Ends just before the 3 seconds of the stun are over. It had a target beforehand, so only the
  // stun keeps it from firing.
  world.Run(2.9f);
  EXPECT_EQ(player->HealthFraction(), 1);
  world.Run(3);
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Gunner, LosesItsPlatesOneByOne) {
  world.Create<SaveManager>();
  const auto gunner = Meet({0, 0, 18});
  const auto& plates = gunner->GetComponent<PlateLoss>()->plates;
  const auto body = gunner->GetComponent<DamageableBody>();
  world.Step();
  for (const auto& [health, left] : {std::pair(0.9f, 4), {0.7f, 3}, {0.5f, 2}, {0.1f, 0}}) {
    // Takes just enough to leave the wanted share: with a maximum of 10, the first blow is 1 and
    // the second, from 9 to 7, is 2.
    body->TakeDamage(body->health - body->maxHealth * health);
    world.Step();
    EXPECT_EQ(std::count_if(plates.begin(), plates.end(), [](const auto& it) { return bool(it); }),
              left);
  }
  EXPECT_TRUE(SaveManager::Run().items.empty());  // what it fires with from now on isn't his
}

TEST_F(Gunner, FiresAtOthersOnceItHasLostMostOfItsPlates) {
  const auto astray = Meet({0, 0, 18}), other = Meet({9, 0, 18});
  const auto body = astray->GetComponent<DamageableBody>();
  const auto others = other->GetComponent<DamageableBody>();
  world.Run(0.2f);
  body->TakeDamage(body->maxHealth * 0.7f);
  player->motor->SetPosition({0, 0, -90});  // only they are left
  // Raises both healths, so that neither falls before the targets have been compared.
  body->health = others->maxHealth = others->health = 100;
  const auto tracker = astray->GetComponent<TargetTracker>();
  tracker->forgetTime = 1;
  world.Run(4);
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    EXPECT_EQ(tracker->target, other);  // it doesn't forget him again and again
  }
  EXPECT_LT(others->health, others->maxHealth);
  EXPECT_TRUE(!astray || other->GetComponent<TargetTracker>()->target == astray);
}

TEST_F(Gunner, TurnsBackToHimWhenNobodyElseIsInSight) {
  const auto astray = Meet({0, 0, 18});
  // Stands between the two gunners, at x 5.5 to 6.5, and leaves each of them a free view of the
  // player.
  Box({6, 3, 18}, {1, 6, 12});
  Meet({12, 0, 18});
  world.Run(0.2f);
  astray->GetComponent<DamageableBody>()->TakeDamage(5.6f);
  world.Run(2.5f);
  EXPECT_EQ(astray->GetComponent<TargetTracker>()->target,
            player->body->GetVisualRoot()->gameObject);
  // Whatever he loses from here on must come from the gunner's turning back to him.
  player->damageHandler->ResetHealth();
  world.Run(4);
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Gunner, IsSeenOnTheMapToBeAfterSomebody) {
  world.Create<ActorTuning>()->alertColor = Color::Red;
  const auto sign = Meet({0, 0, 18})->GetComponent<MapIconView>()->GetIconObject();
  // Lets 0.1 seconds pass before it reads, so the sign has time to take on a change made just
  // before the call.
  const auto color = [&] {
    world.Run(0.1f);
    MaterialPropertyBlock block;
    sign->GetComponent<Renderer>()->GetPropertyBlock(block);
    return block.GetColor("color");
  };
  EXPECT_EQ(color(), Color::Red);
  level->gameplayActive = false;
  EXPECT_EQ(color(), Color::White);
}

TEST_F(Gunner, HidesBehindShieldsThatHoldByTurns) {
  const auto bearer =
      world.Spawn("enemies/bearer/bearer", {0, 0, 12}, Quaternion::Euler({0, 180, 0}));
  world.Run(1);
  const auto& shields = bearer->GetComponent<ShieldedActor>()->Shields();
  ASSERT_EQ(shields.size(), 4u);
  for (const bool firstHold : {true, false}) {
    for (std::size_t i = 0; i < 4; ++i) {
      const auto body = shields[i]->GetComponent<DamageableBody>();
      const float before = body->health;
      body->TakeDamage(1.f);
      // Health that stays equal means the shield holds. In the first round that is true of 0 and 1
      // only, and 3.5 seconds later of 2 and 3 only.
      EXPECT_EQ(body->health == before, (i < 2) == firstHold) << i;
    }
    world.Run(3.5f);
  }
}

TEST_F(Gunner, LendsAShieldNoLookUnlessItSaysSo) {
  const auto shield = world.Spawn("enemies/bearer/shield", {0, 2, 30});
  shield->GetComponent<ShieldSwitch>()->owner = world.Create<ShieldedActor>({0, 2, 31});
  world.Run(8);
  for (const auto& part : shield->GetComponentsInChildren<MeshRenderer>())
    EXPECT_TRUE(part->sharedMaterial()) << part->Name();
}

/// Three against one who runs and shoots.
struct Fight : Gunner {
  // The framework's base class demands a body. Fight is made directly and not run as a test, so it
  // stays empty, and no SetUp is called for it either.
  void TestBody() override {}
  Vector3 End() {
    for (const float x : {-8.f, 0.f, 8.f}) Meet({x, 0, 20});
    for (int turn = 0; turn < 8; ++turn) {
      Hold("MoveX", 0.3f);
      Aim({0, 1.2f, 20});
      Fire(0.4f);
    }
    // Adds the health to the height so that one vector carries both: 0.75 of his health at height
    // 0 gives y 0.75.
    return Position() + Vector3(0, player->HealthFraction(), 0);
  }
};

TEST(GunnerFight, EndsTheSameFromTheSameInputs) {
  // The first fight is a temporary and is gone with its world at the end of this line, before the
  // second begins. The comparison allows no tolerance, so any difference in the steps shows.
  const Vector3 first = Fight().End();
  EXPECT_TRUE(ExactlyEqual()(Fight().End(), first));
}

}  // namespace
}  // namespace halvorn
