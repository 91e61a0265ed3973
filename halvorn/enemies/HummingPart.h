#pragma once

#include <string>

#include "halvorn/bodies/StunnableBody.h"

namespace halvorn {

/// Of machines that are heard before they are seen.
class HummingPart : public StunPart, public IDormancyListener {
 public:
  std::string spawnSound;  ///< an event, posted as it comes into the level and when it wakes there

  void OnSleep() override;
  void OnWake() override;

 protected:
  void Awake() override { OnWake(); }

 private:
  TYPE(HummingPart, StunPart)
};

}  // namespace halvorn
