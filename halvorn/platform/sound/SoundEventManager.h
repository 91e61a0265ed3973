#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Through it the whole game makes itself heard: sounds are posted by the names of events, which
/// the banks in assets/ explain.
class SoundEventManager : public SingletonBehaviour<SoundEventManager> {
 public:
  std::vector<std::string> bankNames;  ///< loaded at the start
  bool spreadBankLoading = false;      ///< one in each frame, for a start without a stutter

  /// Without an object it is heard everywhere alike. Without a manager nothing is heard.
  static void PostEvent(std::string_view event, Ref<GameObject> on = {});
  /// After so many seconds of game time.
  static void PostEventDelayed(std::string_view event, float delay, Ref<GameObject> on = {});
  /// Does nothing when it is loaded.
  void LoadBank(std::string_view name);

 protected:
  void Start() override;
  void Update() override;

 private:
  struct DelayedEvent {
    float time;
    std::string event;
    Ref<GameObject> on;
  };
  Routine LoadBanks();

  std::vector<std::string> loadedBanks_;
  std::vector<DelayedEvent> delayedEvents_;

  TYPE(SoundEventManager, SingletonBehaviour<SoundEventManager>)
};

}  // namespace halvorn
