/*
 * Sends the player through scripted moves and dashes in a simulated arena, and measures how his
 * body and his eye travel. The time scale tests take one run at normal speed as the measure and
 * compare other frame rates and slower time with it, within tolerances. The others put bounds on
 * the eye itself: how far it may jump in a frame, lag behind the body or come into a wall. The
 * helpers reset the one shared player before each run, so the runs must follow one another and
 * clear away what they built.
 */
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <vector>

#include "engine/base/Random.h"
#include "engine/base/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/enemies/great/walker/WalkerParts.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// The same hands, at any frame rate and whatever the pace of time. PACE=1 prints all figures.
class Pace : public Arena {
 protected:
  struct Move {
    const char* name;
    const char* action;
    float held, seconds;  ///< of game time
    Vector3 from;
    std::function<void()> push;
  };
  struct Way {
    Vector3 end;
    float highest = 0;
    float leap = 0;  ///< metres that the eye went more in a frame than in those before and after
  };

  // Plays one move from a fresh start and gives where it ended, how high it got and how unevenly
  // the eye went. The reset and the wait run at normal pace; the scale is set just before the move
  // and put back to 1 after it, so the next call waits equally long.
  Way Go(const Move& move, float rate, float scale) {
    player->motor->Stop();
    player->motor->SetPosition({0, 0.1f, 0});
    player->cameraRig->SnapRotation({});
    world.Run(1.2f);  // until he can dash again
    PauseController::Instance()->SetNormalTimeScale(scale);
    player->motor->SetPosition(move.from);
    if (move.push) move.push();
    if (*move.action) InputEvents::SetAction(move.action);

    Way way;
    float before = 0, last = 0;
    const auto& eye = player->cameraRig->transform;
    Vector3 place = eye->Position();
    // Counts game time, so slow motion takes more frames for the same move: a step of 1/144 s at
    // scale 0.2 advances it by 1/720 s, and 1.5 s take about 1080 frames.
    for (float time = 0; time < move.seconds; time += Time::deltaTime) {
      if (*move.action && time >= move.held) InputEvents::SetAction(move.action, 0);
      world.Step(1 / rate);
      const float step = Vector3::Distance(std::exchange(place, eye->Position()), eye->Position());
      // Judges the frame before this one against both its neighbours. Steps of 0.10, 0.18 and 0.11
      // m give 0.18 - 0.11 = 0.07, while a steady speeding up such as 0.10, 0.12, 0.14 gives less
      // than nothing and doesn't count. The first tenth of a second is left out, as he has just
      // been put in his place.
      if (time > 0.1f) way.leap = std::max(way.leap, last - std::max(before, step));
      before = std::exchange(last, step);
      way.highest = std::max(way.highest, Position().y);
    }
    way.end = Position();
    PauseController::Instance()->SetNormalTimeScale(1);
    if (std::getenv("PACE"))
      std::printf("%-14s %3.0f frames at %.1f: %6.2f ahead, %6.2f aside, %5.2f high, leaps %.3f\n",
                  move.name, rate, scale, way.end.z - move.from.z, way.end.x, way.highest,
                  way.leap);
    return way;
  }
};

