#pragma once

#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Makes copies of a prefab differ. What it chooses follows from where it stands: a level that is
/// built again is the same.
class Variety : public Behaviour {
 protected:
  RandomStream ChanceOfPlace() const;

  TYPE(Variety, Behaviour)
};

/// Keeps one of the things that hang on it.
class RandomChildPicker : public Variety {
 protected:
  void Start() override;

  TYPE(RandomChildPicker, Variety)
};

/// Keeps some of its things.
class RandomSubsetKeeper : public Variety {
 public:
  std::vector<Ref<GameObject>> objects;
  int keepMin = 0, keepMax = 0;  ///< below the second, unless both are the same

 protected:
  void Start() override;

  TYPE(RandomSubsetKeeper, Variety)
};

/// Is there, or isn't.
class RandomRemoval : public Variety {
 public:
  float removalChance = 0.3f;

 protected:
  void Start() override;

  TYPE(RandomRemoval, Variety)
};

/// Begins a movement anywhere in it, so that not all of a kind move as one.
class RandomAnimationStart : public Variety {
 public:
  std::string stateName;  ///< of the animator's first layer

 protected:
  void Start() override;

  TYPE(RandomAnimationStart, Variety)
};

/// Lets one walk through what hangs on it.
class ChildColliderDisabler : public Behaviour {
 protected:
  void Start() override;

  TYPE(ChildColliderDisabler, Behaviour)
};

}  // namespace halvorn
