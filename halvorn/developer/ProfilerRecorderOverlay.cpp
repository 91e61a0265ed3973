/*
 * Samples a few engine counters each frame, makes one text of them and of the state of the living
 * machines, and draws it in a box. Awake creates the recorders before OnEnable starts them, and
 * Update builds the text that OnGUI only draws. Beside it stand helpers that list all counters and
 * that write and read texts in the player's folder, where a FileError becomes a logged error and
 * false.
 */
#include "halvorn/developer/ProfilerRecorderOverlay.h"

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <tuple>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Gui.h"
#include "halvorn/enemies/great/EnemyBase.h"

namespace halvorn {

DESCRIBE(ProfilerRecorderOverlay)

// ---- The list of counters ----------------------------------------------------------------------

void ProfilerCounterDump::DumpCounters() {
  std::vector<ProfilerCounter> counters = ProfilerCounter::All();
  std::sort(counters.begin(), counters.end(), [](const auto& a, const auto& b) {
    // By category, and by name within one.
    return std::tuple(a.CategoryName(), a.name) < std::tuple(b.CategoryName(), b.name);
  });
  std::string text = "What can be counted:\n";
  for (const ProfilerCounter& counter : counters)
    text += Text(counter.CategoryName(), " / ", counter.name, ", ", counter.UnitName(), "\n");
  // The result isn't needed: the list goes to the log even when the file can't be written.
  WriteText("counters.txt", text);
  Log::Info(text);
}

/// No name leads out of the folder.
static std::string PathOf(const std::string& fileName) {
  // Only the last part of a name counts: "sub/notes.txt" becomes "notes.txt" right in the folder.
  return Text(Application::persistentDataPath(), "/",
              std::filesystem::path(fileName).filename().string());
}

bool ProfilerCounterDump::WriteText(const std::string& fileName, std::string_view text) {
  try {
    File::Write(PathOf(fileName), text);
    return true;
  } catch (const FileError& error) {
    Log::Error(error.what());
    return false;
  }
}

bool ProfilerCounterDump::ReadText(const std::string& fileName, std::string& text) {
  // Emptied first, so a caller never finds old text after a failure.
  text.clear();
  try {
    // A missing file gives no content and is reported below; other failures arrive as a FileError.
    if (const auto content = File::Read(PathOf(fileName))) {
      text = *content;
      return true;
    }
    Log::Error(Text("There is no ", PathOf(fileName)));
  } catch (const FileError& error) {
    Log::Error(error.what());
  }
  return false;
}

// ---- The overlay -------------------------------------------------------------------------------

void ProfilerRecorderOverlay::Awake() { CreateRecorders(); }
void ProfilerRecorderOverlay::OnEnable() { StartRecorders(); }

void ProfilerRecorderOverlay::CreateRecorders() {
  memoryRecorderA_ = {ProfilerCategory::Memory, "Heap Memory"};
  memoryRecorderB_ = {ProfilerCategory::Memory, "Resident Memory"};
  // The one recorder that is shown as an average; the others show their last value.
  frameTimeRecorder_ = {ProfilerCategory::Internal, "Frame Time", 15};
  renderCountRecorder_ = {ProfilerCategory::Render, "Renderers"};
  scriptCountRecorder_ = {ProfilerCategory::Scripts, "Components"};
  ProfilerCounterDump::DumpCounters();
}

// Addresses and not copies, so that Start and Sample reach the members themselves. A new recorder
// has to be added here too, and the size raised, or it is never started.
std::array<ProfilerRecorder*, 5> ProfilerRecorderOverlay::Recorders() {
  return {&memoryRecorderA_, &memoryRecorderB_, &frameTimeRecorder_, &renderCountRecorder_,
          &scriptCountRecorder_};
}

void ProfilerRecorderOverlay::StartRecorders() {
  for (ProfilerRecorder* recorder : Recorders()) recorder->Start();
}

double ProfilerRecorderOverlay::FrameAverage(const ProfilerRecorder& recorder) {
  const auto& samples = recorder.Samples();
  if (samples.empty()) return 0;
  // The 0.0 makes the sum a double; with a plain 0 each step would be cut to a whole number.
  return std::accumulate(samples.begin(), samples.end(), 0.0) / static_cast<double>(samples.size());
}

void ProfilerRecorderOverlay::Update() {
  // Before the text is made, so that it has this frame's values.
  for (ProfilerRecorder* recorder : Recorders()) recorder->Sample();

  constexpr long long kMebibyte = 1 << 20;
  // From nanoseconds to milliseconds with two decimals: 16683000 * 1e-4 is 1668.3, rounded 1668,
  // and divided by 100 it reads 16.68.
  statsText_ = Text("Frame: ", std::round(FrameAverage(frameTimeRecorder_) * 1e-4) / 100, " ms\n",
                    "Memory: ", memoryRecorderB_.LastValue() / kMebibyte, " MB\n",
                    "Heap: ", memoryRecorderA_.LastValue() / kMebibyte, " MB\n",
                    "Renderers: ", renderCountRecorder_.LastValue(), "\n",
                    "Components: ", scriptCountRecorder_.LastValue());
  for (const EnemyBase& machine : Alive(EnemyBase::LiveEnemies()))
    statsText_ += Text("\n", machine.Name(), ": ", machine.statusText);
}

void ProfilerRecorderOverlay::OnGUI() {
  // One more than there are line breaks: the five fixed lines have four and make a box 100 high,
  // and two machines with a one-line status make it 140.
  const auto lines = static_cast<float>(std::ranges::count(statsText_, '\n') + 1);
  GUI::Box({10, 200, 250, lines * 20});
  // Inside the box, with 6 free at the sides and 3 above and below.
  GUI::Label({16, 203, 238, lines * 20 - 6}, statsText_);
}

}  // namespace halvorn
