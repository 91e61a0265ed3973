/*
 * Checks how the player's body moves through the world: walking, jumping, slopes, stairs, loose
 * things, and platforms that carry him or push him aside. The tests build their ground from boxes
 * or spawn prefabs, set input actions, step the world frame by frame and compare his place, or
 * that of his camera, before and after. Many look for the worst single frame rather than the end
 * result, because a jerk of the view is gone again by the time a test ends. Distances are metres,
 * and a frame lasts 1/60 s unless a test gives another length.
 */
#include "halvorn/player/motor/FirstPersonMotor.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/PlayerStates.h"
#include "halvorn/player/motor/MovingPlatform.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

// Builds the ground that the tests share. The helpers return or leave objects in the world, so a
// test that tries several courses has to clear them away itself.
class Player : public Arena {
 protected:
  /// A slope that begins at z = 2 and rises 6 m.
  void Slope(float degrees) {
    // Turning by the negative angle lifts the far end. The length is the height over the sine: for
    // 20 degrees 6 / 0.342 = 17.5 m.
    const Quaternion turn = Quaternion::Euler({-degrees, 0, 0});
    const float length = 6 / std::sin(degrees * Mathf::kDeg2Rad);
    // The middle is half a thickness below the surface, measured along the turned axes, so the
    // upper edge starts exactly at floor level.
    Box(Vector3(0, 0, 2) + turn * Vector3(0, -0.5f, length / 2), {20, 1, length}, {-degrees, 0, 0});
  }
  /// Steps of 0.3 by 0.5 m from there on.
  void Stairs(int count, float from) {
    // Each box stands on the floor and is 0.3 m higher than the one before: the third is 0.9 m
    // high and has its middle at 0.45 m.
    for (int i = 1; i <= count; ++i) Box({0, 0.15f * i, from + 0.5f * i}, {20, 0.3f * i, 0.5f});
  }
  /// 4 m wide, with two stops 10 m apart.
  Ref<MovingPlatform> Platform(Vector3 at) {
    auto path = world.Create("Path");
    // The order of the children gives the stops their numbers: GoTo(0) leads to "a" at the given
    // place and GoTo(1) to "b", 10 m ahead.
    for (const char* stop : {"a", "b"})
      GameObject::Create(stop, path->transform)
          ->transform->SetPosition(at + Vector3::Forward * (*stop == 'a' ? 0 : 10));
    auto box = Box(at, {4, 0.5f, 4});
    box->gameObject->AddComponent<Rigidbody>();
    auto platform = box->gameObject->AddComponent<MovingPlatform>();
    platform->pathObject = path;
    platform->moveMode = MovingPlatformMoveMode::ConstantSpeed;
    // For each physics step of 0.02 s, so 0.05 / 0.02 = 2.5 metres a second, and the whole way
    // takes four seconds.
    platform->moveSpeed = 0.05f;
    platform->pathMode = MovingPlatformPathMode::Target;
    return platform;
  }
  /// Of his eye, by so many metres in each frame.
  void ExpectEvenRise(int frames, float each) {
    for (int frame = 0; frame < frames; ++frame) {
      const float before = player->cameraRig->transform->Position().y;
      world.Step();
      EXPECT_NEAR(player->cameraRig->transform->Position().y - before, each, 0.02f);
    }
  }
};

TEST_F(Player, StandsStill) {
  const Vector3 before = Position();
  world.Run(2);
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_NEAR(before.y, 0.08f, 0.01f);
  // Far stricter than the other limits: even a slow creep over the floor would show after two
  // seconds.
  EXPECT_LT(Vector3::Distance(Position(), before), 1e-4f);
}

TEST_F(Player, StartsInTheFrameThatReadsTheKey) {
  world.Step(0.02f);  // from here on one fixed step a frame
  InputEvents::Press(KeyCode::W);
  world.Step(0.02f);
  // One step after the press he must have moved; waiting for the next frame would leave him at 0.
  EXPECT_GT(Position().z, 0.001f);
}

/// As the kick of a weapon does that he fires up.
TEST_F(Player, StartsAsFastWhilePressedToTheGround) {
  const auto way = [&](float pressed) {
    // A second of rest keeps either run from starting with the speed of the other.
    world.Run(1);
    const Vector3 from = Position();
    player->AddToThrottle(Vector3::Down * pressed);
    Walk(0.2f);
    return Vector3::Distance(Position(), from);
  };
  EXPECT_NEAR(way(0.05f), way(0), 0.02f);
}

TEST_F(Player, WalksAtItsSteadySpeedAndStops) {
  Walk(2);
  const float speed = player->motor->Velocity().Magnitude();
  // The motor's own forecast for the state "Default" serves as the measure, so the test still
  // holds if his speed is tuned.
  EXPECT_NEAR(speed, player->motor->ComputeSteadySpeed("Default"), 0.7f);
  world.Run(1);
  const Vector3 stopped = Position();
  world.Run(0.5f);
  EXPECT_LT(Vector3::Distance(Position(), stopped), 0.01f);
}

TEST_F(Player, WalksAsFastAsHisStickIsTilted) {
  const float full = player->motor->ComputeSteadySpeed("Default");
  for (const float tilt : {0.3f, 0.6f, 1.f}) {
    InputEvents::SetAction("MoveY", tilt);
    world.Run(1);
    EXPECT_NEAR(player->motor->Velocity().z, full * tilt, 0.3f) << tilt;
    // The hub passes on the direction at full length even for a tilt of 0.3; the tilt acts on the
    // speed alone.
    EXPECT_EQ(player->hub->MoveInput.Get(), Vector2(0, 1));
  }
}

TEST_F(Player, ClimbsWhatItShould) {
  struct Course {
    const char* name;
    float slope, step;
    float leastHeight, mostHeight;
  };
  // A course has either a slope or a step, the other being 0, and the range of heights he has to
  // end in. The limits lie between 45.9 and 60 degrees and between 0.78 and 1 m. What he can't
  // climb may still let him up a little, hence the upper bounds of 1 and 0.2 m.
  const Course courses[] = {
      {"slope of 20 degrees", 20, 0, 3, 8},     {"slope of 40 degrees", 40, 0, 3, 8},
      {"bevel of round steps", 45.9f, 0, 3, 8}, {"slope of 60 degrees", 60, 0, 0, 1},
      {"step of 0.3 m", 0, 0.3f, 0.3f, 0.5f},   {"step of 0.78 m", 0, 0.78f, 0.78f, 1},
      {"step of 1 m", 0, 1, 0, 0.2f},
  };
  for (const Course& course : courses) {
    player->motor->Stop();
    player->motor->SetPosition({0, 0.1f, 0});
    if (course.slope > 0)
      Slope(course.slope);
    else
      Box({0, course.step / 2, 12}, {20, course.step, 20});
    // Both kinds of course begin at z = 2, so he has the same run-up to each.
    Walk(2.5f);
    EXPECT_GE(Position().y, course.leastHeight) << course.name;
    EXPECT_LE(Position().y, course.mostHeight) << course.name;
    // The size tells the courses, 20 m wide, from any ground of 100 m or more, which must stay.
    // They have to go at once, or the next course would be built into the last.
    for (auto& box : Object::FindObjectsOfType<BoxCollider>())
      if (box->Size().x < 100) Object::DestroyImmediate(box->gameObject);
  }
}

