#include <map>

#include "engine/base/Random.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/WalkerFall.h"
#include "halvorn/bodies/spots/NavNode.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/enemies/ground/GroundPath.h"
#include "halvorn/enemies/ground/WanderingCreature.h"
#include "halvorn/player/motor/MovingPlatform.h"
#include "halvorn/util/space/SpatialGridRegistry.h"
#include "tests/halvorn/enemies/Hunted.h"

namespace halvorn {
namespace {

class Runner : public Hunted {};

TEST_F(Runner, IsThrownAsideAndComesBack) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 20});
  Until([&] { return runner->transform->Position().z < 16; });
  runner->GetComponent<Rigidbody>()->AddForce({7, 0, 0}, ForceMode::VelocityChange);
  world.Run(0.5f);
  EXPECT_GT(runner->transform->Position().x, 1.2f);
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

/// Shots went through its shins as soon as it had been thrown over once.
TEST_F(Runner, IsHitInTheLegsAgainOnceItHasGotUp) {
  player->noiseSuppressed = true;
  const auto runner = Meet("enemies/runner/runner", {0, 0, 14});
  const auto fall = runner->GetComponent<WalkerFall>();
  const auto hits = [&] {
    int hit = 0;
    for (float x = -2; x < 2; x += 0.05f)
      hit += bool(Physics::Raycast(runner->transform->TransformPoint({x, 0.15f, -9}),
                                   runner->transform->Forward(), 18, 1 << Layer::Fringe));
    return hit;
  };
  world.Run(0.5f);
  const int before = hits();
  runner->KnockDown(1);
  EXPECT_FALSE(fall->IsUp());
  Until([&] { return fall->IsUp(); });
  world.Run(0.5f);
  EXPECT_GT(before, 5);
  EXPECT_GT(hits(), before / 2);
}

TEST_F(Runner, LeapsUpTerracesToWhoeverStandsThere) {
  Box({0, 2, 0}, {22, 4, 22});
  Box({0, 4, 0}, {12, 8, 12});
  player->motor->SetPosition({0, 8.1f, -4});
  const auto runner = Meet("enemies/runner/runner", {0, 0, -20});
  runner->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 15);
  EXPECT_GT(runner->transform->Position().y, 7);
}

/// It slid away below its claws, and each third leap missed whoever stood there.
TEST_F(Runner, GoesWhereATurningFloorTakesIt) {
  player->motor->SetPosition({0, 0, -90});
  const auto record = Box({0, 0.5f, 40}, {26, 1, 26});
  record->gameObject->layer = Layer::Platform;
  record->gameObject->AddComponent<Rigidbody>();
  const auto turns = record->gameObject->AddComponent<MovingPlatform>();
  turns->rotationMode = MovingPlatformRotationMode::Spin;
  turns->spinPerStep = {0, 0.25f, 0};
  const auto runner = Meet("enemies/runner/runner", {10, 1.1f, 40});
  world.Run(0.5f);
  const Vector3 place = record->transform->InverseTransformPoint(runner->transform->Position());
  world.Run(1.5f);  // 3 metres
  EXPECT_LT(
      Vector3::Distance(record->transform->TransformPoint(place), runner->transform->Position()),
      0.5f);
}

/// What is too high to walk up and too low for a wall kept it below whoever stood further in.
TEST_F(Runner, LeapsOntoLowStages) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float height : {0.6f, 1.f}) {
    Box({0, height - 1, 0}, {16, 2, 16});
    for (const float fromEdge : {5.f, 8.f}) {
      player->motor->SetPosition({0, height + 0.1f, 8 - fromEdge});
      const auto runner = Meet("enemies/runner/runner", {0, 0.1f, 22});
      EXPECT_LT(Until([&] { return IsHurt(); }, 9), 9) << height << ", " << fromEdge;
      Object::Destroy(runner->gameObject);
      Heal();
    }
  }
}

