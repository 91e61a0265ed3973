/*
 * Checks when a thing that can be used wakes for the player and what it then tells its listeners.
 * The tests move the probe, the player or his gaze, let the world run for a moment, and read
 * IsActive() and the counts of one shared witness. A wall ends the activity after a short grace,
 * his death within a step, and switching the probe off at once.
 */
#include "halvorn/hud/prompts/AimProbe.h"

#include "halvorn/player/PlayerEventHub.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Probe : public Arena {
 protected:
  // Shared by all probes of a test, so a count is their sum: one use also means that no second
  // probe was used.
  struct Witness : Tracked {
    int uses = 0, holds = 0, idles = 0, hidden = 0;
    void Use() { ++uses; }
    void Hold() { ++holds; }
    void Idle() { ++idles; }
    void Hide() { ++hidden; }
  };

  Ref<AimProbe> Thing(Vector3 at) {
    auto probe = world.Create<AimProbe>(at);
    probe->onUse.AddListener(Bind<&Witness::Use>(&witness));
    probe->onHold.AddListener(Bind<&Witness::Hold>(&witness));
    probe->onIdle.AddListener(Bind<&Witness::Idle>(&witness));
    probe->onHidden.AddListener(Bind<&Witness::Hide>(&witness));
    return probe;
  }

  Witness witness;
};

TEST_F(Probe, WorksForWhoIsNearAndLooks) {
  const float eye = player->cameraRig->transform->Position().y;
  auto probe = Thing({0, eye, 5});
  struct Case {
    const char* what;
    Vector3 at;
    bool works;
  };
  // The last two are both at his side, 5 and 1 away, and only the nearer one is within the
  // nearRange of 2.
  for (const auto& [what, at, works] : {Case{"before him", {0, eye, 5}, true},
                                        {"too far", {0, eye, 9}, false},
                                        {"at his side", {5, eye, 0}, false},
                                        {"so near that he needn't look", {1, eye, 0}, true}}) {
    probe->nearRange = 2;
    probe->transform->SetPosition(at);
    world.Run(0.1f);
    EXPECT_EQ(probe->IsActive(), works) << what;
  }
  probe->transform->SetPosition({0, eye, 5});
  world.Run(0.1f);
  // Stands between his eye and the thing at 5. The probe outlasts the first 0.1 s but not 0.3 s.
  Box({0, 2, 3}, {4, 4, 0.2f});
  world.Run(0.1f);
  EXPECT_TRUE(probe->IsActive()) << "somebody may pass between";
  world.Run(0.2f);
  EXPECT_FALSE(probe->IsActive()) << "behind a wall";
}

TEST_F(Probe, DoesNotFlickerWhereItsRangeEnds) {
  const auto probe = Thing({0, player->cameraRig->transform->Position().y, 5});
  const float distance =
      Vector3::Distance(probe->transform->Position(), player->transform->Position());
  // The same -0.1 gives different answers by what came before: off at first, still on after 0.1,
  // still off after -0.4. So the probe wakes within its range and lets go only somewhere between
  // 0.1 and 0.4 beyond it.
  const std::pair<float, bool> kSteps[] = {
      {-0.1f, false}, {0.1f, true}, {-0.1f, true}, {-0.4f, false}, {-0.1f, false}};
  for (const auto& [spare, works] : kSteps) {
    probe->range = distance + spare;
    world.Run(0.1f);
    EXPECT_EQ(probe->IsActive(), works) << spare;
  }
}

TEST_F(Probe, UsesOneThingWithEachPress) {
  const float eye = player->cameraRig->transform->Position().y;
  const auto aimedAt = Thing({0, eye, 4}), beside = Thing({0.5f, eye, 4});
  world.Run(0.1f);
  EXPECT_TRUE(aimedAt->IsActive());
  EXPECT_FALSE(beside->IsActive()) << "he looks at the other one";
  EXPECT_EQ(witness.uses, 0);
  EXPECT_GT(witness.idles, 0);
  // Kept down for half a second: onUse must come once for the press, while onHold goes on.
  InputEvents::SetAction("Interact");
  world.Run(0.5f);
  EXPECT_EQ(witness.uses, 1);
  EXPECT_GT(witness.holds, 10);
  InputEvents::SetAction("Interact", 0);
  player->motor->SetPosition({0, 0.1f, -20});
  world.Run(0.1f);
  EXPECT_EQ(witness.hidden, 1);
}

TEST_F(Probe, FollowsHisEyesInSlowMotion) {
  const float eye = player->cameraRig->transform->Position().y;
  const auto left = Thing({-0.5f, eye, 4}), right = Thing({0.5f, eye, 4});
  PauseController::Instance()->SlowTime(left, 0.2f);
  // The second thing gets only 0.1 s to take over from the first, so the change must not wait for
  // slowed time.
  for (const auto& [seconds, thing] : {std::pair(0.5f, left), {0.1f, right}, {0.3f, left}}) {
    Aim(thing->transform->Position());
    world.Run(seconds);
    EXPECT_TRUE(thing->IsActive());
    const int before = witness.uses;
    Hold("Interact", 0.05f);
    EXPECT_EQ(witness.uses, before + 1) << "and his hand";
  }
}

TEST_F(Probe, LetsGoOfWhoeverFalls) {
  const auto probe = Thing({0, player->cameraRig->transform->Position().y, 4});
  world.Run(0.1f);
  ASSERT_TRUE(probe->IsActive());
  player->hub->Dead.TryActivate();
  world.Step();
  EXPECT_FALSE(probe->IsActive()) << "the page of what he was taking opened over his end";
}

TEST_F(Probe, TellsWhenItFallsAsleep) {
  const auto probe = Thing({0, player->cameraRig->transform->Position().y, 4});
  world.Run(0.1f);
  ASSERT_TRUE(probe->IsActive());
  // The event has to come out of this call, as no step follows in which the probe could still
  // tell.
  probe->gameObject->SetActive(false);
  EXPECT_EQ(witness.hidden, 1) << "or the prompt of what it belongs to stays for ever";
}

}  // namespace
}  // namespace halvorn