TEST_F(Player, StandsWhereverHeCanWalk) {
  Slope(43);
  player->motor->SetPosition({0, 4, 5.5f});
  world.Run(0.5f);
  const Vector3 before = Position();
  // A short hop on the slope: he has to come down where he was and not slide from there, though he
  // touches a surface of 43 degrees anew.
  InputEvents::Press(KeyCode::Space);
  world.Run(0.1f);
  InputEvents::Release(KeyCode::Space);
  world.Run(2);
  EXPECT_LT(Vector3::Distance(Position(), before), 0.05f);
}

TEST_F(Player, JumpsHigherWhileTheButtonIsHeld) {
  InputEvents::Press(KeyCode::Space);
  world.Step();
  world.Step();
  InputEvents::Release(KeyCode::Space);
  // The button was held for two frames here and is held through the whole of the second jump,
  // which has to gain at least 0.15 m by it.
  const float shortJump = Highest(1.5f);
  InputEvents::Press(KeyCode::Space);
  const float longJump = Highest(2);
  InputEvents::Release(KeyCode::Space);
  EXPECT_GT(shortJump, 0.7f);
  EXPECT_GT(longJump, shortJump + 0.15f);
  EXPECT_LT(longJump, 4);
}

TEST_F(Player, StandsStillInThePauseInTheMiddleOfAJump) {
  InputEvents::Press(KeyCode::Space);
  world.Run(0.2f);
  InputEvents::Release(KeyCode::Space);
  const Vector3 before = Position();
  ASSERT_GT(before.y, 0.3f);
  TimeScaleUtility::SetPaused(true);
  world.Run(1);
  player->motor->AddForce({1, 0, 0});  // would be infinite
  EXPECT_EQ(Position(), before);
  TimeScaleUtility::SetPaused(false);
  world.Run(2);
  EXPECT_TRUE(player->motor->Grounded());
  EXPECT_NEAR(Position().y, 0.08f, 0.02f);
  // Neither the pause nor the push given during it may leave a sideways speed behind for the rest
  // of the jump.
  EXPECT_NEAR(Position().x, before.x, 0.05f);
}

TEST_F(Player, SlidesOffRoundThingsWithoutBeingThrownUp) {
  world.Create<SphereCollider>({0, 0, 20})->SetRadius(3.5f);
  // From well up on the sphere to beyond its side, since a round surface meets him at another
  // angle each time. Its top is at 3.5 m, where he starts, so any rise above 3.51 m is a throw.
  for (float aside = 2; aside < 4.2f; aside += 0.1f) {
    player->motor->Stop();
    player->motor->SetPosition({aside, 3.5f, 20});
    EXPECT_LT(Highest(2), 3.51f) << aside;
  }
}

TEST_F(Player, FallsFromWhatBurstsBelowHim) {
  const auto crate = Box({0, 0.6f, 0}, {1.2f, 1.2f, 1.2f});
  player->motor->SetPosition({0, 1.3f, 0});
  world.Run(0.5f);
  Object::DestroyImmediate(crate->gameObject);
  world.Run(0.1f);
  // After a tenth of a second he has hardly begun to fall: the loss of his ground must not snap
  // him down to the next.
  EXPECT_GT(Position().y, 1);
  world.Run(1);
  EXPECT_LT(Position().y, 0.1f);
}

TEST_F(Player, IsPushedAsFarByASoftForceAsByAHardOne) {
  const float start = Position().x;
  player->motor->AddForce({0.3f, 0, 0});
  world.Run(2);
  const float hard = Position().x - start;
  player->motor->AddSoftForce({0.3f, 0, 0}, 20);
  world.Run(2.5f);
  // Measured from where the first push left him. The soft one is spread out over time, so it gets
  // half a second longer to finish.
  const float soft = Position().x - start - hard;
  EXPECT_GT(hard, 2);
  EXPECT_NEAR(soft, hard, hard * 0.1f);
}

TEST_F(Player, IsKnockedByABlastAndNeverTurned) {
  const auto& eye = player->cameraRig->transform;
  const Vector3 before = eye->Position();
  float knock = 0, roll = 0;
  // The handler is looked up by name on the player's transform and called with the signature given
  // here.
  NamedHandlerRegistry::Call<void(float)>(player->transform, PlayerHandler::kShakeHead, 0.03f);
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    knock = std::max(knock, Vector3::Distance(eye->Position(), before));
    roll = std::max(roll, std::abs(Mathf::DeltaAngle(0, eye->EulerAngles().z)));
  }
  EXPECT_GT(knock, 0.05f);
  EXPECT_LT(knock, 0.35f);
  EXPECT_LT(roll, 3);
}

TEST_F(Player, DropsAPushThatIsNoNumber) {
  LogCapture log;
  // NaN spreads through every sum it enters. Once in his speed it would reach his place, and the
  // comparison at the end, false for NaN, would fail.
  player->motor->AddForce({0, std::numeric_limits<float>::quiet_NaN(), 0});
  world.Run(0.5f);
  Walk(1);
  EXPECT_GT(Position().z, 2);
}

TEST_F(Player, PushesLooseThingsAside) {
  auto crate = Box({0, 0.6f, 4}, {1.2f, 1.2f, 1.2f});
  crate->gameObject->AddComponent<Rigidbody>()->SetMass(2);
  Walk(2);
  // The crate started at z = 4, so it was shoved for more than a metre and not just touched.
  EXPECT_GT(crate->transform->Position().z, 5);
}

