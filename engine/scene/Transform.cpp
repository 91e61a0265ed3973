/*
 * Keeps the tree of transforms and works out world poses late. A write sets `moved_` here and on
 * those below, and puts watched transforms on the lists of their channels; the next question for a
 * world pose lets Settle work it out, parents first. The second half edits the tree: Attach and
 * Detach keep `parent_`, the sibling lists and the object's scene in step, and Place decides
 * whether the world or the local pose survives.
 */
#include "engine/scene/Transform.h"

#include <algorithm>
#include <stdexcept>

#include "engine/scene/Describe.h"
#include "engine/scene/Life.h"
#include "engine/scene/Scene.h"

namespace engine {

DESCRIBE(Transform)

static std::vector<Ref<Transform>> movedOn[Transform::kChannels];

Transform::~Transform() = default;

// ---- Pose --------------------------------------------------------------------------------------

/// -1 where a scale is negative, else 1.
static Vector3 Sides(Vector3 scale) {
  return {Mathf::Sign(scale.x), Mathf::Sign(scale.y), Mathf::Sign(scale.z)};
}

/// How a rotation looks on the other side of a mirror.
static Quaternion Mirrored(Quaternion turn, Vector3 sides) {
  // Mirrored along x, the sides are (-1, 1, 1): x is kept while y and z change sign, so a turn
  // about y or z runs the other way. Doing it twice gives the first rotation back.
  return {turn.x * sides.y * sides.z, turn.y * sides.z * sides.x, turn.z * sides.x * sides.y,
          turn.w};
}

/// What a scale does along axes that are turned within it.
static Vector3 ScaleAlong(Quaternion turn, Vector3 scale) {
  const Vector3 sides = Sides(scale), size = Vector3::Scale(scale, sides);
  // With equal sizes the turn makes no difference.
  if (size.x == size.y && size.y == size.z) return scale;
  const auto along = [&](Vector3 axis) {
    axis = turn * axis;
    // The squares of a unit axis add up to 1 and weigh the three sizes. For size (2, 1, 1) and a
    // quarter turn about z, Right lies along y and gets 1, Up lies along x and gets 2: the result
    // is (1, 2, 1).
    return Vector3::Dot(size, Vector3::Scale(axis, axis));
  };
  return Vector3::Scale(sides,
                        {along(Vector3::Right), along(Vector3::Up), along(Vector3::Forward)});
}

/// What has moved already has told those below it.
void Transform::SpreadMove() {
  moved_ = true;
  // Channels that watch it but don't list it yet, so that it stands in a list once however often
  // it moves. Watched 3 and listed 1 leave 2, which is kDrawing.
  if (const auto unlisted = static_cast<std::uint8_t>(watched_ & ~listed_)) {
    listed_ |= unlisted;
    for (int channel = 0; channel < kChannels; ++channel)
      if (unlisted >> channel & 1) movedOn[channel].push_back(this);
  }
  for (Transform* child : children_) child->MarkMoved();
}

void Transform::Settle() const {
  const Matrix4x4 local = Matrix4x4::TRS(localPosition_, localRotation_, localScale_);
  if (parent_) {
    // World() settles the parent first if need be, and so on up to the root.
    const Pose& above = parent_->World();
    world_.matrix = above.matrix * local;
    world_.position = above.matrix.MultiplyPoint3x4(localPosition_);
    world_.rotation = above.rotation * Mirrored(localRotation_, above.sides);
    world_.sides = Vector3::Scale(above.sides, Sides(localScale_));
  } else {
    world_ = {local, localPosition_, localRotation_, Sides(localScale_)};
  }
  moved_ = false;
  // Counts poses worked out, not writes: three moves before the next question raise it by one.
  ++changes_;
}

void Transform::Watch(Channel channel, bool on) {
  const auto bit = static_cast<std::uint8_t>(1 << channel);
  watched_ = on ? watched_ | bit : watched_ & ~bit;
  World();  // while its pose waits to be worked out, no further move is noticed
}

std::vector<Ref<Transform>> Transform::TakeMoved(Channel channel) {
  return Life::TakeMoved(channel);
}

// The list returned is reused by the next call for the same channel. Swapping leaves an empty list
// for new moves, and clearing the bit lets a transform be listed again.
const std::vector<Ref<Transform>>& Life::TakeMoved(Transform::Channel channel) {
  static std::vector<Ref<Transform>> taken[Transform::kChannels];
  std::vector<Ref<Transform>>& moved = taken[channel];
  moved.clear();
  moved.swap(movedOn[channel]);
  for (Transform& transform : Alive(moved)) transform.listed_ &= ~(1 << channel);
  return moved;
}

Vector3 Transform::LossyScale() const {
  Vector3 scale = localScale_;
  Quaternion turn = localRotation_;  // within the one above
  for (const Transform* up = parent_; up; up = up->parent_) {
    // `turn` is the rotation relative to `up`, so the scale of `up` is measured along the axes as
    // they lie within it.
    scale = Vector3::Scale(scale, ScaleAlong(turn, up->localScale_));
    turn = up->localRotation_ * Mirrored(turn, Sides(up->localScale_));
  }
  return scale;
}

void Transform::SetPosition(Vector3 position) {
  SetLocalPosition(parent_ ? parent_->InverseTransformPoint(position) : position);
}

void Transform::SetRotation(Quaternion rotation) {
  if (!parent_) return SetLocalRotation(rotation);
  const Pose& above = parent_->World();
  // Settle's formula solved for the local rotation: the parent's rotation is taken off, then the
  // mirroring is undone by mirroring again.
  SetLocalRotation(Mirrored(Quaternion::Inverse(above.rotation) * rotation, above.sides));
}

void Transform::SetPositionAndRotation(Vector3 position, Quaternion rotation) {
  SetPosition(position);
  SetRotation(rotation);
}

void Transform::Translate(Vector3 way, bool inWorld) {
  SetPosition(Position() + (inWorld ? way : Rotation() * way));
}

void Transform::Turn(Quaternion turn, bool inWorld) {
  // A factor on the left turns about the world's axes, one on the right about its own.
  if (inWorld)
    SetRotation(turn * Rotation());
  else
    SetLocalRotation(localRotation_ * turn);
}

void Transform::LookAt(Vector3 target, Vector3 up) {
  SetRotation(Quaternion::LookRotation(target - Position(), up));
}

Vector3 Transform::InverseTransformPoint(Vector3 point) const {
  return WorldToLocal().MultiplyPoint3x4(point);
}
Vector3 Transform::InverseTransformDirection(Vector3 direction) const {
  return Quaternion::Inverse(Rotation()) * direction;
}
Vector3 Transform::InverseTransformVector(Vector3 vector) const {
  return WorldToLocal().MultiplyVector(vector);
}

// ---- Family ------------------------------------------------------------------------------------

std::vector<Transform*>* Transform::Siblings() const {
  // A root's siblings are the roots of its scene. Null when it has neither parent nor scene.
  if (parent_) return &parent_->children_;
  return gameObject->scene_ ? &gameObject->scene_->roots_ : nullptr;
}

void Transform::Detach() {
  if (auto* siblings = Siblings()) {
    // From the back, where those stand that come and go all the time.
    const auto found = std::find(siblings->rbegin(), siblings->rend(), this);
    // base() of a reverse iterator points behind its element, hence the step by one first.
    if (found != siblings->rend()) siblings->erase(std::next(found).base());
  }
  parent_ = nullptr;
  gameObject->scene_ = nullptr;
}

void Transform::Attach(Transform* parent) {
  const Transform* root = this;
  while (root->parent_) root = root->parent_;
  // Roots alone carry a scene, so it is looked up at the top, and before Detach, which clears it.
  // Without a parent the transform becomes a root of that same scene.
  Scene* scene = parent ? nullptr : root->gameObject->scene_;
  Detach();
  parent_ = parent;
  if (parent) {
    parent->children_.push_back(this);
  } else if (scene) {
    gameObject->scene_ = scene;
    scene->roots_.push_back(this);
  }
}

void Transform::Place(Transform* next, bool keepWorldPose) {
  if (!keepWorldPose) {
    Attach(next);
    OnParentChanged();
    return MarkMoved();
  }
  // Read before Attach, since afterwards these would be answered in terms of the new parent.
  const Vector3 position = Position(), scale = LossyScale();
  const Quaternion rotation = Rotation();
  Attach(next);
  OnParentChanged();
  SetPositionAndRotation(position, rotation);
  // With a local scale of one, LossyScale tells what the new parents contribute. A world scale of
  // 2 below a parent scaled by 4 becomes 0.5; where the parents scale to 0, it becomes 0 instead
  // of a division by zero. The rotation has to be set by then, as LossyScale depends on it.
  localScale_ = Vector3::One;
  const Vector3 above = LossyScale();
  localScale_ = {above.x ? scale.x / above.x : 0, above.y ? scale.y / above.y : 0,
                 above.z ? scale.z / above.z : 0};
  MarkMoved();
}

void Transform::SetParent(Ref<Transform> parent, bool keepWorldPose) {
  Transform* next = parent.Get();
  GameObject& object = *gameObject;
  if (next == parent_ || object.dying_) return;
  // A loop in the tree would keep the walks up to the root from ending.
  if (next && next->IsChildOf(*this))
    throw std::invalid_argument("An object can't be its own parent");
  Place(next, keepWorldPose);

  // Active below a parent takes both its own switch and an active parent; a root needs its own
  // alone.
  Life::SetActive(object, object.activeSelf_ && (!next || next->gameObject->activeInHierarchy_));
}

Ref<Transform> Transform::Root() const {
  const Transform* root = this;
  while (root->parent_) root = root->parent_;
  return const_cast<Transform*>(root);
}

bool Transform::IsChildOf(const Transform& other) const {
  for (const Transform* up = this; up; up = up->parent_)
    if (up == &other) return true;
  return false;
}

void Transform::DetachChildren() {
  // SetParent changes `children_`, so the loop runs over a copy. A child may be destroyed or hung
  // elsewhere meanwhile, hence the Refs and the test of its parent.
  const std::vector<Ref<Transform>> children(children_.begin(), children_.end());
  for (Transform& child : Alive(children))
    if (child.parent_ == this) child.SetParent(nullptr);
}

int Transform::SiblingIndex() const {
  const auto* siblings = Siblings();
  if (!siblings) return 0;
  return static_cast<int>(std::find(siblings->begin(), siblings->end(), this) - siblings->begin());
}

void Transform::SetSiblingIndex(int index) {
  auto* siblings = Siblings();
  if (!siblings) return;
  std::erase(*siblings, this);
  // The index counts among the others, as this one is already out. Moving a in [a, b, c] to 5
  // gives 2 and [b, c, a].
  index = std::clamp(index, 0, static_cast<int>(siblings->size()));
  siblings->insert(siblings->begin() + index, this);
}

Ref<Transform> Transform::Find(std::string_view path) const {
  const std::size_t slash = path.find('/');
  for (Transform* child : children_) {
    if (child->Name() != path.substr(0, slash)) continue;
    // "arm/hand" looks for "arm" here and for "hand" below it. The first child of that name
    // decides.
    return slash == path.npos ? Ref<Transform>(child) : child->Find(path.substr(slash + 1));
  }
  return {};
}

// Puts this transform in the place of `before`, at the same position among its siblings. `parent_`
// is set before Siblings(), which goes by it, and `changes_` is carried on so that values seen
// earlier still compare.
void Transform::TakeOver(Transform& before) {
  localPosition_ = before.localPosition_;
  localRotation_ = before.localRotation_;
  localScale_ = before.localScale_;
  changes_ = before.changes_;
  parent_ = before.parent_;
  if (auto* siblings = Siblings()) std::replace(siblings->begin(), siblings->end(), &before, this);
  children_ = std::move(before.children_);
  for (Transform* child : children_) {
    child->parent_ = this;
    child->MarkMoved();  // what is above them has yet to be worked out
  }
  OnPlaced();
}

}  // namespace engine
