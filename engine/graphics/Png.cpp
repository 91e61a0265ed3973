/*
 * Turns pixels, kept bottom row first, into the bytes of a PNG file and back. Writing puts a
 * filter byte before each row, packs the rows with zlib and wraps the result in checksummed
 * chunks. Reading walks the chunks up to IEND, checks the header before anything is sized by it,
 * unpacks the rows and undoes their filters from the top down, since a row can depend on the
 * restored one above it. Input that cannot be read ends in Refuse, which throws.
 */
#include "engine/graphics/Png.h"

#include <zlib.h>

#include <cstdint>
#include <cstdlib>
#include <stdexcept>

namespace engine {
namespace {

constexpr std::string_view kSignature = "\x89PNG\r\n\x1a\n";
// Bounds what a header can make FromPng allocate: 16384 rows of 16384 * 4 + 1 bytes are about 1
// GiB.
constexpr std::uint32_t kLargestSide = 16384;  // pixels along one side
constexpr char kRgb = 2, kRgba = 6;

const Bytef* Bytes(std::string_view text) { return reinterpret_cast<const Bytef*>(text.data()); }

// The highest byte goes first, as PNG wants it: 258 becomes 0, 0, 1, 2.
void Append32(std::string& text, std::uint32_t number) {
  for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(number >> shift);
}

// The length counts the data alone, while the checksum covers name and data but not the length.
void AppendChunk(std::string& png, const char* name, const std::string& data) {
  Append32(png, static_cast<std::uint32_t>(data.size()));
  const std::string body = name + data;
  png += body;
  Append32(png, static_cast<std::uint32_t>(crc32(0, Bytes(body), static_cast<uInt>(body.size()))));
}

[[noreturn]] void Refuse(const char* why) { throw std::runtime_error(why); }

/// Takes bytes from the front.
std::string_view Take(std::string_view& from, std::size_t count) {
  // Lengths come from the file itself, so they are compared with what is left before anything is
  // cut off.
  if (count > from.size()) Refuse("The picture is cut off");
  const std::string_view taken = from.substr(0, count);
  from.remove_prefix(count);
  return taken;
}

std::uint32_t Take32(std::string_view& from) {
  std::uint32_t number = 0;
  // Where char is signed, a byte such as 0xFF would widen to -1 and set the upper bits too; the
  // cast prevents that.
  for (const char byte : Take(from, 4)) number = number << 8 | static_cast<std::uint8_t>(byte);
  return number;
}

/// Of the three neighbours the one nearest to left + up - corner.
int Paeth(int left, int up, int corner) {
  // With left 10, up 20 and corner 12 the guess is 18, the distances are 8, 2 and 6, and up wins.
  // Ties go to left, then up; the order is part of the format, so another one would restore wrong
  // colours.
  const int guess = left + up - corner;
  const int toLeft = std::abs(guess - left), toUp = std::abs(guess - up);
  const int toCorner = std::abs(guess - corner);
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}

/// Each byte is stored as the difference to what its neighbours foretell.
void Restore(std::uint8_t* row, const std::uint8_t* above, std::size_t length, std::size_t step,
             int filter) {
  // Works in place from left to right, so row[i - step] is already restored when it is needed. A
  // step is one pixel, which pairs red with red. Neighbours outside the picture count as 0, and
  // sums wrap at 256: 200 + 100 gives 44. The filter is an index into the table and must be 0 to
  // 4.
  for (std::size_t i = 0; i < length; ++i) {
    const int left = i < step ? 0 : row[i - step], up = above ? above[i] : 0;
    const int corner = i < step || !above ? 0 : above[i - step];
    const int foretold[] = {0, left, up, (left + up) / 2, Paeth(left, up, corner)};
    row[i] = static_cast<std::uint8_t>(row[i] + foretold[filter]);
  }
}

}  // namespace

// Needs at least width * height pixels.
std::string ToPng(int width, int height, const std::vector<Color32>& pixels, bool withAlpha) {
  std::string rows;
  rows.reserve(static_cast<std::size_t>(height) * (static_cast<std::size_t>(width) * 4 + 1));
  for (int y = height - 1; y >= 0; --y) {  // the top row first
    // Filter 0: the bytes of this row are stored as they are.
    rows += '\0';
    for (int x = 0; x < width; ++x) {
      const Color32 pixel = pixels[static_cast<std::size_t>(y * width + x)];
      rows += static_cast<char>(pixel.r);
      rows += static_cast<char>(pixel.g);
      rows += static_cast<char>(pixel.b);
      if (withAlpha) rows += static_cast<char>(pixel.a);
    }
  }
  // Room for the worst case; compress2 then sets size to the bytes it used, and the rest is cut
  // off.
  uLongf size = compressBound(static_cast<uLong>(rows.size()));
  std::string packed(size, '\0');
  compress2(reinterpret_cast<Bytef*>(packed.data()), &size, Bytes(rows),
            static_cast<uLong>(rows.size()), 6);
  packed.resize(size);

  std::string header;
  Append32(header, static_cast<std::uint32_t>(width));
  Append32(header, static_cast<std::uint32_t>(height));
  header += {8, withAlpha ? kRgba : kRgb, 0, 0, 0};  // eight bits
  std::string png(kSignature);
  AppendChunk(png, "IHDR", header);
  AppendChunk(png, "IDAT", packed);
  AppendChunk(png, "IEND", "");
  return png;
}

Picture FromPng(std::string_view png) {
  if (!png.starts_with(kSignature)) Refuse("This is no PNG picture");
  png.remove_prefix(kSignature.size());
  std::string_view header;
  std::string packed;
  // Ends at IEND, or by an exception once the bytes run out. Chunks with other names are skipped.
  for (std::string_view name; name != "IEND";) {
    const std::uint32_t length = Take32(png);
    name = Take(png, 4);
    const std::string_view data = Take(png, length);
    Take32(png);  // zlib finds damage by itself
    // The header stays a view into the caller's bytes. The data may be spread over several chunks
    // that form a single zlib stream, so they are joined before unpacking.
    if (name == "IHDR") header = data;
    if (name == "IDAT") packed += data;
  }

  // Without an IHDR chunk the header is empty, and this throws.
  const std::uint32_t width = Take32(header), height = Take32(header);
  const std::string_view format = Take(header, 5);
  const bool hasAlpha = format[1] == kRgba;
  if (format[0] != 8 || (format[1] != kRgb && !hasAlpha) || format[4] != 0)
    Refuse("Only pictures with eight bits in red, green, blue can be read");
  if (!width || !height || width > kLargestSide || height > kLargestSide)
    Refuse("A picture of no use");

  // Each row has one filter byte in front: 10 pixels with alpha take 41 bytes.
  const std::size_t step = hasAlpha ? 4 : 3, length = width * step;
  std::vector<std::uint8_t> rows(height * (length + 1));
  uLongf size = rows.size();
  // Too much data fails for lack of room; too little leaves size smaller than the buffer.
  if (uncompress(rows.data(), &size, Bytes(packed), packed.size()) != Z_OK || size != rows.size())
    Refuse("The picture is damaged");

  Picture picture{static_cast<int>(width), static_cast<int>(height), {}};
  picture.pixels.resize(std::size_t(width) * height);
  const std::uint8_t* above = nullptr;
  for (std::uint32_t y = 0; y < height; ++y) {
    std::uint8_t* row = &rows[y * (length + 1)];
    // From here on row points past the filter byte, at the first pixel.
    const int filter = *row++;
    if (filter > 4) Refuse("The picture is damaged");
    Restore(row, above, length, step, filter);
    for (std::uint32_t x = 0; x < width; ++x) {
      const std::uint8_t* pixel = row + x * step;
      // Flips the rows: of three, the first one read lands in row 2.
      picture.pixels[(height - 1 - y) * width + x] = {pixel[0], pixel[1], pixel[2],
                                                      hasAlpha ? pixel[3] : std::uint8_t(255)};
    }
    above = row;
  }
  return picture;
}

}  // namespace engine
