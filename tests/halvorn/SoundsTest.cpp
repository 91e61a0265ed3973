/*
 * Checks the sounds both as data and as they play. The first test measures the samples of each
 * take, the second looks up the event names that loaded things hold in their text fields, and the
 * third spawns effects and listens whether their sources outlast the clip's own length.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SoundBank.h"
#include "engine/base/Kind.h"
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
      // There is one more frame than the sound is long, which the check on its end below reads. In
      // stereo, 100 frames make 202 values, and end is 200.
      ASSERT_EQ(values.size(), (samples->frames + 1) * samples->channels);
      const std::size_t end = samples->frames * samples->channels;
      float loudest = 0, quickest = 0;
      // Starts at the second frame, because each value is compared with the one before it in the
      // same channel, which lies `channels` values back.
      for (std::size_t i = samples->channels; i < end; ++i) {
        loudest = std::max(loudest, std::fabs(values[i]));
        quickest = std::max(quickest, std::fabs(values[i] - values[i - samples->channels]));
      }
      EXPECT_GT(loudest, 0.05f);
      EXPECT_LT(loudest, 0.95f);
      // From its last value it goes back to the first, or to silence, which is where it begins.
      EXPECT_LE(std::fabs(values[end] - values[end - samples->channels]), quickest);
      // A loop is entered from its own end, so it may begin at any value; anything else would
      // click unless it begins near silence.
      EXPECT_TRUE(clip->IsLoop() || std::fabs(values[0]) < 0.01f);
    }
  }
}

/// Fields called musicEvent, crouchSound or eventName hold names of events; a wrong one is
/// silence.
TEST(Sounds, ThatThingsAskForAreInABank) {
  engine::World world;
  engine::Resources::LoadEverything();
  std::set<std::string> known;
  // The insertion fails for a name that is already known, which is how an event in two banks
  // shows.
  for (const auto& bank : engine::Resources::LoadAll<engine::SoundBank>())
    for (const auto& [event, actions] : bank->events)
      EXPECT_TRUE(known.insert(event).second) << event << " is in two banks";
  int count = 0;
  for (const auto& thing : engine::Resources::Loaded())
    for (const engine::Field& field : thing->Type().fields) {
      const bool isEvent = field.name.ends_with("Sound") || field.name.ends_with("Event") ||
                           field.name == "eventName";
      // The cast below holds only for text. A field with such a name may be of another kind.
      if (!isEvent || field.kind->shape != engine::Kind::kText) continue;
      const auto& event = *static_cast<const std::string*>(field.address(thing.Get()));
      if (event.empty()) continue;
      // An event "step" also passes if the banks know just "step_Empty".
      EXPECT_TRUE(known.contains(event) || known.contains(event + "_Empty"))
          << thing->Name() << ", " << field.name << ": no bank has \"" << event << "\"";
      ++count;
    }
  // Without this the test would pass if the search by field name found nothing to check.
  EXPECT_GT(count, 200);
}

TEST(Sounds, RingOutWhenWhatMadeThemIsNoLongerSeen) {
  for (const char* effect :
       {"enemies/arrival", "enemies/burr/burst", "enemies/thorn/wave", "great/serpent/blink"}) {
    engine::World world;
    const auto source = world.Spawn(effect)->GetComponent<engine::AudioSource>();
    // By now the clip's own length has passed by 0.4 seconds, so a source that stops, or goes
    // away, together with its effect fails.
    world.Run(source->clip->OwnLength() + 0.4f);
    EXPECT_TRUE(source && source->isPlaying()) << effect;
  }
}

}  // namespace halvorn
