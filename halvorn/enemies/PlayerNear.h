#pragma once

#include "halvorn/Engine.h"

namespace engine {
class Transform;
}

namespace halvorn {

/// Whether no machine may notice the player now: he hides, or isn't in play.
bool IsPlayerHidden();

/// Whether the player is nearer than so many metres and in the same room, or in sight from next
/// door, and doesn't hide: then a machine that watches its room alone begins to act.
bool IsPlayerNear(const Transform& machine, float distance);

/// Whether it is in his picture, be it behind something.
bool IsBeforePlayer(const Transform& machine);

/// Seconds that it warns him longer before it strikes from elsewhere, where he can only hear it.
float TimeToTurnTo(const Transform& machine);

}  // namespace halvorn
