/*
 * Runs small scenes of boxes and checks which enter, stay and exit messages physics sends, to whom
 * and how often. Witness components turn what they are told into lines of text in the shared list
 * heard; the Contact fixture owns the world and empties that list. A test places objects, lets
 * simulated time pass, then counts exact lines such as "box hits floor". Messages arise while the
 * world runs, so heard has to be cleared before the stretch a test wants to judge by itself.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Text.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"

namespace engine {
namespace {

std::vector<std::string> heard;

/// Writes down what it is told: "who message whom".
class Witness : public Behaviour {
 public:
  bool destroysOther = false;
  Vector3 normal, speed;

 protected:
  void OnTriggerEnter(Collider& other) override { Hear("meets", other); }
  void OnTriggerStay(Collider& other) override { Hear("with", other); }
  void OnTriggerExit(Collider& other) override { Hear("leaves", other); }
  void OnCollisionEnter(const Collision& hit) override {
    Hear("hits", *hit.collider);
    // A hit without contact points would make at() throw, so an entering collision has to bring at
    // least one. A later hit overwrites both fields.
    normal = hit.contacts.at(0).normal;
    speed = hit.relativeVelocity;
  }
  void OnCollisionStay(const Collision& hit) override { Hear("touches", *hit.collider); }
  void OnCollisionExit(const Collision& hit) override { Hear("parts from", *hit.collider); }

 private:
  // The line is written first because it needs the other object's name. The destruction then
  // happens inside the callback, while physics is still delivering messages.
  void Hear(std::string_view message, Collider& other) {
    heard.push_back(Text(Name(), " ", message, " ", other.Name()));
    if (destroysOther) DestroyImmediate(other.gameObject);
  }

  TYPE(Witness, Behaviour)
};
DESCRIBE(Witness)

struct Contact : testing::Test {
  World world;

  Ref<GameObject> Add(const char* name, Vector3 at, Vector3 size = Vector3::One) {
    auto object = world.Create(name, at);
    object->AddComponent<BoxCollider>()->SetSize(size);
    object->AddComponent<Witness>();
    return object;
  }
  Ref<Rigidbody> AddBody(const char* name, Vector3 at) {
    return Add(name, at)->AddComponent<Rigidbody>();
  }

  static int Count(const std::string& line) {
    return static_cast<int>(std::count(heard.begin(), heard.end(), line));
  }
  // The list is global and outlives a test, so lines left by the previous one would be counted
  // here too.
  Contact() { heard.clear(); }
};

TEST_F(Contact, TellsBothSidesWhenSolidThingsMeetAndPart) {
  auto floor = Add("floor", {0, -0.5f, 0}, {9, 1, 9});
  auto body = AddBody("box", {0, 1, 0});
  world.Run(1);
  EXPECT_EQ(Count("box hits floor"), 1);
  EXPECT_EQ(Count("floor hits box"), 1);
  EXPECT_GT(Count("box touches floor"), 10);
  EXPECT_EQ(body->GetComponent<Witness>()->normal, Vector3::Up);
  EXPECT_EQ(floor->GetComponent<Witness>()->normal, Vector3::Down);
  // The box's underside drops from 0.5 to 0, which gives sqrt(2 * 9.81 * 0.5), about 3.13 m/s.
  EXPECT_NEAR(body->GetComponent<Witness>()->speed.y, 3.1f, 0.2f);  // the floor comes towards it
  EXPECT_NEAR(body->transform->Position().y, 0.5f, 0.01f);

  // These seconds give the box time to fall asleep; a box still awake would go on sending stay
  // messages after the clear.
  world.Run(3);
  heard.clear();
  world.Run(1);
  EXPECT_TRUE(heard.empty()) << "what sleeps tells nothing";

  body->SetVelocity({0, 5, 0});
  // At 5 m/s upwards the box gains about 0.8 m in this time, so it is well clear of the floor.
  world.Run(0.2f);
  EXPECT_EQ(Count("box parts from floor"), 1);
  EXPECT_EQ(Count("floor parts from box"), 1);
}

TEST_F(Contact, CountsWhenOneSideHasABodyOrIsACharacter) {
  // Puts two unit boxes half a metre apart, so that they overlap from the start, and returns how
  // many enter messages "a" heard of "b". Trigger and solid messages are added together, so the
  // expected number is 1 for any contact and 0 for none.
  const auto meet = [&](const char* a, bool aIsTrigger, const char* b, bool bIsTrigger) {
    heard.clear();
    Ref<GameObject> things[] = {Add("a", {0, 50, 0}), Add("b", {0, 50.5f, 0})};
    const char* kinds[] = {a, b};
    const bool triggers[] = {aIsTrigger, bIsTrigger};
    for (int i : {0, 1}) {
      const std::string_view kind = kinds[i];
      things[i]->GetComponent<Collider>()->SetTrigger(triggers[i]);
      if (kind == "character") {
        // The controller takes the place of the box, so the trigger flag set just above is lost
        // with it; the character cases below all pass false.
        Object::DestroyImmediate(things[i]->GetComponent<Collider>());
        things[i]->AddComponent<CharacterController>();
      } else if (kind != "fixed") {
        auto body = things[i]->AddComponent<Rigidbody>();
        // Without gravity the pair does not fall away from its place during the run.
        body->useGravity = false;
        body->SetKinematic(kind == "kinematic");
      }
    }
    world.Run(0.1f);
    // Removing the pair keeps it from meeting the next one at the same spot. The lines in heard
    // are plain text and can still be counted afterwards.
    for (const auto& thing : things) Object::DestroyImmediate(thing);
    const int fromA = Count("a meets b") + Count("a hits b");
    EXPECT_EQ(fromA, Count("b meets a") + Count("b hits a")) << "both sides hear the same";
    return fromA;
  };
  EXPECT_EQ(meet("fixed", false, "dynamic", false), 1);
  EXPECT_EQ(meet("kinematic", false, "dynamic", false), 1);
  EXPECT_EQ(meet("character", false, "dynamic", false), 1);
  // Neither side can be pushed here, so solid colliders send nothing; the cases below show that a
  // trigger needs a body or a character on one side, whichever side that is.
  EXPECT_EQ(meet("fixed", false, "kinematic", false), 0);
  EXPECT_EQ(meet("kinematic", false, "kinematic", false), 0);
  EXPECT_EQ(meet("fixed", true, "dynamic", false), 1);
  EXPECT_EQ(meet("fixed", true, "kinematic", false), 1);
  EXPECT_EQ(meet("fixed", true, "kinematic", true), 1);
  EXPECT_EQ(meet("fixed", true, "character", false), 1);
  EXPECT_EQ(meet("kinematic", true, "fixed", false), 1);
  EXPECT_EQ(meet("fixed", true, "fixed", false), 0);
  EXPECT_EQ(meet("fixed", true, "fixed", true), 0);
}

TEST_F(Contact, IsNoneBetweenACharacterAndItsOwnZone) {
  const auto character = world.Create<CharacterController>({0, 5, 0});
  // The zone is 3 m wide and centred on the character, so they overlap throughout, and the parent
  // link is what keeps it silent. The character has no Witness, hence a single line once the link
  // is cut.
  const auto zone = Add("zone", {0, 5, 0}, Vector3::One * 3);
  zone->GetComponent<Collider>()->SetTrigger(true);
  zone->transform->SetParent(character->transform);
  world.Run(0.1f);
  EXPECT_TRUE(heard.empty());
  zone->transform->SetParent({});
  world.Run(0.1f);
  EXPECT_EQ(Count("zone meets GameObject"), 1);
}

TEST_F(Contact, FollowsTriggersThatMoveAndReachesDisabledButNotInactiveOnes) {
  auto zone = Add("zone", {0, 0, 0});
  zone->GetComponent<Collider>()->SetTrigger(true);
  // A disabled Witness must still hear the trigger messages counted below.
  zone->GetComponent<Witness>()->SetEnabled(false);
  auto body = AddBody("body", {0, 3, 0});
  body->useGravity = false;
  world.Run(0.1f);
  EXPECT_TRUE(heard.empty());
  // The zone now reaches up to 3 and the body down to 2.5, so they overlap by half a metre.
  zone->transform->SetPosition({0, 2.5f, 0});
  world.Run(0.1f);
  EXPECT_EQ(Count("zone meets body"), 1);
  EXPECT_GE(Count("zone with body"), 3);
  zone->transform->SetPosition({0, 0, 0});
  world.Run(0.1f);
  EXPECT_EQ(Count("zone leaves body"), 1);

  heard.clear();
  zone->transform->SetPosition({0, 2.5f, 0});
  // The zone stands where it met the body before, so silence on both sides comes from its being
  // inactive.
  zone->SetActive(false);
  world.Run(0.1f);
  EXPECT_TRUE(heard.empty());
}

TEST_F(Contact, GoesToTheColliderAndToItsBody) {
  Add("floor", {0, -0.5f, 0}, {9, 1, 9});
  // The cart has no collider of its own and hears the hit through its child, the wheel. The floor
  // is told of the wheel, since messages name the collider and not the body.
  auto body = world.Create<Rigidbody>({0, 1, 0});
  body->SetName("cart");
  body->gameObject->AddComponent<Witness>();
  Add("wheel", {0, 0.5f, 0})->transform->SetParent(body->transform);
  world.Run(0.5f);
  EXPECT_EQ(Count("cart hits floor"), 1);
  EXPECT_EQ(Count("wheel hits floor"), 1);
  EXPECT_EQ(Count("floor hits wheel"), 1);
}

TEST_F(Contact, MayDestroyWhatTouches) {
  // The eggs start 2 cm above the floor, with 0.5 m between neighbours, so each one lands by
  // itself and is destroyed from within the floor's callback.
  for (int i = 0; i < 3; ++i) AddBody("egg", {i * 1.5f, 0.52f, 0});
  Add("floor", {0, -0.5f, 0}, {9, 1, 9})->GetComponent<Witness>()->destroysOther = true;
  auto zone = Add("zone", {0, 5, 0});
  zone->GetComponent<Collider>()->SetTrigger(true);
  zone->GetComponent<Witness>()->destroysOther = true;
  AddBody("moth", {0, 5, 0});
  world.Run(0.5f);
  EXPECT_EQ(Count("floor hits egg"), 3);
  EXPECT_EQ(Count("zone meets moth"), 1);
  EXPECT_FALSE(GameObject::Find("egg"));
  EXPECT_FALSE(GameObject::Find("moth"));
}

TEST_F(Contact, IsLeftOutForIgnoredLayersAndPairs) {
  auto floor = Add("floor", {0, -0.5f, 0}, {9, 1, 9});
  auto ghost = AddBody("ghost", {0, 0.5f, 0}), ball = AddBody("ball", {3, 0.5f, 0});
  world.Run(0.2f);
  Physics::IgnoreCollision(floor->GetComponent<Collider>(), ghost->GetComponent<Collider>());
  // Half a second of free fall is about 1.2 m, which takes the ghost from 0.5 to about -0.7, while
  // the ball shows that other pairs still collide.
  world.Run(0.5f);
  EXPECT_LT(ghost->Position().y, -0.5f);
  EXPECT_NEAR(ball->Position().y, 0.5f, 0.01f);
  ball->gameObject->layer = 7;
  Physics::IgnoreLayerCollision(0, 7);
  world.Run(0.5f);
  EXPECT_LT(ball->Position().y, -0.5f);
}

}  // namespace
}  // namespace engine