/// Each of them took it a leap: in the Basin he was safe at the rim for a quarter of a minute.
TEST_F(Runner, RunsUpEachStepThatHeWalksUp) {
  constexpr float kRise = 0.75f, kTread = 1.7f;  // metres
  Meet("enemies/gunner/gunner", {0, 0, 900});    // or the level ends with the first of them
  for (int step = 0; step < 6; ++step)
    Box({0, kRise * (step + 0.5f), 0}, {60, kRise, 8 + 2 * kTread * (6 - step)});
  player->motor->SetPosition({0, 6 * kRise + 0.1f, 0});
  for (const char* kind : {"enemies/runner/runner", "enemies/runner/hatchling"}) {
    const auto runner = Meet(kind, {0, 0, 20});
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return IsHurt(); }, 9), 9) << kind;
    Object::Destroy(runner->gameObject);
    Heal();
  }
}

/// It leapt below him for good, and not at all where he stood on a drum.
TEST_F(Runner, LeapsUpToWhoeverStandsWhereOnlyHeFits) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const auto& [layer, height] : {std::pair{Layer::Solid, 2.5f},
                                      {Layer::Solid, 4.f},
                                      {Layer::Breakable, 1.6f},
                                      {Layer::Breakable, 4.f}}) {
    const auto post = Box({0, height / 2, 0}, {0.8f, height, 0.8f});
    post->gameObject->layer = layer;
    player->motor->SetPosition({0, height + 0.1f, 0});
    const auto runner = Meet("enemies/runner/runner", {3, 0, 16});
    EXPECT_LT(Until([&] { return IsHurt(); }, 9), 9) << layer << ", " << height;
    Object::Destroy(runner->gameObject);
    Object::Destroy(post->gameObject);
    Heal();
  }
}

/// Its body struck the corner at each leap, and it fell back to leap anew.
TEST_F(Runner, LeapsPastACornerAtWhoeverTakesCoverThere) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float side : {-1.f, 1.f}) {
    const auto wall = Box({2.5f * side, 2, 2.3f}, {4, 4, 0.6f});
    for (const float aside : {0.f, 0.5f, 1.f, 1.5f}) {
      player->motor->SetPosition({0, 0.1f, 0});
      const auto runner = Meet("enemies/runner/runner", {aside * side, 0, 14});
      EXPECT_LT(Until([&] { return IsHurt(); }, 8), 8) << side << ", " << aside;
      Object::Destroy(runner->gameObject);
      Heal();
    }
    Object::Destroy(wall->gameObject);
  }
}

/// It stood above him, as near as it leaps from, and looked down.
TEST_F(Runner, DropsFromAGalleryToWhoeverStandsBelow) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 9.5f, 20}, {30, 1, 30});
  for (const float fromEdge : {2.f, 5.f}) {
    player->motor->SetPosition({0, 0.1f, 5 - fromEdge});
    const auto runner = Meet("enemies/runner/runner", {1, 10, 18});
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << fromEdge;
    Object::Destroy(runner->gameObject);
    Heal();
  }
}

/// It danced about over the crack between a gallery and its stairs.
TEST_F(Runner, DropsThroughNoCrack) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 9.5f, 13.75f}, {20, 1, 12.5f});
  Box({0, 9.5f, 2.25f}, {20, 1, 8.5f});
  player->motor->SetPosition({0, 0.1f, 7});
  Meet("enemies/runner/runner", {0, 10, 14})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 15);
}

/// It wanted back, where there was no ground, and stood before him for good.
TEST_F(Runner, LeapsFromTheEdgeThatItHangsAt) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float width : {2.5f, 6.f}) {
    const auto way = Box({0, 9.5f, -width / 2}, {40, 1, width});
    player->motor->SetPosition({0, 10.1f, -1});
    const auto runner = Meet("enemies/runner/runner", {0, 10, 0.4f});
    runner->transform->SetEulerAngles({0, 180, 0});
    EXPECT_LT(Until([&] { return IsHurt(); }, 3), 3) << width;
    Object::Destroy(runner->gameObject);
    Object::Destroy(way->gameObject);
    Heal();
  }
}

TEST_F(Runner, GoesRoundAWallThatIsTooHighToWhereItGetsUp) {
  world.Spawn("modules/terraces/terraces", {0, 20, 0});  // it comes from beside their highest step
  player->motor->SetPosition({5, 12.1f, 0});
  const auto runner = Meet("enemies/runner/runner", {16, 0, -4});
  runner->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }, 120), 120);
}

