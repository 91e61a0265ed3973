/*
 * Tries three small HUD components, each alone in a bare World. They are set up through their
 * fields, driven by a layout rebuild, a static switch or a direct call, and judged by the size,
 * activity or colour that this leaves behind.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Selectable.h"
#include "halvorn/hud/HideWhenUiHidden.h"
#include "halvorn/hud/PanelSizeClamp.h"
#include "halvorn/hud/SelectionHighlighter.h"
#include "halvorn/platform/CheatCommands.h"

namespace halvorn {
namespace {

TEST(PanelSizeClamp, KeepsPanelsWithinTheirLimits) {
  World world;
  const auto panel = world.Create()->AddComponent<RectTransform>();
  const auto clamp = panel->gameObject->AddComponent<PanelSizeClamp>();
  // Only the lower limit of the height is set here; the 500 to which a width of 800 is cut comes
  // from the component's defaults.
  clamp->minHeight = 50;
  panel->SetSize({800, 20});
  LayoutRebuilder::ForceRebuildLayoutImmediate(*panel);
  EXPECT_EQ(panel->Size(), Vector2(500, 50));
  panel->SetSize({300, 60});
  LayoutRebuilder::ForceRebuildLayoutImmediate(*panel);
  EXPECT_EQ(panel->Size(), Vector2(300, 60));
}

TEST(HideWhenUiHidden, ComesBack) {
  World world;
  const auto panel = world.Create<HideWhenUiHidden>()->gameObject;
  // The component gets a frame to start in. No step follows the switch, so the object has to
  // change within each call.
  world.Step();
  CheatCommands::SetUiHidden(true);
  EXPECT_FALSE(panel->activeSelf());
  CheatCommands::SetUiHidden(false);
  EXPECT_TRUE(panel->activeSelf());
}

TEST(SelectionHighlighter, LeavesUnusableButtonsAlone) {
  World world;
  const auto object = world.Create();
  const auto button = object->AddComponent<Button>();
  const auto frame = object->AddComponent<Image>();
  const auto highlighter = object->AddComponent<SelectionHighlighter>();
  highlighter->graphics = {frame};
  button->colors.highlightedColor = Color::Red;
  button->interactable = false;
  highlighter->ShowHighlighted();
  EXPECT_EQ(frame->color, Color::White);
  button->interactable = true;
  highlighter->ShowHighlighted();
  EXPECT_EQ(frame->color, Color::Red);
  // Refresh takes the highlight back though the button can still be used.
  highlighter->Refresh();
  EXPECT_EQ(frame->color, Color::White);
}

}  // namespace
}  // namespace halvorn
