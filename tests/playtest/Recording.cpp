/*
 * Writes the sound of a run to one file and its events and states to another, both on one clock
 * that `Listen` advances.
 */
#include "tests/playtest/Recording.h"

#include <cstdio>
#include <filesystem>

#include "engine/base/Text.h"
#include "engine/scene/Transform.h"
#include "halvorn/player/PlayerCharacter.h"

namespace halvorn {

static std::string MakeFolder(const std::string& folder) {
  std::filesystem::create_directories(folder);
  return folder + "/";
}

// `sound_` is declared before `events_`, so `MakeFolder` has made the folder before either file in
// it is opened.
Recording::Recording(const std::string& folder, int seed)
    : sound_(Text(MakeFolder(folder), seed, ".wav")), events_(Text(folder, "/", seed, ".txt")) {}

void Recording::Listen(float seconds) {
  const auto player = PlayerCharacter::Instance();
  char line[200];
  for (const SoundCapture::Post& post : posts_.Posts()) {
    // A post without an object, or a time without a player, is written as 0.0 m.
    const float distance = post.on && player ? Vector3::Distance(post.on->transform->Position(),
                                                                 player->transform->Position())
                                             : 0;
    std::snprintf(line, sizeof line, "%.3f s %s %.1f m\n", time_, post.event.c_str(), distance);
    events_ << line;
  }
  for (const std::string& state : posts_.States()) {
    std::snprintf(line, sizeof line, "%.3f s %s\n", time_, state.c_str());
    events_ << line;
  }
  posts_.Clear();
  sound_.Listen(seconds);
  // Added last, so that events bear the time at which their frame's sound begins.
  time_ += seconds;
}

}  // namespace halvorn
