#pragma once

namespace halvorn {

/// Tells the log of slips in what runs offer: kits, things to carry, places, floors, objectives,
/// deeds, captions and sounds. Each of them would only leave something out, or give the player what
/// nobody can use.
void CheckContent();

}  // namespace halvorn
