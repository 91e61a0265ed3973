/*
 * Follows items from their placing to their collection and return. Place builds a prefab with the
 * wanted number of bodies and instantiates it, and the item then enters the level's worldItems.
 * Killing its last body, or calling Collect, takes it out; it is then either listed in the alert
 * manager's collectedItems, from where it can respawn, or comes back at once in place of a
 * substitute.
 */
#include "halvorn/world/items/WorldItem.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {
namespace {

/// Items are prefabs with so many bodies, in a level that goes on.
struct WorldItemTest : testing::Test {
  WorldItemTest() { level->gameplayActive = true; }
  // The content is a prefab of its own, which the item brings to life; tests reach the bodies
  // through contentBodies, not through this prefab. Respawning needs respawnPrefab, which is set
  // on the placed copy.
  Ref<WorldItem> Place(WorldItemKind kind, int bodies = 1, Vector3 place = {}) {
    const auto prefab = GameObject::CreatePrefab("Item"),
               content = GameObject::CreatePrefab("Content");
    for (int i = 0; i < bodies; ++i)
      GameObject::Create("Body", content->transform)->AddComponent<DamageableBody>();
    const auto item = prefab->AddComponent<WorldItem>();
    item->kind = kind;
    item->contentPrefab = content;
    const auto placed = Object::Instantiate(item, place, Quaternion::Identity);
    placed->respawnPrefab = prefab;
    return placed;
  }

  // Declared first, because the managers below are created in it, and members are initialised in
  // this order. Both exist when the constructor's body runs.
  World world;
  Ref<LevelManager> level = world.Create<LevelManager>();
  Ref<LevelAlertManager> alerts = world.Create<LevelAlertManager>();
};

TEST_F(WorldItemTest, IsCollectedWithTheLastOfItsBodies) {
  const auto item = Place(WorldItemKind::Plain, 2);
  EXPECT_EQ(level->worldItems, std::vector{item});
  item->contentBodies[0]->Kill();
  world.Run(0.1f);
  // One of two bodies is left, so the item must still stand.
  EXPECT_TRUE(item);
  item->contentBodies[1]->Kill();
  world.Run(0.1f);
  EXPECT_FALSE(item);
  EXPECT_TRUE(level->worldItems.empty());
  EXPECT_EQ(alerts->collectedItems.size(), 1u);
  // The record is enough to bring back an item whose object is already destroyed.
  EXPECT_TRUE(alerts->collectedItems[0]->Respawn());
  EXPECT_EQ(level->ItemsOf(WorldItemKind::Plain).size(), 1u);
}

TEST_F(WorldItemTest, SpillsItsCoinsSideBySide) {
  const auto item = Place(WorldItemKind::Plain);
  const auto spill = Resources::Load<GameObject>("props/spill");
  item->collectEffectPrefabs = {spill, spill};
  item->contentBodies[0]->Kill();
  world.Run(1);
  const auto coins = Object::FindObjectsOfType<TokenPickup>();
  // Three from each of the two spills. The loops compare each of the 15 pairs once; two spills
  // with the same pattern on the same spot would fail here.
  ASSERT_EQ(coins.size(), 6u);
  for (std::size_t i = 0; i < coins.size(); ++i)
    for (std::size_t j = 0; j < i; ++j)
      EXPECT_GT(Vector3::Distance(coins[i]->transform->Position(), coins[j]->transform->Position()),
                0.8f);
}

TEST_F(WorldItemTest, ComesBackWhereItsSubstituteStood) {
  const auto substitute = Place(WorldItemKind::Substitute, 1, {50, 0, 0});
  substitute->spawnPoint = world.Create<ItemSpawnPoint>();
  substitute->spawnPoint->count = 1;
  // Kept apart, since the substitute is destroyed before its count is read.
  const auto spot = substitute->spawnPoint;
  const auto item = Place(WorldItemKind::Plain);
  const auto left = item->spawnPoint = world.Create<ItemSpawnPoint>();
  left->count = 1;
  item->Collect();
  // A second call in the same frame must change nothing: the count of the place left goes from 1
  // to 0, not below, and a single item comes back.
  item->Collect();
  world.Step();
  EXPECT_FALSE(item);
  EXPECT_FALSE(substitute);
  EXPECT_EQ(left->count, 0);
  EXPECT_EQ(spot->count, 1) << "something stands there";
  ASSERT_EQ(level->worldItems.size(), 1u);
  EXPECT_EQ(level->worldItems[0]->kind, WorldItemKind::Plain);
  EXPECT_EQ(level->worldItems[0]->transform->Position(), Vector3(50, 0, 0));
  // It is back in the level already, so it must not wait for a respawn as well.
  EXPECT_TRUE(alerts->collectedItems.empty());
}

TEST_F(WorldItemTest, CantBeHurtWhileItIsProtected) {
  // Once with a sign to show and once with none: the protection must not hang on the sign.
  for (const Ref<GameObject>& sign : {GameObject::CreatePrefab("Shield"), Ref<GameObject>()}) {
    const auto item = Place(WorldItemKind::Plain);
    const auto& body = item->contentBodies[0];
    item->AttachLinkedObject(level, sign);
    EXPECT_TRUE(item->HasLinkedObject());
    body->TakeDamage(5.f);
    EXPECT_FALSE(body->IsDead());
    item->ReleaseLinkedObject();
    // The same damage as before kills now, which shows that only the link had held it off.
    body->TakeDamage(5.f);
    EXPECT_TRUE(body->IsDead());
  }
}

}  // namespace
}  // namespace halvorn
