#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

struct ContentRoller;

/// Leads from level to level.
class RunMapManager : public SingletonBehaviour<RunMapManager> {
 public:
  Ref<ContentRoller> selectedChoice;  ///< the level that is loaded or being loaded

  TYPE(RunMapManager, SingletonBehaviour<RunMapManager>)
};

}  // namespace halvorn
