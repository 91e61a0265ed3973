// The animation's share of a frame.
#include "engine/animation/Animation.h"
#include "engine/animation/Animator.h"
#include "engine/animation/InverseKinematics.h"
#include "engine/scene/Frame.h"

namespace engine {

// Where an Animation and an Animator move the same value, the Animator's stays, since it writes
// later.
static void Animate() {
  Animation::AdvanceAll();
  Animator::AdvanceAll();
  InverseKinematics::SolveAll();
}

AT_START(Frame::On(Frame::kAnimation, &Animate));
// Poses what was enabled since AdvanceAll last ran.
AT_START(Frame::On(Frame::kAudio, &Animation::ShowNewcomers));
AT_START(Frame::On(Frame::kAudio, &Animator::ShowNewcomers));

}  // namespace engine
