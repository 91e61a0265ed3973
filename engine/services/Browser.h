#pragma once

#include <string>

namespace engine {

/// Shows a web page in the user's own browser. Throws std::runtime_error when there is none, or
/// when the address is not one of a web page (http or https).
void OpenInBrowser(const std::string& address);

}  // namespace engine
