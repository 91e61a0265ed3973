#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Stands before another scene for a while. The first press tells how to skip it, the second does.
class SplashScreen : public Behaviour {
 public:
  std::string sceneName;  ///< what comes after it
  float delay = 2;        ///< seconds
  bool allowSkip = true;
  Ref<GameObject> skipPrompt;  ///< may be none; then the first press skips

  void LoadNext();

 protected:
  void Start() override;
  void Update() override;

 private:
  bool isLoading_ = false;
  float advanceTime_ = 0;

  TYPE(SplashScreen, Behaviour)
};

}  // namespace halvorn
