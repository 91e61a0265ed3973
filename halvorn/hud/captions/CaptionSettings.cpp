/*
 * Lists the fields of the caption settings, and of the unlock captions among them, for the
 * engine's description of assets; there is no other logic. A member renamed in the header has to
 * be renamed here as well.
 */
#include "halvorn/hud/captions/CaptionSettings.h"

#include "engine/scene/Describe.h"
#include "halvorn/hud/captions/CaptionSequence.h"

namespace halvorn {

RECORD(UnlockCaption, unlockKey, caption)
DESCRIBE(CaptionSettings,
         FIELDS(runEnd, firstFloorList, flaggedChoiceList, plainChoiceList, someActive,
                flaggedLevel, allActive, noneActive, deathList, runOver, runOverList, segmentList,
                summaryList, levelBegun, levelCleared, itemReplaced, itemMarked, itemsShuffled,
                keyTaken, healed, sealedDevice, wayOut, weaponStand, gadgetStand, shop,
                introductionBegin, introductionDoors, introductionDash, introductionFire,
                introductionOtherHand, introductionEnd, introductionAlarm, unlockCaptions))

}  // namespace halvorn
