#include <algorithm>
#include <set>

#include "engine/audio/SoundEngine.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Graphic.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/enemies/aiming/PidRotationDriver.h"
#include "halvorn/enemies/flying/FlyingAgent.h"
#include "halvorn/enemies/great/EnemyArena.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/ball/GravityToggleEnemy.h"
#include "halvorn/enemies/great/ball/RotationHoldPulse.h"
#include "halvorn/enemies/great/kettle/AnimatedSteeringEnemy.h"
#include "halvorn/enemies/great/kettle/SentryHead.h"
#include "halvorn/enemies/turrets/EnemyGunner.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/util/LayerRules.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "tests/halvorn/enemies/GreatFight.h"

namespace halvorn {
namespace {

/// One of them in its hall, and somebody who doesn't die.
template <class Machine>
struct Duel : Arena {
  Ref<GameObject> hall;
  Ref<Machine> machine;

  Duel(const char* hallPrefab, const char* item) : hall(world.Spawn(hallPrefab, {0, 28, 0})) {
    player->motor->SetPosition({0, 0.2f, -18});
    machine = world.Spawn(item)->template GetComponentInChildren<Machine>();
    machine->targets = {hall->GetComponentInChildren<EnemyTarget>()};
    Fight(0.1f);
  }
  void Fight(float seconds) {
    for (float now = 0; now < seconds; now += 1 / 50.f) {
      player->damageHandler->ResetHealth();
      world.Step(1 / 50.f);
    }
  }
  void Begin(std::string_view name) { BeginPart(*machine, name); }
  int OpenBodies() {
    int open = 0;
    for (const auto& body : machine->bodies) open += body && body->IsIntact() && !body->IsBroken();
    return open;
  }
};

struct SleepingKettle : Duel<AnimatedSteeringEnemy> {
  SleepingKettle() : Duel("great/kettle/hall", "great/kettle/kettle") {}
};

struct Kettle : SleepingKettle {
  Kettle() {
    machine->Announce();
    Fight(3);
  }
};

/// Whoever leaves the mark when it stops is safe.
TEST_F(Kettle, ComesDownWhereItsMarkStoodStill) {
  Begin("Gasp");  // or it would still be in the air from its first leap
  Fight(3);
  const float ground = machine->transform->Position().y;
  Begin("Lunge");
  Fight(0.15f);
  EXPECT_LT(machine->transform->Position().y, ground);  // it ducks
  Fight(2);
  EXPECT_GT(machine->transform->Position().y, ground + 14);
  const auto mark = Object::FindObjectOfType<GroundStrike>();
  while (machine->CurrentPart()->Name() == "Lunge") Fight(0.02f);
  const Vector3 place = mark->transform->Position();
  player->motor->SetPosition({0, 0.2f, 18});
  Fight(0.5f);
  EXPECT_FALSE(mark->HasStruck());
  Fight(1);
  EXPECT_TRUE(mark->HasStruck());
  EXPECT_LT(Vector3::Distance(mark->transform->Position(), place), 1);
  EXPECT_NEAR(machine->transform->Position().y, ground, 1.5f);
}

TEST_F(Kettle, LosesItsLidBesideItThoughItLeapsAtOnce) {
  Begin("Gasp");  // on the ground
  Fight(3);
  machine->bodies[0]->TakeDamage(machine->health * 0.35f);  // counts twice
  const auto lid = machine->phaseTwoModel->transform;
  for (int i = 0; i < 60; ++i) {
    Fight(0.02f);
    const Vector3 way = machine->transform->InverseTransformPoint(lid->Position());
    constexpr float kWide = 12.5f, kHigh = 4;  // metres from its middle, with half of the lid
    ASSERT_TRUE(way.y > kHigh || SpatialMath::Flatten(way).Magnitude() > kWide) << i;
  }
}

/// One has heard it come, and left its mark for nothing if it turned round in the air.
TEST_F(Kettle, LandsBeforeItAnswersOrLeapsAgain) {
  const auto height = [&] { return machine->transform->Position().y; };
  const auto lands = [&] {
    const auto marks = Object::FindObjectsOfType<GroundStrike>();
    const auto mark = *std::ranges::find(marks, false, &GroundStrike::HasStruck);
    const float highest = height() + 0.5f;
    for (int frame = 0; frame < 60 && !mark->HasStruck() && height() < highest; ++frame)
      Fight(0.02f);
    return mark->HasStruck();
  };
  Begin("Gasp");  // it comes down from its first leap
  Fight(0.3f);
  machine->bodies.front()->TakeDamage(22);
  EXPECT_TRUE(lands());
  EXPECT_EQ(machine->CurrentPart()->Name(), "Hop");
  const float ground = height();
  Fight(1);
  Begin("Lunge");
  EXPECT_TRUE(lands());
  Fight(1.3f);
  EXPECT_GT(height(), ground + 10);
}

TEST_F(Kettle, WalksThroughNoneOfItsGuards) {
  Begin("Gasp");  // it comes down from its first leap
  Fight(3);
  for (const auto& spot : hall->GetComponentsInChildren<ActorSpawnPoint>()) {
    const Vector3 guard = spot->transform->Position();
    player->motor->SetPosition(Vector3(guard.x, 8, guard.z) * 2);
    Begin("Stalk");
    for (int frame = 0; frame < 250; ++frame) {
      Fight(0.02f);
      ASSERT_FALSE(Physics::CheckSphere(guard, 0.9f, kVictimLayers)) << guard.x << ", " << guard.z;
    }
  }
}

/// It braked over the ground and sank onto it; and in mid-air, if it was beaten there.
TEST_F(Kettle, ComesDownLikeAStone) {
  for (const bool isBeaten : {false, true}) {
    Begin("Gasp");  // it comes down from the leap before
    Fight(2);
    Begin("Lunge");
    Fight(2.3f);
    Begin("Gasp");
    Fight(0.7f);
    if (isBeaten) machine->Die();
    const auto marks = Object::FindObjectsOfType<GroundStrike>();
    const auto mark = *std::ranges::find(marks, false, &GroundStrike::HasStruck);
    float height = machine->transform->Position().y, slowest = Mathf::kInfinity;
    for (Fight(0.02f); !mark->HasStruck(); Fight(0.02f)) {
      const float before = std::exchange(height, machine->transform->Position().y);
      slowest = std::min(slowest, (before - height) / 0.02f);  // metres a second
    }
    EXPECT_GT(slowest, 15) << isBeaten;
  }
}

/// It leaps through whoever stands on it. In there nothing hurts him, and he finds no way out.
TEST_F(Kettle, KeepsNobodyInItsDrum) {
  const auto place = [&] {
    return machine->transform->InverseTransformPoint(player->transform->Position());
  };
  Begin("Follow");
  player->motor->SetPosition(machine->transform->TransformPoint({0, -0.8f, 5}));
  Fight(0.5f);
  EXPECT_TRUE(place().y > 3 || std::hypot(place().x, place().z) > 9) << place().y;
}

/// Faster than he would give way by himself: he flew up at it, and sat in its drum.
TEST_F(Kettle, TakesWhoeverIsInTheAirDownWithIt) {
  for (const float aside : {3.5f, 7.2f}) {
    Begin("Gasp");  // it comes down from the leap before
    Fight(2);
    Begin("Lunge");
    Fight(2.3f);
    Begin("Gasp");
    while (machine->transform->Position().y > 11) Fight(0.02f);
    player->motor->SetPosition(machine->transform->TransformPoint({0, -5, aside}));
    player->motor->Stop();
    Fight(0.3f);
    EXPECT_LT(Position().y, 4) << aside;
  }
}

/// Whoever cuts at a hatch stands on the rim below it, with its shoulder over his head.
TEST_F(Kettle, LeavesHimBeforeItsHatches) {
  const auto place = [&] {
    return machine->transform->InverseTransformPoint(player->transform->Position());
  };
  Begin("Follow");
  player->motor->SetPosition(machine->transform->TransformPoint({3, -0.85f, 9.1f}));
  Fight(0.5f);
  EXPECT_LT(place().y, 2);
}

/// Else it would hang there for as long as it burns.
TEST_F(Kettle, FallsOntoItsLegsIfItIsBeatenInTheAir) {
  const auto height = [&] { return machine->transform->Position().y; };
  Begin("Gasp");  // or it would still be in the air from its first leap
  Fight(3);
  const float ground = height();
  Begin("Lunge");
  Fight(2.3f);
  ASSERT_GT(height(), ground + 10);
  machine->Die();
  Fight(2);
  EXPECT_NEAR(height(), ground, 0.3f);
  EXPECT_NEAR(machine->legs[0]->LocalPosition().y, 0, 0.3f);
}

/// It whistled as if it still leapt at him.
TEST_F(Kettle, IsNotHeardToComeDownOnceItIsBeaten) {
  world.Create<SoundEventManager>();
  SoundEngine::LoadBank("great/great");
  Begin("Gasp");
  Fight(3);
  Begin("Lunge");
  Fight(2.3f);
  machine->Die();
  Fight(0.3f);
  EXPECT_TRUE(SoundEngine::IsPlaying("Kettle_Dies"));
  EXPECT_FALSE(SoundEngine::IsPlaying("Kettle_Charges"));
}

/// Each opening tells it what players can do, and only so much can be done to it before it boils.
TEST_F(Kettle, AnswersWhoeverHurtsItInItsFirstPhase) {
  constexpr float kGood = 22;  // hit points that somebody takes from it while it is open
  std::vector<std::string> answers;
  for (int opening = 0; opening < 3; ++opening) {
    Begin("Gasp");
    Fight(1);
    machine->bodies.front()->TakeDamage(kGood);
    Fight(0.1f);
    answers.push_back(machine->CurrentPart()->Name());
  }
  EXPECT_EQ(answers, (std::vector<std::string>{"Hop", "Spin", "Hop"}));
}

/// They had flown through its hatch on their way out, and did so again on their way back.
TEST_F(Kettle, IsHurtByItsShotsThatAreSentBack) {
  Begin("Gasp");  // it comes down from its first leap
  Fight(3);
  CheatCommands::infiniteAmmo = true;
  player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/peacock"));
  Aim(machine->transform->Position());
  const float before = machine->CurrentHealth();
  Begin("Glare");
  InputEvents::SetAction("Fire1");
  Fight(5);
  EXPECT_LT(machine->CurrentHealth(), before - 3);
}

TEST_F(Kettle, RestsAfterAStunAsItDidBefore) {
  const auto body = machine->GetComponent<StunnableBody>();
  const auto gunner = machine->GetComponent<EnemyGunner>();
  Begin("Hop");  // after which it rests for a second
  Begin("Follow");
  body->KnockDown(0.1f);
  Fight(0.3f);
  EXPECT_FALSE(body->isStunned || gunner->enabled());
  body->KnockDown(1.5f);
  Fight(1);
  EXPECT_TRUE(gunner->enabled()) << "or a row of them would keep it from ever firing";
  body->damageBody->Kill();
  Fight(0.7f);
  EXPECT_FALSE(body->isStunned || gunner->enabled()) << "it is beaten";
}

/// As far in each frame, whatever the steps are in which it moves.
TEST_F(Kettle, IsSeenToSpinEvenly) {
  Begin("Spin");
  Fight(1.5f);
  const auto part = machine->GetComponentInChildren<MeshRenderer>();
  const auto ahead = [&] { return part->DrawnMatrix().MultiplyVector(Vector3::Forward); };
  Vector3 before = ahead();
  float least = 360, most = 0;
  for (int frame = 0; frame < 30; ++frame) {
    world.Step(1 / 60.f);
    const Vector3 now = ahead();
    const float turn = Vector3::SignedAngle(before, now, Vector3::Up);
    least = std::min(least, turn);
    most = std::max(most, turn);
    before = now;
  }
  EXPECT_GT(least, 0.8f);  // degrees
  EXPECT_LT(most, 1.5f * least);
}

/// Its neck moves in frames, and its head in steps on that.
TEST_F(SleepingKettle, IsSeenToRaiseAndTurnItsHeadEvenly) {
  const auto look = [&] {  // some metres before its face
    return machine->head->colourRenderer->DrawnMatrix().MultiplyPoint3x4({0, 0, 4});
  };
  machine->Announce();
  const Vector3 start = look();
  Vector3 place = start, step;
  float jerk = 0;  // metres from where it would be, had it gone straight on
  for (int frame = 0; frame < 120; ++frame) {
    world.Step(1 / 60.f);
    const Vector3 next = look() - place;
    jerk = std::max(jerk, Vector3::Distance(next, step));
    step = next;
    place += next;
  }
  EXPECT_GT(Vector3::Distance(start, place), 4);
  EXPECT_LT(jerk, 0.15f);
}

/// High above him it can't look down any further.
TEST_F(Kettle, IsSeenToHoldItsHeadStillWhereItStops) {
  const auto look = [&] {
    return machine->head->colourRenderer->DrawnMatrix().MultiplyVector(Vector3::Forward);
  };
  Begin("Lunge");
  Fight(1.6f);
  Vector3 before = look();
  float most = 0;  // degrees in a frame
  for (int frame = 0; frame < 50; ++frame) {
    world.Step(1 / 144.f);
    const Vector3 now = look();
    most = std::max(most, Vector3::Angle(before, now));
    before = now;
  }
  EXPECT_LT(most, 0.5f);
}

TEST_F(Kettle, SetsDownTheLegsOnWhichItWalkedAsItBeginsToSpin) {
  const auto lift = [&] {
    return machine->legs[0]->LocalPosition().y - machine->legs[1]->LocalPosition().y;
  };
  Begin("Follow");
  for (int frame = 0; frame < 500 && lift() < 0.7f; ++frame) Fight(0.02f);
  const float before = lift();
  ASSERT_GT(before, 0.7f);
  Begin("Spin");
  Fight(0.02f);
  EXPECT_NEAR(lift(), before, 0.2f);
}

/// They are seen in frames, and trembled where they moved in steps.
TEST_F(Kettle, LiftsItsLegsEvenlyAsItSpins) {
  Begin("Spin");
  Fight(1.5f);
  const auto leg = machine->legs[0]->GetComponent<MeshRenderer>();
  const auto height = [&] { return leg->DrawnMatrix().MultiplyPoint3x4({}).y; };
  float place = height(), step = 0, jerk = 0;  // metres
  for (int frame = 0; frame < 100; ++frame) {
    world.Step(1 / 60.f);
    const float next = height() - place;
    if (frame > 0) jerk = std::max(jerk, std::abs(next - step));
    step = next;
    place += next;
  }
  EXPECT_LT(jerk, 0.03f);
}

TEST_F(Kettle, CrushesTheWallOnWhichItComesDown) {
  const auto& walls = hall->GetComponentInChildren<EnemyArena>()->walls;
  const auto sunk = [&] {
    return std::ranges::count_if(walls, [](const auto& wall) { return wall->atB; });
  };
  Begin("Gasp");  // or it would still be in the air from its first leap
  Fight(3);
  const auto before = sunk();
  player->motor->SetPosition({16, 0.2f, 16});
  Begin("Lunge");
  Fight(7);
  EXPECT_EQ(sunk(), before + 1);
}

/// It would come down over him, and he would leap out of its drum, onto its lid.
TEST_F(Kettle, KnocksWhoeverStandsOnAWallOffIt) {
  Begin("Gasp");
  Fight(3);
  player->motor->SetPosition({8, 3.4f, 17.5f});
  Fight(0.2f);
  ASSERT_GT(Position().y, 3) << "there is a wall";
  Begin("Lunge");
  float highest = 0;
  for (int step = 0; step < 350; ++step) {
    Fight(0.02f);
    highest = std::max(highest, Position().y);
  }
  EXPECT_LT(highest, 4);
  EXPECT_LT(Position().y, 1);
}

/// On the mark and where the hoop comes by; but whoever has just run off the mark can't jump yet.
/// And nobody once it has fallen.
TEST_F(Kettle, HurtsWhomItsStampReaches) {
  const auto lost = [&](float distance) {
    PlayerDamageHandler& health = *player->damageHandler;
    health.ResetHealth();
    const float before = health.health;
    const Vector3 place = player->transform->Position() + Vector3::Right * distance;
    GroundStrike::Place(machine->stampPrefab, place, machine->GetComponent<StunnableBody>())
        ->Strike();
    world.Run(0.8f);
    return before - health.health;
  };
  for (const float distance : {3, 10}) EXPECT_GT(lost(distance), 0) << distance;
  EXPECT_EQ(lost(7.5f), 0);
  machine->Die();
  for (const float distance : {3, 10}) EXPECT_EQ(lost(distance), 0) << distance;
}

TEST_F(Kettle, HurtsNobodyWhoComesNearerOnceItsHoopIsGone) {
  const Vector3 far = Position(), near = far + Vector3::Right * 20;
  const auto strike = GroundStrike::Place(machine->stampPrefab, far + Vector3::Right * 31, {});
  const float before = player->damageHandler->health;
  strike->Strike();
  while (strike->hoop->gameObject->activeSelf()) {
    player->motor->SetPosition(far);
    world.Step();
  }
  player->motor->SetPosition(near);
  world.Run(0.2f);
  EXPECT_TRUE(strike);
  EXPECT_EQ(player->damageHandler->health, before);
}

/// Up there he would else be safe from it all fight long. He sees it come over the ground to him.
TEST_F(Kettle, ThrowsHoopsUpTheSlope) {
  float seen = 0;  // metres that it stands out of the ground
  const auto lost = [&](float height) {
    PlayerDamageHandler& health = *player->damageHandler;
    health.ResetHealth();
    const float before = health.health;
    const Vector3 place{0, 4 + height, -39};  // 11 m up a slope of 20 degrees
    const auto strike = GroundStrike::Place(machine->stampPrefab, {0, 0, -16}, {});
    strike->Strike();
    for (int frame = 0; frame < 120; ++frame) {
      const bool wasHurt = health.health < before;
      player->motor->SetPosition(place);
      world.Step();
      if (wasHurt || health.health == before) continue;
      for (const Vector3 vertex : strike->hoop->GetComponent<MeshRenderer>()->mesh()->vertices) {
        const Vector3 way = strike->hoop->TransformPoint(vertex) - Position();
        if (std::hypot(way.x, way.z) < 1) seen = std::max(seen, way.y);
      }
    }
    return before - health.health;
  };
  EXPECT_GT(lost(0.1f), 0);
  EXPECT_NEAR(seen, 0.4f, 0.4f);
  EXPECT_EQ(lost(1.2f), 0) << "he jumps";
}

TEST_F(Kettle, MarksWhereItWillStrikeOnASlopeToo) {
  const auto strike = GroundStrike::Place(machine->stampPrefab, {0, 4, -30}, {});
  world.Step();
  strike->MoveTo({0, 6, -39});
  world.Run(0.5f);
  ASSERT_FALSE(strike->HasStruck());
  for (const Vector3 vertex : strike->mark->GetComponent<MeshRenderer>()->mesh()->vertices) {
    const Vector3 place = strike->mark->TransformPoint(vertex);
    const RaycastHit floor =
        Physics::Raycast(place + Vector3::Up * 3, Vector3::Down, 6, 1 << Layer::Solid);
    ASSERT_NEAR(place.y - floor.point.y, 0.1f, 0.15f);
  }
}

TEST_F(Kettle, StrikesWhoeverStandsOnTheMarkOnASlope) {
  machine->gameObject->SetActive(false);
  const auto isHurt = [&](Vector3 place) {
    world.Run(3);  // whoever has just been hurt is safe
    player->damageHandler->ResetHealth();
    player->motor->SetPosition(place);
    const float before = player->damageHandler->health;
    const auto strike = GroundStrike::Place(machine->stampPrefab, {0, 5, -40}, {});
    strike->hoopReach = 0;
    strike->Strike();
    return player->damageHandler->health < before;
  };
  EXPECT_TRUE(isHurt({0, 2.3f, -34.5f})) << "below its middle";
  EXPECT_TRUE(isHurt({0, 6.3f, -45.5f})) << "above it";
  EXPECT_FALSE(isHurt({0, 1.6f, -32})) << "beside it";
}

TEST_F(Kettle, IsMarkedBehindHisBack) {
  world.Spawn("hud/hud");
  player->SetupForMode(true, true);
  Aim({0, 1.7f, -50});
  Fight(1);
  const auto marks =
      OffscreenIndicatorManager::Instance()->GetComponentsInChildren<IndicatorElement>();
  const auto mark = std::ranges::find_if(
      marks, [](const auto& each) { return each->Name() == "Mark of Kettle"; });
  ASSERT_NE(mark, marks.end());
  EXPECT_TRUE((*mark)->icon->sprite);
}

TEST_F(SleepingKettle, IsMarkedAsleepForWhoeverHasToFindIt) {
  world.Spawn("hud/hud");
  player->SetupForMode(true, true);
  Aim({0, 1.7f, -50});
  world.Run(1);
  ASSERT_FALSE(machine->IsHalted());
  const auto marks =
      OffscreenIndicatorManager::Instance()->GetComponentsInChildren<IndicatorElement>();
  EXPECT_EQ(std::ranges::count(marks, "Mark of Kettle", &IndicatorElement::Name), 1);
}

TEST_F(Kettle, IsHurtThroughWhatItsPhaseOpens) {
  const auto& frames = machine->indicatorBody->renderers;
  const float full = machine->health;
  EXPECT_EQ(OpenBodies(), 0);
  EXPECT_FALSE(machine->mainBody->IsIntact());
  Begin("Gasp");
  EXPECT_EQ(OpenBodies(), 6);
  EXPECT_EQ(frames.size(), 7) << "one round the flame below";
  machine->bodies[0]->TakeDamage(10);
  EXPECT_FLOAT_EQ(machine->health, full - 10 * machine->phaseOneDamageFactor);
  Begin("Follow");
  EXPECT_EQ(OpenBodies(), 2) << "one at each side";
  EXPECT_EQ(frames.size(), 2);

  Begin("Gasp");
  machine->bodies[0]->TakeDamage(machine->health * 0.35f);  // counts twice
  EXPECT_FALSE(machine->coverObject);
  EXPECT_TRUE(machine->mainBody->IsIntact());
  Fight(1);
  EXPECT_EQ(OpenBodies(), 0);
  Fight(1);
  EXPECT_EQ(OpenBodies(), 3);
  EXPECT_EQ(frames.size(), 4);
  const float left = machine->health;
  machine->mainBody->TakeDamage(10);
  EXPECT_FLOAT_EQ(machine->health, left - 10 * machine->phaseTwoDamageFactor);

  machine->mainBody->TakeDamage(1000);
  EXPECT_TRUE(machine->coreObject->gameObject->activeSelf());
  EXPECT_FALSE(machine->IsDead());
  machine->coreObject->Kill();
  EXPECT_TRUE(machine->IsDead());
}

/// Or nobody could ever beat it.
TEST_F(Kettle, OpensItsCoreHoweverMuchThatTakes) {
  DamageableBody& core = *machine->coreObject;
  core.health = core.maxHealth = machine->health;
  Begin("Gasp");
  machine->bodies[0]->TakeDamage(machine->health);
  Begin("Stalk");
  Fight(1);
  ASSERT_FALSE(core.IsIntact());
  for (int second = 0; second < 30 && !core.IsIntact(); ++second) Fight(1);
  EXPECT_TRUE(core.IsIntact());
}

/// Nine metres of white would come and go before his eyes.
TEST_F(Kettle, DrawsThePlateUnderItsFireUpAndDown) {
  const GameObject& plate = *machine->coverObject;
  Begin("Gasp");
  Fight(0.1f);
  EXPECT_TRUE(plate.activeSelf());
  Fight(0.3f);
  EXPECT_FALSE(plate.activeSelf());
  Begin("Follow");
  Fight(0.1f);
  EXPECT_GT(plate.transform->LocalPosition().y, 0.2f);
  Fight(0.3f);
  EXPECT_EQ(plate.transform->LocalPosition().y, 0);
}

TEST_F(Kettle, FiresOnlyAtWhomItsHeadHasFound) {
  const auto gun = machine->weapons[0];
  Begin("Glare");
  Fight(0.1f);
  EXPECT_TRUE(gun->enabled());
  Begin("Spin");
  Fight(0.1f);
  EXPECT_FALSE(machine->head->IsLockedOn());
  EXPECT_FALSE(gun->enabled());
}

TEST_F(Kettle, LosesWhoeverHidesBehindAWall) {
  Begin("Follow");
  for (int i = 0; i < 50 && !machine->head->IsLockedOn(); ++i) Fight(0.1f);
  ASSERT_TRUE(machine->head->IsLockedOn());
  const Vector3 half = (Position() + machine->head->transform->Position()) / 2;
  Box(half, {60, 60, 1});
  Fight(0.1f);
  EXPECT_FALSE(machine->head->IsLockedOn());
}

struct Ball : Duel<GravityToggleEnemy> {
  Ball() : Duel("great/ball/hall", "great/ball/ball") {}
};

/// Whoever it ran past would take it for one that he has to jump.
TEST_F(Ball, ShowsNoHoopWhereItsWeightHurtsNobody) {
  const auto strike = world.Spawn("great/ball/comes-down")->GetComponent<GroundStrike>();
  strike->Strike();
  world.Run(0.4f);
  const float seen = strike->hoop->GetComponent<MeshRenderer>()->DrawnBounds().Size().x;
  EXPECT_NEAR(seen, strike->width, 0.6f);
}

TEST_F(Ball, DropsAndThenFliesWithOneEyeOpen) {
  const float asleep = machine->transform->Position().y;
  Fight(1);
  EXPECT_EQ(machine->transform->Position().y, asleep);
  machine->Announce();
  Fight(2.8f);
  EXPECT_LT(machine->transform->Position().y, asleep - 8);
  EXPECT_EQ(OpenBodies(), 0);
  Fight(5);
  EXPECT_GT(machine->transform->Position().y, machine->target->floorMarker->Position().y - 2);
  for (std::size_t left = 11; left > 0; --left) {
    ASSERT_EQ(OpenBodies(), 1);
    for (const auto& eye : machine->bodies)
      if (eye && eye->IsIntact() && !eye->IsBroken()) {
        eye->Kill();
        break;
      }
    Fight(0.1f);
    EXPECT_EQ(machine->armourBodies.size(), left);
  }
  EXPECT_FALSE(machine->IsDead());
}

TEST_F(Ball, DoesNotFlyAsItRollsOutOfAStun) {
  const auto agent = machine->GetComponent<FlyingAgent>();
  machine->Announce();
  Fight(6);
  machine->GetComponent<StunnableBody>()->StunFor(3);
  Begin("Roll");
  Fight(3.2f);
  EXPECT_FALSE(agent->enabled());
  Begin("Sweep");
  Fight(0.1f);
  EXPECT_TRUE(agent->enabled());
}

/// They slide in frames, and the rest of it moves in steps.
TEST_F(Ball, IsSeenToOpenItsEyesEvenly) {
  machine->Announce();
  Fight(6);
  Ref<MeshRenderer> lid;  // the first one stays open
  for (const auto& part : machine->GetComponentsInChildren<MeshRenderer>())
    if (part->gameObject->Name() == "Lid") lid = part;
  ASSERT_TRUE(lid);
  Begin("Fan");
  std::vector<Vector3> places;
  for (int frame = 0; frame < 150; ++frame) {
    player->damageHandler->ResetHealth();
    world.Step(1 / 60.f);
    places.push_back(lid->DrawnMatrix().Position());
  }
  const auto way = [&](std::size_t at) { return places[at] - places[at - 1]; };
  float leap = 0;  // metres in a frame that neither the one before nor the next one shares
  for (std::size_t at = 2; at + 1 < places.size(); ++at)
    leap = std::max(leap, std::min(Vector3::Distance(way(at), way(at - 1)),
                                   Vector3::Distance(way(at), way(at + 1))));
  EXPECT_LT(leap, 0.05f);
}

/// Whoever goes aside while it spins is safe, and a half disc stops it.
TEST_F(Ball, ComesDownAndRollsPastWhoStepsAside) {
  machine->Announce();
  Fight(5);
  const float above = machine->transform->Position().y;
  Begin("Roll");
  Fight(2.5f);
  EXPECT_LT(machine->transform->Position().y, above - 3);
  float lost = 0;
  for (float now = 0; now < 12; now += 1 / 50.f) {
    const Vector3 way = machine->transform->Position();
    player->motor->SetPosition({-way.x, 0.2f, way.z > 0 ? -24.f : 24.f});  // always the far end
    Fight(1 / 50.f);
    lost += 1 - player->HealthFraction();
    EXPECT_LT(std::hypot(way.x, way.z), 55);
  }
  EXPECT_EQ(lost, 0);
  Fight(6);
  EXPECT_NEAR(machine->transform->Position().y, above, 6);
}

/// Its muzzle was turned back in each frame, and from there to him in each step.
TEST(BallsAim, IsNoBetterInLongFrames) {
  struct Volley : Ball {
    void TestBody() override {}
    std::vector<Vector3> Ways(float rate) {
      std::vector<Vector3> ways;
      machine->Announce();
      Fight(6);
      Begin("Volley");
      InputEvents::SetAction("MoveX");
      for (float now = 0; now < 2.5f; now += 1 / rate) {
        world.Step(1 / rate);
        for (const auto& shot : Object::FindObjectsOfType<Projectile>())
          if (std::ranges::find(ways, shot->LaunchVelocity()) == ways.end())
            ways.push_back(shot->LaunchVelocity());
      }
      return ways;
    }
  };
  const auto usual = Volley().Ways(60), slow = Volley().Ways(20);
  ASSERT_EQ(usual.size(), 5u);
  ASSERT_EQ(slow.size(), 5u);
  for (int i = 0; i < 5; ++i) EXPECT_LT(Vector3::Angle(usual[i], slow[i]), 0.7f) << i;
}

/// It hung still in the air from one step to the next.
TEST_F(Ball, BrakesBeforeItComesDown) {
  constexpr float kSpeed = 5;  // metres a second
  const auto body = machine->GetComponent<Rigidbody>();
  machine->Announce();
  Fight(5);
  Begin("Roll");
  for (float now = 0; now < 3 && !body->IsKinematic(); now += 0.02f) {
    body->SetVelocity({kSpeed, 0, 0});
    Fight(0.02f);
  }
  ASSERT_TRUE(body->IsKinematic());
  float speed = kSpeed, hardest = 0;
  for (float now = 0; now < 0.9f; now += 0.02f) {
    const Vector3 place = body->Position();
    Fight(0.02f);
    const float before = std::exchange(speed, Vector3::Distance(body->Position(), place) / 0.02f);
    hardest = std::max(hardest, before - speed);
  }
  EXPECT_LT(speed, 0.1f);
  EXPECT_LT(hardest, 1);
}

/// Its attack has a voice of its own.
TEST_F(Ball, IsNotHeardToChargeOnceItIsBeaten) {
  world.Create<SoundEventManager>();
  SoundEngine::LoadBank("great/great");
  machine->Announce();
  Fight(5);
  Begin("Roll");
  const auto charges = [] { return SoundEngine::IsPlaying("Ball_Charges"); };
  for (int frame = 0; frame < 300 && !charges(); ++frame) Fight(0.02f);
  ASSERT_TRUE(charges());
  machine->Die();
  Fight(0.3f);
  EXPECT_FALSE(charges());
}

/// At full speed it stood still within a step, though nothing was in its way.
TEST_F(Ball, RollsOutWhereNothingStopsIt) {
  machine->Announce();
  Fight(5);
  Begin("Roll");
  Fight(2.7f);  // until it is down
  Vector3 place(0, machine->transform->Position().y, -6);
  machine->GetComponent<Rigidbody>()->SetPosition(place);  // with no half disc before it
  float speed = 0, fastest = 0, hardest = 0;               // metres a second, and less than before
  for (float now = 0; now < 5; now += 0.02f) {
    player->motor->SetPosition({0, 4.6f, -40});
    Fight(0.02f);
    const Vector3 way =
        machine->transform->Position() - std::exchange(place, machine->transform->Position());
    const float before = std::exchange(speed, SpatialMath::Flatten(way).Magnitude() / 0.02f);
    fastest = std::max(fastest, speed);
    hardest = std::max(hardest, before - speed);
  }
  EXPECT_GT(fastest, 20);
  EXPECT_LT(hardest, 3);
}

/// He neither escapes between the two nor is he held fast there.
TEST_F(Ball, RollsIntoWhoStaysBeforeAHalfDisc) {
  machine->Announce();
  Fight(5);
  for (const float turn : {30.f, 90.f, 210.f}) {
    const Vector3 place = Quaternion::Euler({0, turn, 0}) * Vector3(0, 0.3f, 17.8f);
    player->damageHandler->ResetHealth();
    Begin("Roll");
    for (float now = 0; now < 7 && player->HealthFraction() == 1; now += 1 / 50.f) {
      player->motor->SetPosition(place);
      world.Step(1 / 50.f);
    }
    EXPECT_LT(player->HealthFraction(), 1) << turn;
    Fight(1.2f);
    const Vector3 before = Position();
    Walk(0.5f);
    EXPECT_GT(Vector3::Distance(before, Position()), 1) << turn;
  }
}

/// Above the slope a kerb a hand high stopped it.
TEST_F(Ball, RollsUpTheSlopeToWhoStaysThere) {
  machine->Announce();
  Fight(5);
  for (const Vector3 place : {Vector3(0, 4.6f, -40), Vector3(0, 8.2f, -57)}) {
    player->damageHandler->ResetHealth();
    Begin("Roll");
    bool isMet = false;
    for (float now = 0; now < 7 && !isMet; now += 1 / 50.f) {
      player->motor->SetPosition(place);
      const float before = player->damageHandler->health;
      world.Step(1 / 50.f);
      // Nothing else of it hurts as much.
      isMet = before - player->damageHandler->health > 1.2f;
    }
    EXPECT_TRUE(isMet) << place.z;
  }
}

/// It never swells in vain, and one sees its open eye when it fires.
TEST_F(Ball, LooksWithItsOpenEyeAtWhomItFiresAt) {
  machine->Announce();
  Fight(5);
  const auto gunner = machine->GetComponent<EnemyGunner>();
  int charges = 0, volleys = 0;
  for (int frame = 0; frame < 900; ++frame) {
    const bool charged = gunner->IsCharging(), fired = gunner->IsInVolley();
    Fight(1 / 50.f);
    charges += !charged && gunner->IsCharging();
    if (fired || !gunner->IsInVolley()) continue;
    ++volleys;
    const auto eye = std::find_if(machine->bodies.begin(), machine->bodies.end(),
                                  [](const auto& it) { return it->IsIntact(); });
    const Vector3 way = player->transform->Position() - machine->transform->Position();
    EXPECT_LT(Vector3::Angle((*eye)->transform->Forward(), way), 60);
  }
  EXPECT_GT(volleys, 2);
  EXPECT_LE(charges, volleys + 1);
}

/// Whoever has just been hit can't be hurt for a moment: closer together, its fans would do less
/// the harder the game.
TEST_F(Ball, FiresItsFansInOneRhythmOnEachDifficulty) {
  world.Create<SaveManager>();
  machine->Announce();
  Fight(5);
  for (const float speed : {0.8f, 2.f}) {
    for (DifficultyLevel& level : ContentRollSettings::Instance()->difficulties)
      level.speedFactor = speed;
    Begin("Fans");
    const auto gun = machine->CurrentPart()->weapon;
    std::set<float> shots;
    for (const float begin = Time::time; machine->CurrentPart()->weapon == gun; Fight(0.02f))
      if (gun->lastFireTime > begin) shots.insert(gun->lastFireTime);
    ASSERT_EQ(shots.size(), 4) << speed;
    EXPECT_NEAR(*shots.rbegin() - *shots.begin(), 1.2f, 0.07f) << speed;
  }
}

TEST_F(Ball, SweepsThroughWhoeverStandsStill) {
  machine->Announce();
  Fight(5);
  for (const float away : {8.f, 18.f, 30.f}) {
    player->motor->SetPosition({0, 0.2f, -away});
    Begin("Sweep");
    int hits = 0;
    for (int frame = 0; frame < 400; ++frame) {
      Fight(1 / 50.f);
      hits += player->HealthFraction() < 1;
    }
    EXPECT_GT(hits, 1) << away;
  }
}

/// They were faster than he runs, and all three met him.
TEST_F(Ball, SeedsMissWhoeverWalksRoundIt) {
  constexpr float kAway = 20;  // metres
  machine->Announce();
  Fight(5);
  const auto off = [&] {
    return SpatialMath::Flatten(Position() - machine->transform->Position());
  };
  player->motor->SetPosition(Position() + off().Normalized() * (kAway - off().Magnitude()));
  player->cameraRig->SnapRotation({0, 0});
  Begin("Seeds");
  for (float now = 0; now < 7; now += 1 / 50.f) {
    const Vector3 out = off().Normalized();
    const Vector3 way = Vector3::Cross(Vector3::Up, out) + out * ((kAway - off().Magnitude()) / 4);
    InputEvents::SetAction("MoveX", way.Normalized().x);
    InputEvents::SetAction("MoveY", way.Normalized().z);
    world.Step(1 / 50.f);
  }
  EXPECT_GT(player->HealthFraction(), 0.93f);  // one of them may
}

/// Near by it turns loosely for a moment, again and again.
TEST_F(Ball, LosesItsHoldWhileSomebodyIsNear) {
  const auto driver = machine->GetComponent<PidRotationDriver>();
  const auto hold = machine->GetComponentInChildren<RotationHoldPulse>();
  const Vector3 gains = hold->part->ownerVector;
  hold->SwitchOn();
  hold->range = 100;
  const std::pair<float, float> cycle[] = {{0.5f, 0.5f}, {0.6f, 0}, {0.3f, 1}, {0.7f, 0.5f}};
  for (const auto& [after, share] : cycle) {
    Fight(after);
    EXPECT_NEAR(driver->proportionalGain / gains.x, share, 0.12f);
  }
  hold->range = 1;
  Fight(0.1f);
  EXPECT_EQ(driver->proportionalGain, gains.x);
}

}  // namespace
}  // namespace halvorn
