#pragma once

#include <string>
#include <string_view>

namespace engine {

/// Uniforms that vertices read for pixels are named so in the program, with this before their name.
inline constexpr std::string_view kHanded = "handed_";

/// Lets vertices read the uniforms and hand them on to pixels, as inputs that are the same all
/// over: for software renderers, which check bounds whenever a pixel reads a number of a uniform,
/// and pay more for that than for an exponential. Samplers and arrays stay as they are.
void HandUniformsOn(std::string& vertex, std::string& fragment);

}  // namespace engine
