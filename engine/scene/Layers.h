#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

class JsonReader;
struct Json;

/// A choice of layers, a bit each. In data a list of names or numbers: ["Default", 12].
struct LayerMask {
  std::uint32_t bits = 0;

  constexpr LayerMask() = default;
  constexpr LayerMask(std::uint32_t bits) : bits(bits) {}
  constexpr LayerMask(int bits) : bits(static_cast<std::uint32_t>(bits)) {}
  constexpr operator std::uint32_t() const { return bits; }
  constexpr bool Contains(int layer) const { return bits >> (layer & 31) & 1; }
};

/// Layers are numbers from 0 to 31. Their names stand in assets/settings/Layers.asset.
struct Layers {
  static constexpr int kCount = 32;

  /// Empty for a layer without a name.
  static std::string NameOf(int layer);
  /// -1 for an unknown name.
  static int Find(std::string_view name);
  /// A layer by name or number.
  static int Read(JsonReader& reader, const Json& from);
};

}  // namespace engine
