#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/GameObject.h"

namespace engine {

enum class SoundResult {
  Success = 1,
  Failed = 2,
  FileNotFound = 66,
  BankAlreadyLoaded = 69,
};

/// Plays sounds by the names of events, which banks explain. It never fails its caller: what no
/// bank knows is logged once and stays silent.
class SoundEngine {
 public:
  static SoundResult LoadBank(std::string_view name);

  /// Why no bank explains an event, with the name that may be meant; empty if one does.
  static std::string WhyNone(std::string_view event);

  /// Works out in the background what an event will play, and keeps it until the next is prepared.
  static void Prepare(std::string_view event);

  /// Without an object it is heard everywhere alike.
  static void PostEvent(std::string_view event, Ref<GameObject> on = {});
  static void SetState(std::string_view group, std::string_view state);
  /// 0 to 100.
  static void SetParameter(std::string_view name, float value);

  /// Ends all sounds on an object.
  static void StopAll(Ref<GameObject> on);
  /// Ends all sounds at once, also those still to come, except of such events: "Music_*".
  static void StopAllBut(std::string_view events);
  /// Ends its warnings: what they tell of doesn't come.
  static void StopWarnings(Ref<GameObject> on);
  /// Forgets an object: its loops and warnings end, and what else it has started plays to its end
  /// where it was. The same happens when an object is destroyed.
  static void Unregister(Ref<GameObject> object);

  /// Whether a sound of that event is still heard on the object, or on any.
  static bool IsPlaying(std::string_view event, Ref<GameObject> on = {});

  /// Whether a sound tells of danger that comes from that object, or from what is below it; also a
  /// sound of an AudioSource, and one that is turned down.
  static bool Warns(const Transform& object);

  static void Advance(float seconds);
};

/// Writes down what is asked of the sound engine while it lives.
///
///   SoundCapture sounds;
///   bell->Ring();
///   EXPECT_THAT(sounds.Events(), ElementsAre("Bell_Ring"));
class SoundCapture {
 public:
  struct Post {
    std::string event;
    Ref<GameObject> on;
    float time;  ///< game time
  };

  SoundCapture();
  ~SoundCapture();
  SoundCapture(const SoundCapture&) = delete;

  const std::vector<Post>& Posts() const { return posts_; }
  std::vector<std::string> Events() const;
  /// "Music/Fight" for every state that was set.
  const std::vector<std::string>& States() const { return states_; }
  void Clear() {
    posts_.clear();
    states_.clear();
  }

 private:
  friend class SoundEngine;
  std::vector<Post> posts_;
  std::vector<std::string> states_;
  SoundCapture* outer_;
};

}  // namespace engine
