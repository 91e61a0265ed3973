#pragma once

namespace halvorn {

/// A part of something that fights, which it switches on and off.
class Switchable {
 public:
  virtual ~Switchable() = default;
  virtual void SwitchOn() = 0;
  virtual void SwitchOff() = 0;
};

}  // namespace halvorn