/// It took what stood between them for stairs, and leapt at that for as long as he stayed there.
TEST_F(Runner, GoesRoundWhatItHasStruckOnItsWayToHim) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  world.Spawn("modules/anchor/anchor", {0, 20, 0});
  player->motor->SetPosition({15, 0.1f, -15});
  Meet("enemies/runner/runner", {0, 0.5f, -21})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 12);
}

/// It stood below him for good: flights began between two of its places, a last step was too high,
/// it gave up in large halls, or would not go down a terrace to where the flight begins.
TEST_F(Runner, KnowsTheWayUpToEachGallery) {
  struct Gallery {
    const char* room;
    Vector3 ground, place;
  };
  for (const auto& [room, ground, place] :
       {Gallery{"decks/decks", {-10, 0, -15}, {20, 32, 26}},
        Gallery{"dock/dock", {27.2f, 0, -17.3f}, {22, 32, -25}},
        Gallery{"shaft/well", {20, 0, 20}, {-18, 32, 0}},
        Gallery{"terraces/grove", {32, 0, -16}, {-52, 32, 16}},
        Gallery{"pyramid/pyramid", {41, 4, 40}, {52, 32, 48}}}) {
    const auto hall = world.Spawn(std::string("modules/") + room, {0, 20, 0});
    GroundPath path(ground, place);
    while (path.Search(1000)) {
    }
    ASSERT_FALSE(path.Places().empty()) << room;
    EXPECT_LT(Vector3::Distance(path.Places().back(), place), 2) << room;
    Object::Destroy(hall);
    world.Step();
  }
}

/// It took him to be on the floor below, and stood there.
TEST_F(Runner, ComesUpToWhoeverStandsOnAnEdge) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 5.5f, 10}, {8, 1, 8});
  Box({9, 2.8f, 10}, {12, 0.5f, 4}, {0, 0, -30});  // the way up
  player->motor->SetPosition({0, 6.1f, 5.8f});
  Meet("enemies/runner/runner", {0, 0, -4})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 15);
  EXPECT_GT(Position().y, 5) << "he has fallen off";
}

/// In a pocket it ran at its end for as long as he stood behind that, whether it saw him or not.
TEST_F(Runner, FindsItsWayOutOfAPocket) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float height : {1.2f, 4.f}) {
    const std::vector<Ref<BoxCollider>> walls = {
        Box({0, height / 2, 8}, {12, height, 0.6f}),  // its end, and a wall beyond that
        Box({-6, height / 2, 14}, {0.6f, height, 12.6f}),
        Box({6, height / 2, 14}, {0.6f, height, 12.6f}),
        Box({-8, height / 2, 4}, {26, height, 0.6f})};
    player->motor->SetPosition({0, 0.1f, 0});
    const auto runner = Meet("enemies/runner/runner", {0, 0, 10});
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << height;
    Object::Destroy(runner->gameObject);
    for (const auto& wall : walls) Object::Destroy(wall->gameObject);
    Heal();
  }
}

/// Whatever it had come down on, it stayed up there, unless he was further down.
TEST_F(Runner, ComesDownFromAWallToGetUpToHim) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 5.5f, 10}, {8, 1, 8});
  Box({9, 2.8f, 10}, {12, 0.5f, 4}, {0, 0, -30});  // the way up
  Box({9, 1.8f, -4}, {8, 3.6f, 1});
  player->motor->SetPosition({0, 6.1f, 10});
  Meet("enemies/runner/runner", {9, 3.7f, -4})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 12);
}

/// It stuck between two walls for as long as he stood behind them.
TEST_F(Runner, GoesRoundWhereItHardlyFits) {
  constexpr float kGap = 1.7f;
  Box({-10 - kGap / 2, 4, 8}, {20, 8, 3});
  Box({5 + kGap / 2, 4, 8}, {10, 8, 3});
  GroundPath path({0, 0, 18}, {0, 0, -9});
  while (path.Search(1000)) {
  }
  float aside = 0;
  for (const Vector3 place : path.Places()) aside = std::max(aside, place.x);
  EXPECT_GT(aside, 10);
}

