/*
 * Checks the positions that blobs are made from, kept as a flat set of pieces or as a tree of bone
 * nodes. Both can refuse an addition that is too near to what they hold, and both can be written
 * as text and read back, though the tree loses its branching on the way.
 */
#include "halvorn/util/blobs/BlobPiece.h"

#include <gtest/gtest.h>

#include <limits>

namespace halvorn {
namespace {

TEST(BlobPieceSet, RefusesPiecesThatCrowdOthers) {
  BlobPieceSet set;
  set.defaultRadius = 2;
  EXPECT_TRUE(set.AddPiece({0, 0, 0}, 0.5f));
  // The clearance is half the radius of 2, so 0.9 is too near and exactly 1 is enough. A piece
  // with a radius of 0.1 needs only 0.05.
  EXPECT_FALSE(set.AddPiece({0.9f, 0, 0}, 0.5f));
  EXPECT_TRUE(set.AddPiece({1, 0, 0}, 0.5f));
  EXPECT_TRUE(set.AddPiece({0.9f, 0, 0}, 0.5f, 0.1f));
  EXPECT_TRUE(set.AddPiece({0, 0, 0}, 0));
  EXPECT_EQ(set.Count(), 4);
}

TEST(BlobPieceSet, IsWrittenAndReadAsText) {
  BlobPieceSet set;
  EXPECT_EQ(set.ToText(), "");
  set.AddPiece({1, -2.5f, 3}, 0);
  set.AddPiece({0.1f, 0, 1e-9f}, 0);
  const std::string text = set.ToText();
  set.FromText(text);
  EXPECT_EQ(set.Count(), 2);
  EXPECT_EQ(set.ToText(), text);

  EXPECT_EQ(BlobPiece::ParseVector("(4,5)"), Vector3(4, 5, 0));
  EXPECT_EQ(BlobPiece::ParseVector("nothing"), Vector3::Zero);
}

TEST(BlobBoneNode, PointsFromItsParentAndCountsItsSteps) {
  BlobBoneNode root;
  // These references are used after later AddChild calls, so nodes must not move when a parent
  // gains children.
  BlobBoneNode& stem = *root.AddChild({0, 2, 0}, 1, 0);
  BlobBoneNode& fork = *stem.AddChild({0, 4, 0}, 1, 0);
  BlobBoneNode& left = *fork.AddChild({-1, 4, 0}, 1, 0);
  fork.AddChild({1, 4, 0}, 1, 0);
  EXPECT_FALSE(left.AddChild({0, 2.5f, 0}, 1, 1));  // too near to the stem

  EXPECT_EQ(stem.rotation * Vector3::Forward, Vector3::Up);
  EXPECT_EQ(left.rotation * Vector3::Forward, Vector3::Left);
  EXPECT_EQ(root.CountNodes(), 5);
  EXPECT_EQ(left.depth, 3);
  EXPECT_EQ(&left.GetRoot(), &root);
  EXPECT_EQ(stem.StepsUpToBranch(), 1);
  EXPECT_EQ(stem.StepsDownToBranch(), 0);
  // No branch below gives the largest int, so adding to the result would overflow.
  EXPECT_EQ(left.StepsDownToBranch(), std::numeric_limits<int>::max());
  EXPECT_EQ(left.ChainDistance(), 1);

  EXPECT_EQ(fork.ToText(), "(0, 4, 0);(-1, 4, 0);(1, 4, 0)");
  const auto read = BlobBoneNode::Parse(root.ToText(), 1);
  EXPECT_EQ(read->children.size(), 4u);  // all below the root
  EXPECT_EQ(read->rotation * Vector3::Forward, Vector3::Up);
}

}  // namespace
}  // namespace halvorn
