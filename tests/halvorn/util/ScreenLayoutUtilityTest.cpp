/*
 * Checks conversions between the world, the screen and UI rectangles. World points go through the
 * camera found by way of MainCameraHolder, so the first test also shows the failure without one.
 * Screen results count y downwards from the top.
 */
#include "halvorn/util/ScreenLayoutUtility.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/util/MainCameraHolder.h"

namespace halvorn {
namespace {

TEST(ScreenLayoutUtility, FindsThingsOnTheScreen) {
  World world;
  const auto eye = world.Create("Eye", {0, 0, -10});
  const auto camera = eye->AddComponent<Camera>();
  camera->fieldOfView = 90;
  EXPECT_THROW(ScreenLayoutUtility::IsInFrontOfCamera({}), MissingReference);
  eye->AddComponent<MainCameraHolder>();
  EXPECT_TRUE(ScreenLayoutUtility::IsInFrontOfCamera({}));
  EXPECT_FALSE(ScreenLayoutUtility::IsInFrontOfCamera({0, 0, -11}));

  const float half = Screen::height() / 2.f;  // ten metres at this distance
  const Vector2 above = ScreenLayoutUtility::WorldToScreenTopLeft({0, 5, 0});
  EXPECT_NEAR(above.y, half / 2, 0.1f);
  // The near face, ten metres off, looks largest and sets the rectangle; the far one, at twelve,
  // falls inside it.
  const Rect box = ScreenLayoutUtility::WorldBoundsToScreenRect({{0, 0, 1}, {2, 4, 2}});
  EXPECT_NEAR(box.width, half / 10 * 2, 0.1f);
  EXPECT_NEAR(box.height, half / 10 * 4, 0.1f);
  EXPECT_NEAR(box.Center().y, half, 0.1f);
}

TEST(ScreenLayoutUtility, PlacesRectangles) {
  World world;
  RectTransform& rect = *world.Create()->AddComponent<RectTransform>();
  ScreenLayoutUtility::SetSize(rect, 40, 20);
  rect.SetPosition({100, 100, 0});
  // The rectangle is centred on y = 100 and 20 high, so its upper edge is 110 above the bottom of
  // the screen.
  const float top = Screen::height() - 110.f;
  EXPECT_EQ(ScreenLayoutUtility::GetScreenRect(rect), Rect(80, top, 40, 20));
  ScreenLayoutUtility::SetAnchoredPosition(rect, 7, 8);
  ScreenLayoutUtility::SetAnchoredX(rect, 5);
  EXPECT_EQ(rect.AnchoredPosition(), Vector2(5, 8));
}

}  // namespace
}  // namespace halvorn