/// It leapt against an arch beside him, whose pillars are wider below its eye.
TEST_F(Runner, GoesRoundWhatOnlyItsBodyStrikes) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  world.Spawn("modules/cellar/cellar", {0, 20, 0});
  player->motor->SetPosition({15.3f, 0.1f, 24.3f});
  Meet("enemies/runner/runner", {0, 0.1f, 17})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 15);
}

/// It leapt short of him again and again from the same place, against the end of a wall beside him,
/// or stood where two of its rules sent it to and fro.
TEST_F(Runner, LeapsFromElsewhereOnceItHasLeaptInVain) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  struct Corner {
    const char* room;
    Vector3 place, start;
  };
  for (const auto& [room, place, start] :
       {Corner{"maze/maze", {14.2f, 0.1f, -4.4f}, {-7, 1, 5}},
        Corner{"mask/mask", {-0.6f, 0.1f, -7.5f}, {-20, 1, -16}},
        Corner{"chess/chess", {3, 0.1f, -12}, {-5, 1, -17}},
        Corner{"dome/dome", {-18.7f, 0.1f, -6.4f}, {0, 1, -26}},
        Corner{"organ/organ", {29, 0.1f, -8.5f}, {26, 1, -3}},
        Corner{"rose/rose", {-29.3f, 0.1f, -8.3f}, {-16, 1, 17}}}) {
    const auto hall = world.Spawn(std::string("modules/") + room, {0, 20, 0});
    player->motor->SetPosition(place);
    const auto runner = Meet("enemies/runner/runner", start);
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return IsHurt(); }), 20) << room;
    Object::Destroy(runner->gameObject);
    Object::Destroy(hall);
    Heal();
  }
}

/// It ran back to where it had been picked up, and against the walls before that.
TEST_F(Runner, FindsANewWayFromWhereItIsPutDown) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 2, 8}, {12, 4, 0.6f});
  for (const float x : {-6.f, 6.f}) Box({x, 2, 14}, {0.6f, 4, 12.6f});
  Box({-8, 2, 4}, {26, 4, 0.6f});
  player->motor->SetPosition({0, 0.1f, 0});
  for (const float after : {1.f, 1.5f}) {
    const auto runner = Meet("enemies/runner/runner", {0, 0, 10});
    runner->tracker->alwaysSeesPlayer = true;
    world.Run(after);
    runner->SetHeld(true);
    world.Run(0.5f);
    runner->transform->SetPosition({-14, 0.1f, 12});
    runner->SetHeld(false);
    EXPECT_LT(Until([&] { return IsHurt(); }, 7), 7) << after;
    Object::Destroy(runner->gameObject);
    Heal();
  }
}

/// It looked for the place right below it, whirled round as it fell, and swung to and fro.
TEST_F(Runner, KeepsItsHeadStillAsItDropsFromAGallery) {
  Box({0, 3, 12}, {24, 6, 1});
  Box({0, 4, 30}, {40, 8, 20});
  const auto runner = Meet("enemies/runner/runner", {-3, 8.1f, 30});
  runner->tracker->alwaysSeesPlayer = true;
  const auto body = runner->GetComponent<Rigidbody>();
  float turned = 0, before = 180, aside = 0;
  const auto hasPassedTheWall = [&] {
    const Vector3 speed = body->Velocity();
    if (speed.y < -2) aside += std::hypot(speed.x, speed.z) / 60;
    const float yaw = runner->transform->EulerAngles().y;
    turned += std::abs(std::remainder(yaw - std::exchange(before, yaw), 360.f));
    return runner->transform->Position().z < 12;
  };
  EXPECT_LT(Until(hasPassedTheWall, 8), 8);
  EXPECT_LT(turned, 300);
  EXPECT_LT(aside, 1.5f);
}

/// It ran on into the abyss, where its path had led over a lift or a bridge.
TEST_F(Runner, StopsWhereItsPathHasGone) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  for (const float x : {-20.f, 20.f}) Box({x, 29.5f, 0}, {20, 1, 60});
  Box({12, 32, 0}, {0.6f, 4, 30});
  player->motor->SetPosition({-20, 30.1f, 0});
  for (const float start : {0.f, 8.f}) {
    const auto bridge = Box({0, 29.5f, 20}, {20, 1, 5});
    bridge->gameObject->layer = Layer::Platform;
    const auto runner = Meet("enemies/runner/runner", {20, 30, start});
    runner->tracker->alwaysSeesPlayer = true;
    EXPECT_LT(Until([&] { return runner->transform->Position().x < 14; }, 8), 8) << start;
    Object::Destroy(bridge->gameObject);
    world.Run(4);
    EXPECT_GT(runner->transform->Position().y, 29) << start;
    Object::Destroy(runner->gameObject);
  }
}

