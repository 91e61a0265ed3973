/*
 * Each frame turns every live piece to the target in world space, or along its own local position
 * in outwardMode.
 */
#include "halvorn/enemies/aiming/PieceAligner.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(PieceAligner, FIELDS(pieces, target, outwardMode, maskAxes, axisMask), MUST_HAVE(pieces))

void PieceAligner::Update() {
  if (!outwardMode && !target) return;
  for (Transform& piece : Alive(pieces)) {
    Vector3 way = outwardMode ? piece.LocalPosition() : target->Position() - piece.Position();
    if (maskAxes) {
      // A mask of (0, 1, 0) makes (3, 4, 0) into (3, 0, 0), so the piece turns without tilting.
      if (axisMask.x != 0) way.x = 0;
      if (axisMask.y != 0) way.y = 0;
      if (axisMask.z != 0) way.z = 0;
    }
    // No direction is left to look along, so the piece keeps its rotation.
    if (way == Vector3::Zero) continue;
    const Quaternion facing = Quaternion::LookRotation(way);
    outwardMode ? piece.SetLocalRotation(facing) : piece.SetRotation(facing);
  }
}

}  // namespace halvorn
