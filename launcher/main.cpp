// Loads the game library, opens the screen and lets frame after frame pass.

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <thread>

#include "engine/audio/Mixer.h"
#include "engine/audio/SoundFile.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Devices.h"
#include "engine/input/InputScript.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Preferences.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/StartSettings.h"
#include "engine/services/CommandLine.h"
#include "launcher/DataFolder.h"
#include "launcher/Options.h"

using namespace engine;

namespace {

/// "pictures/run.png" as "pictures/run-03.png".
std::string Numbered(const std::string& path, int number) {
  std::filesystem::path numbered = path;
  numbered.replace_filename(Text(numbered.stem().string(), number < 10 ? "-0" : "-", number,
                                 numbered.extension().string()));
  return numbered;
}

/// What --run says, once its time has come.
void SayLines(std::vector<Options::Line>& lines) {
  for (std::size_t i = 0; i < lines.size();) {
    if (lines[i].time > Time::unscaledTime) {
      ++i;
      continue;
    }
    const std::string line = lines[i].text;
    lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(i));
    Log::Info(Text("> ", line));
    try {
      if (const std::string printed = RunCommand(line); !printed.empty()) Log::Info(printed);
    } catch (const std::exception& fault) {
      Log::Error(fault.what());
    }
  }
}

/// Frames a second at most, 0 for no limit. Whoever looks at something else needs few.
int FrameRate() {
  const int wanted = std::max<int>(QualitySettings::targetFrameRate, 0);
  const int enough = Screen::IsMinimized() ? 10 : Application::isFocused ? 0 : 30;
  return wanted && enough ? std::min(wanted, enough) : std::max(wanted, enough);
}

constexpr const char* kWindowSize = "windowSize";

/// A window is as large as the player has left it, unless nobody could read anything in it.
Vector2Int UsualSize(bool isOffscreen) {
  Vector2Int size;
  if (!isOffscreen)
    std::sscanf(Preferences::GetString(kWindowSize).c_str(), "%4dx%4d", &size.x, &size.y);
  return size.x < 640 || size.y < 360 ? Vector2Int(1280, 720) : size;
}

void KeepWindowSize() {
  if (const Vector2Int size = Screen::WindowSize(); size.x > 0)
    Preferences::SetString(kWindowSize, Text(size.x, "x", size.y));
}

void Play(const Options& options) {
  using Clock = std::chrono::steady_clock;
  auto before = Clock::now(), due = before;  // the last frame, and when the next one may begin
  float nextShot = options.every;
  std::vector<Options::Line> lines = options.lines;
  std::optional<SoundFile> sound;
  if (!options.sound.empty()) sound.emplace(options.sound);
  for (int frame = 0, shots = 0; !Application::IsQuitting(); ++frame) {
    if (options.frames && frame == options.frames) break;
    const auto now = Clock::now();
    const std::chrono::duration<float> passed = now - std::exchange(before, now);
    const float step = options.step > 0 ? options.step : passed.count();
    Frame::Run(step);
    if (sound) sound->Listen(step);
    Screen::Present();
    SayLines(lines);

    if (options.every > 0 && Time::unscaledTime >= nextShot) {
      Screen::SavePicture(Numbered(options.shot, ++shots));
      nextShot += options.every;
    }
    if (const int rate = FrameRate(); rate && !options.step) {
      // From one to the next, as each sleep is a little too long: 60 a second would be 58.
      due = std::max(due + Clock::duration(std::chrono::seconds(1)) / rate, Clock::now());
      std::this_thread::sleep_until(due);
    }
  }
  if (!options.shot.empty()) Screen::SavePicture(options.shot);
}

/// Whatever ends a game, its objects go before the screen and the library that they live on.
struct Game {
  static inline bool isOn = false;
  Game() { isOn = true; }
  ~Game() {
    isOn = false;
    Frame::Reset();
    Devices::Close();
    Screen::Close();
  }
};

/// Whoever starts the game may leave it without the usual streams, or stop reading them.
void KeepStreams() {
  int stream;  // a missing one would become the number of the next file, and the log go there
  do stream = open("/dev/null", O_RDWR);
  while (0 <= stream && stream <= STDERR_FILENO);
  close(stream);
  std::signal(SIGPIPE, SIG_IGN);
  // Whoever closes the terminal closes the game, which saves as if its window had been closed;
  // unless he has said before that it shall go on.
  if (std::signal(SIGHUP, SIG_IGN) != SIG_IGN)
    std::signal(SIGHUP, [](int) { std::raise(SIGTERM); });
}

int Run(const std::vector<std::string>& arguments) {
  const Options options(arguments);
  if (options.help) {
    std::fputs(Options::Help().c_str(), stdout);
    return 0;
  }
  const std::string library =
      std::filesystem::read_symlink("/proc/self/exe").parent_path() / "libHalvorn.so";
  if (!dlopen(library.c_str(), RTLD_NOW | RTLD_GLOBAL)) throw std::runtime_error(dlerror());

  const Game game;
  const auto settings = Resources::Load<StartSettings>("Start");
  if (!settings) throw std::runtime_error("assets/settings/Start.asset is missing or broken");
  Application::arguments = options.rest;
  OpenDataFolder(options.data, settings->folder);
  Random::repeatable = options.step > 0;
  if (!options.script.empty()) InputScript::Load(options.script).Play();

  const Vector2Int size = options.size.x ? options.size : UsualSize(options.offscreen);
  if (options.offscreen)
    Screen::OpenOffscreen(size.x, size.y);
  else
    Screen::Open(size.x, size.y, settings->title);
  if (const auto icon = Resources::Load<Texture2D>(settings->icon)) Screen::SetIcon(*icon);
  if (!options.offscreen && options.sound.empty()) Mixer::OpenDevice();
  const std::string scene = options.scene.empty() ? settings->scene : options.scene;
  if (!SceneManager::LoadSceneNow(scene)) return 1;  // the log says why
  if (const std::vector<float>& eye = options.eye; !eye.empty())
    Camera::LookFrom(eye[0], eye[1], eye[2], eye[3], eye[4]);

  // A display that goes away ends the program from within a call: too late to clean up.
  std::atexit([] {
    if (Game::isOn) std::_Exit(1);
  });
  Play(options);
  if (!options.size.x) KeepWindowSize();
  Frame::Quit();
  return Application::ExitCode();
}

}  // namespace

int main(int count, char** arguments) {
  KeepStreams();
  try {
    const int code = Run({arguments + 1, arguments + count});
    // All is stored. A sound service that no longer answers would keep the program for ever, and
    // its folder from the next game, which waits for 5 seconds.
    alarm(4);
    return code;
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}
