#pragma once

#include "engine/scene/Layers.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What the numbered layers hold. The numbers are fixed, since masks all over the code and data
/// rest on them. Content uses the same names, from assets/settings/Layers.asset.
struct Layer {
  enum Number : int {
    Default = 0,
    IgnoreRaycast = 2,   ///< no query sees it unless it asks for this layer
    CapturedParts = 8,   ///< renderers of an enemy in pieces while physics moves them
    Presented = 9,       ///< what a page shows, drawn by a camera of its own
    Solid = 12,          ///< floors, walls and all that stands fast
    SolidDetail = 13,    ///< the same, but flying agents don't steer around it
    Obstacle = 14,       ///< stops beams; agents fly through
    Fringe = 16,         ///< what sticks out of a machine, or turns in a hall: only shots hit it
    Breakable = 17,      ///< takes damage
    Deflector = 18,      ///< turns projectiles back
    DeflectedShot = 19,  ///< a projectile that was turned back
    Carried = 21,        ///< rides along with the player, and stays sharp; nothing touches it
    Debris = 22,         ///< passes through the player's limbs, but he stumbles over it
    PlayerBody = 23,     ///< limbs of the player; off at death
    ThrownWeapon = 24,   ///< on its way out
    Actor = 25,          ///< enemies' bodies
    HiddenSegment = 27,  ///< parts of great machines that aren't out yet
    Platform = 28,       ///< carries who stands on it
    Shell = 29,          ///< cases and what else lies about: touches neither him nor its like
    Player = 30,         ///< the capsule that walks and gets hit
    FirstPerson = 31,    ///< weapon and hands, drawn by a camera of their own
  };
};

/// What blocks sight and movement.
inline constexpr LayerMask kSolidLayers = 1 << Layer::Solid | 1 << Layer::SolidDetail;

}  // namespace halvorn
