#pragma once

#include <string>
#include <vector>

#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/eye/FirstPersonCameraRig.h"

namespace halvorn {

class InteractableDevice;
class Room;
class StunnableBody;

// What somebody who plays by himself knows of the level around him.

inline PlayerCharacter& Player() { return *PlayerCharacter::Instance(); }
inline Vector3 Feet() { return Player().transform->Position(); }
inline Vector3 Eye() { return Player().cameraRig->transform->Position(); }
inline Vector3 Level(Vector3 way) { return {way.x, 0, way.z}; }

/// Without the number or the mark of a copy.
std::string NameOf(const Object& object);
std::string TextOf(Vector3 place);
/// The room around a place, or whose way in it is; none outside.
Ref<Room> RoomAt(Vector3 place);
int CountSeals();
/// The first door on the way from room to room that has the fewest, through halls or outside.
Ref<InteractableDevice> FindDoor(Ref<Room> from, Ref<Room> to);

Ref<StunnableBody> BodyOf(const Component& thing);
float HealthOf(const StunnableBody& body);
/// What he breaks or hunts because the level asks for it.
std::vector<Ref<StunnableBody>> FindPrey();
/// Whether he fires at a thing in vain until its guard is broken.
bool IsProtected(const StunnableBody& thing);
/// Part of his health below which he looks for more: late when he is paid for doing without.
float HurtBelow();

}  // namespace halvorn
