/*
 * Runs coroutines on a Player and reads off how far they got. Each routine appends a letter to
 * notes after a wait, so the string shows which stretches have run and in what order. The tests
 * start a routine, let the world run for a while and compare the string; lastWords does the same
 * where the Player itself is destroyed.
 */
#include "engine/scene/Routine.h"

#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

class Player : public Behaviour {
 public:
  std::string notes;
  // The test stores the handle from StartCoroutine here; StopsItself needs it to stop itself.
  RoutineHandle own;
  Ref<Player> rival;

  Routine Scale(float pause) {
    notes += 'a';
    co_await Seconds(pause);
    notes += 'b';
    co_await NextFrame();
    notes += 'c';
  }
  Routine Piece() {
    co_await Scale(0.09f);
    notes += '.';
    co_await Scale(0.09f);
    notes += '!';
  }
  Routine StopsItself() {
    co_await NextFrame();
    StopCoroutine(own);
    notes += 's';
    co_await NextFrame();
    notes += '?';
  }
  Routine DestroysItsHost() {
    co_await NextFrame();
    // The host dies while its own routine is running, and notes is still used afterwards, so its
    // memory must last until the next wait.
    Object::DestroyImmediate(gameObject);
    notes += 'd';
    lastWords = notes;
    co_await NextFrame();
    lastWords = "too late";
  }
  Routine Speaks() {
    co_await Until([this] { return notes.empty(); });
    lastWords = "still here";
  }
  Routine Fails() {
    co_await Breaks();
    notes += '?';
  }
  Routine Breaks() {
    co_await NextFrame();
    throw std::runtime_error("a string broke");
  }
  Routine Calls() {
    co_await NextFrame();
    rival->notes += '!';
  }
  Routine Waits() {
    co_await Until([this] { return notes.size() > 3; });
    notes += 'u';
    co_await EndOfFrame();
    notes += 'e';
    co_await FixedStep();
    notes += 'f';
  }
  // Static, so that it can be read after the Player is gone.
  static inline std::string lastWords;
  TYPE(Player, Behaviour)
};
DESCRIBE(Player, FIELDS(rival))

TEST(Routine, WaitsRunsInnerOnesAndEnds) {
  World world;
  auto player = world.Create<Player>();
  auto handle = player->StartCoroutine(player->Piece());
  // StartCoroutine runs the routine up to its first wait at once, before any frame.
  EXPECT_EQ(player->notes, "a");
  world.Run(0.05f);
  EXPECT_EQ(player->notes, "a");
  // After 0.12 s the pause of 0.09 s is over. The end of the inner routine leads straight on to
  // the '.' and the 'a' of the second one.
  world.Run(0.07f);
  EXPECT_EQ(player->notes, "abc.a");
  player->SetEnabled(false);  // does not stop it
  world.Run(0.2f);
  EXPECT_EQ(player->notes, "abc.abc!");
  EXPECT_FALSE(handle);
  // Stopping a routine that has already ended must do no harm.
  Behaviour::StopCoroutine(handle);
}

TEST(Routine, KnowsEveryWait) {
  World world;
  auto player = world.Create<Player>();
  player->StartCoroutine(player->Waits());
  world.Step(0.02f);
  EXPECT_EQ(player->notes, "");
  // Four characters satisfy the condition. The 'u' and 'e' come in one frame, but 'f' needs a
  // fixed step, which a step of 0 does not bring.
  player->notes = "1234";
  world.Step(0.02f);
  EXPECT_EQ(player->notes, "1234ue");
  world.Step(0);
  EXPECT_EQ(player->notes, "1234ue");
  world.Step(0.02f);
  EXPECT_EQ(player->notes, "1234uef");
}

TEST(Routine, FinishesItsStretchWhenStoppedFromInside) {
  World world;
  auto player = world.Create<Player>();
  player->own = player->StartCoroutine(player->StopsItself());
  world.Run(0.1f);
  EXPECT_EQ(player->notes, "s");
  player->StartCoroutine(player->DestroysItsHost());
  world.Run(0.1f);
  EXPECT_EQ(Player::lastWords, "sd");
}

TEST(Routine, EndsWithItsHostItsOwnObjectAndItsExceptions) {
  World world;
  auto host = world.Create<Player>(), guest = world.Create<Player>();
  Player::lastWords.clear();
  // The host runs a routine that belongs to the guest. Its condition reads the guest's notes, so
  // it has to end with the guest too.
  host->StartCoroutine(guest->Speaks());
  host->StartCoroutine(host->Scale(0.1f));
  Object::DestroyImmediate(guest->gameObject);
  world.Run(0.05f);
  EXPECT_EQ(Player::lastWords, "");
  // Unlike disabling the component, deactivating the object ends its routines, and activating it
  // again does not bring them back.
  host->gameObject->SetActive(false);
  host->gameObject->SetActive(true);
  world.Run(0.2f);
  EXPECT_EQ(host->notes, "a");

  LogCapture log;
  host->StartCoroutine(host->Fails());
  world.Run(0.1f);
  EXPECT_EQ(host->notes, "a");
  EXPECT_TRUE(log.Contains("A routine of Player: a string broke"));
  host->StartCoroutine(host->Calls());
  world.Run(0.1f);
  EXPECT_TRUE(log.Contains("No Player is referred to. Empty: rival"));
}

}  // namespace
}  // namespace engine
