#pragma once

namespace halvorn {

class PlayerCharacter;

/// A deadly hit leaves the player a few slow seconds in which to get well again. When they end
/// stands in his `protectionWindowEnd`.
class LastStand {
 public:
  void Update(PlayerCharacter& player);

 private:
  bool slowsTime_ = false;
};

}  // namespace halvorn
