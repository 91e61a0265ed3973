#pragma once

namespace halvorn {

/// What there is to find in a level. It is placed, offered by stands and counted under these
/// numbers, which saved profiles hold, too.
struct FindKind {
  enum Kind : int {
    Key,
    Pickup,
    Weapon,
    Gadget,  ///< is used
    Trait    ///< a gadget that works by itself
  };
};

}  // namespace halvorn
