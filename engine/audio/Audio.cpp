// The audio's share of a frame.
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/Bus.h"
#include "engine/audio/Mixer.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/scene/Frame.h"

namespace engine {

static void Hear() {
  // Unscaled time keeps sound going at its own pace when game time is slowed or stopped.
  const float seconds = Time::unscaledDeltaTime;
  Ears::Advance(seconds);
  Bus::Advance(seconds);
  // Sources are refreshed after ears and buses have advanced, and before the sound engine and
  // mixer do.
  AudioSource::RefreshAll();
  SoundEngine::Advance(seconds);
  Mixer::Advance(seconds);
}

static void FallSilent() {
  Mixer::Reset();
  Bus::Reset();
}

AT_START(Frame::On(Frame::kAudio, &Hear));
AT_START(Frame::On(Frame::kReset, &FallSilent));

}  // namespace engine
