#include "engine/graphics/Screen.h"

#include <SDL.h>
#include <epoxy/egl.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Png.h"

namespace engine {
namespace {

struct Opened {
  bool open = false;
  int width = 1280, height = 720;
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  int swapInterval = -1;  ///< that it was told
  SDL_Rect frame{};       ///< of the desktop around the window: left, top, both sides, both ends
  bool isMeasured = false;
  EGLContext offscreen = EGL_NO_CONTEXT;
  Ref<RenderTexture> picture;
};
Opened screen;

/// Pixels for each unit in which the desktop measures windows; more than 1 on fine screens.
float Density() {
  int units = 0, pixels = 0;
  SDL_GetWindowSize(screen.window, &units, nullptr);
  SDL_GL_GetDrawableSize(screen.window, &pixels, nullptr);
  return units > 0 && pixels > 0 ? float(pixels) / units : 1;
}

/// What the screen has room for, beside the desktop's own bars.
SDL_Rect Room() {
  SDL_Rect room{};
  SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(screen.window), &room);
  const SDL_Rect& frame = screen.frame;
  return {room.x + frame.x, room.y + frame.y, room.w - frame.w, room.h - frame.h};
}

/// Gives the window the picture's size and lays it in the middle of the screen. Where that has no
/// room for it, both become smaller: else the lower rows of pages could lie below its edge.
void SizeWindow() {
  const SDL_Rect room = Room();
  const float density = Density();
  const float part =
      Mathf::Min(room.w * density / screen.width, room.h * density / screen.height, 1.f);
  if (part > 0) {
    screen.width = Mathf::Max(static_cast<int>(screen.width * part), 1);
    screen.height = Mathf::Max(static_cast<int>(screen.height * part), 1);
  }
  const int width = static_cast<int>(screen.width / density);
  const int height = static_cast<int>(screen.height / density);
  int widthBefore = 0, heightBefore = 0;
  SDL_GetWindowSize(screen.window, &widthBefore, &heightBefore);
  if (width == widthBefore && height == heightBefore) return;  // it stays where he has put it
  SDL_RestoreWindow(screen.window);  // one that fills the desktop keeps its size
  SDL_SetWindowSize(screen.window, width, height);
  SDL_SetWindowPosition(screen.window, room.x + (room.w - width) / 2,
                        room.y + (room.h - height) / 2);
}

/// The desktop frames a window only after it has opened, if at all.
void MeasureFrame() {
  int top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowBordersSize(screen.window, &top, &left, &bottom, &right);
  const bool isNew = !std::exchange(screen.isMeasured, true) || (!screen.frame.h && top + bottom);
  screen.frame = {left, top, left + right, top + bottom};
  if (!isNew) return;
  const SDL_Rect room = Room();
  const float density = Density();
  if (screen.width > room.w * density || screen.height > room.h * density) return SizeWindow();
  // It was laid in the middle without its frame, so its last rows may lie below the screen.
  int x = 0, y = 0, height = 0;
  SDL_GetWindowPosition(screen.window, &x, &y);
  SDL_GetWindowSize(screen.window, nullptr, &height);
  if (y + height > room.y + room.h)
    SDL_SetWindowPosition(screen.window, x, room.y + room.h - height);
}

bool OpenWindow(const std::string& title, FullScreenMode mode) {
  // What the desktop, its sound settings and its screen saver call the game.
  SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  for (const char* name : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
    SDL_setenv(name, title.c_str(), false);
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if (driver == "offscreen" || driver == "dummy") {  // SDL's way out where nobody could see it
    SDL_SetError("There is no display");
    return false;
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  const std::uint32_t full =
      mode == FullScreenMode::FullScreenWindow ? std::uint32_t{SDL_WINDOW_FULLSCREEN_DESKTOP} : 0;
  screen.window = SDL_CreateWindow(
      title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, screen.width, screen.height,
      SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | full);
  if (!screen.window) return false;
  screen.context = SDL_GL_CreateContext(screen.window);
  if (!screen.context)
    SDL_SetError("%s",
                 Text("The graphics driver offers no OpenGL 4.5 (", SDL_GetError(), ")").c_str());
  return screen.context;
}

/// Stays open until the program ends: the driver would have to be loaded again.
EGLDisplay display = EGL_NO_DISPLAY;

bool OpenDisplay() {
  if (display != EGL_NO_DISPLAY) return true;
  if (!epoxy_has_egl()) return false;  // epoxy ends the program when asked for what isn't there
  EGLDisplay found = EGL_NO_DISPLAY;
  if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_platform_base") &&
      epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless"))
    found = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  if (!eglInitialize(found, nullptr, nullptr)) {
    found = eglGetDisplay(EGL_DEFAULT_DISPLAY);
    if (!eglInitialize(found, nullptr, nullptr)) return false;
  }
  display = found;
  return true;
}

bool OpenEgl() {
  if (!OpenDisplay() || !eglBindAPI(EGL_OPENGL_API)) return false;
  const EGLint wanted[] = {EGL_CONTEXT_MAJOR_VERSION,
                           4,
                           EGL_CONTEXT_MINOR_VERSION,
                           5,
                           EGL_CONTEXT_OPENGL_PROFILE_MASK,
                           EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                           EGL_NONE};
  screen.offscreen = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, wanted);
  return screen.offscreen != EGL_NO_CONTEXT &&
         eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, screen.offscreen);
}

void CloseContexts() {
  if (screen.context) SDL_GL_DeleteContext(screen.context);
  if (screen.window) SDL_DestroyWindow(screen.window);
  if (screen.offscreen != EGL_NO_CONTEXT) {
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, screen.offscreen);
  }
  screen.context = nullptr;
  screen.window = nullptr;
  screen.offscreen = EGL_NO_CONTEXT;
}

