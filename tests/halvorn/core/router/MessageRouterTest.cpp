/*
 * Checks how a router finds handlers by name and calls them. A handler's name is a prefix for its
 * role, such as OnEvent_ or CanStart_, followed by the name of the message. Hub offers the
 * messages, Part answers them and writes what it did into the shared string told, which Heard
 * hands out and empties. The later tests drive a TimedToggle with the world's clock and look at
 * its waiting times, its limits and handlers that switch it back.
 */
#include "halvorn/core/router/MessageRouter.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "halvorn/core/router/TimedToggle.h"

namespace halvorn {
namespace {

class Hub : public MessageRouter {
 public:
  // The text given here, not the member's name, is what handlers must carry after their prefix.
  RouterSignal Stop{this, "Stop"};
  RouterEvent<float> FallImpact{this, "FallImpact"};
  RouterRequest<float, int> Count{this, "Count"};
  RouterQuery<> Ready{this, "Ready"};
  RouterQuery<float> Fits{this, "Fits"};
  RouterProperty<Vector3> Position{this, "Position"};
  TimedToggle Jump{this, "Jump"};
  TimedToggleWith<int> SelectSlot{this, "SelectSlot"};

  TYPE(Hub, MessageRouter)
};
DESCRIBE(Hub)

std::string told;

class Part : public Behaviour {
 public:
  std::string name;
  Vector3 position;
  bool answer = true;

  void OnEvent_Stop() { told += name + "stop "; }
  void OnEvent_FallImpact(float speed) { told += Text(name, "fall", speed, " "); }
  // Notes the name first and then returns twice the whole part of the value, so 4 gives 8.
  int OnEvent_Count(float value) { return told += name, static_cast<int>(value) * 2; }
  bool OnAsk_Ready() { return answer; }
  bool OnAsk_Fits(float size) { return answer && size < 2; }
  Vector3 OnGet_Position() { return position; }
  void OnSet_Position(Vector3 value) { position = value; }
  bool CanStart_Jump() { return answer; }
  bool CanStop_Jump() { return answer; }
  void OnStart_Jump() { told += name + "up "; }
  void OnStop_Jump() { told += name + "down "; }
  void OnStartRefused_Jump() { told += name + "stays "; }
  void OnStopRefused_Jump() { told += name + "flies "; }

  TYPE(Part, Behaviour)
};
DESCRIBE(Part, CALLS(OnEvent_Stop, OnEvent_FallImpact, OnEvent_Count, OnAsk_Ready, OnAsk_Fits,
                     OnGet_Position, OnSet_Position, CanStart_Jump, CanStop_Jump, OnStart_Jump,
                     OnStop_Jump, OnStartRefused_Jump, OnStopRefused_Jump))

class QuietPart : public Part {
 public:
  void OnEvent_Stop() {}

  TYPE(QuietPart, Part)
};
DESCRIBE(QuietPart, CALLS(OnEvent_Stop))

struct MessageRouterTest : testing::Test {
  // The string outlives a test, so what an earlier one left must go first.
  MessageRouterTest() { told.clear(); }
  Ref<Part> Add(const char* name) {
    const auto part = world.Create<Part>();
    part->name = name;
    hub->Register(part);
    return part;
  }
  std::string Heard() { return std::exchange(told, ""); }

  World world;
  // Has to stand after the world, which creates it.
  Ref<Hub> hub = world.Create<Hub>();
};

TEST_F(MessageRouterTest, BindsComponentsByTheNamesOfTheirOperations) {
  // With nobody registered a request gives 0, a query says yes, and a property keeps the value
  // itself.
  EXPECT_EQ(hub->Count.Send(4), 0);
  EXPECT_TRUE(hub->Ready.Ask());
  EXPECT_EQ(hub->Position.Get(), Vector3());
  hub->Position.Set(Vector3::Up);
  EXPECT_EQ(hub->Position.Get(), Vector3::Up);  // nobody else keeps it

  const auto a = Add("a");
  LogCapture log;
  const auto b = Add("b");
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);  // of two answers to Fits
  hub->Stop.Send();
  hub->FallImpact.Send(1.5f);
  // Both parts are called, but the result is that of one, 8, and not the sum of 16.
  EXPECT_EQ(hub->Count.Send(4), 8);
  EXPECT_EQ(Heard(), "astop bstop afall1.5 bfall1.5 ab");
  // A property belongs to the part registered last: b takes the value and a keeps its own.
  hub->Position.Set(Vector3::One);
  EXPECT_EQ(b->position, Vector3::One);
  EXPECT_EQ(a->position, Vector3());
  b->answer = false;
  // One no is enough, although a still says yes.
  EXPECT_FALSE(hub->Ready.Ask());

