/*
 * Packs bytes into the gzip format and unpacks them with zlib, a whole text per call. Both
 * directions take their input from StreamOver, and unpacking goes block by block so that it can
 * stop once the result outgrows the caller's limit.
 */
#include "engine/services/Gzip.h"

#include <zlib.h>

#include <limits>
#include <stdexcept>

namespace engine {
namespace {

constexpr int kGzipFormat = 15 + 16;  // largest window, gzip header

// The stream points at the bytes without copying them, so they must outlive it. Half the range of
// uInt as a limit leaves room for deflateBound, which exceeds the input a little, to fit into
// avail_out as well.
z_stream StreamOver(std::string_view bytes) {
  if (bytes.size() > std::numeric_limits<uInt>::max() / 2) throw std::length_error("Too long");
  z_stream stream{};
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  stream.avail_in = static_cast<uInt>(bytes.size());
  return stream;
}

}  // namespace

std::string Gzip(std::string_view bytes) {
  z_stream stream = StreamOver(bytes);
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzipFormat, 8,
                   Z_DEFAULT_STRATEGY) != Z_OK)
    throw std::bad_alloc();
  std::string packed(deflateBound(&stream, stream.avail_in), '\0');
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  // One call reaches the end, because the buffer has the size that deflateBound asks for.
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

std::string Gunzip(std::string_view packed, std::size_t limit) {
  z_stream stream = StreamOver(packed);
  if (inflateInit2(&stream, kGzipFormat) != Z_OK) throw std::bad_alloc();
  std::string bytes;
  char block[1 << 14];
  int state = Z_OK;
  // Input that is cut short ends the loop too: inflate can't get on and gives Z_BUF_ERROR. The
  // result passes the limit by at most one block of 16384 bytes before the loop notices.
  while (state == Z_OK && bytes.size() <= limit) {
    stream.next_out = reinterpret_cast<Bytef*>(block);
    stream.avail_out = sizeof block;
    state = inflate(&stream, Z_NO_FLUSH);
    bytes.append(block, sizeof block - stream.avail_out);
  }
  inflateEnd(&stream);
  if (bytes.size() > limit) throw std::runtime_error("Packed data are longer than they may be");
  if (state != Z_STREAM_END) throw std::runtime_error("Packed data are damaged");
  return bytes;
}

}  // namespace engine
