/*
 * Checks the form of an address and looks for the launcher before handing the address to SDL, so
 * that each way to fail ends in an exception naming it.
 */
#include "engine/services/Browser.h"

#include <SDL.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

#include "engine/base/Text.h"

namespace engine {
namespace {

bool IsInstalled(const std::string& program) {
  const char* folders = std::getenv("PATH");
  // Without PATH the stream is empty and no program counts as installed.
  std::istringstream path(folders ? folders : "");
  for (std::string folder; std::getline(path, folder, ':');)
    if (!access((folder + '/' + program).c_str(), X_OK)) return true;
  return false;
}

}  // namespace

void OpenInBrowser(const std::string& address) {
  // Anything else might start a program.
  const bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  // Bytes from 128 up pass. Were `letter` a signed char, they would be negative and refused along
  // with the blanks and control characters.
  if (!isWeb || std::any_of(address.begin(), address.end(),
                            [](unsigned char letter) { return letter <= ' ' || letter == 127; }))
    throw std::runtime_error(Text("This is no address of a web page: ", address));
  // SDL calls this program, and doesn't notice when it is missing.
  if (!IsInstalled("xdg-open"))
    throw std::runtime_error(Text("Can't open ", address, ": xdg-open is not installed"));
  if (SDL_OpenURL(address.c_str()))
    throw std::runtime_error(Text("Can't open ", address, ": ", SDL_GetError()));
}

}  // namespace engine
