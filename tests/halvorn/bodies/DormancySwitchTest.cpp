/*
 * Puts objects to sleep and wakes them through DormancySwitch, then looks at which children,
 * behaviours and bodies were switched. Three tests use a hand-built Thing with parts that must go
 * off and parts that must stay on; the other spawns the game's own prefabs. What runs through them
 * is that waking brings back the state from before the sleep, and not simply everything there is.
 */
#include "halvorn/bodies/DormancySwitch.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/developer/FrameRateCounter.h"
#include "halvorn/developer/RoomCycler.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

/// A thing with a body, a model, a lamp that stays lit, and components of its own.
struct Thing {
  // Declared first, because members are initialised in the order of their declaration and the ones
  // below are made from it. It is destroyed last, too.
  World world;
  Ref<GameObject> object = world.Create("Thing");
  Ref<GameObject> model = GameObject::Create("Model", object->transform);
  Ref<GameObject> lamp = GameObject::Create("Lamp", object->transform);
  Ref<BoxCollider> collider = object->AddComponent<BoxCollider>();
  Ref<Rigidbody> body = object->AddComponent<Rigidbody>();
  Ref<Behaviour> script = object->AddComponent<RoomCycler>();
  Ref<Behaviour> kept = object->AddComponent<FrameRateCounter>();
  Ref<TargetTracker> eyes = object->AddComponent<TargetTracker>();
  // Still without its body and its lists when it is added; the constructor fills them in before a
  // test can call Sleep().
  Ref<DormancySwitch> dormancy = object->AddComponent<DormancySwitch>();

  Thing() {
    dormancy->body = body;
    dormancy->keepChildren = {lamp};
    dormancy->keepBehaviours = {kept};
  }
};

}  // namespace

TEST(DormancySwitch, SwitchesOffWhatCostsTimeAndBringsItBack) {
  Thing thing;
  // The second round shows that waking leaves the switch ready for another sleep.
  for (int i = 0; i < 2; ++i) {
    thing.dormancy->Sleep();
    // If this call recorded the state afresh, it would find model and script already off, and
    // Wake() would leave them so.
    thing.dormancy->Sleep();  // harmless
    EXPECT_FALSE(thing.model->activeSelf());
    EXPECT_TRUE(thing.lamp->activeSelf());
    EXPECT_TRUE(thing.body->IsKinematic());
    EXPECT_FALSE(thing.script->enabled());
    EXPECT_TRUE(thing.kept->enabled());
    EXPECT_TRUE(thing.eyes->enabled());  // or it would never wake by itself
    EXPECT_TRUE(thing.collider->enabled());

    thing.dormancy->Wake();
    EXPECT_TRUE(thing.model->activeSelf());
    EXPECT_FALSE(thing.body->IsKinematic());
    EXPECT_TRUE(thing.script->enabled());
  }
}

/// A level asked for burrs and tripwires, too, once their room had slept.
TEST(DormancySwitch, SwitchesNothingOnThatWasOff) {
  Thing thing;
  // The same switch goes through both rounds, so the script remembered as off in the first must
  // not stay off after the second.
  for (const bool on : {false, true}) {
    thing.script->SetEnabled(on);
    thing.dormancy->Sleep();
    thing.dormancy->Wake();
    EXPECT_EQ(thing.script->enabled(), on);
  }
}

/// What was taken, and warnings that are off; also while a stun lasts.
TEST(DormancySwitch, BringsBackNothingThatWasGone) {
  World world;
  world.Create<ObjectPool>();
  struct Case {
    const char* prefab;
    const char* child;
  };
  // The second name must be that of a child in the prefab, as the loop goes straight from Find()
  // to its object.
  for (const auto& [prefab, child] : {Case{"devices/stand", "Offer"},
                                      {"props/key", "Thing"},
                                      {"enemies/lid/lid", "Warning"},
                                      {"enemies/dart/dart", "Rush"},
                                      {"enemies/lash/lash", "Spark"},
                                      {"enemies/mole/mole", "Out"},
                                      {"enemies/thorn/thorn", "Wave"}}) {
    const auto thing = world.Spawn(prefab);
    const auto part = thing->transform->Find(child)->gameObject;
    part->SetActive(false);
    const auto dormancy = thing->GetComponent<DormancySwitch>();
    dormancy->Sleep();
    dormancy->Wake();
    EXPECT_FALSE(part->activeSelf()) << prefab;
    // Things without a StunnableBody merely sleep once more. For the others the stun is still on,
    // as no time passes before Sleep().
    if (const auto machine = thing->GetComponent<StunnableBody>()) machine->StunFor(1);
    dormancy->Sleep();
    dormancy->Wake();
    EXPECT_FALSE(part->activeSelf()) << "a stunned " << prefab;
  }
}

TEST(DormancySwitch, SleepsAsItIsTold) {
  Thing thing;
  thing.dormancy->sleepFlagOnly = true;
  thing.dormancy->Sleep();
  EXPECT_TRUE(thing.dormancy->isAsleep && thing.script->enabled());
  thing.dormancy->Wake();

  thing.dormancy->sleepFlagOnly = false;
  thing.dormancy->deactivateWholeObject = true;
  thing.dormancy->Sleep();
  // activeSelf() doesn't look at the parent, so the model still counts as active while the whole
  // object is off.
  EXPECT_TRUE(!thing.object->activeSelf() && thing.model->activeSelf());
  thing.dormancy->Wake();
  EXPECT_TRUE(thing.object->activeSelf());

  thing.dormancy->dormancyDisabled = true;
  thing.dormancy->Sleep();
  EXPECT_FALSE(thing.dormancy->isAsleep);

  // The last Sleep() was refused, so the switch is awake. With both flags cleared, only the cheat
  // can explain why the tracker, which otherwise stays on, goes off now.
  thing.dormancy->dormancyDisabled = thing.dormancy->deactivateWholeObject = false;
  CheatCommands::bodiesFrozen = true;
  thing.dormancy->Sleep();
  EXPECT_FALSE(thing.eyes->enabled());
}

}  // namespace halvorn
