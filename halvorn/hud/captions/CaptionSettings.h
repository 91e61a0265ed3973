#pragma once

#include <string>
#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

class CaptionSequence;

using CaptionList = std::vector<Ref<CaptionSequence>>;

/// What is said when something has been unlocked.
struct UnlockCaption {
  std::string unlockKey;
  Ref<CaptionSequence> caption;
};

/// What is said when; `assets/settings/CaptionSettings.asset`. All may be none.
class CaptionSettings : public SingletonAsset<CaptionSettings> {
 public:
  Ref<CaptionSequence> runEnd;  ///< the first cleared level
  // Before the board, with the details of a choice. The first of each is advice: it is told before
  // the others, and only once.
  CaptionList firstFloorList, flaggedChoiceList, plainChoiceList;
  // After a cleared level, by what was reached of what it asked for.
  Ref<CaptionSequence> someActive, flaggedLevel, allActive, noneActive;
  CaptionList deathList;
  // After a lost run one of the list, until its `followUp` has led to `runOver`; then always that.
  Ref<CaptionSequence> runOver;
  CaptionList runOverList;
  CaptionList segmentList;  ///< a segment of the run is complete
  CaptionList summaryList;  ///< on the summary of a run
  // In levels, once each.
  Ref<CaptionSequence> levelBegun, levelCleared, itemReplaced, itemMarked, itemsShuffled, keyTaken,
      healed, sealedDevice, wayOut, weaponStand, gadgetStand, shop;
  // To new players: at the base, at the doors, and then each when it is first needed.
  Ref<CaptionSequence> introductionBegin, introductionDoors, introductionDash, introductionFire,
      introductionOtherHand, introductionEnd, introductionAlarm;
  std::vector<UnlockCaption> unlockCaptions;

  TYPE(CaptionSettings, SingletonAsset<CaptionSettings>)
};

}  // namespace halvorn