  hub->Unregister(a);  // b still answers
  hub->Stop.Send();
  EXPECT_EQ(Heard(), "bstop ");
  EXPECT_EQ(hub->Position.Get(), Vector3::One);
  // A destroyed part needs no Unregister; the router stops calling it, and the query is back to
  // yes.
  Object::DestroyImmediate(b);
  hub->Stop.Send();
  EXPECT_EQ(Heard(), "");
  EXPECT_TRUE(hub->Ready.Ask());
}

// A router that is still asleep remembers who registers and binds them when it wakes. Whoever has
// left by then, like c, isn't bound. The waiting parts are bound from the last to the first, hence
// b before a.
TEST_F(MessageRouterTest, BindsEarlyComponentsWhenItWakes) {
  LogCapture log;
  const auto object = world.Create();
  object->SetActive(false);
  const auto sleeping = object->AddComponent<Hub>();
  hub = sleeping;
  Add("a");
  Add("b");
  hub->Unregister(Add("c"));
  sleeping->Stop.Send();
  EXPECT_EQ(Heard(), "");
  object->SetActive(true);
  sleeping->Stop.Send();
  EXPECT_EQ(Heard(), "bstop astop ");
}

class Stutterer : public MessageRouter {
 public:
  RouterSignal Stop{this, "Stop"}, Rise{this, "Stop"};

