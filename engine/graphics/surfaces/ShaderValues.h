#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Matrix4x4.h"
#include "engine/base/Tracked.h"

namespace engine {

class ComputeBuffer;
class Texture;

/// The number of a shader input's name. Every function that takes one takes the name as well; keep
/// the number where it is needed often.
struct PropertyId {
  int value = 0;

  PropertyId() = default;
  PropertyId(std::string_view name);
  PropertyId(const char* name) : PropertyId(std::string_view(name)) {}
  PropertyId(const std::string& name) : PropertyId(std::string_view(name)) {}
  explicit PropertyId(int value) : value(value) {}

  const std::string& Name() const;
  bool operator==(const PropertyId&) const = default;
};

/// Values for a shader's inputs, by name.
class MaterialPropertyBlock {
 public:
  enum Type : std::uint8_t { kFloats, kColor, kMatrices, kTexture, kBuffer };

  void SetFloat(PropertyId name, float value) { Write(name, kFloats, 1, {&value, 1}); }
  void SetInt(PropertyId name, int value) { SetFloat(name, static_cast<float>(value)); }
  void SetVector(PropertyId name, Vector4 value) { Write(name, kFloats, 4, {&value.x, 4}); }
  void SetVector(PropertyId name, Vector3 value) { SetVector(name, Vector4(value)); }
  /// As it is seen on the screen; shaders get it as an amount of light.
  void SetColor(PropertyId name, Color value) { Write(name, kColor, 4, {&value.r, 4}); }
  void SetMatrix(PropertyId name, const Matrix4x4& value) {
    Write(name, kMatrices, 16, {value.Data(), 16});
  }
  void SetFloatArray(PropertyId name, std::span<const float> values) {
    Write(name, kFloats, 1, values);
  }
  void SetVectorArray(PropertyId name, std::span<const Vector4> values) {
    Write(name, kFloats, 4, {&values.data()->x, values.size() * 4});
  }
  void SetMatrixArray(PropertyId name, std::span<const Matrix4x4> values) {
    Write(name, kMatrices, 16, {values.data()->Data(), values.size() * 16});
  }
  void SetTexture(PropertyId name, Ref<Texture> texture);
  void SetBuffer(PropertyId name, Ref<ComputeBuffer> buffer);

  // Zero or none when it isn't there.
  float GetFloat(PropertyId name) const;
  int GetInt(PropertyId name) const { return static_cast<int>(GetFloat(name)); }
  Vector4 GetVector(PropertyId name) const;
  Color GetColor(PropertyId name) const { return Color(GetVector(name)); }
  Matrix4x4 GetMatrix(PropertyId name) const;
  Ref<Texture> GetTexture(PropertyId name) const;

  bool Has(PropertyId name) const { return Find(name) != nullptr; }
  bool IsEmpty() const { return entries_.empty(); }
  void Clear();
  /// Takes over everything the other has; the rest stays.
  void CopyFrom(const MaterialPropertyBlock& other);

  // For those who draw.
  struct Entry {
    int id;
    Type type;
    std::uint8_t width;          ///< floats an element
    std::uint32_t first, count;  ///< in Floats()
    Handle object;               ///< of a texture or buffer

    bool operator==(const Entry&) const = default;
  };
  const std::vector<Entry>& Entries() const { return entries_; }
  const float* Floats(const Entry& entry) const { return floats_.data() + entry.first; }
  const Entry* Find(PropertyId name) const;

  bool operator==(const MaterialPropertyBlock&) const = default;

 private:
  void Write(PropertyId name, Type type, int width, std::span<const float> values);
  Entry& Make(PropertyId name);

  std::vector<Entry> entries_;
  std::vector<float> floats_;
};

}  // namespace engine
