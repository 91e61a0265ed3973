/*
 * Checks whom a game event calls, in which order and in which frame, even when listeners change
 * the channel during a raise. Listeners write into the shared string heard, which is cleared
 * before a raise or step and then compared, so one string shows who was called and when. Stage
 * holds a world, a channel and four ears; its static pointer lets plain function pointers act on
 * the stage at hand. Steps of the world bring on what was put off, such as deferred listeners and
 * delayed responses.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/World.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/TypeRegistry.h"
#include "halvorn/core/events/EventResponse.h"
#include "halvorn/core/events/GameEventChannel.h"

namespace halvorn {
namespace {

std::string heard;  // the names of those who heard, in order

class Ear : public Behaviour {
 public:
  std::string name;
  void (*deed)() = nullptr;  ///< done after the first hearing only

  void Hear() {
    heard += name;
    // The deed is taken out before it runs. One that raises the channel reaches this ear again,
    // finds nothing left to do, and so the nesting ends after one round.
    if (auto now = std::exchange(deed, nullptr)) now();
  }
  void HearNumber(int number) { heard += name + std::to_string(number); }

  TYPE(Ear, Behaviour)
};
DESCRIBE(Ear)

class Note : public DelayedEventResponse {
  void Respond() override { heard += 'R'; }
  TYPE(Note, DelayedEventResponse)
};
DESCRIBE(Note)

/// A channel and four who may listen to it.
struct Stage {
  Stage() {
    for (const char* name : {"a", "b", "c", "d"}) {
      ears.push_back(world.Create<Ear>());
      ears.back()->name = name;
    }
    // The static helpers act on the stage built last and need it to be alive.
    current = this;
  }

  static void Listen(int ear, ListenerOptions options = {}) {
    current->channel.AddListener(Bind<&Ear::Hear>(current->ears[ear]), options);
  }
  static void Leave(int ear) {
    current->channel.RemoveListener(Bind<&Ear::Hear>(current->ears[ear]));
  }
  static void RaiseAgain() { current->channel.Raise(); }
  std::string Raise() {
    heard.clear();
    channel.Raise();
    return heard;
  }
  std::string Step(float delta = 0.1f) {
    heard.clear();
    world.Step(delta);
    return heard;
  }

  World world;
  GameEvent channel;
  std::vector<Ref<Ear>> ears;
  static inline Stage* current;
};

// Lower priorities hear first: a at -5, the response R ahead of the listeners at 0, then c at 0
// and d at 3. The flag first puts b even before a, and adding b again without it neither moves b
// nor makes it heard twice.
TEST(GameEvent, RunsByPriorityWithTheResponsesAtZero) {
  Stage stage;
  stage.channel.responses = {stage.world.Create<Note>()};
  EXPECT_EQ(stage.Raise(), "R");
  Stage::Listen(3, {.priority = 3});
  Stage::Listen(0, {.priority = -5});
  Stage::Listen(2);
  Stage::Listen(1, {.first = true});
  Stage::Listen(1);
  EXPECT_EQ(stage.Raise(), "baRcd");
}

// What b does when it hears, who hears the same raise, and who hears the next one.
TEST(GameEvent, ReachesAllOthersWhateverAListenerChanges) {
  using S = Stage;
  // A removal counts at once, an addition from the next raise on. A nested raise runs to its end
  // first: a and b hear, the inner raise calls abc, then the outer one goes on with c, which gives
  // ababcc. If b leaves before it raises again, the inner part is ac and the whole abacc.
  const struct {
    const char* what;
    void (*deed)();
    const char *now, *next;
  } kCases[] = {
      {"leaves", [] { S::Leave(1); }, "abc", "ac"},
      {"removes an earlier one", [] { S::Leave(0); }, "abc", "bc"},
      {"removes a later one", [] { S::Leave(2); }, "ab", "ab"},
      {"adds one", [] { S::Listen(3, {.priority = -1}); }, "abc", "dabc"},
      {"adds one twice", [] { S::Listen(3), S::Listen(3); }, "abc", "abcd"},
      {"adds and removes one", [] { S::Listen(3), S::Leave(3); }, "abc", "abc"},
      {"raises again", [] { S::RaiseAgain(); }, "ababcc", "abc"},
      {"raises again, then adds one", [] { S::RaiseAgain(), S::Listen(3, {.first = true}); },
       "ababcc", "dabc"},
      {"leaves, then raises again", [] { S::Leave(1), S::RaiseAgain(); }, "abacc", "ac"},
      {"destroys one", [] { Object::DestroyImmediate(S::current->ears[2]); }, "ab", "ab"},
      {"switches one off", [] { S::current->ears[2]->gameObject->SetActive(false); }, "ab", "ab"},
      {"empties the channel", [] { S::current->channel.RemoveAllListeners(); }, "ab", ""},
      {"throws", [] { throw std::runtime_error("on purpose"); }, "abc", "abc"},
  };
  for (const auto& it : kCases) {
    SCOPED_TRACE(it.what);
    LogCapture log;
    Stage stage;
    for (int ear : {0, 1, 2}) S::Listen(ear);
    stage.ears[1]->deed = it.deed;
    EXPECT_EQ(stage.Raise(), it.now);
    EXPECT_EQ(stage.Raise(), it.next);
  }
}

TEST(GameEvent, SkipsInactiveComponentsUnlessTheyInsist) {
  Stage stage;
  Stage::Listen(0);
  Stage::Listen(1, {.alwaysActive = true});
  for (int ear : {0, 1}) stage.ears[ear]->gameObject->SetActive(false);
  EXPECT_EQ(stage.Raise(), "b");
  stage.ears[0]->gameObject->SetActive(true);
  EXPECT_EQ(stage.Raise(), "ab");
}

// The first raise and 50 nested ones reach the listener, 51 in all; the next is refused with one
// error. The second raise adds another 51, so the depth is back at its start once the nesting
// unwinds.
TEST(GameEvent, StopsAChannelThatKeepsRaisingItself) {
  Stage stage;
  LogCapture log;
  struct Echo : Tracked {
    void Hear() { ++count, Stage::RaiseAgain(); }
    int count = 0;
  } echo;
  stage.channel.AddListener(Bind<&Echo::Hear>(&echo));
  stage.Raise();
  EXPECT_EQ(echo.count, 51);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
  stage.Raise();
  EXPECT_EQ(echo.count, 102);
}

TEST(GameEvent, HandsRaisesOfOtherThreadsToTheNextFrame) {
  Stage stage;
  Stage::Listen(0);
  TypedGameEvent<int> typed;
  typed.AddListener(Bind<&Ear::HearNumber>(stage.ears[1]));
  typed.AddListener(Bind<&Ear::Hear>(stage.ears[2]));
  heard.clear();
  std::thread([&] {
    // Three raises without a value become one call of a, while the typed event keeps its values in
    // order: b1c, b2c, b3c. A listener without a parameter, like c, may listen to a typed event
    // too.
    for (int i : {1, 2, 3}) stage.channel.Raise(), typed.Raise(i);
  }).join();
  EXPECT_EQ(heard, "");
  EXPECT_EQ(stage.Step(), "ab1cb2cb3c");
  EXPECT_EQ(stage.Step(), "");
}

// This channel calls even a deferred listener within Raise, without a step. The second argument of
// HasListener asks about the deferred ones. The ear has no name, so just the number is heard.
TEST(GameEvent, TellsWhatItTakesAtOnce) {
  World world;
  const auto ear = world.Create<Ear>();
  GameEventChannel<int> channel;
  const auto hear = Bind<&Ear::HearNumber>(ear);
  channel.AddDeferredListener(hear);
  EXPECT_TRUE(channel.HasListener(hear, true));
  EXPECT_FALSE(channel.HasListener(hear));
  heard.clear();
  channel.Raise(3);
  EXPECT_EQ(heard, "3");
}

TEST(GameEvent, CallsDeferredListenersOnceInTheNextFrame) {
  Stage stage;
  for (int ear : {0, 1}) stage.channel.AddDeferredListener(Bind<&Ear::Hear>(stage.ears[ear]));
  EXPECT_EQ(stage.Raise() + stage.Raise(), "");
  EXPECT_EQ(stage.Step(), "");  // the frame in which it was raised
  Object::DestroyImmediate(stage.ears[1]);
  EXPECT_EQ(stage.Step(), "a");
  EXPECT_EQ(stage.Step(), "");

  // One that raises it again has had its turn and gets another; whoever leaves gets none.
  const auto a = Bind<&Ear::Hear>(stage.ears[0]), c = Bind<&Ear::Hear>(stage.ears[2]);
  stage.channel.AddDeferredListener(c);
  stage.ears[2]->deed = [] { Stage::RaiseAgain(); };
  stage.Raise();
  // The first step ends the frame of the raise, the second calls a and c. As c raises from within
  // that step, the step already counts as the frame of the new raise, and the very next one calls.
  EXPECT_EQ(stage.Step() + stage.Step(), "ac");
  stage.channel.RemoveListener(a);
  EXPECT_EQ(stage.Step(), "c");
}

TEST(GameEvent, FallsSilentWhenTheGameQuits) {
  Stage stage;
  Stage::Listen(0);
  TypeRegistry::MarkShuttingDown();
  EXPECT_EQ(stage.Raise(), "");
}

class Permission : public EventCondition {
 public:
  static inline bool given;

 private:
  bool Test() override { return given; }
  TYPE(Permission, EventCondition)
};
DESCRIBE(Permission)

class Failure : public DelayedEventResponse {
  void Respond() override { throw std::runtime_error("on purpose"); }
  TYPE(Failure, DelayedEventResponse)
};
DESCRIBE(Failure)

TEST(GameEvent, RunsDelayedResponsesWhoseConditionsStillHold) {
  Stage stage;
  LogCapture log;
  const auto late = stage.world.Create<Note>();
  late->delay = 0.25f;
  late->conditions = {stage.world.Create<Permission>()};
  const auto failing = stage.world.Create<Failure>();
  failing->delay = 0.25f;
  stage.channel.responses = {late, failing, nullptr};

  Permission::given = true;
  stage.Raise();
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);
  // Steps of 0.1 make 0.2 after two and 0.3 after three, so the delay of 0.25 runs out in the
  // third.
  EXPECT_EQ(stage.Step() + stage.Step(), "");
  EXPECT_EQ(stage.Step(), "R");
  EXPECT_TRUE(log.Contains("on purpose"));

  stage.Raise();
  Permission::given = false;
  // The condition held at the raise but not when the delay ran out. The response is dropped then,
  // not kept until the condition holds again.
  EXPECT_EQ(stage.Step(0.3f), "");
  Permission::given = true;
  EXPECT_EQ(stage.Step(0.3f), "");
}

class Buzzer : public Behaviour {
 public:
  GameEvent pushed;
  int rings = 0;
  void Ring() { ++rings; }
  TYPE(Buzzer, Behaviour)
};
DESCRIBE(Buzzer, FIELDS(pushed), CALLS(Ring))

TEST(GameEvent, ActsOnWhatIsAroundEachCopy) {
  World world;
  const auto buzzer = world.Create<Buzzer>();
  const auto response = buzzer->gameObject->AddComponent<EngineEventResponse>();
  response->delay = 0.25f;
  WiredEvent::Call& ring = response->onRespond.calls.emplace_back();
  ring.target = buzzer;
  ring.operation = "Ring";
  buzzer->pushed.responses = {response};

  // The channel, its response and the response's target sit on one object. In the copy these
  // references must lead to the copy, or pushing it would ring the original.
  const auto copy = Object::Instantiate(buzzer);
  copy->pushed.Raise();
  world.Run(0.2f);
  EXPECT_EQ(copy->rings, 0);
  world.Run(0.1f);
  EXPECT_EQ(copy->rings, 1);
  EXPECT_EQ(buzzer->rings, 0);
}

struct Oracle : Tracked {
  explicit Oracle(int answer) : answer(answer) {}
  int Answer() { return ++asked, answer; }
  int AnswerTo(int question) { return ++asked, question * answer; }
  void Listen() { ++asked; }
  int Fail() { throw std::runtime_error("on purpose"); }
  int answer, asked = 0;
};

// An answer equal to the default 7 counts as none, so undecided is passed over and decided gives 2
// * 5 = 10. After that late isn't asked, but silent still is, as its method returns nothing. The
// listener that throws costs one error, not the answer.
TEST(QueryGameEvent, TakesTheFirstAnswerThatIsNotTheDefault) {
  World world;
  LogCapture log;
  QueryEventChannel<int, int> question(7);
  EXPECT_EQ(question.Raise(2), 7);
  Oracle undecided(7), decided(5), late(9), silent(0);
  question.AddListener(Bind<&Oracle::Answer>(&undecided));
  EXPECT_EQ(question.Raise(2), 7);
  question.AddListener(Bind<&Oracle::Fail>(&undecided));
  question.AddListener(Bind<&Oracle::AnswerTo>(&decided), {.priority = 1});
  question.AddListener(Bind<&Oracle::Answer>(&late), {.priority = 2});
  question.AddListener(Bind<&Oracle::Listen>(&silent), {.priority = 3});
  EXPECT_EQ(question.Raise(2), 10);
  EXPECT_EQ(undecided.asked, 2);
  EXPECT_EQ(late.asked, 0);
  EXPECT_EQ(silent.asked, 1);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

}  // namespace
}  // namespace halvorn