  TYPE(Stutterer, MessageRouter)
};
DESCRIBE(Stutterer)

TEST_F(MessageRouterTest, ReportsTwoMessagesOfOneName) {
  LogCapture log;
  world.Create<Stutterer>();
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

// Handlers aren't virtual. The nearest class that describes one wins, so the empty Stop silences
// the inherited one, while FallImpact still comes from Part.
TEST_F(MessageRouterTest, LetsDerivedClassesHideHandlers) {
  const auto quiet = world.Create<QuietPart>();
  hub->Register(quiet);
  hub->Stop.Send();
  EXPECT_EQ(Heard(), "");
  hub->FallImpact.Send(1);
  EXPECT_EQ(Heard(), "fall1 ");
}

// Operations with the right name and a wrong signature.
class Misfit : public Behaviour {
 public:
  void OnEvent_FallImpact(double) {}
  void OnEvent_Count(float) {}
  void OnEvent_Stop(int) {}
  void OnAsk_Ready() {}
  bool OnAsk_Fits() { return false; }
  Vector3 OnGet_Position(Vector3 value) { return value; }
  void OnSet_Position(const Vector3& value) { kept = value; }  // this one fits
  void CanStart_Jump(int, int) {}
  void OnStart_Unknown(int, int) {}
  Vector3 kept;

  TYPE(Misfit, Behaviour)
};
DESCRIBE(Misfit, CALLS(OnEvent_FallImpact, OnEvent_Count, OnEvent_Stop, OnAsk_Ready, OnAsk_Fits,
                       OnGet_Position, OnSet_Position, CanStart_Jump, OnStart_Unknown))

TEST_F(MessageRouterTest, RefusesOtherSignatures) {
  LogCapture log;
  const auto misfit = world.Create<Misfit>();
  hub->Register(misfit);
  // One error for each handler whose message exists but whose parameters or result differ. The
  // setter with a const reference is accepted, and OnStart_Unknown goes unmentioned because Hub
  // has no such message.
  EXPECT_EQ(log.Count(LogLevel::Error), 7);
  EXPECT_TRUE(
      log.Contains("Misfit has void OnEvent_FallImpact(double); the router Hub needs void "
                   "OnEvent_FallImpact(float)"));
  hub->Position.Set(Vector3::One);
  EXPECT_EQ(misfit->kept, Vector3::One);
}

TEST_F(MessageRouterTest, SwitchesTogglesUnderConditions) {
  const auto part = Add("");
  TimedToggle& jump = hub->Jump;
  jump.SetCooldown(5);
  jump.SetMinActiveDuration(1);
  // With false this is a mere question: it says that the toggle could start, and doesn't start it.
  EXPECT_TRUE(jump.TryActivate(false));
  EXPECT_FALSE(jump.IsActive());

  part->answer = false;
  EXPECT_FALSE(jump.TryActivate());
  part->answer = true;
  EXPECT_TRUE(jump.TryActivate());
  EXPECT_FALSE(jump.TryActivate());
  EXPECT_FALSE(jump.TryDeactivate());  // too early
  // A handler's no is told to the parts as "stays". The second start and the early stop, refused
  // by the toggle itself, are told to nobody.
  EXPECT_EQ(Heard(), "stays up ");
  world.Run(1.1f);
  part->answer = false;
  EXPECT_FALSE(jump.TryDeactivate());
  part->answer = true;
  EXPECT_TRUE(jump.TryDeactivate());
  EXPECT_EQ(Heard(), "flies down ");

  // The cooldown of 5 isn't over after 4.8. ActivateFor starts regardless, and Deactivate(2) ends
  // it at once, although 3 were asked for, and sets a wait of 2 instead of 5: after 1.9 a start is
  // refused, after 2.1 it succeeds.
  world.Run(4.8f);
  EXPECT_FALSE(jump.TryActivate());
  jump.ActivateFor(3);
  jump.Deactivate(2);
  world.Run(1.9f);
  EXPECT_FALSE(jump.TryActivate());
  world.Run(0.2f);
  EXPECT_TRUE(jump.TryActivate());
}

TEST_F(MessageRouterTest, SwitchesTogglesOffInTime) {
  TimedToggle& jump = hub->Jump;
  jump.SetMaxActiveDuration(4);
  jump.TryActivate();
  world.Run(3);
  jump.Deactivate();
  jump.TryActivate();
  world.Run(3.9f);
  // The limit of 4 counts from the latest start. Counted from the first one, 3 + 3.9 would be far
  // beyond it.
  EXPECT_TRUE(jump.IsActive());
  world.Run(0.2f);
  EXPECT_FALSE(jump.IsActive());

  jump.TryActivate();
  jump.Deactivate();
  jump.SetMaxActiveDuration(-1);
  jump.TryActivate();
  // A negative limit means none. Waiting 5 also shows that the end planned for the activation
  // before, at 4, was called off.
  world.Run(5);
  EXPECT_TRUE(jump.IsActive());
}

// No minimum is set here, so the refusal at 2.9 comes from the forced 3 alone.
TEST_F(MessageRouterTest, HoldsAnActivityThatWasForced) {
  hub->Jump.ActivateFor(3);
  world.Run(2.9f);
  EXPECT_FALSE(hub->Jump.TryDeactivate());
  world.Run(0.2f);
  EXPECT_TRUE(hub->Jump.TryDeactivate());
}

TEST_F(MessageRouterTest, FollowsHandlersThatSwitchItBack) {
  struct Contrary : Tracked {
    TimedToggle& toggle;
    int starts = 0;
    explicit Contrary(TimedToggle& toggle) : toggle(toggle) {}
    void Stop() {
      // Switches off just the first time, so that the second start below stays on and can be
      // stopped.
      if (++starts == 1) toggle.Deactivate();
    }
    void Start() { toggle.ActivateFor(1); }
  } contrary(hub->Jump);
  hub->Jump.onActivated.Add(Bind<&Contrary::Stop>(&contrary));
  // The result tells that the toggle started, not that it is still on when the call returns.
  EXPECT_TRUE(hub->Jump.TryActivate());
  EXPECT_FALSE(hub->Jump.IsActive()) << "switched off while it started";
  hub->Jump.TryActivate();
  hub->Jump.onDeactivated.Add(Bind<&Contrary::Start>(&contrary));
  hub->Jump.Deactivate();
  EXPECT_TRUE(hub->Jump.IsActive()) << "switched on again while it stopped";
}

// A refused start must leave the payload alone: 4 doesn't replace 3, and 5 doesn't appear during
// the wait of 1 after the stop, which put the payload back to 0.
TEST_F(MessageRouterTest, KeepsAPayloadForOneActivation) {
  EXPECT_TRUE(hub->SelectSlot.TryActivateWith(3));
  EXPECT_FALSE(hub->SelectSlot.TryActivateWith(4));
  EXPECT_EQ(hub->SelectSlot.GetPayload(), 3);
  hub->SelectSlot.Deactivate(1);
  EXPECT_EQ(hub->SelectSlot.GetPayload(), 0);
  EXPECT_FALSE(hub->SelectSlot.TryActivateWith(5));
  EXPECT_EQ(hub->SelectSlot.GetPayload(), 0);
}

}  // namespace
}  // namespace halvorn
