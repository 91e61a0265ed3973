/*
 * Packs bytes with gzip behind a header of four bytes that tells their length, and if wanted turns
 * the result into Base64. Unpacking goes the same way back: letters to bytes, then the header,
 * then gzip. The length is tested before and after unpacking, so cut or damaged data end in an
 * exception.
 */
#include "halvorn/platform/saves/TextCompression.h"

#include <cstdint>
#include <stdexcept>

#include "engine/services/Gzip.h"
#include "halvorn/Engine.h"

namespace halvorn {
namespace {

constexpr std::size_t kLongest = 64 << 20;  // bytes; nobody packs more, whatever the data claim

constexpr std::string_view kDigits =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string ToBase64(std::string_view bytes) {
  std::string text;
  for (std::size_t i = 0; i < bytes.size(); i += 3) {
    std::uint32_t three = 0;
    for (std::size_t k = i; k < i + 3; ++k)
      three = three << 8 | (k < bytes.size() ? static_cast<std::uint8_t>(bytes[k]) : 0);
    // Digits that hold no bits of the input become '='. For the single byte "M" (77) the digits
    // are 19 and 16, so "TQ" is written; at k = 2 and 3 the position lies past the size, which
    // gives "TQ==".
    for (std::size_t k = 0; k < 4; ++k)
      text += i + k <= bytes.size() ? kDigits[three >> (18 - 6 * k) & 63] : '=';
  }
  return text;
}

std::string FromBase64(std::string_view text) {
  std::string bytes;
  std::uint32_t bits = 0;
  int count = 0;
  while (text.ends_with('=')) text.remove_suffix(1);
  for (const char letter : text) {
    const std::size_t digit = kDigits.find(letter);
    if (digit == kDigits.npos) throw std::runtime_error("This is no packed text");
    // Bits already written stay above the waiting ones and are cut off by the cast to char. For
    // "TQ" the count reaches 12, the upper 8 bits give 77, and the 4 left at the end are dropped
    // as padding.
    bits = bits << 6 | static_cast<std::uint32_t>(digit);
    count += 6;
    if (count < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return bytes;
}

}  // namespace

std::string TextCompression::Compress(std::string_view bytes) {
  if (bytes.size() > kLongest) throw std::length_error("Too long to be packed");
  std::string packed;
  // 300 bytes give 44, 1, 0, 0. Four bytes are enough because kLongest has been checked.
  for (int shift = 0; shift < 32; shift += 8) packed += static_cast<char>(bytes.size() >> shift);
  return packed + Gzip(bytes);
}

std::string TextCompression::Decompress(std::string_view packed) {
  if (packed.size() < 4) throw std::runtime_error("Packed data are cut off");
  std::size_t length = 0;
  // Without the cast to an unsigned byte, a char above 127 could be negative and would fill the
  // upper bits of the length.
  for (int i = 3; i >= 0; --i) length = length << 8 | static_cast<std::uint8_t>(packed[i]);
  if (length > kLongest) throw std::runtime_error("Packed data are longer than they may be");
  std::string bytes = Gunzip(packed.substr(4), length);
  if (bytes.size() != length) throw std::runtime_error("Packed data are cut off");
  return bytes;
}

std::string TextCompression::CompressText(std::string_view text) {
  return ToBase64(Compress(text));
}

std::string TextCompression::DecompressText(std::string_view packed) {
  return Decompress(FromBase64(packed));
}

}  // namespace halvorn