/// They hovered before him for as long as he walked on.
TEST_F(Player, PushesLooseThingsOverAnEdge) {
  Box({0, 3, 0}, {8, 6, 6});
  player->motor->SetPosition({0, 6.1f, 0});
  const auto crate = world.Spawn("props/crate", {0, 6.7f, 1.5f})->transform;
  world.Run(0.3f);
  // Walks a frame at a time and stops as soon as the crate is a metre past the edge at z = 3,
  // where nothing holds it up any more.
  for (int frame = 0; frame < 180 && crate->Position().z < 4; ++frame) Walk(1 / 60.f);
  EXPECT_LT(crate->Position().y, 6.1f);
}

/// They threw his eye up by half a metre, and for half a second he had no ground.
TEST_F(Player, StumblesOverNothingSmallThatLiesAbout) {
  const char* const things[] = {"gadgets/devices/toad", "gadgets/devices/rooster",
                                "gadgets/devices/cuckoo", "props/drop"};
  // They lie at z = 3, 5, 7 and 9, so ending beyond 10 means he has crossed all four. He stands at
  // 0.08 m, which leaves just 2 cm for stumbling.
  for (int i = 0; i < 4; ++i) world.Spawn(things[i], {0, 0.5f, 3 + 2.f * i});
  world.Run(1.2f);
  InputEvents::SetAction("MoveY");
  EXPECT_LT(Highest(2), 0.1f);
  EXPECT_GT(Position().z, 10);
}

TEST_F(Player, RidesOnPlatforms) {
  auto platform = Platform({0, 0.25f, 2});
  player->motor->SetPosition({0, 1, 2});
  world.Run(0.5f);
  platform->GoTo(1);
  world.Run(2);
  // In the platform's own space, so its way drops out. The 0.33 m is half its thickness, 0.25, and
  // the 0.08 at which he also stands on the floor.
  const Vector3 on = platform->transform->InverseTransformPoint(Position());
  EXPECT_GT(platform->transform->Position().z, 5);
  EXPECT_NEAR(on.z, 0, 0.15f);
  EXPECT_NEAR(on.y, 0.33f, 0.03f);
  world.Run(3);
  EXPECT_NEAR(Position().z, 12, 0.2f);
  EXPECT_TRUE(player->motor->Grounded());

  player->motor->SetPosition({20, 0.1f, 0});
  world.Run(0.1f);
  // Being placed must end the ride at once, or what is left of it would still carry him along.
  EXPECT_NEAR(Position().x, 20, 0.01f) << "put elsewhere, it rides no more";
}

TEST_F(Player, ComesDownWhereHeHopsOnAPlatform) {
  const auto platform = Platform({0, 0.25f, 2});
  player->motor->SetPosition({0, 1, 2});
  world.Run(0.5f);
  platform->GoTo(1);
  world.Run(0.5f);
  Hold("Jump", 0.1f);
  world.Run(0.2f);
  EXPECT_FALSE(player->motor->Grounded());
  world.Run(1);
  EXPECT_TRUE(player->motor->Grounded());
  // In the air he has no ground to carry him, so he must take the platform's speed with him to
  // land where he jumped.
  EXPECT_NEAR(platform->transform->InverseTransformPoint(Position()).z, 0, 0.1f);

  // Beside it he flies on with it: in the half second from its edge to the ground.
  player->motor->SetPosition(platform->transform->Position() + Vector3(1.5f, 0.4f, 0));
  world.Run(0.1f);
  const float from = Position().z;
  InputEvents::SetAction("MoveX", 1);
  Hold("Jump", 0.1f);
  world.Run(0.4f);
  InputEvents::SetAction("MoveX", 0);
  EXPECT_GT(Position().x, 2.4f);
  // At 2.5 metres a second half a second gives 1.25 m; losing the speed at the edge would leave
  // much less.
  EXPECT_GT(Position().z - from, 0.8f);
}

TEST_F(Player, JumpsAsHighAboveALift) {
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 10})->GetComponentInChildren<MovingPlatform>();
  for (const float height : {6.f, 24.f}) {  // on its way up, and down again
    player->motor->SetPosition(lift->transform->Position() + Vector3(0, 0.2f, -1.5f));
    // At 6 m the lift may be caught on its way up. For 24 m it must first have been above 31, so
    // that the loop doesn't stop while it is still rising.
    bool wasAbove = height < 10;
    for (int frame = 0; frame < 1800; ++frame) {
      world.Step();
      const float now = lift->transform->Position().y;
      wasAbove |= now > 31;
      if (wasAbove && (height < 10 ? now > height : now < height)) break;
    }
    const auto above = [&] { return Position().y - lift->transform->Position().y; };
    const float stood = above();
    float highest = 0;
    InputEvents::SetAction("Jump");
    for (int frame = 0; frame < 80; ++frame) {
      world.Step();
      // Measured against the lift, which moves meanwhile, and not against the world.
      highest = std::max(highest, above() - stood);
    }
    InputEvents::SetAction("Jump", 0);
    EXPECT_NEAR(highest, 2.1f, 0.2f) << "from " << height;
    EXPECT_NEAR(above(), stood, 0.2f);
  }
}

/// It threw him off.
TEST_F(Player, StaysOnTheRimOfALiftWhereHeComesDown) {
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 10})->GetComponentInChildren<MovingPlatform>();
  // Close to the edge of the disc. He comes down there twice, once from his own jump and once from
  // a metre above.
  const Vector3 rim(0, 0, -3.1f);
  player->motor->SetPosition(lift->transform->Position() + rim);
  world.Run(1.5f);
  Hold("Jump", 0.1f);
  world.Run(2);
  EXPECT_LT(Vector3::Distance(Position(), lift->transform->Position() + rim), 0.2f) << "jumped";

  player->motor->SetPosition(lift->transform->Position() + rim + Vector3::Up);
  world.Run(1);
  EXPECT_LT(Vector3::Distance(Position(), lift->transform->Position() + rim), 0.2f) << "fell";
}

/// It gets as fast as 8 metres a second.
TEST_F(Player, IsSeenToStandOnALiftThatRises) {
  const auto& eye = player->cameraRig->transform;
  // The height of his eye on still ground, which has to look the same from the moving disc.
  const float height = eye->Position().y;
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 10})->GetComponentInChildren<MovingPlatform>();
  player->motor->SetPosition({0, 0.6f, 8.5f});
  world.Run(1);
  float off = 0;
  for (int frame = 0; frame < 144 * 5; ++frame) {
    world.Step(1 / 144.f);
    // At 144 frames a second many frames have no physics step in them. His eye must agree with the
    // place at which the lift is drawn then, not with the one its body has reached.
    const float floor = SmoothMotion::SeenPlace(*lift->transform).y;
    off = std::max(off, std::abs(eye->Position().y - floor - height));
  }
  EXPECT_GT(Position().y, 20);
  EXPECT_LT(off, 0.03f);
}