TEST_F(Pace, IsTheSameForWalkingJumpingDashingAndBeingPushed) {
  // They stand 40 m off to either side of the origin, where the other moves start; the last two
  // moves begin 2 m up at these places.
  world.Spawn("devices/launch-pad", {0, 0, 40});
  world.Spawn("devices/spring", {0, 0, -40});
  const auto motor = player->motor;
  const auto push = [=] { motor->AddForce({0.4f, 0, 0}); };
  const auto softPush = [=] { motor->AddSoftForce({0.4f, 0, 0}, 5); };
  const Move moves[] = {
      {"walking", "MoveY", 1, 1.5f, {0, 0.08f, 0}, {}},
      {"a tapped jump", "Jump", 0.1f, 0.5f, {0, 0.08f, 0}, {}},
      {"a held jump", "Jump", 0.5f, 0.8f, {0, 0.08f, 0}, {}},
      {"a dash", "Dash", 0.1f, 0.6f, {0, 0.08f, 0}, {}},
      {"a push", "", 0, 1.2f, {0, 0.08f, 0}, push},
      {"a soft push", "", 0, 1.2f, {0, 0.08f, 0}, softPush},
      {"a pad", "", 0, 2, {0, 2, 40}, {}},
      {"a spring", "", 0, 0.9f, {0, 2, -40}, {}},
  };
  for (const Move& move : moves) {
    // The measure for the runs below: 60 frames a second at normal pace.
    const Way usual = Go(move, 60, 1);
    EXPECT_LT(usual.leap, 0.06f) << move.name;
    for (const auto& [rate, scale] :
         {std::pair(30, 1.f), {144, 1.f}, {240, 1.f}, {60, 0.5f}, {144, 0.2f}}) {
      SCOPED_TRACE(testing::Message() << move.name << " with " << rate << " frames at " << scale);
      const Way way = Go(move, static_cast<float>(rate), scale);
      const float far = Vector3::Distance(usual.end, move.from);
      // The allowance grows with the distance: after 10 m he may end 0.3 + 0.5 = 0.8 m elsewhere.
      EXPECT_LT(Vector3::Distance(way.end, usual.end), 0.3f + 0.05f * far);
      EXPECT_NEAR(way.highest, usual.highest, 0.2f + 0.05f * usual.highest);
      // Longer frames hold longer steps, so the bound follows the rate: 0.27 m at 30 frames, 0.03
      // m at 240.
      EXPECT_LT(way.leap, 8.f / rate) << "a pad throws him at 75 metres a second";
    }
  }
}

struct Obstacle {
  const char* name;
  std::vector<std::pair<Vector3, Vector3>> boxes;  ///< centres and sizes
  float turn = 0;                                  ///< degrees
  Vector3 speed = {};
};

/// He dashes into something from so far ahead, at so many frames a second.
struct Dashes : Pace {
  // Sets the boxes up, each turned about the vertical by the same angle. The caller keeps the list
  // to move the boxes and must destroy them.
  std::vector<Ref<BoxCollider>> Build(const Obstacle& obstacle) {
    std::vector<Ref<BoxCollider>> boxes;
    for (const auto& [center, size] : obstacle.boxes) {
      boxes.push_back(Box(center, size, {0, obstacle.turn, 0}));
      // What moves gets a kinematic body: LeapBefore shifts it through its transform, and no force
      // may push it off its way.
      if (obstacle.speed != Vector3::Zero)
        boxes.back()->gameObject->AddComponent<Rigidbody>()->SetKinematic(true);
    }
    return boxes;
  }

  /// Gives how far his eye got ahead of his body in a frame, or back.
  float LeapBefore(const Obstacle& obstacle, int rate, float from) {
    player->motor->Stop();
    player->motor->SetPosition({0, 0.1f, from});
    player->cameraRig->SnapRotation({});
    world.Run(1.2f);  // until he can dash again
    // Built only after the wait, so that nothing touches him before the dash and a moving obstacle
    // starts together with him.
    const auto boxes = Build(obstacle);
    InputEvents::SetAction("Dash");
    const auto& eye = player->cameraRig->transform;
    Vector3 place = eye->Position();
    std::array<float, 3> speeds{};  // of the body, in the last frames
    float leap = 0;
    // At 60 frames a second this is 36 frames: the key is let go from frame 7 on, and the obstacle
    // moves in the first 18. A door at 12 m/s thus goes 18 * 0.2 = 3.6 m.
    for (int frame = 0; frame < 0.6f * rate; ++frame) {
      if (frame > 0.1f * rate) InputEvents::SetAction("Dash", 0);
      if (frame < 0.3f * rate)
        for (const auto& box : boxes)
          box->transform->SetPosition(box->transform->Position() +
                                      obstacle.speed / static_cast<float>(rate));
      world.Step(1.f / rate);
      // A ring of three, so a frame in which the body has already stopped is still measured
      // against its speed just before.
      speeds[frame % 3] = player->motor->Velocity().Magnitude();
      const Vector3 way = eye->Position() - place;
      place += way;
      const float fastest = *std::ranges::max_element(speeds);
      // Takes the worse of two faults. Forwards, the eye may go as far as the body's top speed of
      // the last three frames: at 30 m/s and 60 frames that is 0.5 m, and a step of 0.53 m counts
      // as 0.03. Backwards, it may go only as fast as the obstacle itself can push.
      leap = std::max({leap, way.Magnitude() - fastest * Time::deltaTime,
                       -way.z - obstacle.speed.Magnitude() * Time::deltaTime});
      EXPECT_FALSE(Physics::CheckSphere(place, 0.05f, FirstPersonMotor::kCollisionMask))
          << "his eye is in it in frame " << frame;
    }
    // Destroyed at once, since the next call puts him back on the same track right away.
    for (const auto& box : boxes) Object::DestroyImmediate(box->gameObject);
    return leap;
  }
};

