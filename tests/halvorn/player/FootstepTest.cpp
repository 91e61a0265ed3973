/*
 * Checks which clip a footstep plays, which trackers hear it, and when jumps and landings raise
 * sound events. Each test builds its own World, and those with a player create the InputManager
 * before spawning him. World::Run then lets him settle on the ground before anything is measured.
 * After that, steps are triggered by hand through OnStep or PlayFootstep, so the results do not
 * depend on walking.
 */
#include <gmock/gmock.h>

#include <set>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundEngine.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/shapes/Terrain.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/motor/FootstepSurfaceManager.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {
namespace {

TEST(Footsteps, SoundLikeTheGroundAndAreHeard) {
  World world;
  world.Create<InputManager>();
  // The box is 1 high and centred at -0.5, so its top lies at y = 0.
  auto floor = world.Create<BoxCollider>({0, -0.5f, 0});
  floor->SetSize({20, 1, 20});
  auto renderer = floor->gameObject->AddComponent<MeshRenderer>();
  auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  auto steps = player->GetComponentInChildren<FootstepSurfaceManager>();
  auto near = world.Create<TargetTracker>({8, 0, 0}), far = world.Create<TargetTracker>({80, 0, 0});
  world.Create<LevelManager>()->trackers = {near, far};
  world.Run(0.2f);

  // Swaps the floor's material, takes one step and returns the clip name from the last AudioSource
  // on the steps object.
  const auto heard = [&](const char* material) {
    renderer->SetMaterial(Resources::Load<Material>(material));
    steps->OnStep();
    return steps->GetComponents<AudioSource>().back()->clip->Name();
  };
  EXPECT_EQ(heard("paint"), "stone");
  EXPECT_EQ(heard("metal"), "metal");
  EXPECT_EQ(heard("sand"), "sand");
  EXPECT_EQ(near->target, player->gameObject);
  EXPECT_FALSE(far->target);
  // Paint gave "stone" before, so a change to "wood" can only come from the room. It stands 500
  // away, and currentArea alone ties the player to it.
  const auto room = world.Create<Room>({0, 0, 500});
  room->ground = Resources::Load<Texture2D>("wood");
  player->currentArea = room;
  EXPECT_EQ(heard("paint"), "wood") << "as its room says";
  // Earlier steps have already set this target; without clearing it the check below would see the
  // old one.
  near->ClearTarget();
  player->noiseReduction = 0.5f;
  steps->OnStep();
  EXPECT_FALSE(near->target) << "he treads softly";
  Time::timeScale = 0.2f;
  steps->OnStep();
  EXPECT_GE(steps->GetComponents<AudioSource>().back()->pitch, 0.45f)
      << "small speakers play nothing deeper";
}

TEST(Footsteps, JumpsAndLandingsAreHeard) {
  World world;
  SoundCapture sounds;
  world.Create<SoundEventManager>();
  world.Create<BoxCollider>({0, -0.5f, 0})->SetSize({20, 1, 20});
  world.Create<InputManager>();
  auto player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  world.Run(0.5f);
  EXPECT_THAT(sounds.Events(), testing::IsEmpty()) << "who stands there has not landed";
  player->hub->Jump.TryActivate();
  world.Run(2);
  // ElementsAre fixes both order and count, so a second landing would fail too.
  EXPECT_THAT(sounds.Events(), testing::ElementsAre("Jump", "Land"));
}

TEST(Footsteps, KnowWhatCoversATerrain) {
  World world;
  auto object = world.Create("Terrain", {-10, 0, -10});
  object->SetActive(false);
  auto terrain = object->AddComponent<Terrain>();
  terrain->size = {20, 4, 20};
  // At x = 5 the player is three quarters along the 20-wide terrain: 0.75 * 0.5 * 4 = 1.5, just
  // under the 1.58 expected below.
  terrain->heights = {0, 0.5f, 0, 0.5f};  // rises along x
  terrain->layers = {{Color::White, Resources::Load<Texture2D>("dot")},
                     {Color::White, Resources::Load<Texture2D>("metal")}};
  terrain->coverColumns = 2;
  // He stands in the right-hand column, where layer 1 outweighs layer 0 with 0.7.
  terrain->cover = {0.8f, 0.2f, 0.3f, 0.7f};
  object->SetActive(true);
  world.Create<InputManager>();
  auto player = world.Spawn("player/player", {5, 2, 0})->GetComponent<PlayerCharacter>();
  world.Run(0.5f);
  EXPECT_NEAR(player->transform->Position().y, 1.58f, 0.05f);
  EXPECT_EQ(player->hub->GroundTexture.Get(), terrain->layers[1].texture);
  // x = -50 is far outside the terrain, which starts at -10, yet a valid layer index must come
  // back.
  EXPECT_EQ(FootstepSurfaceManager::DominantTerrainLayer({-50, 0, 0}, *terrain), 0);
}

TEST(Footsteps, NeverSoundTheSameTwiceInARow) {
  World world;
  auto steps = world.Create<FootstepSurfaceManager>();
  FootstepSurface surface;
  for (int i = 0; i < 3; ++i) surface.clips.push_back(new AudioClip);
  Ref<AudioClip> last;
  std::set<Ref<AudioClip>> all;
  for (int i = 0; i < 50; ++i) {
    steps->PlayFootstep(surface);
    const auto clip = steps->GetComponent<AudioSource>()->clip;
    EXPECT_NE(clip, last);
    all.insert(last = clip);
  }
  // Swapping between just two clips would pass the check in the loop, but not this one.
  EXPECT_EQ(all.size(), 3u);
}

}  // namespace
}  // namespace halvorn
