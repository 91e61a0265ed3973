#pragma once

#include <string>
#include <vector>

#include "engine/graphics/surfaces/Shader.h"

namespace engine {

/// A pass of a shader with some of its words switched on: what a device compiles as one program.
struct ShaderVariant {
  Ref<Shader> shader;
  int pass;
  std::vector<std::string> keywords;

  /// Now, instead of when it is first seen. False when it is broken, which is logged.
  bool Compile() const;

  /// Of all shaders there are: plain, with each word, with all, and with those that play switches
  /// on together.
  static std::vector<ShaderVariant> All();
};

}  // namespace engine
