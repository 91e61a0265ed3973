#pragma once

namespace halvorn {

class PlayerCharacter;

/// Tells the music whether the player is in a fight.
class FightMusic {
 public:
  void Update(const PlayerCharacter& player);

 private:
  double nextLook_ = 0;  ///< real time
};

}  // namespace halvorn
