#pragma once

#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

class AimProbe;
class IndicatorTarget;
class PageViewStation;

/// The pedestal at the base where coins are spent, between two levels. Its lamp burns while they
/// would buy something new, or something to take along when nothing new is left.
class ShopCounter : public SingletonBehaviour<ShopCounter> {
 public:
  Ref<AimProbe> probe;
  Ref<PageViewStation> station;
  Ref<GameObject> lamp;
  Ref<IndicatorTarget> mark;  ///< leads him here while there is something new
  Ref<GameObject> stand;      ///< all of it; out of the way while he chooses who to be

  /// He stands before it, so that nothing else there is meant.
  static bool IsBeforePlayer();

 protected:
  void Start() override;
  void Update() override;

 private:
  bool IsOpen();

  TYPE(ShopCounter, SingletonBehaviour<ShopCounter>)
};

}  // namespace halvorn
