#pragma once

#include <array>
#include <string>

#include "engine/scene/Behaviour.h"
#include "engine/services/Profiler.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// The numbers that can be watched while the game runs.
struct ProfilerCounterDump {
  /// Writes the list of all counters to a file and to the log.
  static void DumpCounters();

  // Files in the player's folder. False, with an error, when it can't be done.
  static bool WriteText(const std::string& fileName, std::string_view text);
  static bool ReadText(const std::string& fileName, std::string& text);
};

/// Shows a few of them over the picture.
class ProfilerRecorderOverlay : public Behaviour {
 public:
  static double FrameAverage(const ProfilerRecorder& recorder);  ///< 0 without samples

 protected:
  void Awake() override;
  void OnEnable() override;
  void Update() override;
  void OnGUI() override;

 private:
  void CreateRecorders();
  void StartRecorders();
  std::array<ProfilerRecorder*, 5> Recorders();

  std::string statsText_;
  ProfilerRecorder memoryRecorderA_, memoryRecorderB_;
  ProfilerRecorder frameTimeRecorder_;
  ProfilerRecorder renderCountRecorder_;
  ProfilerRecorder scriptCountRecorder_;

  TYPE(ProfilerRecorderOverlay, Behaviour)
};

}  // namespace halvorn