TEST_F(Player, IsTakenWhereAPlatformIsSentThoughItWasToReturn) {
  const auto lift = Platform({20, 0.25f, 2});
  lift->returnDelay = 2;
  const auto sendTo = [&](int stop, float seconds) {
    lift->GoTo(stop);
    world.Run(seconds);
    return lift->transform->Position().z;
  };
  world.Step();
  // The way takes 4 s, so only 0.5 s of the return delay of 2 s has passed when the lift is called
  // down.
  EXPECT_NEAR(sendTo(1, 4.5f), 12, 0.1f);
  lift->moveSpeed = 0.5f;
  EXPECT_NEAR(sendTo(0, 0.7f), 2, 0.1f) << "called down before it went by itself,";
  // Counted from the first call, the old return would be due after 4 + 2 = 6 s. This looks at 4.5
  // + 0.7 + 1.5 = 6.7 s, when a return that was not dropped would have taken the lift away.
  EXPECT_NEAR(sendTo(1, 1.5f), 12, 0.1f) << "and up again";
}

TEST_F(Player, TurnsWithThePathOfAPlatform) {
  auto platform = Platform({0, 0.25f, 2});
  platform->pathObject->transform->GetChild(1)->SetEulerAngles({0, 90, 0});
  world.Step();
  platform->GoTo(1);
  world.Run(2);
  // After 2 s of 4 it is halfway between the stops, and halfway between their angles of 0 and 90
  // degrees as well.
  EXPECT_NEAR(platform->transform->EulerAngles().y, 45, 5);
}

TEST_F(Player, GlidesOutFromUnderALiftThatComesDown) {
  // From the very middle, where no side is nearer than another, from just beside it, and from near
  // the edge at 2 m.
  for (const float aside : {0.f, 0.3f, 1.6f}) {
    auto lift = Platform({0, 6, 0});
    lift->pathObject->transform->GetChild(1)->SetPosition({0, 0.3f, 0});
    player->motor->SetPosition({aside, 0.1f, 0});
    world.Step();
    lift->GoTo(1);
    float leap = 0;
    for (int frame = 0; frame < 180; ++frame) {
      const Vector3 before = player->motor->SmoothPosition();
      world.Step();
      leap = std::max(leap, Vector3::Distance(before, player->motor->SmoothPosition()));
    }
    // 0.12 m a frame is about 7 metres a second: he may be pushed out quickly, but not set aside
    // in one leap.
    EXPECT_LT(leap, 0.12f) << "from " << aside;
    // Out from under a platform that reaches 2 m to each side, yet not flung far away, as the next
    // check adds.
    EXPECT_GT(SpatialMath::Flatten(Position()).Magnitude(), 2) << "from " << aside;
    EXPECT_LT(Position().Magnitude(), 6) << "from " << aside;
    EXPECT_LT(Position().y, 0.2f) << "from " << aside;
    Object::DestroyImmediate(lift->gameObject);
  }
}

/// He and a crate had to make way in the corners of the box about it, more than a metre from its
/// disc.
TEST_F(Player, MayWaitBesideALiftThatComesDown) {
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 10})->GetComponentInChildren<MovingPlatform>();
  // 3.1 m from the lift's middle along both axes is 4.4 m across the corner: inside a square drawn
  // about the disc but outside the disc. The crate has the opposite corner.
  const Vector3 place(3.1f, 0.1f, 13.1f);
  player->motor->SetPosition(place);
  const auto crate = world.Spawn("props/crate", {-3.1f, 0.62f, 13.1f})->transform;
  world.Step();
  lift->GoTo(1);
  world.Run(8);
  // Shows that the lift really went up, since one that never moved would leave both in peace, too.
  ASSERT_GT(lift->transform->Position().y, 20);
  lift->ReturnToStart();
  world.Run(20);
  EXPECT_LT(lift->transform->Position().y, 1);
  EXPECT_LT(Vector3::Distance(Position(), place), 0.1f);
  EXPECT_NEAR(crate->Position().x, -3.1f, 0.1f) << "the crate";
}

/// It threw him back as fast as he had come.
TEST_F(Player, DashesThroughBelowALiftThatComesDown) {
  const auto lift = Platform({0, 8, 0});
  lift->pathObject->transform->GetChild(1)->SetPosition({0, 0.3f, 0});
  player->motor->SetPosition({0.5f, 0.1f, -5});
  player->cameraRig->SnapRotation({0, 0});
  world.Step();  // or it goes nowhere yet
  lift->GoTo(1);
  // Waits until the platform has come down to 4 m, for at most ten seconds, so that he meets it
  // low.
  for (int frame = 0; frame < 600 && lift->transform->Position().y > 4; ++frame) world.Step();
  ASSERT_LT(lift->transform->Position().y, 4.1f);
  InputEvents::SetAction("MoveY");
  InputEvents::SetAction("Dash");
  float back = 0;
  for (int frame = 0; frame < 60; ++frame) {
    const float before = Position().z;
    world.Step();
    // Adds up backward movement alone. The difference between start and end would hide a throw
    // back that his dash makes good again.
    back += std::max(0.f, before - Position().z);
  }
  EXPECT_LT(back, 0.1f);
  EXPECT_GT(Position().z, 2);
}

// Outside the fixture because the callback is bound to a plain function, which can reach no test's
// locals. It outlives a test, so whoever uses it clears it first.
std::vector<float> treads;
void Tread() { treads.push_back(Time::time); }

TEST_F(Player, StaysOnALiftThatTakesHimUpAsItComesDown) {
  auto lift = Platform({0, 6, 0});
  lift->pathObject->transform->GetChild(1)->SetPosition({0, 0.3f, 0});
  lift->pushPlayerOut = false;
  lift->liftPlayerOnTop = true;
  player->motor->SetPosition({0.3f, 0.1f, 0});
  world.Step();
  lift->GoTo(1);
  world.Run(4);
  // On top of the platform at its lower stop: 0.3 + 0.25 for half its thickness + 0.08 m. Pushed
  // out, he would be two metres away.
  EXPECT_LT(Vector3::Distance(Position(), {0.3f, 0.63f, 0}), 0.5f);
}

