#pragma once

namespace halvorn {

class PlayerCharacter;

/// A deadly hit leaves the player a few slow seconds in which to get well again. When they end
/// stands in his `protectionWindowEnd`.
class LastStand {
 public:
  void Update(PlayerCharacter& player);

 private:
  void SlowTime(PlayerCharacter& player, bool on);

  bool stands_ = false;
  float timeScale_ = 1;  ///< that he wants
};

}  // namespace halvorn
