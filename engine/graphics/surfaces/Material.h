#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/graphics/surfaces/Shader.h"

namespace engine {

/// Everything a draw needs to know of a material; never changes once it is made.
struct MaterialState {
  Ref<Shader> shader;
  std::vector<std::string> keywords;
  MaterialPropertyBlock values;
};

/// A shader and the values of its inputs.
class Material : public Asset {
 public:
  Material() = default;
  explicit Material(Ref<Shader> shader);
  explicit Material(std::string_view shader) : Material(Shader::Find(shader)) {}

  Ref<Shader> shader() const { return State().shader; }
  void SetShader(Ref<Shader> shader);
  int passCount() const;
  /// Below 2500 solid and drawn first, from there on see-through and drawn from far to near.
  int renderQueue() const;

  // The inputs named "color" and "mainTexture".
  Color color() const { return GetColor("color"); }
  void SetColor(Color color) { SetColor("color", color); }
  Ref<Texture> mainTexture() const { return GetTexture("mainTexture"); }
  void SetMainTexture(Ref<Texture> texture) { SetTexture("mainTexture", texture); }

  /// Whether its shader has such an input.
  bool HasProperty(PropertyId name) const;
  float GetFloat(PropertyId name) const { return GetVector(name).x; }
  int GetInt(PropertyId name) const { return static_cast<int>(GetFloat(name)); }
  Vector4 GetVector(PropertyId name) const;
  Color GetColor(PropertyId name) const { return Color(GetVector(name)); }
  Matrix4x4 GetMatrix(PropertyId name) const { return State().values.GetMatrix(name); }
  Ref<Texture> GetTexture(PropertyId name) const { return State().values.GetTexture(name); }
  Vector2 GetTextureOffset(PropertyId name) const;
  Vector2 GetTextureScale(PropertyId name) const;

  void SetFloat(PropertyId name, float value) { Values().SetFloat(name, value); }
  void SetInt(PropertyId name, int value) { Values().SetInt(name, value); }
  void SetVector(PropertyId name, Vector4 value) { Values().SetVector(name, value); }
  void SetColor(PropertyId name, Color value) { Values().SetColor(name, value); }
  void SetMatrix(PropertyId name, const Matrix4x4& value) { Values().SetMatrix(name, value); }
  void SetTexture(PropertyId name, Ref<Texture> value) { Values().SetTexture(name, value); }
  void SetBuffer(PropertyId name, Ref<ComputeBuffer> value) { Values().SetBuffer(name, value); }
  void SetTextureOffset(PropertyId name, Vector2 offset);
  void SetTextureScale(PropertyId name, Vector2 scale);

  void EnableKeyword(std::string_view word);
  void DisableKeyword(std::string_view word);
  bool IsKeywordEnabled(std::string_view word) const;

  /// Shaders pass over what they don't know, so a slip would only show as something that isn't
  /// there. Materials from files tell of it by themselves.
  void TellOfUnknownValues() const;

  /// Takes over shader, values and keywords of another.
  void CopyPropertiesFromMaterial(const Material& other);

  /// Prepares a pass for drawing by hand (Immediate.h). False when there is no such pass.
  bool SetPass(int pass) const;

  /// As it is now; later changes make a new one.
  const std::shared_ptr<const MaterialState>& Snapshot() const { return state_; }
  const MaterialState& State() const { return *state_; }

  void OnLoaded() override;

  Ref<Object> owner;  ///< the renderer that has copied it for itself

 private:
  MaterialState& Change();
  MaterialPropertyBlock& Values() { return Change().values; }

  // As text has them; taken over when they are loaded.
  std::string shader_;
  std::vector<std::string> keywords_;
  MaterialPropertyBlock values_;
  int renderQueue_ = -1;  ///< below 0 that of the shader

  std::shared_ptr<const MaterialState> state_ = std::make_shared<MaterialState>();

  TYPE(Material, Asset)
};

}  // namespace engine
