#pragma once

namespace halvorn {

/// How large and how varied the floor plans of a floor are. A plan is drawn on squares of 32
/// metres.
struct LayoutParameters {
  int splitRounds = 2;   ///< how often everything is cut in two at random before rooms take shape
  int width = 12;        ///< squares from west to east, 30 at most
  int height = 12;       ///< squares from south to north, as many at most
  int minCells = 6;      ///< fewest rooms
  int maxCells = 12;     ///< rooms beyond this are taken away where the plan allows it
  int bigRoomCount = 1;  ///< rooms of 128 metres
  bool trimCorners = false;
};

/// What the ways of a level are like as a whole.
enum class LayoutKind {
  Standard,
  Ring,          ///< round an empty middle
  TwoParts,      ///< without a way between them but outside
  BridgedParts,  ///< the same, joined by one bridge
  ThreeParts,
};

}  // namespace halvorn
