#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace engine {

std::string Gzip(std::string_view bytes);

/// Throws std::runtime_error when the data are damaged or would unpack to more than `limit` bytes.
std::string Gunzip(std::string_view packed, std::size_t limit);

}  // namespace engine
