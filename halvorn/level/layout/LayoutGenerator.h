#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "halvorn/level/layout/LayoutCell.h"
#include "halvorn/level/layout/LayoutParameters.h"

namespace halvorn {

/// Draws the floor plan of a level: rooms of 2 by 2 and 4 by 4 squares, their heights and which of
/// them are joined. All its random numbers come from the game's sequence, so the seed that was set
/// before, the parameters and the kind say what comes out.
///
///   Random::InitState(seed);
///   LayoutGenerator generator;
///   generator.ApplyParameters(floor.layoutParameters);
///   generator.ApplyLayoutKind(LayoutKind::Ring);
///   generator.Run();
///   for (const LayoutCell* cell : generator.cells) ...
///
/// A plan is cut out of the whole area at random, then repaired and checked, and thrown away when
/// that fails. LayoutShaping.cpp has the steps up to the check, LayoutFinishing.cpp those after it.
class LayoutGenerator {
 public:
  int width = 12;   ///< squares
  int height = 12;  ///< squares
  int splitRounds = 0;
  int minCells = 0;
  int maxCells = 0;         ///< what pruning aims at
  int bigRoomCount = 1;     ///< rooms of 4 by 4
  int bandWidth = 1;        ///< columns that a band between two parts takes out
  int maxEmptyColumns = 1;  ///< that stay empty side by side
  bool halveLongCells = true;
  bool carveCentre = false;
  bool drawRing = false;     ///< a single row of small rooms, where the carved centre leaves none
  bool carveBand = false;    ///< wins over carveCentre
  bool trimCorners = false;  ///< small rooms in the corners go
  bool addBridge = false;    ///< between two parts
  bool addSpecialRoom = false;
  bool makeLoops = true;
  int cutCount = 0;               ///< how often the deepest part is cut in two
  int regionCount = 1;            ///< parts without a way between them
  float layerStayChance = 0.01f;  ///< 0 to 1; that a room is as high as the one before it

  LayoutGrid grid;
  std::vector<LayoutCell*> cells;  ///< the plan; the grid keeps them

  void ApplyParameters(const LayoutParameters& parameters);
  void ApplyLayoutKind(LayoutKind kind);  ///< after the parameters and addSpecialRoom
  void SetLayerChangeChance(float chance) { layerStayChance = 1 - chance; }

  /// Leaves its last attempt when none has passed, and then gives false.
  bool Run(bool log = false);

  /// The plan as text, north up.
  std::string Describe() const;

 private:
  // Shaping.
  bool ShapePlan();
  bool DrawRing();  ///< where all those below have left none
  void RandomSplitRounds();
  void SplitToRoomShapes();
  void SnapShapes();
  void FillGaps(Vector2Int from, Vector2Int to);  ///< `to` lies just beyond them
  void Carve();
  void CarveBlock(int left, int low, int blockWidth, int blockHeight);
  void GrowCells();
  void HalveLongCells();
  void PullStrayRegions();
  Vector2Int StepTowardOtherRegion(const LayoutCell* cell) const;
  bool Drag(std::vector<LayoutCell*> followers, Vector2Int way);
  void ReduceBigRooms();
  void MergeBigRooms();
  void CloseColumnGaps();
  void CutDeepestRegion();
  void AddBridge();

  // Finishing.
  bool FinishPlan();
  void SplitBigRooms();
  void TrimCorners();
  void PruneCells();
  void AssignLayers();
  void StepLayers(LayoutCell* from, std::vector<LayoutCell*>& queue);
  bool PlaceSpecialRoom();
  bool MakeSpecial(LayoutCell* room, LayoutCell* host);
  void SlideTowardBigRooms();
  void MakeLoops();
  void ComputeDistancesFrom(LayoutCell* start);
  int LongestWay();  ///< in rooms, between the two that lie furthest apart
  bool Slide(LayoutCell* cell, const LayoutMoveCandidate& step);
  void BreakTriangles();

  // Regions: what hangs together.
  /// Brings the grid and all links up to date. Whether there are as many regions as there should.
  bool RebuildAndValidate();
  /// Between heights that no way can join, and all but one to the special room.
  void CutImpossibleLinks();
  int FindRegions();
  bool IsRing() const;  ///< every room has two ways on, but for a special one
  std::vector<LayoutCell*> LargestRegion() const;  ///< one of them, if some are as large
  static LayoutCell* PickStartCell(const std::vector<LayoutCell*>& from);

  void Remove(LayoutCell* cell);
  bool RemoveIfWhole(LayoutCell* cell);  ///< unless that changes the number of regions
  int CellCount() const;
  std::vector<LayoutCell*> CellsWhere(bool (*holds)(const LayoutCell&)) const;
  void LogPlan(std::string_view title) const;

  int expectedRegions_ = 0;
  LayoutCell* specialHost_ = nullptr;  ///< the only neighbour of the special room
  bool log_ = false;
};

}  // namespace halvorn
