/*
 * Works the gallery of camera effects by keys alone, through the chosen row of the GUI. A press
 * takes effect when the world steps, so a step follows each one.
 */
#include "halvorn/developer/FilmGallery.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/ui/Gui.h"
#include "halvorn/lighting/film/BloomEffect.h"

namespace halvorn {
namespace {

TEST(FilmGallery, LetsKeysTurnSwitchesAndKindsToo) {
  World world;
  const auto eye = world.Create<Camera>();
  const auto lens = eye->gameObject->AddComponent<LensBloomEffect>();
  world.Create<FilmGallery>()->eye = eye;
  world.Step();
  // Every row on the way is pressed until one turns the flares on. The limit of 20 ends the loop
  // if none does.
  for (int row = 0; row < 20 && !lens->flaresEnabled; ++row) {
    GUI::ChooseNext();
    GUI::PressChosen();
    world.Step();
  }
  EXPECT_TRUE(lens->flaresEnabled);
  EXPECT_EQ(lens->hdrMode, BloomHdrMode::On);
  EXPECT_EQ(lens->flareMode, FlareMode::Both) << "the last one";
}

TEST(FilmGallery, StaysForWhoChoosesASlider) {
  World world;
  const auto eye = world.Create<Camera>();
  const auto lens = eye->gameObject->AddComponent<LensBloomEffect>();
  // A second effect gives the gallery another page to turn to.
  eye->gameObject->AddComponent<BloomEffect>();
  const auto gallery = world.Create<FilmGallery>();
  gallery->eye = eye;
  gallery->secondsPerPage = 1;
  world.Step();
  GUI::ChooseNext();
  // Half as long again as a page lasts: without the chosen row the first effect would have been
  // switched off by now.
  world.Run(1.5f);
  EXPECT_TRUE(lens->enabled());
}

}  // namespace
}  // namespace halvorn