TEST_F(Player, FindsNothingPressedIntoTheGroundByALift) {
  const auto lift = world.Spawn("devices/lift-above", {0, 0, 30});
  std::vector<Ref<Transform>> things;
  for (const char* thing : {"props/crate", "enemies/burr/stray", "enemies/runner/runner"}) {
    // The things stand at -1.5, 0 and 1.5 m. The size becomes a float before 1 is taken off, as an
    // unsigned 0 would wrap round to a huge number.
    const float aside = 1.5f * (static_cast<float>(things.size()) - 1);
    things.push_back(world.Spawn(thing, {aside, 0.7f, 31})->transform);
    // Longer than the 12 s of the test, so that the machines stay where the lift comes down. What
    // is no such body, like a crate, is left as it is.
    if (const auto machine = things.back()->GetComponent<StunnableBody>()) machine->StunFor(20);
  }
  lift->GetComponentInChildren<MovingPlatform>()->GoTo(1);
  world.Run(12);
  for (const auto& thing : things) EXPECT_GT(thing->Position().y, -0.1f) << thing->Name();
}

TEST_F(Player, TreadsEvenlyOnStairsFromHisFirstStepOn) {
  Stairs(8, 10);
  treads.clear();
  player->cameraRig->bobStepCallback = Bind<&Tread>();
  const float start = Time::time;
  Walk(2.5f);
  EXPECT_GT(Position().y, 1);
  ASSERT_GE(treads.size(), 4u);
  // The first tread comes early, so that he is heard to set off at once; after it the beat is 0.45
  // s, on the flat as on the stairs.
  EXPECT_NEAR(treads[0] - start, 0.15f, 0.05f);
  for (std::size_t i = 1; i < treads.size(); ++i)
    EXPECT_NEAR(treads[i] - treads[i - 1], 0.45f, 0.03f);
}

TEST_F(Player, TakesNoStepsOnWhatCarriesHim) {
  world.Spawn("devices/belt", {0, 0, 10});
  player->motor->SetPosition({-5, 0.3f, 10});
  treads.clear();
  player->cameraRig->bobStepCallback = Bind<&Tread>();
  world.Run(1.5f);
  EXPECT_GT(Position().x, -2) << "it does";
  // He was carried for three metres without walking, so the treads must follow his own movement
  // and not his speed in the world.
  EXPECT_TRUE(treads.empty());
  player->cameraRig->SnapRotation({0, -90});
  Walk(1.5f);
  // Now his steps and the belt cancel each other in part, and he still treads.
  EXPECT_GE(treads.size(), 3u) << "running against it";
}

TEST_F(Player, GlidesOverStairs) {
  Stairs(40, 4);
  // Without the bobbing of his head, which would add a rise and fall of its own to each frame.
  player->cameraRig->bobAmplitude = {};
  InputEvents::Press(KeyCode::W);
  world.Run(2);
  // The stairs rise 0.3 m in 0.5 m, so 0.064 m a frame means 6.4 metres a second forward. Without
  // smoothing his eye would rest on each tread and then leap by up to 0.3 m.
  ExpectEvenRise(60, 0.064f);
}

TEST_F(Player, GlidesOverTheRoundedEdgesOfStairs) {
  world.Spawn("modules/terraces/terraces", {0, 100, 0});
  player->cameraRig->bobAmplitude = {};
  // High up on the spawned terraces, facing their stairs at an angle of 20 degrees.
  player->motor->SetPosition({-1.6f, 86, -16.2f});
  player->cameraRig->SnapRotation({0, 20});
  world.Run(1);
  InputEvents::Press(KeyCode::W);
  world.Run(1.1f);
  ExpectEvenRise(24, 0.067f);
}

/// It is no ground, and threw his eye up at ten metres a second.
TEST_F(Player, GlidesOntoAWreck) {
  Box({0, 0.25f, 6}, {8, 0.5f, 6})->gameObject->layer = Layer::Debris;
  InputEvents::SetAction("MoveY");
  for (int frame = 0; frame < 60; ++frame) {
    const float before = player->cameraRig->transform->Position().y;
    world.Step();
    // Climbing onto the 0.5 m has to be spread over several frames: 0.09 m a frame is 5.4 metres a
    // second.
    EXPECT_LT(player->cameraRig->transform->Position().y - before, 0.09f);
  }
  EXPECT_GT(Position().y, 0.5f);
}

TEST_F(Player, KeepsHisFeetOnTheGroundOverGaps) {
  // Bars 0.6 m deep at every 1.1 m, which leaves gaps of 0.5 m between them.
  for (int i = 0; i < 12; ++i) Box({0, 2, 1.1f * i}, {20, 0.4f, 0.6f});
  player->motor->SetPosition({0, 2.3f, 0});
  world.Run(0.3f);
  InputEvents::SetAction("MoveY");
  int inAir = 0;
  for (int frame = 0; frame < 90; ++frame) {
    world.Step();
    // Counts frames, as the negated flag adds 1 for each one without ground. A single one fails
    // the test.
    inAir += !player->motor->Grounded();
  }
  InputEvents::SetAction("MoveY", 0);
  EXPECT_GT(Position().z, 7);
  EXPECT_EQ(inAir, 0);
}

/// He follows stairs, but isn't pulled down from a crate.
TEST_F(Player, FallsFromWhatIsHigherThanAStep) {
  for (const float height : {0.3f, 0.8f, 1.f, 1.2f, 1.6f}) {
    const auto crate = Box({0, height / 2, 0}, {6, height, 6});
    player->motor->SetPosition({0, height + 0.1f, 1});
    world.Run(0.5f);
    InputEvents::SetAction("MoveY");
    float fastest = 0;
    for (int frame = 0; frame < 80; ++frame) {
      const float before = player->cameraRig->transform->Position().y;
      world.Step();
      // The fastest sinking of his eye in any frame. A pull down to the floor would show as a
      // peak, even though he ends at the same height.
      fastest = std::max(fastest, 60 * (before - player->cameraRig->transform->Position().y));
    }
    InputEvents::SetAction("MoveY", 0);
    EXPECT_LT(Position().y, 0.2f);
    EXPECT_LT(fastest, 6.5f) << "metres a second, from " << height;
    Object::Destroy(crate->gameObject);
    world.Run(0.3f);
  }
}

