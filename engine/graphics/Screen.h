#pragma once

#include <string>
#include <vector>

#include "engine/base/Static.h"
#include "engine/graphics/surfaces/Texture.h"

namespace engine {

enum class FullScreenMode { FullScreenWindow = 1, Windowed = 3 };

/// Where pictures end up: a window, or memory where there is none. Both show the same.
class Screen {
 public:
  /// Opens a window. Throws std::runtime_error when that is not possible.
  static void Open(int width, int height, const std::string& title,
                   FullScreenMode mode = FullScreenMode::Windowed);
  /// Draws into memory.
  static void OpenOffscreen(int width, int height);
  /// Draws nothing, but goes through everything and keeps the record (Graphics::Record).
  static void OpenNull(int width, int height);
  static void Close();
  static bool IsOpen();
  static bool IsWindow();
  static bool IsFullScreen();
  static bool IsMinimized();
  static void SetIcon(const Texture2D& icon);  ///< on the desktop

  // 1280 x 720 while none is open.
  static int width();
  static int height();
  /// Windows that have no room on the screen become smaller. Whoever leaves full screen with the
  /// screen's own size gets the window that he had before.
  static void SetResolution(int width, int height, FullScreenMode mode);
  /// In the desktop's own units, as Open takes it; 0 in full screen and without a window.
  static Vector2Int WindowSize();
  /// That full screen offers, small ones first; the last is that of the whole screen.
  static std::vector<Vector2Int> Resolutions();

  /// The picture as it is shown.
  static Ref<RenderTexture> Picture();
  /// Writes a texture, or the screen, as a PNG file. Throws FileError.
  static void SavePicture(const std::string& path, Ref<RenderTexture> picture = {});
  /// Its pixels, the bottom row first.
  static std::vector<Color32> ReadPixels(Ref<RenderTexture> picture = {});

  /// The window as SDL knows it, for those who read its events; null without one.
  static void* Window();
  /// Shows the picture in the window.
  static void Present();
  /// Where in a window of that size it lies, from the lower left corner: in full screen it keeps
  /// its shape.
  static Rect PictureIn(int width, int height);
};

/// What players choose between beauty and speed.
struct QualitySettings {
  static inline Static<int> vSyncCount{1};        ///< 0 shows frames as soon as they are done
  static inline Static<int> targetFrameRate{-1};  ///< frames a second at most; -1 for no limit
  static inline Static<bool> shadows{true};
  static inline Static<float> shadowDistance{150.f};  ///< metres from the camera
  /// How wide and high the world is drawn, as a part of the screen, which it then fills. What lies
  /// over it, such as texts, stays as sharp as the screen is.
  static inline Static<float> renderScale{1.f};

  static const std::vector<std::string>& names();  ///< of the levels, the cheapest first
  /// Low leaves out dark corners, lamps' beams and soft edges; shadows reach less far.
  static int GetQualityLevel();
  static void SetQualityLevel(int level);
};

}  // namespace engine
