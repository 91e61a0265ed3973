#pragma once

#include "engine/base/Mathf.h"
#include "engine/base/Random.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// How well somebody who plays by himself sees, aims and remembers. The Wanderer knows what would
/// be right, and asks here whether he does it. These are a good player's numbers, but for his aim.
struct Manners {
  static Manners OfGoodOne(RandomStream& dice);
  static Manners OfClumsyOne(RandomStream& dice);

  /// He is of another mind every second or so; to be called in each frame.
  void Feel(RandomStream& dice);
  /// He is hurt: a moment later he walks on, until he has been left alone for a while.
  void Startle();

  float aimsAside = 0;       ///< degrees
  float turns = 1;           ///< as quickly as a practised hand
  bool knowsWeapons = true;  ///< and uses the best; else one after the other
  bool reads = true;         ///< terminals, and what a level asks for

  float view = Mathf::kInfinity;  ///< degrees from its middle where he notices machines
  float seesAfter = 0;            ///< seconds that a machine is before him until he heeds it
  float dodgesAfter = 0.3f;       ///< seconds, or up to 0.4 more, until he leaves a place in danger
  float overlooks = 0.2f;         ///< part of such dangers that he never notices
  float hesitatesFor = 0;         ///< part of the time that he stands and does nothing
  float standsFor = 0;            ///< part of the time that he stands still to aim
  float forgetsFor = 0;           ///< part of the time that he knows neither dash nor gadget
  float looksAwayFor = 0;  ///< part of the time that he walks into whatever is there, hoops too

  // His mind, now.
  bool hesitates = false, stands = false, forgets = false, looksAway = false;

 private:
  float nextMind_ = 0;              ///< game time
  float wakesAt_ = 0, calmAt_ = 0;  ///< the same; between them he stands nowhere
};

}  // namespace halvorn