/// Neither pulled round the edge before he falls, nor, in slow time, thrown off each stair.
TEST_F(Player, LeavesTheGroundOnlyWhereItEnds) {
  const auto& eye = player->cameraRig->transform;
  const auto edge = Box({0, 2, 0}, {60, 4, 6});
  player->motor->SetPosition({0, 4.1f, -2});
  world.Run(0.5f);
  InputEvents::SetAction("MoveY");
  float speed = 0, leap = 0;
  for (int frame = 0; frame < 60 && Position().y > 1; ++frame) {
    const float before = eye->Position().y;
    world.Step();
    const float now = 60 * (eye->Position().y - before);
    // Compares the vertical speed with that of the frame before, which the exchange hands over
    // while it stores the new one. A fall gathers speed by small amounts; a pull round the edge
    // would do so in one jump.
    leap = std::max(leap, std::abs(now - std::exchange(speed, now)));
  }
  EXPECT_GT(Position().z, 3);
  EXPECT_LT(leap, 1) << "metres a second, from one frame to the next";
  Object::Destroy(edge->gameObject);

  constexpr int kStairs = 20;
  // Stairs that lead down from 6.4 m, 0.32 m at a time, with 0.49 m for each tread.
  for (int i = 0; i <= kStairs; ++i)
    Box({0, 0.16f * (kStairs - i), 20 + 0.49f * i}, {20, 0.32f * (kStairs - i), 0.49f});
  player->motor->SetPosition({0, 0.32f * kStairs + 0.1f, 20});
  TimeScaleUtility::SetTimeScale(0.3f);
  int inAir = 0;
  for (int frame = 0; frame < 300 && Position().z < 28; ++frame) {
    world.Step();
    // The first 30 frames don't count, since he is placed 0.1 m above the stairs and has to land
    // first.
    inAir += frame > 30 && !player->motor->Grounded();
  }
  TimeScaleUtility::SetTimeScale(1);
  InputEvents::SetAction("MoveY", 0);
  EXPECT_GT(Position().z, 28);
  EXPECT_EQ(inAir, 0);
}

TEST_F(Player, SeesNoJerksAtAnyFrameRate) {
  const auto run = [&](const char* what, float speed) {
    for (float delta : {1 / 30.f, 1 / 60.f, 1 / 144.f}) {
      for (int frame = 0; frame < 20; ++frame) {
        const float before = player->cameraRig->transform->Position().z;
        world.Step(delta);
        // Divided by the length of the frame, the way becomes a speed. At 144 frames a second the
        // tolerance of 0.15 is a millisecond's worth of travel, about 1 mm a frame.
        EXPECT_NEAR((player->cameraRig->transform->Position().z - before) / delta, speed, 0.15f)
            << what << " in frames of " << delta;
      }
    }
  };
  InputEvents::Press(KeyCode::W);
  world.Run(2);
  run("running", player->motor->ComputeSteadySpeed("Default"));
  world.Spawn("props/crate", Position() + Vector3(0, 0.6f, 4));
  world.Run(1);
  run("pushing a crate", 2.35f);
  InputEvents::Release(KeyCode::W);
  world.Run(1);

  auto platform = Platform({0, 0.25f, 60});
  player->motor->SetPosition({0, 1, 60});
  world.Run(1);
  platform->GoTo(1);
  world.Run(0.5f);
  // 0.05 m for each step of 0.02 s. Both rides and the half second before them last under 2.8 s,
  // about 7 of the 10 m, so the platform doesn't stop while they are measured.
  run("riding", 2.5f);
  player->LockControl();
  // With his controls locked he no longer walks, but he must still be carried as smoothly.
  run("riding while he uses something", 2.5f);
}

TEST_F(Player, SeesNoJerksOnWhatTurns) {
  auto platform = Platform({0, 0.25f, 0});
  platform->rotationMode = MovingPlatformRotationMode::Spin;
  // One degree for each step of 0.02 s gives the 50 degrees a second expected below.
  platform->spinPerStep = {0, 1, 0};
  player->motor->SetPosition({0, 1, 0});
  world.Run(1);
  platform->GoTo(1);
  for (int frame = 0; frame < 5 * 144; ++frame) {  // until it has been there for a moment
    const float before = player->cameraRig->EulerAngles().y;
    world.Step(1 / 144.f);
    const float turned = Mathf::DeltaAngle(before, player->cameraRig->EulerAngles().y);
    // His view has to turn with the platform by the same share in each short frame, also in those
    // without a physics step. Reaching the other stop after four of the five seconds must not
    // disturb it.
    EXPECT_NEAR(turned * 144, 50, 5);
  }
}

/// Held as whoever uses something from there. It rose through him, or threw him aside afterwards.
TEST_F(Player, StaysInHisPlaceOnWhatCarriesHimWhileHeIsHeld) {
  const auto record = Platform({0, 0.25f, 0});
  record->rotationMode = MovingPlatformRotationMode::Spin;
  record->spinPerStep = {0, 0.5f, 0};
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 30})->GetComponentInChildren<MovingPlatform>();
  for (const auto& platform : {record, lift}) {
    // A reference to the live transform, so that later calls use the place it has by then.
    const Transform& place = *platform->transform;
    player->motor->SetPosition(place.Position() + Vector3(0, 0.6f, 1.5f));
    world.Run(3);
    const Vector3 on = place.InverseTransformPoint(Position());
    player->LockControl();
    for (int frame = 0; frame < 120; ++frame) {
      // He is set free while the platform still moves; the last 30 frames would show a shove that
      // had built up while he was held.
      if (frame == 90) player->UnlockControl();
      const Vector3 before = Position();
      world.Step();
      EXPECT_LT(Vector3::Distance(Position(), before), 0.25f) << platform->Name() << ' ' << frame;
    }
    EXPECT_LT(Vector3::Distance(place.InverseTransformPoint(Position()), on), 0.2f)
        << platform->Name();
  }
}

/// It slid away below him, and on a rising one his eye sank.
TEST_F(Player, IsCarriedWhereACrateIsOnWhichHeStands) {
  const auto record = Platform({0, 0.25f, 0});
  record->rotationMode = MovingPlatformRotationMode::Spin;
  record->spinPerStep = {0, 0.5f, 0};
  const auto crate = world.Spawn("props/crate", {0, 1.2f, 1.5f})->transform;
  world.Run(0.5f);
  player->motor->SetPosition(crate->Position() + Vector3(0, 0.7f, 0));
  world.Run(3);
  // Compared with the crate as it is now: half its height, 0.6 m, and the 0.08 m at which he
  // stands above any ground.
  EXPECT_LT(Vector3::Distance(Position(), crate->Position() + Vector3(0, 0.68f, 0)), 0.1f);
}

TEST_F(Player, LeavesALiftBehindWhenHeIsTakenElsewhereWhileHeIsHeld) {
  world.Spawn("devices/lift", {0, 0, 30});
  player->motor->SetPosition({0, 0.6f, 31.5f});
  world.Run(3);
  player->LockControl();
  player->motor->SetPosition({40, 0.1f, 0});
  world.Run(0.5f);
  // Had the lift kept its hold on him, he would go on rising although he is 40 m away.
  EXPECT_LT(Position().y, 0.2f);
}

