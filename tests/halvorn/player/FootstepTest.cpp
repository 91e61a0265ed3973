#include <gtest/gtest.h>

#include <set>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Resources.h"
#include "halvorn/platform/InputManager.h"
#include "halvorn/player/FootstepSurfaceManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/world/StunnableBody.h"

namespace halvorn {
namespace {

TEST(Footsteps, SoundLikeTheGroundAndAreHeard) {
  World world;
  world.Create<InputManager>();
  auto floor = world.Create<BoxCollider>({0, -0.5f, 0});
  floor->SetSize({20, 1, 20});
  auto renderer = floor->gameObject->AddComponent<MeshRenderer>();
  auto player = world.Spawn("player")->GetComponent<PlayerCharacter>();
  auto steps = player->GetComponentInChildren<FootstepSurfaceManager>();
  auto near = world.Create<StunnableBody>({8, 0, 0}), far = world.Create<StunnableBody>({80, 0, 0});
  world.Run(0.2f);

  const auto heard = [&](const char* material) {
    renderer->SetMaterial(Resources::Load<Material>(material));
    steps->OnStep();
    return steps->GetComponents<AudioSource>().back()->clip->Name();
  };
  EXPECT_EQ(heard("paint"), "stone");
  EXPECT_EQ(heard("metal"), "metal");
  EXPECT_EQ(near->target, player->body);
  EXPECT_FALSE(far->target);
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
  EXPECT_EQ(all.size(), 3u);
}

}  // namespace
}  // namespace halvorn
