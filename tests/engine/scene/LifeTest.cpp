/*
 * Runs small worlds and checks which messages a component gets, in which order, and what becomes
 * of references, copies and object trees. Scribe appends each message it hears to the shared list
 * told and can run one planned act in the middle of a message. A test makes sleeping Scribes with
 * Make, sets them up, activates them, steps the world and compares what Take hands over. Take also
 * empties the list, so each comparison covers just what happened since the last one.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Scene.h"

namespace engine {
namespace {

// Shared by all Scribes, so it shows the order between objects as well. It outlives each test, and
// a world that ends may still add to it, which is why the fixture clears it first.
std::vector<std::string> told;

/// Holds something that can't be copied.
struct Quill {
  float width = 1;
  std::unique_ptr<int> ink;
};
// The unique_ptr makes Quill move-only, so describing it must work without copying a whole Quill.
// Only width is listed; ink is left out.
RECORD(Quill, width)

/// Writes down what it is told, and does something of its own when told a certain thing.
class Scribe : public Behaviour {
 public:
  // The message that sets off act, without the object's name: "Update", not "a.Update".
  std::string on;
  // A plain function pointer, so the lambdas given to it can't capture anything and reach what
  // they need through self or statics.
  void (*act)(Scribe& self) = nullptr;
  Ref<Scribe> other;
  Quill quill;
  std::vector<int> pages;

  void Hear(const std::string& word) { Note(word); }

 protected:
  void Awake() override { Note("Awake"); }
  void OnEnable() override { Note("OnEnable"); }
  void Start() override { Note("Start"); }
  void FixedUpdate() override { Note("FixedUpdate"); }
  void Update() override { Note("Update"); }
  void LateUpdate() override { Note("LateUpdate"); }
  void OnDisable() override { Note("OnDisable"); }
  void OnDestroy() override { Note("OnDestroy"); }

 private:
  void Note(const std::string& what) {
    // The message is written down before the act, so whatever the act causes comes after it in the
    // list. The act is taken out before it is called: it runs once, may plan another by setting
    // act again, and may destroy this Scribe, because no member is touched after the call.
    told.push_back(Name() + "." + what);
    if (act && what == on) std::exchange(act, nullptr)(*this);
  }
  TYPE(Scribe, Behaviour)
};
DESCRIBE(Scribe, FIELDS(on, other, quill, pages), CALLS(Hear))

class Life : public testing::Test {
 protected:
  Life() { told.clear(); }

  // The object is put to sleep before the component is added, so that Awake waits until the test
  // activates it. Otherwise on and act would be set too late to catch Awake and OnEnable.
  Ref<Scribe> Make(std::string name, std::string on = "", void (*act)(Scribe&) = nullptr) {
    auto object = world.Create(name);
    object->SetActive(false);
    auto scribe = object->AddComponent<Scribe>();
    scribe->on = on;
    scribe->act = act;
    return scribe;
  }
  std::vector<std::string> Take() { return std::exchange(told, {}); }

  World world;
};

using testing::ElementsAre;

TEST_F(Life, MessagesComeInOrder) {
  auto a = Make("a");
  EXPECT_THAT(Take(), ElementsAre());
  a->gameObject->SetActive(true);
  EXPECT_THAT(Take(), ElementsAre("a.Awake", "a.OnEnable"));
  world.Step(0.02f);
  EXPECT_THAT(Take(), ElementsAre("a.Start", "a.FixedUpdate", "a.Update", "a.LateUpdate"));
  // Switching off is told at once, and the step after it adds nothing.
  a->SetEnabled(false);
  world.Step(0.02f);
  EXPECT_THAT(Take(), ElementsAre("a.OnDisable"));
  // Enabling a component of an inactive object tells nothing yet. OnEnable follows when the object
  // is activated, without a second Awake.
  a->gameObject->SetActive(false);
  a->SetEnabled(true);
  EXPECT_THAT(Take(), ElementsAre());
  a->gameObject->SetActive(true);
  EXPECT_THAT(Take(), ElementsAre("a.OnEnable"));
  a->StartAgain();
  EXPECT_THAT(Take(), ElementsAre());
  // A step of no length still brings Start, Update and LateUpdate, but no FixedUpdate.
  world.Step(0);
  EXPECT_THAT(Take(), ElementsAre("a.Start", "a.Update", "a.LateUpdate"));
  // Destroy waits for the end of the step: the reference still holds here, and the last Update and
  // LateUpdate come before OnDisable and OnDestroy.
  Object::Destroy(a);
  EXPECT_TRUE(a);
  world.Step(0);
  EXPECT_THAT(Take(), ElementsAre("a.Update", "a.LateUpdate", "a.OnDisable", "a.OnDestroy"));
  EXPECT_FALSE(a);
}

TEST_F(Life, ComponentsMayDoAnythingInsideAMessage) {
  struct Case {
    const char* on;
    void (*act)(Scribe&);
    std::vector<std::string> expected;  // from activation on, through one frame of 0.02 s
  };
  // Two rules stand out in the expected lists. A Scribe that leaves during Awake gets no OnEnable,
  // and so no OnDisable either. One that is created during Update wakes and starts within the same
  // frame and gets its LateUpdate, but no Update until the next frame.
  const Case cases[] = {
      {"Awake", [](Scribe& it) { it.SetEnabled(false); }, {"a.Awake"}},
      {"Awake", [](Scribe& it) { it.gameObject->SetActive(false); }, {"a.Awake"}},
      {"Awake",
       [](Scribe& it) { Object::DestroyImmediate(it.gameObject); },
       {"a.Awake", "a.OnDestroy"}},
      {"Update",
       [](Scribe& it) {
         // Both messages come at once, inside Update. Start is not repeated, and LateUpdate still
         // follows.
         it.SetEnabled(false);
         it.SetEnabled(true);
       },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "a.OnDisable",
        "a.OnEnable", "a.LateUpdate"}},
      {"Update",
       [](Scribe& it) { Object::Destroy(it.gameObject); },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "a.LateUpdate",
        "a.OnDisable", "a.OnDestroy"}},
      {"Update",
       [](Scribe& it) { Object::DestroyImmediate(it.gameObject); },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "a.OnDisable",
        "a.OnDestroy"}},
      {"Update",
       [](Scribe& it) {
         // Note has already emptied act, so a second act can be planned here. It runs inside the
         // DestroyImmediate below and closes the scene while one of its objects is being
         // destroyed.
         it.on = "OnDestroy";
         it.act = [](Scribe&) { Scene::Close(&Scene::Active()); };
         Object::DestroyImmediate(it.gameObject);
       },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "a.OnDisable",
        "a.OnDestroy"}},
      {"Update",
       [](Scribe&) { GameObject::Create("b")->AddComponent<Scribe>(); },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "b.Awake", "b.OnEnable",
        "b.Start", "a.LateUpdate", "b.LateUpdate"}},
      {"Update",
       [](Scribe& it) {
         it.on = "OnDisable";
         // Activates the object again while it is still being deactivated. The later call wins, so
         // OnEnable and LateUpdate follow.
         it.act = [](Scribe& it) { it.gameObject->SetActive(true); };
         it.gameObject->SetActive(false);
       },
       {"a.Awake", "a.OnEnable", "a.Start", "a.FixedUpdate", "a.Update", "a.OnDisable",
        "a.OnEnable", "a.LateUpdate"}},
  };
  for (const Case& entry : cases) {
    auto a = Make("a", entry.on, entry.act);
    a->gameObject->SetActive(true);
    world.Step(0.02f);
    EXPECT_EQ(Take(), entry.expected) << "acting on " << entry.on;
    // Passing true also finds inactive Scribes, which some cases leave behind, and the search
    // catches "b" as well. Emptying act first keeps the clearing up from setting anything off.
    for (auto& left : Object::FindObjectsOfType<Scribe>(true)) {
      left->act = nullptr;
      Object::DestroyImmediate(left->gameObject);
    }
    // Lets the world finish the frame and drops what the clearing up told, so that the next case
    // starts with an empty list.
    world.Step(0);
    Take();
  }
}

TEST_F(Life, NoStepIsTakenWhileTimeStands) {
  // The counts fit fixed steps of 0.02 s. The first 0.06 s owe three steps, but time stops after
  // one, so two stay owed. Once time runs again, these two and three new ones make five.
  const auto a = Make("a", "FixedUpdate", [](Scribe&) { Time::timeScale = 0; });
  a->gameObject->SetActive(true);
  const auto countSteps = [&] {
    world.Step(0.06f);
    return std::ranges::count(Take(), "a.FixedUpdate");
  };
  EXPECT_EQ(countSteps(), 1);
  EXPECT_EQ(countSteps(), 0);
  Time::timeScale = 1;
  EXPECT_EQ(countSteps(), 5);
}

TEST_F(Life, ATreeDiesAsAWhole) {
  auto parent = Make("parent"), child = Make("child"), sleeper = Make("sleeper");
  child->transform->SetParent(parent->transform);
  sleeper->transform->SetParent(parent->transform);
  child->gameObject->SetActive(true);
  parent->gameObject->SetActive(true);
  // Static because the act can't capture a local variable.
  static bool wasThere;
  parent->on = "OnDestroy";
  parent->other = child;
  parent->act = [](Scribe& it) { wasThere = bool(it.other); };
  Take();
  Object::Destroy(parent->gameObject);
  world.Step(0);
  // The whole tree is disabled before any of it is destroyed, so the parent can still reach its
  // child in OnDestroy. The sleeper was not activated and dies without a message.
  EXPECT_THAT(Take(), ElementsAre("parent.Start", "child.Start", "parent.Update", "child.Update",
                                  "parent.LateUpdate", "child.LateUpdate", "parent.OnDisable",
                                  "child.OnDisable", "parent.OnDestroy", "child.OnDestroy"));
  EXPECT_TRUE(wasThere);
  EXPECT_FALSE(child);
  EXPECT_FALSE(sleeper);
}

TEST_F(Life, WhatLeavesADyingTreeInTimeLivesOn) {
  auto parent = Make("parent"), child = Make("child"), late = Make("late");
  for (auto& each : {child, late}) {
    each->transform->SetParent(parent->transform);
    each->gameObject->SetActive(true);
  }
  parent->gameObject->SetActive(true);
  parent->on = late->on = "OnDestroy";
  parent->other = child;
  // The child is let go in the parent's OnDestroy, before its own turn, and lives on, still
  // active. The late one tries the same in its own OnDestroy, when it can no longer be saved.
  parent->act = [](Scribe& it) { it.other->transform->SetParent(nullptr); };
  late->act = [](Scribe& it) { it.transform->SetParent(nullptr); };
  Object::Destroy(parent->gameObject);
  world.Step(0);
  EXPECT_FALSE(late);
  ASSERT_TRUE(child);
  EXPECT_TRUE(child->isActiveAndEnabled());
  Object::Destroy(child->gameObject);
  world.Step(0);
  EXPECT_FALSE(child);
}

TEST_F(Life, AGameEndsWhateverRisesFromTheDead) {
  // Each one destroyed creates a successor with the same act, so destruction alone would not come
  // to an end. A named function is needed because a lambda without captures can't refer to itself.
  struct Phoenix {
    static void Rise(Scribe&) {
      auto next = GameObject::Create("next")->AddComponent<Scribe>();
      next->on = "OnDestroy";
      next->act = &Rise;
    }
  };
  // Nothing is expected in words: the fixture's world is destroyed after this line, and the test
  // passes if that ends.
  Make("first", "OnDestroy", &Phoenix::Rise)->gameObject->SetActive(true);
}

TEST_F(Life, AnExceptionEndsOneMessageOnly) {
  auto a = Make("a", "Update", [](Scribe&) { throw std::runtime_error("it rattles"); });
  auto b = Make("b");
  a->gameObject->SetActive(true);
  b->gameObject->SetActive(true);
  Take();
  LogCapture log;
  world.Step(0);
  EXPECT_THAT(Take(), ElementsAre("a.Start", "b.Start", "a.Update", "b.Update", "a.LateUpdate",
                                  "b.LateUpdate"));
  ASSERT_EQ(log.Count(LogLevel::Error), 1);
  EXPECT_EQ(log.Lines()[0].text, "Scribe.Update: it rattles [a]");

  log.Clear();
  // The act has to be set anew each time, since Note empties it before the call.
  a->act = [](Scribe& self) { self.other->Hear("?"); };
  world.Step(0);
  EXPECT_TRUE(log.Contains("No Scribe is referred to. Empty: other [a]"));
  a->other = b;
  // The empty field belongs to b, so the log names b although a's Update made the call.
  a->act = [](Scribe& self) { self.other->other->Hear("?"); };
  world.Step(0);
  EXPECT_TRUE(log.Contains("No Scribe is referred to. Empty: other [b]")) << "whoever asked";
  // The index 2 is one past the end of two entries. The log adds the size and the name of the list
  // to the exception's text.
  a->act = [](Scribe& self) { self.pages.at(2) = 1; };
  a->pages = {3, 4};
  world.Step(0);
  EXPECT_TRUE(log.Contains(". Entries: 2 in pages [a]"));
}

TEST_F(Life, ReferencesOutliveTheirTargets) {
  auto a = Make("a"), b = Make("b");
  const auto copy = a;
  Object::DestroyImmediate(a->gameObject);
  world.Step(0);
  auto c = Make("c");  // may live where a lived
  EXPECT_FALSE(a);
  EXPECT_TRUE(a.IsLost());
  EXPECT_TRUE(a == nullptr) << "or lists of them would keep it";
  // Lost references to the same target stay equal to each other, not only to nullptr. They differ
  // from one to c even if c has the same address, so the address alone can't decide.
  EXPECT_EQ(a, copy);
  EXPECT_NE(a, b);
  EXPECT_NE(a, c);
  EXPECT_THROW(a->SetEnabled(true), MissingReference);
  EXPECT_THROW(Ref<Scribe>()->SetEnabled(true), MissingReference);
}

TEST_F(Life, CopiesTakeOverAllThatIsListed) {
  const auto original = Make("original");
  original->on = "Start";
  original->quill.width = 3;
  const auto copy = Object::Instantiate(original);
  EXPECT_EQ(copy->on, "Start");
  EXPECT_EQ(copy->quill.width, 3);
}

TEST_F(Life, CopiesReferToThemselvesInsideAndToTheSameThingsOutside) {
  auto outside = Make("outside"), root = Make("root"), leaf = Make("leaf");
  leaf->transform->SetParent(root->transform);
  root->other = leaf;
  leaf->other = outside;
  const auto copy = Object::Instantiate(root);
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->Name(), "root(Clone)");
  // The root's own Scribe comes first in the list, so the leaf's is at 1. Passing true is needed
  // because Make left both inactive.
  const auto copiedLeaf = copy->GetComponentsInChildren<Scribe>(true).at(1);
  EXPECT_EQ(copy->other, copiedLeaf);
  EXPECT_NE(copy->other, leaf);
  EXPECT_EQ(copiedLeaf->other, outside);
}

/// One wrong name in data is enough for this.
class Fence : public Behaviour {
 public:
  Ref<Fence> post;

 protected:
  void Awake() override {
    // Two copies that each make two more would double with each generation: 2, 4, 8, 16 and so on.
    for (int i = 0; i < 2; ++i) Object::Instantiate(post);
  }

  TYPE(Fence, Behaviour)
};
DESCRIBE(Fence, FIELDS(post))

TEST_F(Life, WhatCopiesItselfAsItWakesComesToAnEnd) {
  auto fence = GameObject::CreatePrefab("Fence")->AddComponent<Fence>();
  // A reference inside what is copied turns to the copy, so each copy would go on copying itself.
  fence->post = fence;
  LogCapture log;
  Object::Instantiate(fence);
  EXPECT_TRUE(log.Contains("Fence.Awake: \"Fence\" copies itself as it wakes"));
  EXPECT_LT(Object::FindObjectsOfType<Fence>().size(), 100u);
  log.Clear();
  // With nothing to copy, Awake stays silent. The empty log also shows that the earlier refusal
  // does not cling to the prefab.
  fence->post = {};
  Object::Instantiate(fence);
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(Life, NamedMessagesFindTheirOperation) {
  auto a = Make("a");
  a->gameObject->SendMessage("Hear", std::string("nothing"));  // inactive
  a->gameObject->SetActive(true);
  a->SetEnabled(false);
  Take();
  // A disabled component still hears a named message as long as its object is active.
  a->gameObject->SendMessage("Hear", std::string("bell"));
  EXPECT_THAT(Take(), ElementsAre("a.bell"));
  LogCapture log;
  a->gameObject->SendMessage("Hear", 3);
  a->gameObject->SendMessage("Sing", ReceiverNeed::Required);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

}  // namespace
}  // namespace engine
