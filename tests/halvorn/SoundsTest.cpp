#include <gtest/gtest.h>

#include <cmath>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/scene/Resources.h"

namespace halvorn {

TEST(Sounds, AreHeardAndNeitherClipNorClick) {
  engine::World world;
  const auto clips = engine::Resources::LoadAll<engine::AudioClip>();
  std::vector<std::shared_ptr<const engine::AudioSamples>> held;  // or music would be made twice
  for (const auto& clip : clips)
    for (int take = 0; take < clip->Takes(); ++take) {
      held.push_back(clip->Take(take));
      held.back()->Prepare();
    }
  for (const auto& clip : clips) {
    SCOPED_TRACE(clip->Name());
    for (int take = 0; take < clip->Takes(); ++take) {
      const auto samples = clip->Take(take);
      const auto& values = samples->Values();
      ASSERT_EQ(values.size(), (samples->frames + 1) * samples->channels);
      const std::size_t end = samples->frames * samples->channels;
      float loudest = 0, quickest = 0;
      for (std::size_t i = samples->channels; i < end; ++i) {
        loudest = std::max(loudest, std::fabs(values[i]));
        quickest = std::max(quickest, std::fabs(values[i] - values[i - samples->channels]));
      }
      EXPECT_GT(loudest, 0.05f);
      EXPECT_LT(loudest, 0.95f);
      // From its last value it goes back to the first, or to silence, which is where it begins.
      EXPECT_LE(std::fabs(values[end] - values[end - samples->channels]), quickest);
      EXPECT_TRUE(clip->IsLoop() || std::fabs(values[0]) < 0.01f);
    }
  }
}

}  // namespace halvorn