/// It would leap at the wall below him for ever, and never look for a way up.
TEST_F(Runner, LeapsAtNobodyWhoStandsTooHigh) {
  Box({0, 2.5f, 0}, {8, 5, 8});
  player->motor->SetPosition({0, 5.1f, 0});
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {3, 0, 22});
  runner->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  EXPECT_GE(Until([&] { return runner->IsAirborne(); }, 12), 12);
}

/// It stood before him for good, with its back to him.
TEST_F(Runner, ForgetsNobodyWhileItIsHeld) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 12});
  world.Run(0.5f);
  ASSERT_TRUE(runner->tracker->target);
  runner->DropDead();
  world.Run(runner->tracker->forgetTime + 2);
  runner->transform->SetRotation(Quaternion::Identity);
  runner->EndStunNow();
  EXPECT_LT(Until([&] { return IsHurt(); }, 10), 10);
}

TEST_F(Runner, CrouchesBeforeItLeapsAndStopsAtAWell) {
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 25});
  const auto body = runner->GetComponent<Rigidbody>();
  Until([&] { return body->Velocity().Magnitude() > 5; });
  Until([&] { return body->Velocity().Magnitude() < 2; });
  EXPECT_GT(Until([&] { return runner->IsAirborne(); }), 0.2f);
  Until([&] { return IsHurt(); });

  Box({0, 20, 0}, {20, 1, 20});  // a roof to run about on
  Box({0, 20, 60}, {9, 1, 9});   // and his, too far away to leap there
  const auto above = Meet<WanderingCreature>("enemies/runner/runner", {0, 20.6f, 0});
  player->motor->Stop();
  player->motor->SetPosition({0, 20.6f, 60});
  above->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  world.Run(5);
  EXPECT_GT(above->transform->Position().y, 20);
}

/// Nobody is safe with his back to an abyss.
TEST_F(Runner, LeapsFromTheSideWhereItWouldFallBehindHim) {
  Box({0, 20, 60}, {40, 1, 20});
  const auto runner = Meet("enemies/runner/runner", {0, 20.6f, 66});
  for (const float fromEdge : {2.f, 1.f, 0.2f}) {
    player->motor->SetPosition({0, 20.6f, 50 + fromEdge});
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << fromEdge;
    Heal();
  }
  EXPECT_GT(runner->transform->Position().y, 20);
}

/// Nor in the round corner of a gallery: it went to and fro, for beyond the wall there is a floor.
TEST_F(Runner, LeapsAtWhoeverHasAWallBehindHim) {
  world.Spawn("modules/theatre/theatre", {0, 20, 0});
  player->motor->SetPosition({28.3f, 32.1f, 22.9f});
  Meet("enemies/runner/runner", {12, 32.1f, 25})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 20);
}

