/*
 * Checks who counts as the single instance of a type when several are created, switched off or
 * destroyed. The ordinary kind is registered as objects appear and gives way to the newest, while
 * the persistent kind creates itself on first request.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Scene.h"
#include "halvorn/core/PersistentSingletonBehaviour.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {
namespace {

class Mayor : public SingletonBehaviour<Mayor> {
  TYPE(Mayor, SingletonBehaviour<Mayor>)
};
DESCRIBE(Mayor)

class Ghost : public PersistentSingletonBehaviour<Ghost> {
  TYPE(Ghost, PersistentSingletonBehaviour<Ghost>)
};
DESCRIBE(Ghost)

TEST(SingletonBehaviour, LetsTheNewestTakeOver) {
  World world;
  LogCapture log;
  const auto older = world.Create<Mayor>();
  const auto newer = world.Create<Mayor>();
  EXPECT_EQ(Mayor::Instance(), newer);
  EXPECT_TRUE(log.Contains("only one Mayor"));
  world.Step();
  // The older one is gone only after a step, though the newer has taken over before that.
  EXPECT_FALSE(older);
  EXPECT_EQ(Mayor::Instance(), newer);
  EXPECT_EQ(TypeRegistry::Instances().at(&Mayor::Info()), Ref<TypeRegistry>(newer));

  log.Clear();
  // An inactive instance gives up its place, so the next one causes no complaint. It does not get
  // the place back when that one is destroyed.
  newer->gameObject->SetActive(false);
  const auto newest = world.Create<Mayor>();
  EXPECT_FALSE(log.Contains("only one"));
  Object::DestroyImmediate(newest);
  EXPECT_FALSE(Mayor::Instance());
  EXPECT_FALSE(TypeRegistry::Instances().contains(&Mayor::Info()));
  EXPECT_TRUE(newer);
}

TEST(PersistentSingletonBehaviour, MakesItselfUntilTheGameQuits) {
  World world;
  const auto ghost = Ghost::Instance();
  ASSERT_TRUE(ghost);
  EXPECT_EQ(ghost->Name(), "Ghost");
  // It lives in the surviving scene rather than in an ordinary one.
  EXPECT_EQ(ghost->gameObject->GetScene(), Ref(&Scene::Surviving()));
  EXPECT_EQ(Ghost::Instance(), ghost);

  TypeRegistry::MarkShuttingDown();
  Object::DestroyImmediate(ghost->gameObject);
  // After the shutdown mark a request returns nothing instead of creating a new ghost.
  EXPECT_FALSE(Ghost::Instance());
}

}  // namespace
}  // namespace halvorn
