/*
 * Draws up how well a player plays and, for one with lapses, rolls anew every second or so which
 * of them he has just now.
 */
#include "tests/playtest/Manners.h"

#include "engine/base/Time.h"

namespace halvorn {

Manners Manners::OfGoodOne(RandomStream& dice) {
  constexpr float kAside[] = {0.5f, 2, 5, 9};
  Manners manners;
  // The upper end is left out, so this picks one of the four.
  manners.aimsAside = kAside[dice.Range(0, 4)];
  manners.reads = dice.value() < 0.7f;
  return manners;
}

Manners Manners::OfClumsyOne(RandomStream& dice) {
  Manners manners;
  manners.aimsAside = dice.Range(10.f, 20.f);
  manners.turns = 0.3f;
  manners.reads = manners.knowsWeapons = false;
  manners.view = 45;
  manners.seesAfter = 1.2f;
  manners.dodgesAfter = 0.8f;
  manners.overlooks = 0.6f;
  manners.hesitatesFor = 0.25f;
  manners.standsFor = 0.6f;
  manners.forgetsFor = 0.9f;
  manners.looksAwayFor = 0.3f;
  return manners;
}

void Manners::Startle() {
  constexpr float kShaken = 4;  // seconds
  // Further blows put off the calm but not the waking: hit at 100 and 102 with a delay of 0.8, he
  // wakes at 100.8 and calms down at 106.
  if (Time::time > calmAt_) wakesAt_ = Time::time + dodgesAfter;
  calmAt_ = Time::time + kShaken;
}

void Manners::Feel(RandomStream& dice) {
  if (hesitatesFor + standsFor + forgetsFor + looksAwayFor == 0) return;
  if (Time::time >= nextMind_) {
    nextMind_ = Time::time + dice.Range(0.6f, 1.4f);
    hesitates = dice.value() < hesitatesFor;
    stands = dice.value() < standsFor;
    forgets = dice.value() < forgetsFor;
    looksAway = dice.value() < looksAwayFor;
  }
  // Overrules the dice in each call while he is awake and shaken; forgetting and looking away go
  // on.
  if (Time::time > wakesAt_ && Time::time < calmAt_) hesitates = stands = false;
}

}  // namespace halvorn
