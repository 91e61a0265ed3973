#include "engine/services/Browser.h"

#include <SDL.h>

#include <algorithm>
#include <stdexcept>

#include "engine/base/Text.h"

namespace engine {

void OpenInBrowser(const std::string& address) {
  // Anything else might start a program.
  const bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  if (!isWeb || std::any_of(address.begin(), address.end(),
                            [](unsigned char letter) { return letter <= ' ' || letter == 127; }))
    throw std::runtime_error(Text("This is no address of a web page: ", address));
  if (SDL_OpenURL(address.c_str()))
    throw std::runtime_error(Text("Can't open ", address, ": ", SDL_GetError()));
}

}  // namespace engine