/// Whatever ends a dash, the eye neither runs on nor leaps back, and stays out of it.
TEST_F(Dashes, LetTheEyeStopAsSoftlyAsTheBody) {
  // Most front faces lie at z = 4: the wall has its centre at 4.5 and is 1 m deep. The beam hangs
  // from 1.6 to 2.2 m, the narrowing leaves a gap of 0.8 m, and the wall behind the kerb begins at
  // 4.7.
  const Obstacle obstacles[] = {
      {"a wall", {{{0, 2, 4.5f}, {20, 4, 1}}}},
      {"a slanting wall", {{{0, 2, 4.5f}, {20, 4, 1}}}, 30},
      {"a step", {{{0, 0.2f, 6}, {20, 0.4f, 4}}}},
      {"a high step", {{{0, 0.5f, 6}, {20, 1, 4}}}},
      {"a kerb before a wall", {{{0, 0.2f, 6}, {20, 0.4f, 4}}, {{0, 2, 5.2f}, {20, 4, 1}}}},
      {"a low beam", {{{0, 1.9f, 4.5f}, {20, 0.6f, 1}}}},
      {"a corner", {{{-2, 2, 4.5f}, {4.6f, 4, 1}}}},
      {"a narrowing", {{{-1.7f, 2, 4.5f}, {2.6f, 4, 1}}, {{1.7f, 2, 4.5f}, {2.6f, 4, 1}}}},
      {"a closing door", {{{-4, 2, 3.5f}, {4, 4, 0.4f}}}, 0, {12, 0, 0}},
      {"a machine", {{{0, 1, 7}, {1.2f, 2, 1.2f}}}, 0, {0, 0, -6}},
  };
  for (const Obstacle& obstacle : obstacles)
    for (const int rate : {30, 60, 144, 240})
      for (const float from : {0.f, 0.13f, 0.26f, 0.39f, 1.5f}) {
        // The different starts shift the frame in which he meets the obstacle, so a leap that
        // needs an unlucky frame has more chances to show.
        SCOPED_TRACE(Text(obstacle.name, " with ", rate, " frames from ", from));
        const float leap = LeapBefore(obstacle, rate, from);
        EXPECT_LT(leap, 0.08f);
        if (std::getenv("PACE"))
          std::printf("%-21s %3d frames from %.2f: leaps %.3f\n", obstacle.name, rate, from, leap);
      }
}