/// Nor where a gallery bends: it swung to and fro round him, and never got to where it wanted.
TEST_F(Runner, LeapsAtWhoeverStandsWhereAGalleryBends) {
  world.Spawn("modules/cards/cards", {0, 20, 0});
  player->motor->SetPosition({23.1f, 32.1f, 4.3f});
  Meet("enemies/runner/runner", {26, 32.1f, 3})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

/// Nor where its way round him leads along an edge: it stood there for good.
TEST_F(Runner, GoesRoundHimAlongAnEdge) {
  world.Spawn("modules/balloon/balloon", {0, 20, 0});
  player->motor->SetPosition({-23, 32.1f, -1});
  Meet("enemies/runner/runner", {-24.2f, 32.1f, 4.6f})->tracker->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

/// Nor where others lie in its way round him, whom it would throw down: it stood there for good.
TEST_F(Runner, LeapsAtHimWhereOthersAreInItsWay) {
  Box({0, 20, 3}, {40, 1, 6});
  player->motor->SetPosition({0, 20.6f, 0.3f});
  for (const float x : {-2.3f, 2.3f})
    Meet("enemies/runner/runner", {x, 20.6f, 5.4f})->KnockDown(30);
  Meet("enemies/runner/runner", {0, 20.6f, 4.5f});
  EXPECT_LT(Until([&] { return IsHurt(); }, 8), 8);
}

/// Nor at the end of a jetty, where nothing leads round him.
TEST_F(Runner, LeapsNoFartherThanHeStandsWhereItWouldFall) {
  const auto runner = Meet("enemies/runner/runner", {0, 0.1f, 66});
  for (const float wide : {1.5f, 2.5f, 4.f}) {
    Box({20 * wide, 20, 60}, {wide, 1, 20});
    for (const float fromEdge : {2.f, 0.5f}) {
      runner->transform->SetPosition({20 * wide, 20.6f, 62});
      player->motor->SetPosition({20 * wide, 20.6f, 50 + fromEdge});
      EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << wide << ", " << fromEdge;
      world.Run(1.5f);
      EXPECT_GT(runner->transform->Position().y, 20) << wide << ", " << fromEdge;
      Heal();
    }
  }
}

/// It flew twice as far at whoever jumped, and out of its hall through the door behind him.
TEST_F(Runner, LeapsNoFartherAtWhoeverJumps) {
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 18});
  for (const float height : {0.f, 1.f, 1.9f}) {
    Vector3 before;
    Until([&] {
      player->motor->SetPosition({0, height, 0});
      before = runner->transform->Position();
      return runner->IsAirborne();
    });
    player->motor->SetPosition({40, 0, 0});
    Until([&] { return !runner->IsAirborne(); });
    EXPECT_NEAR(Vector3::Distance(before, runner->transform->Position()), 7, 1) << height;
  }
}

/// Where a door's sill doesn't quite meet the floor, the edges hold him; and so does that of a pit.
TEST_F(Runner, LeapsAtWhoStandsOnAGap) {
  Meet("enemies/gunner/gunner", {0, 0, 900});  // or the level ends with the first of them
  Box({0, 20, 39.9f}, {40, 1, 20});
  const auto before = Box({0, 20, 60.1f}, {40, 1, 20});
  for (const float fromEdge : {0.1f, 0.47f, 0.58f}) {
    player->motor->SetPosition({0, 20.6f, 49.9f + fromEdge});
    const auto runner = Meet("enemies/runner/runner", {0, 20.6f, 62});
    EXPECT_LT(Until([&] { return IsHurt(); }, 12), 12) << fromEdge;
    Object::Destroy(runner->gameObject);
    before->transform->SetPosition({0, 20, 64.5f});
    Heal();
  }
}

/// They stood still before the pit for as long as he did behind it; and who came behind one at its
/// edge pushed it down.
TEST_F(Runner, GoesAlongAPitToWhereItEnds) {
  Box({0, 20, 20}, {40, 1, 20});
  Box({0, 20, 50}, {40, 1, 20});
  Box({16, 20, 35}, {8, 1, 10});
  player->motor->SetPosition({0, 20.6f, 20});
  int fallen = 0;
  for (int group = 0; group < 4; ++group) {
    std::vector<Ref<StunnableBody>> runners;
    for (int i = 0; i < 7; ++i)
      runners.push_back(
          Meet("enemies/runner/runner", {-15 + 5.f * i, 20.6f, 50 + Random::Range(-6.f, 6.f)}));
    EXPECT_LT(Until([&] { return IsHurt(); }, 40), 40);
    Heal();
    for (const auto& runner : runners) {
      if (runner->transform->Position().y < 20) ++fallen;
      Object::Destroy(runner->gameObject);
    }
  }
  EXPECT_LE(fallen, 5) << "of 28";
}

/// Nobody is safe there: on a record that turns, for one.
TEST_F(Runner, LeapsOnWhatMoves) {
  Box({0, 0.4f, 10}, {40, 0.8f, 40})->gameObject->layer = Layer::Platform;
  player->motor->SetPosition({0, 0.9f, 0});
  Meet("enemies/runner/runner", {0, 0.9f, 14});
  for (int leap = 0; leap < 3; ++leap) {
    EXPECT_LT(Until([&] { return IsHurt(); }), 20) << leap;
    Heal();
  }
}

