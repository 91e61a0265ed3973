#pragma once

namespace halvorn {

class WeaponItem;

/// What a weapon fires until it rests.
class Volley {
 public:
  void Count(const WeaponItem& weapon);  ///< a shot; after the last one it rests
  void Break(const WeaponItem& weapon);  ///< as it has nothing left to fire with
  void Reset() { shots_ = 0; }
  bool IsOver(const WeaponItem& weapon) const;
  bool IsResting() const { return readyTime_ > 0; }
  bool EndRest();  ///< true once, when it is over

 private:
  int shots_ = 0;
  float readyTime_ = 0;  ///< game time; 0 while it doesn't rest
};

/// What one pull of the trigger fires, one shot after another.
class Salvo {
 public:
  void Count(const WeaponItem& weapon, float pause);  ///< a shot; seconds until the next
  void Break() { shotsLeft_ = 0; }
  bool IsNextDue() const;

 private:
  int shotsLeft_ = 0;
  float nextShotTime_ = 0;  ///< game time
};

}  // namespace halvorn