TEST_F(Pace, LetsTheEyeKeepUpOnLongStairs) {
  // Each box reaches down to -0.16 and its top lies 0.32 m above the last: 0.16, 0.48, 0.80. Over
  // a depth of 0.49 m that climbs at about 33 degrees.
  for (int step = 0; step < 50; ++step)
    Box({0, 0.16f * step, 5 + 0.49f * step}, {4, 0.32f * (step + 1), 0.49f});
  player->cameraRig->SnapRotation({});
  Walk(1.5f);
  const auto& eye = player->cameraRig->transform;
  const float height = Position().y;
  InputEvents::SetAction("MoveY");
  // Gives the mean height by which the eye lags below its proper place over the body. The keys
  // stay as they are, so the second call measures a dash on top of the walk.
  const auto behind = [&](int frames) {
    float sum = 0;
    for (int frame = 0; frame < frames; ++frame) {
      world.Step();
      sum += Position().y + player->cameraRig->positionOffset.y - eye->Position().y;
    }
    return sum / frames;
  };
  EXPECT_LT(behind(60), 0.25f);
  InputEvents::SetAction("Dash");
  EXPECT_LT(behind(10), 0.42f) << "in a dash";
  InputEvents::SetAction("Dash", 0);
  InputEvents::SetAction("MoveY", 0);
  // Without a real climb the lag would be small for no good reason.
  EXPECT_GT(Position().y, height + 6);
}

/// A way may shut on somebody who stands in it.
TEST_F(Pace, TakesTheEyeAlongWithWhomAWallPushesOut) {
  const auto& eye = player->cameraRig->transform;
  for (const int rate : {60, 144})
    for (const float yaw : {0.f, 90.f, 180.f})
      for (const float ahead : {0.f, 0.3f, 0.6f}) {
        player->motor->Stop();
        player->motor->SetPosition({0, 0.1f, 0});
        player->cameraRig->SnapRotation({0, yaw});
        world.Run(0.7f);
        // The wall is 0.8 m thick around z = ahead. Its middle is on him at 0; at 0.3 it still
        // covers his middle, and at 0.6 its face is 0.2 m before it.
        const auto wall = Box({0, 4, ahead}, {8, 8, 0.8f});
        Vector3 place = eye->Position();
        for (int frame = 0; frame < 0.8f * rate; ++frame) {
          world.Step(1.f / rate);
          const float step = Vector3::Distance(std::exchange(place, eye->Position()), place);
          EXPECT_LT(step, 25.f / rate) << rate << " frames, " << yaw << " degrees, " << ahead;
        }
        // More than 1 m from the wall's middle is more than 0.6 m from its face, on whichever side
        // he came out.
        EXPECT_GT(std::abs(Position().z - ahead), 1) << "he is out of it";
        Object::DestroyImmediate(wall->gameObject);
      }
}

/// Steps are shorter in slow motion, and so is each push that lasts for one.
TEST_F(Pace, IsTheSameForWhatTumblesOrIsDrawn) {
  const auto turnAndWay = [&](const char* prefab, float scale) {
    // The same seed for both paces, so that random throws or turns don't make the difference.
    Random::InitState(1);
    PauseController::Instance()->SetNormalTimeScale(scale);
    const Vector3 from{0, 8, 30};
    const auto thing = world.Spawn(prefab, from);
    // Only what can be drawn gets a goal, 60 m off, so it's still on its way when it is measured;
    // the coin just falls and tumbles.
    if (const auto pull = thing->GetComponent<PullToTarget>()) {
      pull->useFixedPoint = true;
      pull->fixedPoint = {0, 8, 90};
    }
    // Run counts unscaled time: 0.5 s at a scale of 0.2 need 2.5 s.
    world.Run(0.5f / scale);
    const float spin = thing->GetComponent<Rigidbody>()->AngularVelocity().Magnitude();
    const float way = Vector3::Distance(thing->transform->Position(), from);
    Object::Destroy(thing);
    return Vector2(spin, way);
  };
  for (const char* prefab : {"props/loose-coin", "great/walker/wisp"}) {
    const Vector2 usual = turnAndWay(prefab, 1), slow = turnAndWay(prefab, 0.2f);
    EXPECT_NEAR(slow.x, usual.x, 0.1f * usual.x) << prefab;
    EXPECT_NEAR(slow.y, usual.y, 0.1f * usual.y) << prefab;
  }
}

}  // namespace
}  // namespace halvorn