TEST_F(Player, FindsWhatLiesOnAPlatformWhereHeLeftIt) {
  const auto platform = Platform({0, 0.25f, 20});
  platform->rotationMode = MovingPlatformRotationMode::Spin;
  platform->spinPerStep = {0, 0.5f, 0};
  const auto crate = world.Spawn("props/crate", {1.2f, 1.2f, 20})->transform;
  world.Run(1);
  // Remembered in the platform's space, where a crate that is carried properly has the same
  // coordinates however far the platform has turned.
  const Vector3 on = platform->transform->InverseTransformPoint(crate->Position());
  world.Run(5);
  EXPECT_LT(Vector3::Distance(platform->transform->InverseTransformPoint(crate->Position()), on),
            0.1f);
}

/// However it is built: one with nothing but a solid collider rested below his feet.
TEST_F(Player, SetsOffWhatHeStepsOn) {
  const auto platform = Platform({0, 0.05f, 5});
  Walk(0.8f);
  world.Run(2);
  // No test code sends the platform off here. That it has left z = 5 comes from his stepping on
  // it.
  EXPECT_GT(platform->transform->Position().z, 8);
  EXPECT_NEAR(Position().z, platform->transform->Position().z, 2);
}

/// They shoved him along before them.
TEST_F(Player, StepsIntoTheCabinsOfAWheelThatComeAtHim) {
  world.Spawn("modules/fair/cabin", {-5, 16.2f, 0});
  player->cameraRig->SnapRotation({0, -90});
  Walk(0.8f);
  EXPECT_GT(Position().y, 0.4f);
}

/// It moved between the steps in which he does, and his view jolted ten times a second.
TEST_F(Player, SwingsAlongWithAPendulum) {
  const auto hall = world.Spawn("modules/cellar/cellar", {0, 60, 0});
  const auto pendulum = hall->transform->Find("Pendulum");
  // Given in the pendulum's own space, where its floor is some 40 m below the point it hangs from.
  player->motor->SetPosition(pendulum->TransformPoint({0.7f, -40.2f, 0}));
  world.Run(1);
  Vector3 eye = player->cameraRig->transform->Position(), way;
  float swung = 0;
  for (int frame = 0; frame < 120; ++frame) {
    world.Step();
    // Keeps the last frame's way while it stores the new one. On the first frame there is none
    // yet, which is why that one is skipped.
    const Vector3 last = std::exchange(way, player->cameraRig->transform->Position() - eye);
    eye += way;
    swung += way.Magnitude();
    if (frame == 0) continue;
    EXPECT_LT(Vector3::Distance(way, last), 0.005f) << frame;
  }
  // More than a metre of travel shows that the pendulum swung at all; at rest the test would prove
  // nothing.
  EXPECT_GT(swung, 1);
}

/// The same happened on the walls round a hot plate.
TEST_F(Player, RisesEvenlyWithAWall) {
  const auto wall = world.Spawn("great/kettle/wall")->GetComponent<LocalSlideMover>();
  // With false the wall keeps its local place and so moves to the height of its new parent.
  wall->transform->SetParent(world.Create("Hall", {0, 28, 0})->transform, false);
  wall->Reverse();
  world.Run(1);
  player->motor->SetPosition({19, 0.2f, 0});
  world.Run(1);
  wall->BeginMove();
  world.Run(0.2f);
  float eye = player->cameraRig->transform->Position().y, last = 0;
  for (int frame = 0; frame < 24; ++frame) {
    world.Step();
    const float now = player->cameraRig->transform->Position().y;
    const float way = now - std::exchange(eye, now);
    if (frame > 0) {
      EXPECT_NEAR(way, last, 0.005f) << frame;
    }
    last = way;
  }
  // At least 0.05 m in the last frame, or 3 metres a second, so the even steps above were taken
  // while the wall was rising.
  EXPECT_GT(last, 0.05f);
}

/// Such as a Thorn's lightning.
TEST_F(Player, IsNotTakenForARiderByALiftThatSomethingStrikesBesideHim) {
  const auto lift =
      world.Spawn("devices/lift", {0, 0, 5})->GetComponentInChildren<MovingPlatform>();
  world.Run(1);
  const Vector3 place = lift->transform->Position();
  const auto strike = Resources::Load<GameObject>("enemies/thorn/strike");
  // As a child of the lift, beside its disc: what hangs on the lift is not to be confused with
  // somebody who stands on it.
  Object::Instantiate(strike, place + Vector3(0, 0.1f, -3.4f), Quaternion::Identity,
                      lift->transform);
  world.Run(1.2f);
  EXPECT_LT(Vector3::Distance(lift->transform->Position(), place), 0.01f);
  player->motor->SetPosition(place + Vector3::Up);
  world.Run(2);
  // The counterpart: the same lift does leave when he stands on it, so its resting before was no
  // accident.
  EXPECT_GT(Position().y, 1);
}

/// It would leave without him, and push him away.
TEST_F(Player, CallsNoLiftThatOnlyHisBladeReaches) {
  // From 0.7 to 1.3 m high and 0.8 m in front of him, it stops his body while his blade can reach
  // past it.
  Box({0, 1, 0.9f}, {10, 0.6f, 0.2f});  // a rail
  const auto lift = world.Spawn("devices/lift", {0, 0, 3.8f})->transform->Find("Disc");
  player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/shrike"));
  world.Run(0.5f);
  Fire(1.5f);
  EXPECT_LT(lift->Position().y, 0.4f);
}

TEST_F(Player, IsLeftAloneByAPlatformThatRests) {
  auto platform = Platform({0, 0.5f, 3});
  // The trigger covers z from 0 to 6 and so touches him at the origin, while the solid platform
  // begins at z = 1. A trigger must not push.
  auto reach = platform->gameObject->AddComponent<BoxCollider>();
  reach->SetSize({6, 0.5f, 6});
  reach->SetTrigger(true);
  world.Run(1);
  EXPECT_LT(Vector3::Distance(Position(), {0, 0.08f, 0}), 0.3f);
}

/// Pushed aside by his own speed as well, he flew back as fast as he had come.
TEST_F(Player, IsNotThrownBackByWhatRisesBeforeHim) {
  const auto balloon = world.Spawn("modules/balloon/basket", {0, 0, 8});
  balloon->GetComponentInChildren<MovingPlatform>()->pushFactor = 2;
  world.Run(1);
  player->motor->SetPosition({0, 1, 0});
  // The hub reports 40 metres a second forward, far more than he could walk. A push that is worked
  // out from this number would hurl him back.
  player->hub->Velocity.Set({0, 0, 40});
  float back = 0;  // metres a second
  for (int frame = 0; frame < 60; ++frame) {
    const float before = Position().z;
    world.Step();
    back = std::max(back, (before - Position().z) * 60);
  }
  EXPECT_LT(back, 5);
}

