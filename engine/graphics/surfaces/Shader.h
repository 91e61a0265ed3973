#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics/surfaces/ShaderValues.h"
#include "engine/scene/Object.h"

namespace engine {

struct DeviceShader;

/// How a pass treats what is already there.
struct PassState {
  enum Blend : std::uint8_t { None, Alpha, Add, Multiply, Premultiplied };
  enum Cull : std::uint8_t { Back, Front, Off };
  enum Test : std::uint8_t { Less, Always, Greater, Equal };

  Blend blend = None;
  Cull cull = Back;
  Test test = Less;
  bool writeDepth = true;
  std::uint8_t writeMask = 15;  ///< red 1, green 2, blue 4, alpha 8
  std::uint8_t bias = 0;        ///< pushes surfaces away, more where they are steep
};

/// A program for the graphics device: a file below assets/shaders. How they are written is told in
/// assets/shaders/README.md.
class Shader : public Asset {
 public:
  struct Pass {
    std::string name;
    PassState state;
    std::string vertex, fragment, compute;  ///< the whole source of each stage
  };
  struct Input {
    int id;
    std::string type;  ///< as GLSL names it
    Vector4 standard;  ///< what it is when nobody sets it
  };

  /// The shader assets/shaders/NAME.shader; none when there is no such file.
  static Ref<Shader> Find(std::string_view name);
  static int PropertyToID(std::string_view name) { return PropertyId(name).value; }
  /// Compiles all variants of all shaders there are. Gives the number of those that are broken.
  static int WarmupAllShaders();

  /// Whether it has been read and its device can run it.
  bool isSupported() const;
  int passCount() const { return static_cast<int>(passes_.size()); }
  int FindPass(std::string_view name) const;  ///< -1 when there is none
  const std::vector<Pass>& Passes() const { return passes_; }
  const std::vector<Input>& Inputs() const { return inputs_; }
  const Input* FindInput(PropertyId name) const;
  const std::vector<std::string>& Keywords() const { return keywords_; }
  bool HasKeyword(std::string_view word) const;
  /// Which of them play switches on together, so that warming up readies that, too.
  const std::vector<std::vector<std::string>>& Companies() const { return companies_; }
  int renderQueue() const { return renderQueue_; }
  /// The files it was read from, numbered as in its source.
  const std::vector<std::string>& Files() const { return files_; }

  // Values that every shader sees unless its material has them.
  static void SetGlobalFloat(PropertyId name, float value) { Globals().SetFloat(name, value); }
  static void SetGlobalInt(PropertyId name, int value) { Globals().SetInt(name, value); }
  static void SetGlobalVector(PropertyId name, Vector4 value) { Globals().SetVector(name, value); }
  static void SetGlobalColor(PropertyId name, Color value) { Globals().SetColor(name, value); }
  static void SetGlobalMatrix(PropertyId name, const Matrix4x4& value) {
    Globals().SetMatrix(name, value);
  }
  static void SetGlobalTexture(PropertyId name, Ref<Texture> value) {
    Globals().SetTexture(name, value);
  }
  static MaterialPropertyBlock& Globals();

  // Switches of variants, for all shaders that know the word.
  static void EnableKeyword(std::string_view word);
  static void DisableKeyword(std::string_view word);
  static bool IsKeywordEnabled(std::string_view word);

  /// Reads its text; throws with file and line when it makes no sense.
  void Parse(const std::string& text);

  mutable std::shared_ptr<DeviceShader> device;

 private:
  std::vector<Pass> passes_;
  std::vector<Input> inputs_;
  std::vector<std::string> keywords_, files_;
  std::vector<std::vector<std::string>> companies_;
  int renderQueue_ = 2000;

  TYPE(Shader, Asset)
};

}  // namespace engine
