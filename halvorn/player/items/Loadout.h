#pragma once

namespace halvorn {

class PlayerCharacter;

/// What the player comes into a level with: in a new run his character's things, later what the
/// run's record has kept.
class Loadout {
 public:
  void Take(PlayerCharacter& player);

 private:
  bool taken_ = false;  ///< from the record; only once
};

}  // namespace halvorn
