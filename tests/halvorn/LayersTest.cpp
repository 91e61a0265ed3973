/*
 * Holds the layers that code names against those of the content, and makes sure that blades and
 * beams can meet the machines. One test goes through all the names, the other through the prefabs
 * of two folders.
 */
#include "halvorn/Layers.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/DamageableBody.h"

namespace halvorn {

TEST(Layers, HaveTheSameNamesInCodeAndContent) {
  World world;
  // Or the loop would have nothing to go through, and pass.
  ASSERT_FALSE(EnumNames(typeid(Layer::Number)).empty());
  for (const EnumName& layer : EnumNames(typeid(Layer::Number))) {
    EXPECT_EQ(Layers::Find(layer.name), layer.value);
    EXPECT_EQ(Layers::NameOf(layer.value), layer.name);
  }
}

/// A prefab inside another one doesn't take over its layer, and blades and beams meet only these.
TEST(Layers, LetMachinesBeCut) {
  constexpr LayerMask kCut =
      1 << Layer::Actor | 1 << Layer::Fringe | 1 << Layer::Breakable | 1 << Layer::HiddenSegment;
  World world;
  // A body without a Collider of its own can't be hit, so its layer doesn't matter.
  for (const char* folder : {"great", "enemies"})
    for (const auto& prefab : Resources::LoadAll<GameObject>(folder))
      for (const auto& body : prefab->GetComponentsInChildren<DamageableBody>(true))
        EXPECT_TRUE(!body->GetComponent<Collider>() || kCut.Contains(body->gameObject->layer))
            << prefab->Name() << "/" << body->Name();
}

}  // namespace halvorn