void Begin(int width, int height) {
  Screen::Close();
  screen.width = Mathf::Max(width, 1);
  screen.height = Mathf::Max(height, 1);
  screen.open = true;
}

}  // namespace

void Screen::Open(int width, int height, const std::string& title, FullScreenMode mode) {
  Begin(width, height);
  if (OpenWindow(title, mode)) {
    Device::Set(MakeOpenGLDevice());
    return;
  }
  const std::string reason = SDL_GetError();
  Close();
  throw std::runtime_error(Text("No window can be opened: ", reason));
}

void Screen::OpenOffscreen(int width, int height) {
  Begin(width, height);
  if (OpenEgl()) {
    Device::Set(MakeOpenGLDevice());
    return;
  }
  CloseContexts();
  Log::Warning("No OpenGL 4.5 here: nothing will be drawn");
}

void Screen::OpenNull(int width, int height) { Begin(width, height); }

void Screen::Close() {
  if (!screen.open) return;
  Device::Set(nullptr);
  CloseContexts();
  Object::DestroyImmediate(screen.picture);
  screen = {};
}

bool Screen::IsOpen() { return screen.open; }
bool Screen::IsWindow() { return screen.window; }
bool Screen::IsFullScreen() {
  return screen.window && SDL_GetWindowFlags(screen.window) & SDL_WINDOW_FULLSCREEN_DESKTOP;
}
bool Screen::IsMinimized() {
  return screen.window && SDL_GetWindowFlags(screen.window) & SDL_WINDOW_MINIMIZED;
}
int Screen::width() { return screen.width; }
int Screen::height() { return screen.height; }
void* Screen::Window() { return screen.window; }

