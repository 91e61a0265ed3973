#include <cstdio>
#include <cstdlib>
#include <functional>

#include "engine/base/Time.h"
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
    for (float time = 0; time < move.seconds; time += Time::deltaTime) {
      if (*move.action && time >= move.held) InputEvents::SetAction(move.action, 0);
      world.Step(1 / rate);
      const float step = Vector3::Distance(std::exchange(place, eye->Position()), eye->Position());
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
    const Way usual = Go(move, 60, 1);
    EXPECT_LT(usual.leap, 0.05f) << move.name;
    for (const auto& [rate, scale] :
         {std::pair(30, 1.f), {144, 1.f}, {240, 1.f}, {60, 0.5f}, {144, 0.2f}}) {
      SCOPED_TRACE(testing::Message() << move.name << " with " << rate << " frames at " << scale);
      const Way way = Go(move, static_cast<float>(rate), scale);
      const float far = Vector3::Distance(usual.end, move.from);
      EXPECT_LT(Vector3::Distance(way.end, usual.end), 0.3f + 0.05f * far);
      EXPECT_NEAR(way.highest, usual.highest, 0.2f + 0.05f * usual.highest);
      EXPECT_LT(way.leap, 8.f / rate) << "a pad throws him at 75 metres a second";
    }
  }
}

}  // namespace
}  // namespace halvorn
