/*
 * Turns bones towards a target once per call of SolveAll and takes the turn back before the next
 * one. Reach moves the hold on the target up or down, restores the bones, notes their rotations,
 * lets the derived class solve and notes the result. The solvers scale their work by Share, so a
 * fade needs no code of their own. A disabled solver may stay in the list until its hold has run
 * out.
 */
#include "engine/animation/InverseKinematics.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(InverseKinematics, FIELDS(weight, fadeTime, target))
DESCRIBE(LookAtSolver, FIELDS(bones, axis, limit))
DESCRIBE(LimbSolver, FIELDS(upper, lower, end, bendTowards, turnEnd), MUST_HAVE(upper, lower, end))

static Static<std::vector<Ref<InverseKinematics>>> solvers;

void InverseKinematics::OnEnable() {
  // A solver that is still fading out is in the list already and must not run twice.
  if (std::ranges::find(*solvers, this, &Ref<InverseKinematics>::Get) == solvers->end())
    solvers->push_back(this);
}

void InverseKinematics::OnDisable() {
  // With a fade and an active object, the solver stays listed and SolveAll lets its hold run down.
  if (fadeTime <= 0 || !gameObject->activeInHierarchy()) LetGo();
}

void InverseKinematics::LetGo() {
  PutBack();
  hold_ = 0;
  std::erase(*solvers, Ref<InverseKinematics>(this));
}

float InverseKinematics::Share() const { return weight * Mathf::SmoothStep(0, 1, hold_); }

void InverseKinematics::PutBack() {
  const auto same = [](Quaternion a, Quaternion b) {
    return a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
  };
  // A bone that still has exactly the rotation written last time was not animated since, so it
  // gets its old one back. Any other rotation is newer and stays.
  for (const Turned& it : turned_)
    if (it.bone && same(it.bone->LocalRotation(), it.after)) it.bone->SetLocalRotation(it.before);
  turned_.clear();
}

void InverseKinematics::Reach() {
  // A new target has to wait until the hold on the last one is gone. With a fadeTime of 0.5 and
  // frames of 0.1 seconds, a full hold falls by 0.2 a frame; meanwhile the goal stays where it
  // last was.
  if (hold_ == 0 || fadeTime <= 0) heldTo_ = target;
  const bool holds = enabled() && target && heldTo_ == target;
  hold_ = fadeTime > 0 ? Mathf::MoveTowards(hold_, holds, Time::deltaTime / fadeTime) : holds;
  if (target && heldTo_ == target) {
    goalPosition_ = target->Position();
    goalRotation_ = target->Rotation();
  }
  // Comes before the return, so that bones are also restored when the hold or the weight is zero.
  PutBack();
  if (hold_ == 0 || weight <= 0) return;
  for (const Ref<Transform>& bone : Bones()) turned_.push_back({bone, bone->LocalRotation(), {}});
  Solve();
  for (Turned& it : turned_) it.after = it.bone->LocalRotation();
}

void InverseKinematics::SolveAll() {
  for (InverseKinematics& solver : Alive(*solvers)) {
    Log::Guard(solver.Type().name, &solver, [&] { solver.Reach(); });
  }
  const auto hasEnded = [](const auto& solver) {
    return !solver || (!solver->enabled() && solver->hold_ == 0);
  };
  std::erase_if(*solvers, hasEnded);
}

static void Turn(Transform& bone, Vector3 from, Vector3 to, float share = 1) {
  const Quaternion turn = Quaternion::FromToRotation(from, to);
  bone.SetRotation(Quaternion::Slerp(Quaternion::Identity, turn, share) * bone.Rotation());
}

std::vector<Ref<Transform>> LookAtSolver::Bones() const {
  return bones.empty() ? std::vector<Ref<Transform>>{transform} : bones;
}

void LookAtSolver::Solve() {
  const std::vector<Ref<Transform>> chain = Bones();
  const Transform& eyes = *chain.back();
  const Vector3 before = eyes.Rotation() * axis;
  const Vector3 way = (GoalPosition() - eyes.Position()).Normalized();
  // Right behind him it would change sides at once; there he looks ahead.
  constexpr float kBehind = 30;  // degrees
  // Full up to 150 degrees, then falling: 165 gives 0.5, which halves the limit, and 180 gives 0.
  const float aside = Mathf::Clamp01((180 - Vector3::Angle(before, way)) / kBehind);
  const float reach = limit * aside * Mathf::kDeg2Rad;
  const Vector3 seen = Vector3::RotateTowards(before, way, reach, 0);
  const Vector3 wanted = Vector3::Slerp(before, seen, Share());
  float left = static_cast<float>(chain.size());
  // The look is measured anew for each bone, as the turns before may have moved it. Of two bones,
  // the first takes half the way and the second all that is left.
  for (const Ref<Transform>& bone : chain) Turn(*bone, eyes.Rotation() * axis, wanted, 1 / left--);
}

std::vector<Ref<Transform>> LimbSolver::Bones() const { return {upper, lower, end}; }

void LimbSolver::Solve() {
  const Vector3 root = upper->Position(), joint = lower->Position(), tip = end->Position();
  const float a = Vector3::Distance(root, joint), b = Vector3::Distance(joint, tip);
  const Vector3 goal = Vector3::Lerp(tip, GoalPosition(), Share());
  const Vector3 way = (goal - root).Normalized();
  // Keeps the distance within what the two bones can span, so that a triangle exists: lengths 0.4
  // and 0.3 allow 0.101 to 0.699.
  const float far = Mathf::Clamp(Vector3::Distance(root, goal), Mathf::Abs(a - b) + 1e-3f,
                                 Mathf::Max(a + b - 1e-3f, 1e-3f));

  const Vector3 pole = bendTowards ? bendTowards->Position() : joint;
  Vector3 side;  // a straight limb bends along the first axis of its own that leads aside
  for (const Vector3 towards : {pole - root, upper->Up(), upper->Forward()})
    if (side == Vector3::Zero) side = Vector3::ProjectOnPlane(towards, way).Normalized();
  // The law of cosines gives the joint's place along the way: lengths 3 and 4 at distance 5 give
  // 1.8, and 2.4 to the side. The clamp keeps the root below from going negative.
  const float along = Mathf::Clamp((a * a + far * far - b * b) / (2 * far), -a, a);
  const Vector3 bent = root + way * along + side * std::sqrt(a * a - along * along);

  Turn(*upper, joint - root, bent - root);
  // Positions are read again because turning the upper bone has moved them.
  Turn(*lower, end->Position() - lower->Position(), root + way * far - lower->Position());
  if (turnEnd) end->SetRotation(Quaternion::Slerp(end->Rotation(), GoalRotation(), Share()));
}

}  // namespace engine
