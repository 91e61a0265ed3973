#include "halvorn/Layers.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/scene/Describe.h"

namespace halvorn {

TEST(Layers, HaveTheSameNamesInCodeAndContent) {
  World world;
  ASSERT_FALSE(EnumNames(typeid(Layer::Number)).empty());
  for (const EnumName& layer : EnumNames(typeid(Layer::Number))) {
    EXPECT_EQ(Layers::Find(layer.name), layer.value);
    EXPECT_EQ(Layers::NameOf(layer.value), layer.name);
  }
}

}  // namespace halvorn
