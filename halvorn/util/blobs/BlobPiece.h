#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Quaternion.h"
#include "engine/base/Tracked.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// A ball of a blob shape. Positions are in the space of whoever builds the shape.
class BlobPiece : public Tracked {
 public:
  Vector3 scale;     ///< carried along, from the set or the parent
  std::string name;  ///< of the object that is made for it
  float radius = 0;
  float weight = 1;  ///< below 0 it takes away from the others
  Vector3 position;
  Quaternion rotation = Quaternion::Identity;

  /// Whether the other one is nearer than `factor` times this one's radius.
  bool Crowds(const BlobPiece& other, float factor) const;

  /// From "(1, 2, 3)"; what is missing or no number is 0.
  static Vector3 ParseVector(std::string_view text);
  std::string PositionText() const;
};

/// Pieces side by side. Each stays where it is in memory until it is removed.
class BlobPieceSet {
 public:
  float defaultRadius = 0;              ///< of pieces added without one
  Vector3 defaultScale = Vector3::One;  ///< of all that are added

  /// None when it crowds one that is there already.
  Ref<BlobPiece> AddPiece(Vector3 position, float factor, std::optional<float> radius = {},
                          std::string name = {});
  bool Remove(const BlobPiece& piece);
  void Clear() { pieces_.clear(); }

  int Count() const { return static_cast<int>(pieces_.size()); }
  BlobPiece& Get(int index) const { return *pieces_.at(index); }
  int IndexOf(const BlobPiece& piece) const;  ///< -1 when it isn't one of them
  template <class Call>
  void ForEach(Call call) const {
    for (const auto& piece : pieces_) call(*piece);
  }

  /// Positions only: "(1, 2, 3);(4, 5, 6)".
  std::string ToText() const;
  void FromText(std::string_view text);

 private:
  std::vector<std::unique_ptr<BlobPiece>> pieces_;
};

/// A piece that hangs on another one and points away from it: a bone.
class BlobBoneNode : public BlobPiece {
 public:
  BlobBoneNode* parent = nullptr;  ///< owns this one
  std::vector<std::unique_ptr<BlobBoneNode>> children;
  std::vector<Ref<BlobBoneNode>> links;  ///< other bones that it belongs with
  int depth = 0;                         ///< 0 for the root

  /// None when it crowds one that is in the tree already.
  Ref<BlobBoneNode> AddChild(Vector3 position, float radius, float factor);
  /// Turns it from its parent's direction towards where it lies; a root points up.
  void UpdateRotation();

  /// Parents before children.
  template <class Call>
  void ForEach(Call call) {
    call(*this);
    for (const auto& child : children) child->ForEach(call);
  }

  bool IsRoot() const { return !parent; }
  bool IsLeaf() const { return children.empty(); }
  bool IsBranchOrRoot() const { return !parent || children.size() > 1; }
  BlobBoneNode& GetRoot() { return parent ? parent->GetRoot() : *this; }
  int CountNodes() const;

  /// Steps up to the nearest branch or root; the second one also ends where there are links.
  int StepsUpToBranch() const { return IsBranchOrRoot() ? 0 : parent->StepsUpToBranch() + 1; }
  int StepsUpToLink() const {
    return IsBranchOrRoot() || !links.empty() ? 0 : parent->StepsUpToLink() + 1;
  }
  /// Counts no steps: 0 when there is a branch below, the largest int when there is none.
  int StepsDownToBranch() const;
  int ChainDistance() const;  ///< the smaller one of the steps up and down

  /// Positions of the whole tree; Parse makes all of them children of the first.
  std::string ToText() const;
  static std::unique_ptr<BlobBoneNode> Parse(std::string_view text, float radius);
};

}  // namespace halvorn
