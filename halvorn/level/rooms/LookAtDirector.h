#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class StunnableBody;

/// Moves actors on that have fallen asleep on their way, as long as they are next door to the
/// player. Without one in the scene no room ever sleeps or wakes.
class LookAtDirector : public SingletonBehaviour<LookAtDirector> {
 public:
  std::vector<Ref<StunnableBody>> travellers;

  /// Looks anew for who may be on his way next door.
  void FindMatching();

 protected:
  void FixedUpdate() override;

  TYPE(LookAtDirector, SingletonBehaviour<LookAtDirector>)
};

}  // namespace halvorn
