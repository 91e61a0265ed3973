/*
 * Holds the balls of a blob, either side by side in a set or as a tree of bones, and turns their
 * positions into text and back. Both containers own their pieces and refuse a new one that crowds
 * another, by the same test in Crowds. Reading text goes through TakePart, which cuts one part
 * after another off the front of a view. Only positions survive the way through text; the rest
 * comes from defaults or from the caller.
 */
#include "halvorn/util/blobs/BlobPiece.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "engine/base/Text.h"

namespace halvorn {
namespace {

/// Takes the part before the next separator off the text.
std::string_view TakePart(std::string_view& text, char separator) {
  // Without a separator the whole rest is the part: "a;b" gives "a", then "b", and leaves the text
  // empty, which ends the loops that call this. The parts point into the caller's characters.
  const std::size_t end = std::min(text.find(separator), text.size());
  const std::string_view part = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return part;
}

}  // namespace

bool BlobPiece::Crowds(const BlobPiece& other, float factor) const {
  const float reach = radius * factor;
  // Compares squares to spare the root. Only this one's radius counts, and the limit itself is
  // still free: radius 2 and factor 0.5 refuse a distance of 0.9 but not of 1.
  return reach * reach > (other.position - position).SqrMagnitude();
}

std::string BlobPiece::PositionText() const {
  return Text('(', position.x, ", ", position.y, ", ", position.z, ')');
}

Vector3 BlobPiece::ParseVector(std::string_view text) {
  TakePart(text, '(');
  text = TakePart(text, ')');
  Vector3 vector;
  for (float* number : {&vector.x, &vector.y, &vector.z}) {
    std::string_view part = TakePart(text, ',');
    // from_chars doesn't skip spaces itself, so " 2" would fail. A failed read leaves the number
    // as it was.
    part.remove_prefix(std::min(part.find_first_not_of(' '), part.size()));
    std::from_chars(part.data(), part.data() + part.size(), *number);
  }
  return vector;
}

// ---- Sets

Ref<BlobPiece> BlobPieceSet::AddPiece(Vector3 position, float factor, std::optional<float> radius,
                                      std::string name) {
  auto piece = std::make_unique<BlobPiece>();
  piece->scale = defaultScale;
  piece->radius = radius.value_or(defaultRadius);
  piece->position = position;
  piece->name = std::move(name);
  for (const auto& other : pieces_)
    if (piece->Crowds(*other, factor)) return {};
  pieces_.push_back(std::move(piece));
  return pieces_.back().get();
}

int BlobPieceSet::IndexOf(const BlobPiece& piece) const {
  // Goes by address, as Remove does, so an equal piece elsewhere isn't found.
  for (int i = 0; i < Count(); ++i)
    if (pieces_[i].get() == &piece) return i;
  return -1;
}

bool BlobPieceSet::Remove(const BlobPiece& piece) {
  return std::erase_if(pieces_, [&](const auto& it) { return it.get() == &piece; }) > 0;
}

std::string BlobPieceSet::ToText() const {
  std::string text;
  for (const auto& piece : pieces_) {
    if (!text.empty()) text += ';';
    text += piece->PositionText();
  }
  return text;
}

void BlobPieceSet::FromText(std::string_view text) {
  Clear();
  while (!text.empty()) AddPiece(BlobPiece::ParseVector(TakePart(text, ';')), 0);
}

// ---- Trees

Ref<BlobBoneNode> BlobBoneNode::AddChild(Vector3 position, float radius, float factor) {
  auto child = std::make_unique<BlobBoneNode>();
  child->scale = scale;
  child->radius = radius;
  child->depth = depth + 1;
  child->position = position;
  child->parent = this;
  bool crowds = false;
  // The test covers the whole tree and has to come before the child is added, or the child would
  // be compared with itself.
  GetRoot().ForEach([&](const BlobBoneNode& other) { crowds |= child->Crowds(other, factor); });
  if (crowds) return {};

  // Needs the position and the parent set above, and builds on the parent's rotation as it is now;
  // a later change to that one isn't passed down.
  child->UpdateRotation();
  children.push_back(std::move(child));
  return children.back().get();
}

void BlobBoneNode::UpdateRotation() {
  if (!parent) {
    rotation = Quaternion::FromToRotation(Vector3::Forward, Vector3::Up);
    return;
  }
  const Vector3 before = parent->rotation * Vector3::Forward;
  // Adds to the parent's rotation just the turn from its direction to the new one. A child
  // straight above an upright root needs no turn and has the same rotation.
  rotation = Quaternion::FromToRotation(before, position - parent->position) * parent->rotation;
}

int BlobBoneNode::CountNodes() const {
  int count = 1;
  for (const auto& child : children) count += child->CountNodes();
  return count;
}

int BlobBoneNode::StepsDownToBranch() const {
  if (IsBranchOrRoot()) return 0;
  // What is neither branch, root nor leaf has exactly one child, so the first is the only way
  // down.
  return IsLeaf() ? std::numeric_limits<int>::max() : children[0]->StepsDownToBranch();
}

int BlobBoneNode::ChainDistance() const {
  // The way up always ends at the root, so the largest int of a bone without a branch below never
  // wins.
  return IsBranchOrRoot() ? 0 : std::min(StepsUpToBranch(), StepsDownToBranch());
}

std::string BlobBoneNode::ToText() const {
  std::string text = PositionText();
  for (const auto& child : children) text += ";" + child->ToText();
  return text;
}

std::unique_ptr<BlobBoneNode> BlobBoneNode::Parse(std::string_view text, float radius) {
  auto root = std::make_unique<BlobBoneNode>();
  root->position = ParseVector(TakePart(text, ';'));
  root->radius = radius;
  // Has to come before the children, which take their rotation from the root's.
  root->UpdateRotation();
  while (!text.empty()) root->AddChild(ParseVector(TakePart(text, ';')), radius, 0);
  return root;
}

}  // namespace halvorn
