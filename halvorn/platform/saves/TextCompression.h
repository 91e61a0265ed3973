#pragma once

#include <string>
#include <string_view>

namespace halvorn {

/// Long texts made short. What unpacks throws std::runtime_error when the data are damaged.
struct TextCompression {
  /// The length in four bytes, the lowest first, and then gzip.
  static std::string Compress(std::string_view bytes);
  static std::string Decompress(std::string_view packed);

  /// The same as letters and digits (Base64).
  static std::string CompressText(std::string_view text);
  static std::string DecompressText(std::string_view packed);
};

}  // namespace halvorn