/// It rose through the pier at which it moors, and lifted him off.
TEST_F(Player, GetsIntoTheBalloonThatHeWaitsFor) {
  const auto hall = world.Spawn("modules/balloon/balloon", {0, 100, 0});
  const auto basket = hall->GetComponentInChildren<MovingPlatform>();
  const Vector3 mooring = basket->pathObject->transform->Find("2 Above")->Position();
  // The hall stands on the vertical axis through the origin, so the level part of the mooring's
  // place points straight outward. He waits 4 m out that way.
  const Vector3 out = Vector3(mooring.x, 0, mooring.z).Normalized();
  player->motor->SetPosition(mooring + out * 4 + Vector3::Up * 0.2f);
  Aim(mooring + Vector3::Up * 1.7f);
  world.Run(11);
  EXPECT_NEAR(Position().y, mooring.y, 0.3f);
  Walk(0.8f);
  // The hub names the basket as what carries him, which proves he is aboard and not merely near
  // it.
  EXPECT_EQ(player->hub->Platform.Get(), basket->transform);
}

TEST_F(Player, LooksStraightAgainAfterALanding) {
  // Seen from his feet, so the fall itself drops out and the dip of the landing remains.
  const auto eye = [&] { return player->cameraRig->transform->Position() - Position(); };
  const Vector3 before = eye();
  EXPECT_NEAR(before.y, 1.6f, 0.02f);
  player->motor->SetPosition({0, 4, 0});
  float lowest = before.y;
  for (int frame = 0; frame < 90; ++frame) {
    world.Step();
    lowest = std::min(lowest, eye().y);
  }
  EXPECT_LT(lowest, before.y - 0.05f);
  EXPECT_GT(lowest, before.y - 0.3f);
  EXPECT_LT(Vector3::Distance(eye(), before), 0.01f);
}

/// Pieces of a machine hold him up until they are gone, and count as no ground.
TEST_F(Player, FallsNoFasterAfterAWhileOnAWreck) {
  const auto wreck = Box({0, 1.5f, 0}, {4, 1, 4});
  // On this layer the box holds him up, yet the motor doesn't take it for ground.
  wreck->gameObject->layer = Layer::Debris;
  player->motor->SetPosition({0, 2.1f, 0});
  world.Run(5);
  ASSERT_GT(Position().y, 1.9f);
  Object::Destroy(wreck->gameObject);
  float fastest = 0;  // metres a frame; he falls two metres
  for (int frame = 0; frame < 60; ++frame) {
    const float height = Position().y;
    world.Step();
    fastest = std::max(fastest, height - Position().y);
  }
  EXPECT_LT(Position().y, 0.2f);
  // 0.2 m a frame is 12 metres a second. Falling speed gathered during the five seconds on the
  // wreck would show in the first frames.
  EXPECT_LT(fastest, 0.2f);
}

TEST_F(Player, JumpsAgainFromAWreck) {
  Box({0, 0.5f, 0}, {4, 1, 4})->gameObject->layer = Layer::Debris;
  player->motor->SetPosition({0, 1.1f, 0});
  world.Run(1);
  for (int jump = 0; jump < 3; ++jump) {
    Hold("Jump", 0.1f);
    world.Run(0.3f);
    Hold("Jump", 0.1f);
    // The two presses begin 0.4 s apart and have to take him more than 2 m above the wreck's top
    // at 1 m, three times in a row.
    EXPECT_GT(Highest(2), 3) << jump;
  }
}

/// Else his slide would press him down ever harder, and hold him there for good.
TEST_F(Player, JumpsOutFromBetweenASteepSlopeAndAWall) {
  Slope(60);
  // The wall reaches from z = 1 to 2, right to the foot of the slope, so he slides into a wedge
  // with no flat ground.
  Box({0, 3, 1.5f}, {20, 6, 1});
  player->motor->SetPosition({0, 4, 3});
  world.Run(10);
  const float from = Position().y;
  ASSERT_LT(from, 2);
  InputEvents::SetAction("Jump");
  EXPECT_NEAR(Highest(1) - from, 2, 0.1f);
}

TEST_F(Player, JumpsAsHighBesideWhatIsTooSteepToStandOn) {
  Slope(74);
  // Once straight at the slope and once at an angle, as pushing against it must not eat up the
  // jump either way.
  for (const float turned : {0.f, 45.f}) {
    player->motor->SetPosition({0, 0, 0});
    player->cameraRig->SnapRotation({0, turned});
    Walk(0.2f);
    InputEvents::SetAction("MoveY");
    InputEvents::SetAction("Jump");
    EXPECT_GT(Highest(0.6f), 1.5f) << turned;
    InputEvents::SetAction("MoveY", 0);
    InputEvents::SetAction("Jump", 0);
    world.Run(1);
  }
}

TEST_F(Player, TurnsAsideAtOnceBeforeASlopeThatIsTooSteep) {
  Slope(50);
  // Both runs start from the same place and differ only in whether he first presses uphill for 0.3
  // s. What he gathered against the slope must not delay his step aside.
  const auto aside = [&](float uphill) {
    player->motor->Stop();
    player->motor->SetPosition({0, 3.2f, 4.5f});
    world.Run(0.1f);
    InputEvents::SetAction("MoveY", uphill);
    world.Run(0.3f);
    InputEvents::SetAction("MoveY", 0);
    Hold("MoveX", 0.2f);
    return Position().x;
  };
  EXPECT_NEAR(aside(1), aside(0), 0.02f);
}

/// The slide still presses him down for a while.
TEST_F(Player, JumpsAsHighRightAfterASlide) {
  Slope(60);
  player->motor->SetPosition({0, 5, 4});
  // Ends in the frame in which he reaches the floor, where he stands at 0.08 m, so that the jump
  // follows the slide without a pause.
  for (int frame = 0; frame < 300 && Position().y > 0.1f; ++frame) world.Step();
  InputEvents::SetAction("Jump");
  const float after = Highest(1);
  InputEvents::SetAction("Jump", 0);
  world.Run(1);
  InputEvents::SetAction("Jump");
  // The second jump starts after a second of rest and is the measure for the first.
  EXPECT_NEAR(after, Highest(1), 0.1f);
}

}  // namespace
}  // namespace halvorn
