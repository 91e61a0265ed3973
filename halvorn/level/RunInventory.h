#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// What the player owns in the current run.
class RunInventory : public SingletonBehaviour<RunInventory> {
  TYPE(RunInventory, SingletonBehaviour<RunInventory>)
};

}  // namespace halvorn