void Screen::SetIcon(const Texture2D& icon) {
  if (!screen.window) return;
  SDL_Surface* surface =
      SDL_CreateRGBSurfaceWithFormat(0, icon.width(), icon.height(), 32, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return;
  const std::vector<Color32>& pixels = icon.Pixels32();
  for (int y = 0; y < icon.height(); ++y)  // its first row is the top one
    std::copy_n(&pixels[static_cast<std::size_t>(icon.height() - 1 - y) * icon.width()],
                icon.width(),
                reinterpret_cast<Color32*>(static_cast<char*>(surface->pixels) +
                                           static_cast<std::ptrdiff_t>(y) * surface->pitch));
  SDL_SetWindowIcon(screen.window, surface);
  SDL_FreeSurface(surface);
}

void Screen::SetResolution(int width, int height, FullScreenMode mode) {
  if (width < 1 || height < 1) return;
  screen.width = width;
  screen.height = height;
  if (!screen.window) return;
  const bool full = mode == FullScreenMode::FullScreenWindow;
  const bool goesBack =
      !full && IsFullScreen() && Resolutions().back() == Vector2Int(width, height);
  SDL_SetWindowFullscreen(screen.window, full ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  if (goesBack)
    SDL_GL_GetDrawableSize(screen.window, &screen.width, &screen.height);
  else if (!full)
    SizeWindow();
}

Vector2Int Screen::WindowSize() {
  Vector2Int size;
  if (IsWindow() && !IsFullScreen()) SDL_GetWindowSize(screen.window, &size.x, &size.y);
  return size;
}

std::vector<Vector2Int> Screen::Resolutions() {
  std::vector<Vector2Int> sizes;
  const int display = screen.window ? SDL_GetWindowDisplayIndex(screen.window) : -1;
  SDL_DisplayMode desktop{};
  SDL_GetDesktopDisplayMode(display, &desktop);
  // The desktop keeps its own size, which larger pictures would only be squeezed into. Its density
  // is a rounded one.
  const float density = Density();
  const float widest = desktop.w * density + 2, highest = desktop.h * density + 2;
  for (int i = SDL_GetNumDisplayModes(display) - 1; i >= 0; --i) {
    SDL_DisplayMode mode;
    if (SDL_GetDisplayMode(display, i, &mode) != 0 || mode.w > widest || mode.h > highest) continue;
    // There is one for each refresh rate.
    const Vector2Int size(mode.w, mode.h);
    if (sizes.empty() || sizes.back() != size) sizes.push_back(size);
  }
  if (sizes.empty() && desktop.w > 0)  // SDL forgets them when a Wayland desktop changes its scale
    sizes.emplace_back(static_cast<int>(desktop.w * density),
                       static_cast<int>(desktop.h * density));
  if (sizes.empty()) sizes.emplace_back(screen.width, screen.height);
  return sizes;
}

Ref<RenderTexture> Screen::Picture() {
  if (!screen.open) return {};
  if (!screen.picture) screen.picture = new RenderTexture(screen.width, screen.height);
  screen.picture->SetSize(screen.width, screen.height);
  return screen.picture;
}

std::vector<Color32> Screen::ReadPixels(Ref<RenderTexture> picture) {
  if (!picture) picture = Picture();
  return picture ? Device::Get().ReadPixels(*picture) : std::vector<Color32>();
}

void Screen::SavePicture(const std::string& path, Ref<RenderTexture> picture) {
  if (!picture) picture = Picture();
  if (picture)
    File::Write(path, ToPng(picture->width(), picture->height(), ReadPixels(picture), false));
}

void Screen::Present() {
  const Ref<RenderTexture> picture = Picture();
  if (screen.window && picture) {
    int width, height;
    SDL_GL_GetDrawableSize(screen.window, &width, &height);
    Device::Get().Show(*picture, PictureIn(width, height));
    const int interval = QualitySettings::vSyncCount > 0 ? 1 : 0;
    if (std::exchange(screen.swapInterval, interval) != interval)  // the display would answer first
      SDL_GL_SetSwapInterval(interval);
    SDL_GL_SwapWindow(screen.window);
    if (!IsFullScreen() && width > 0 && height > 0) {  // the player has pulled its edge
      screen.width = width;
      screen.height = height;
      MeasureFrame();
    }
  }
}

Rect Screen::PictureIn(int width, int height) {
  const Vector2 room(width, height);
  if (!IsFullScreen()) return {{}, room};
  const Vector2 size(screen.width, screen.height);
  const Vector2 shown = size * Mathf::Min(room.x / size.x, room.y / size.y);
  return {(room - shown) / 2, shown};
}

// ---- Quality

static Static<int> level{2};

const std::vector<std::string>& QualitySettings::names() {
  static const std::vector<std::string> names{"Low", "Medium", "High"};
  return names;
}
int QualitySettings::GetQualityLevel() { return level; }
void QualitySettings::SetQualityLevel(int newLevel) {
  level = Mathf::Clamp(newLevel, 0, static_cast<int>(names().size()) - 1);
  static constexpr float kShadowDistances[] = {60, 100, 150};
  shadowDistance = kShadowDistances[*level];
}

}  // namespace engine
