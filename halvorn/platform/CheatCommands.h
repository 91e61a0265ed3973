#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// The commands of the developer console.
class CheatCommands : public SingletonBehaviour<CheatCommands> {
  TYPE(CheatCommands, SingletonBehaviour<CheatCommands>)
};

}  // namespace halvorn
