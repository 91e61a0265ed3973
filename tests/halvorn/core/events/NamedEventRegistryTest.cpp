/*
 * Checks two static registries that call handlers by name: one knows names alone, the other an
 * object together with a name. Voice is the receiver for both; what it hears is added up in heard,
 * so sums tell which handlers ran. The signature is given as a template argument when a handler is
 * added and again when it is called, and the two must agree.
 */
#include "halvorn/core/events/NamedEventRegistry.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "halvorn/core/router/NamedHandlerRegistry.h"
#include "halvorn/util/scenery/ConstantRotator.h"

namespace halvorn {
namespace {

struct Voice : Tracked {
  explicit Voice(int answer) : answer(answer) {}
  int Answer(int question) { return question + answer; }
  void Hear(float value) { heard += value; }
  void HearVector(Vector3 value) { heard += value.x; }
  void Leave(Ref<GameObject>) {
    ++heard;
    NamedEventRegistry::Unsubscribe<void(Ref<GameObject>)>("Bye", Bind<&Voice::Leave>(this));
  }
  // Needs other to be set. It takes off a handler that stands later in the same send, before that
  // one has had its turn.
  void Silence(float) {
    NamedEventRegistry::Unsubscribe<void(float)>("Noise", Bind<&Voice::Hear>(other));
  }
  int answer;
  float heard = 0;
  Voice* other = nullptr;
};

// Of several handlers the last one subscribed gives the result: a after b makes 1 + 10 = 11, and
// once a is gone b makes 1 + 20 = 21. Subscribing a twice takes two calls to undo. The third
// returns false instead of throwing, because the name is known by then and still has b.
TEST(NamedEventRegistry, CallsAllAndKeepsOneSignatureAName) {
  World world;
  using Question = int(int);
  EXPECT_EQ(NamedEventRegistry::Send<Question>("Ask", 1), 0);
  EXPECT_THROW(NamedEventRegistry::SendRequired<Question>("Ask", 1), MissingReceiverException);

  Voice a(10), b(20);
  const auto answerA = Bind<&Voice::Answer>(&a), answerB = Bind<&Voice::Answer>(&b);
  EXPECT_THROW(NamedEventRegistry::Unsubscribe<Question>("Ask", answerA), EventNotFoundException);
  NamedEventRegistry::Subscribe<Question>("Ask", answerB);
  NamedEventRegistry::Subscribe<Question>("Ask", answerA);
  NamedEventRegistry::Subscribe<Question>("Ask", answerA);
  EXPECT_EQ(NamedEventRegistry::Send<Question>("Ask", 1), 11);
  EXPECT_TRUE(NamedEventRegistry::Unsubscribe<Question>("Ask", answerA));
  EXPECT_TRUE(NamedEventRegistry::Unsubscribe<Question>("Ask", answerA));
  EXPECT_FALSE(NamedEventRegistry::Unsubscribe<Question>("Ask", answerA));
  EXPECT_EQ(NamedEventRegistry::Send<Question>("Ask", 1), 21);
  EXPECT_THROW(NamedEventRegistry::Send<int(float)>("Ask", 1.f), std::invalid_argument);
}

TEST(NamedEventRegistry, LetsHandlersLeaveWhileTheyAreCalled) {
  World world;
  using Farewell = void(Ref<GameObject>);
  Voice a(0), b(0);
  NamedEventRegistry::Subscribe<Farewell>("Bye", Bind<&Voice::Leave>(&a));
  NamedEventRegistry::Subscribe<Farewell>("Bye", Bind<&Voice::Leave>(&b));
  EXPECT_THROW(NamedEventRegistry::Send<Farewell>("Bye", Ref<GameObject>()), std::invalid_argument);
  const auto object = world.Create();
  // Each voice takes itself off when it is first called, so the two sends add up to 2 and not to
  // 4.
  for (int i = 0; i < 2; ++i) NamedEventRegistry::SendRequired<Farewell>("Bye", object);
  EXPECT_EQ(a.heard + b.heard, 2);

  a.other = &b;
  NamedEventRegistry::Subscribe<void(float)>("Noise", Bind<&Voice::Silence>(&a));
  NamedEventRegistry::Subscribe<void(float)>("Noise", Bind<&Voice::Hear>(&b));
  NamedEventRegistry::Send<void(float)>("Noise", 5.f);
  // The 1 is left from the farewell; had Hear run as well, it would be 1 + 5 = 6.
  EXPECT_EQ(b.heard, 1) << "taken off before its turn";
}

// Unlike an event's name, one name on an object may carry several signatures, and a call reaches
// those of its own: the vector adds 5 to a's 1 and leaves b alone. Call stays on the object it is
// given, CallUpwards also finds the handlers of the parent.
TEST(NamedHandlerRegistry, FindsHandlersOnObjectsAndAboveThem) {
  World world;
  const auto root = world.Create()->transform;
  const auto child = GameObject::Create("Child", root)->transform;
  Voice a(0), b(0);
  NamedHandlerRegistry::Register<void(float)>(root, "Push", Bind<&Voice::Hear>(&a));
  NamedHandlerRegistry::Register<void(float)>(root, "Push", Bind<&Voice::Hear>(&b));
  NamedHandlerRegistry::Register<void(Vector3)>(root, "Push", Bind<&Voice::HearVector>(&a));

  NamedHandlerRegistry::Call<void(float)>(child, "Push", 1.f);
  EXPECT_EQ(a.heard, 0);
  NamedHandlerRegistry::CallUpwards<void(float)>(child, "Push", 1.f);
  EXPECT_EQ(a.heard + b.heard, 2);
  NamedHandlerRegistry::Call<void(Vector3)>(root, "Push", Vector3(5, 0, 0));
  EXPECT_EQ(a.heard, 6);

  NamedHandlerRegistry::Unregister<void(float)>(root, "Push", Bind<&Voice::Hear>(&a));
  NamedHandlerRegistry::Call<void(float)>(root, "Push", 1.f);
  EXPECT_EQ(a.heard, 6);
  EXPECT_EQ(b.heard, 2);
  NamedHandlerRegistry::Unregister(root);
  NamedHandlerRegistry::Call<void(float)>(root, "Push", 1.f);
  EXPECT_EQ(b.heard, 2);
}

TEST(NamedHandlerRegistry, DoesAsItsOptionsSay) {
  World world;
  const auto sleeper = world.Create("Gate")->AddComponent<ConstantRotator>();
  Voice a(0);
  NamedHandlerRegistry::Register<void(float)>(sleeper, "Push", Bind<&Voice::Hear>(&a));
  sleeper->SetEnabled(false);
  NamedHandlerRegistry::Call<void(float)>(sleeper, "Push", 1.f);
  EXPECT_EQ(a.heard, 0);
  NamedHandlerRegistry::Call<void(float)>(CallOptions::IncludeInactive, sleeper, "Push", 1.f);
  EXPECT_EQ(a.heard, 1);
  EXPECT_NE(NamedHandlerRegistry::Describe().find("Gate: Push by "), std::string::npos);

  LogCapture log;
  // The handler is still registered, but its component is switched off, so without IncludeInactive
  // the call counts as one that found nobody.
  NamedHandlerRegistry::Call<void(float)>(CallOptions::ReportMissing, sleeper, "Push", 1.f);
  EXPECT_TRUE(log.Contains("Push"));
}

}  // namespace
}  // namespace halvorn