TEST_F(Runner, CrossesTheLowEdgesOfAFloor) {
  world.Spawn("modules/columns/columns", {0, 20, 0});  // whose rings stand out by 8 cm
  player->motor->SetPosition({-32, 0.1f, 24});
  const auto runner = Meet("enemies/runner/runner", {-58, 0.1f, 39});
  runner->GetComponent<TargetTracker>()->alwaysSeesPlayer = true;
  EXPECT_LT(Until([&] { return IsHurt(); }), 12);
}

/// It sees over what it can't climb.
TEST_F(Runner, StrollsElsewhereFromALowWall) {
  world.Create<SpatialGridRegistry>();
  player->noiseSuppressed = true;
  Box({4, 0.5f, 30}, {1, 1, 12});
  const Vector3 beyond(9, 1, 30), open(-5, 1, 30);
  for (const Vector3 place : {beyond, open}) world.Create<NavNode>(place);
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  const auto isThere = [&] { return runner->transform->Position().x < open.x + 2; };
  for (int visit = 0; visit < 2; ++visit) {
    EXPECT_LT(Until(isThere, 40), 40) << visit;
    Until([&] { return !isThere(); });
  }
}

TEST_F(Runner, StrollsToAndFroWhereItSeesOnlyOneWay) {
  world.Create<SpatialGridRegistry>();
  player->noiseSuppressed = true;
  world.Create<NavNode>({10, 1, 30});
  Box({5, 0.8f, 30}, {1, 1.6f, 2});  // it sees over that only until it has come down
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0.7f, 30});
  const auto comesTo = [&](float end) {
    return Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 20) < 20;
  };
  for (const float end : {10.f, 0.f, 10.f}) EXPECT_TRUE(comesTo(end));
  Meet("enemies/marksman/marksman", {0, 0, 30});  // it takes its place
  for (const float end : {0.f, 10.f}) EXPECT_TRUE(comesTo(end));
}

TEST_F(Runner, StrollsBetweenSpotsWhereItSeesNoWay) {
  player->noiseSuppressed = true;
  level->actorSpawnPoints = {world.Create<ActorSpawnPoint>({0, 0, 30}),
                             world.Create<ActorSpawnPoint>({10, 0, 30})};
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  for (const float end : {10.f, 0.f})
    EXPECT_LT(Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 15), 15);
}

TEST_F(Runner, StrollsOnWhereItHasLostSomebody) {
  world.Create<SpatialGridRegistry>();
  for (const float x : {-10.f, 60.f, 75.f}) world.Create<NavNode>({x, 1, 30});
  Box({30, 5, 30}, {1, 10, 40});
  const auto runner = Meet<WanderingCreature>("enemies/runner/runner", {0, 0, 30});
  const auto tracker = runner->GetComponent<TargetTracker>();
  world.Run(0.5f);
  EXPECT_TRUE(tracker->HasTarget());
  player->noiseSuppressed = true;
  tracker->ClearTarget();
  runner->GetComponent<Rigidbody>()->SetPosition({67, 0, 30});
  for (const float end : {60.f, 75.f})
    EXPECT_LT(Until([&] { return std::abs(runner->transform->Position().x - end) < 2; }, 60), 60);
}

/// Nothing of them goes much farther in one frame than in those beside it.
TEST_F(Runner, MovesWithoutAJerkAsHatchlingsDo) {
  struct Path {
    Vector3 place, step, before;
    int frames = 0;
  };
  Meet("enemies/runner/runner", {0, 0, 25});
  Meet("enemies/nest/nest", {0, 0, 18});
  Box({6, 2, 8}, {1, 4, 8});
  std::map<const Renderer*, Path> paths;
  float worst = 0;
  std::string which;
  for (int frame = 0; frame < 1800; ++frame) {
    Heal();
    if (frame % 240 == 0)
      player->motor->SetPosition({frame % 480 ? 9.f : -9.f, 0, frame % 720 ? 0.f : 20.f});
    world.Step();
    for (const auto& creature : Object::FindObjectsOfType<WanderingCreature>())
      for (const auto& renderer : creature->GetComponentsInChildren<MeshRenderer>()) {
        Path& path = paths[renderer.Get()];
        const Vector3 place = renderer->DrawnMatrix().Position(), next = place - path.place;
        const float length = path.step.Magnitude();
        const float others =
            std::max({0.f, Vector3::Dot(path.before, path.step), Vector3::Dot(next, path.step)});
        const float leap = path.frames > 5 && length > 0 ? length - 2.5f * others / length : 0;
        if (leap > worst) {
          worst = leap;
          which = creature->gameObject->Name() + ", " + renderer->gameObject->Name();
        }
        path = {place, next, path.step, path.frames + 1};
      }
  }
  EXPECT_LT(worst, 0.35f) << which;  // as far as a foot swings in a frame
}

