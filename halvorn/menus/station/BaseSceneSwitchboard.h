#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class AimProbe;

/// Keeps the base in step with the run: what can be used there only while there is a level to go
/// to, or not before the board, what shows where he goes next, and what new players needn't see
/// yet.
class BaseSceneSwitchboard : public SingletonBehaviour<BaseSceneSwitchboard> {
 public:
  enum class Mode { None, Level = 1, Base = 2 };

  std::vector<Ref<AimProbe>> levelProbes;  ///< on while there is a level to go to
  std::vector<Ref<AimProbe>> boardProbes;  ///< off while the board is shown
  // They lead to the level, while there is one to go to:
  std::vector<Ref<GameObject>> levelObjects;    ///< there when the lift has come to it,
  std::vector<Ref<GameObject>> baseObjects;     ///< and these once he has left the seat
  Ref<Behaviour> holdBehaviour;                 ///< on while a new player is to leave the base
  std::vector<Ref<Behaviour>> playerModeGroup;  ///< on while he is in play, and knows the way
  std::vector<Ref<Behaviour>> groupA, groupB, groupC;  ///< off until he has been introduced
  std::vector<Ref<GameObject>> introductionHidden;

  void DisableGroups() { SwitchGroups(false); }
  void EnableGroups() { SwitchGroups(true); }
  /// New players have a level from the start, but the lift has to take them there.
  bool HasCome() const;

 protected:
  void Start() override;
  void Update() override;

 private:
  void OnLevelReached();
  void OnStationEntered() { mode_ = Mode::Base; }
  void SwitchGroups(bool on);
  bool IsLevelActive() const;

  Mode mode_ = Mode::None;
  bool reached_ = false;  ///< the lift has brought him somewhere
  bool inPlayerMode_ = true;

  TYPE(BaseSceneSwitchboard, SingletonBehaviour<BaseSceneSwitchboard>)
};

}  // namespace halvorn
