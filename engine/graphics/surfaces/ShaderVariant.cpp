/*
 * Lists the variants of all shaders and has the device compile a single one.
 */
#include "engine/graphics/surfaces/ShaderVariant.h"

#include "engine/graphics/Device.h"
#include "engine/scene/Resources.h"

namespace engine {

bool ShaderVariant::Compile() const {
  return shader && Device::Get().Compile(*shader, pass, keywords);
}

std::vector<ShaderVariant> ShaderVariant::All() {
  std::vector<ShaderVariant> variants;
  for (const Ref<Shader>& shader : Resources::LoadAll<Shader>()) {
    // With words A and B and no companies this gives plain, A with B, A, and B: eight variants for
    // two passes. A shader without words lists its plain passes twice.
    std::vector<std::vector<std::string>> choices{{}, shader->Keywords()};
    for (const std::string& word : shader->Keywords()) choices.push_back({word});
    choices.insert(choices.end(), shader->Companies().begin(), shader->Companies().end());
    for (const auto& keywords : choices)
      for (int pass = 0; pass < shader->passCount(); ++pass)
        variants.push_back({shader, pass, keywords});
  }
  return variants;
}

}  // namespace engine