/// Its body moves in frames, and its feeler in steps on that.
TEST_F(Runner, SwingsItsFeelerEvenly) {
  const auto runner = Meet("enemies/runner/runner", {0, 0, 16});
  const auto all = runner->GetComponentsInChildren<MeshRenderer>();
  const auto bud =
      std::ranges::find(all, "Bud", [](const auto& it) { return it->gameObject->Name(); });
  ASSERT_NE(bud, all.end());
  Vector3 place, step;
  float jerk = 0;  // metres from where it would be, had it gone straight on
  for (int frame = 0; frame < 240; ++frame) {
    Heal();
    world.Step();
    const Vector3 next = (*bud)->DrawnMatrix().Position() - place;
    if (frame > 180) jerk = std::max(jerk, Vector3::Distance(next, step));
    step = next;
    place += next;
  }
  EXPECT_LT(jerk, 0.035f);
}

// ---- Small ones --------------------------------------------------------------------------------

class Hatchlings : public Hunted {};

TEST_F(Hatchlings, ClimbStairsAndJumpDown) {
  Box({0, 1.5f, 0}, {8, 3, 10});
  for (int i = 0; i < 12; ++i)
    Box({0, 1.5f - 0.125f * i, 5.2f + 0.45f * i}, {8, 3 - 0.25f * i, 0.45f});
  player->motor->SetPosition({0, 3, 0});
  Meet("enemies/runner/hatchling", {0, 0, 16});
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
  Heal();
  player->motor->SetPosition({0, 0, -9});
  EXPECT_LT(Until([&] { return IsHurt(); }), 10);
}

TEST_F(Hatchlings, GetThroughADoor) {
  Box({-5.8f, 2, 8}, {10, 4, 0.5f});
  Box({5.8f, 2, 8}, {10, 4, 0.5f});
  std::vector<Ref<StunnableBody>> pack;
  for (int i = -2; i <= 2; ++i) pack.push_back(Meet("enemies/runner/hatchling", {1.5f * i, 0, 14}));
  for (const auto& each : pack) each->GetComponent<TargetTracker>()->SetTarget(player->body);
  const auto areThrough = [&] {
    Heal();
    return std::ranges::all_of(
        pack, [](const auto& each) { return each->transform->Position().z < 7.5f; });
  };
  EXPECT_LT(Until(areThrough), 15);
}

TEST_F(Hatchlings, DontStandOnEachOtherInACorridor) {
  for (const float x : {-1.7f, 1.7f}) Box({x, 2, 10}, {1, 4, 34});
  Box({0, 2, -4}, {10, 4, 1});
  std::vector<Ref<WanderingCreature>> pack;
  for (int i = 0; i < 10; ++i)
    pack.push_back(Meet<WanderingCreature>("enemies/runner/hatchling",
                                           {i % 2 - 0.5f, 0, 12 + 1.7f * (i / 2)}));
  for (const auto& each : pack) each->GetComponent<TargetTracker>()->SetTarget(player->body);
  std::map<const WanderingCreature*, int> frames;
  int longest = 0;
  for (int frame = 0; frame < 900; ++frame) {
    Heal();
    world.Step();
    for (const auto& each : pack) {
      const bool stands = !each->IsAirborne() && each->transform->Position().y > 0.25f &&
                          each->GetComponent<Rigidbody>()->Velocity().Magnitude() < 1;
      longest = std::max(longest, frames[each.Get()] = stands ? frames[each.Get()] + 1 : 0);
    }
  }
  EXPECT_LT(longest, 60);
}

}  // namespace
}  // namespace halvorn
