#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class AimProbe;

/// Keeps the base in step with the run: what can be used there only while there is a level to go
/// to, or not before the board, and what new players needn't see yet.
class BaseSceneSwitchboard : public SingletonBehaviour<BaseSceneSwitchboard> {
 public:
  std::vector<Ref<AimProbe>> levelProbes;  ///< on while there is a level to go to
  std::vector<Ref<AimProbe>> boardProbes;  ///< off while the board is shown
  std::vector<Ref<GameObject>> introductionHidden;

 protected:
  void Start() override;
  void Update() override;

 private:
  void OnLevelReached() { reached_ = true; }
  bool IsLevelActive() const;

  bool reached_ = false;  ///< the lift has brought him somewhere

  TYPE(BaseSceneSwitchboard, SingletonBehaviour<BaseSceneSwitchboard>)
};

}  // namespace halvorn
