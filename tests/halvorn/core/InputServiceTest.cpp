/*
 * Presses keys through InputEvents and reads them back as named buttons and axes, first with the
 * default bindings and then with changed ones; a last test sets layers on a tree of objects. Key
 * events take effect with world.Step, so each press or release needs a step before it can be read.
 */
#include "halvorn/core/InputService.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/input/InputEvents.h"
#include "engine/physics/Physics.h"
#include "halvorn/Layers.h"
#include "halvorn/core/LayerUtility.h"

namespace halvorn {
namespace {

TEST(InputService, AnswersFromItsDefaultKeys) {
  World world;
  InputEvents::Press(KeyCode::W);
  InputEvents::Press(KeyCode::Space);
  world.Step();
  EXPECT_EQ(InputService::GetAxis(InputService::kMoveY), 1);
  EXPECT_TRUE(InputService::GetButtonDown("Jump"));
  InputEvents::Press(KeyCode::S);
  InputEvents::Release(KeyCode::Space);
  world.Step();
  // W is still down, so the key pressed later decides: the result is -1, not a cancelled 0.
  EXPECT_EQ(InputService::GetAxis(InputService::kMoveY), -1);
  EXPECT_FALSE(InputService::GetButton("Jump"));
  EXPECT_TRUE(InputService::GetButtonUp("Jump"));
  // In the frame of its release a button is no longer held but still counts as active.
  EXPECT_TRUE(InputService::GetButtonActive("Jump"));

  LogCapture log;
  EXPECT_FALSE(InputService::GetButton("Dance"));
  InputService::Instance().useEngineAxes = true;
  EXPECT_EQ(InputService::GetAxis(InputService::kMoveY), 0);
  // One error comes from the unknown button and one from the axis that the engine does not answer.
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
}

TEST(InputService, ForgetsBindingsThatAreNotToBeKept) {
  World world;
  LogCapture log;
  // The last argument says whether the binding outlives Reinitialize.
  InputService::RebindButton("Jump", KeyCode::J, true);
  InputService::RebindButton("Dash", KeyCode::K, false);
  InputService::RebindAxis("MoveX", KeyCode::L, KeyCode::K, false);
  EXPECT_EQ(log.Lines().size(), 0u);
  InputService::RebindButton("Dance", KeyCode::K, true);
  EXPECT_EQ(log.Count(LogLevel::Warning), 1);

  InputEvents::Press(KeyCode::J);
  InputEvents::Press(KeyCode::K);
  world.Step();
  EXPECT_TRUE(InputService::GetButton("Jump"));
  EXPECT_TRUE(InputService::GetButton("Dash"));
  // K is the negative key of the axis and also the Dash button, so one press serves both.
  EXPECT_EQ(InputService::GetAxis("MoveX"), -1);
  // The keys stay down across this call, so whatever changes afterwards is due to the bindings
  // alone.
  InputService::Reinitialize();
  EXPECT_TRUE(InputService::GetButton("Jump"));
  EXPECT_FALSE(InputService::GetButton("Dash"));
  EXPECT_EQ(InputService::GetAxis("MoveX"), 0);
}

TEST(LayerUtility, SetsLayersThatExist) {
  World world;
  LogCapture log;
  const auto root = world.Create();
  const auto leaf =
      GameObject::Create("Leaf", GameObject::Create("Twig", root->transform)->transform);
  LayerUtility::SetLayerRecursive(*root, 31, false);
  EXPECT_EQ(root->layer, 31);
  EXPECT_EQ(leaf->layer, 0);
  LayerUtility::SetLayerRecursive(*root, 5, true);
  EXPECT_EQ(leaf->layer, 5);
  // Layers run from 0 to 31. A number on either side is refused with an error and the objects keep
  // layer 5.
  LayerUtility::SetLayerRecursive(*root, 32, true);
  LayerUtility::SetLayerRecursive(*root, -1, true);
  EXPECT_EQ(root->layer, 5);
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
  EXPECT_TRUE(Physics::GetIgnoreLayerCollision(Layer::Shell, Layer::Player));
}

}  // namespace
}  // namespace halvorn
