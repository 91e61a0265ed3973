#pragma once

#include <functional>
#include <vector>

#include "engine/scene/Routine.h"

namespace engine {

/// Does beforehand what is else done when something is first seen, and makes that frame late:
/// pictures are painted, they and meshes taken to the device, and materials drawn into a single
/// pixel, as many devices finish their programs only then. That goes for all that is loaded or
/// stands somewhere by now, and takes a few milliseconds of each frame:
///
///   StartCoroutine(PrepareFirstSights());
///
/// Where nobody watches all is done at once, so that the same inputs always give the same frames.
Routine PrepareFirstSights();

/// Lets somebody add to that work whenever it begins:
///
///   AT_START(AlsoPrepare(&ListMyEffects));
void AlsoPrepare(void (*list)(std::vector<std::function<void()>>& work));

}  // namespace engine
