#pragma once

namespace engine {}

/// The game speaks of objects, components and vectors in the engine's own words.
namespace halvorn {
using namespace engine;
}
