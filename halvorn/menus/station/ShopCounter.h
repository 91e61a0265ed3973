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
  Ref<GameObject> goods;      ///< what turns on it; away while it sells nothing, as in a level

  /// He stands before it, so that nothing else there is meant.
  static bool IsBeforePlayer();
  /// He has asked for the shop, and it isn't open yet.
  static bool IsOnHisWay();

 protected:
  void Start() override;
  void Update() override;
  void LateUpdate() override;

 private:
  bool IsOpen();

  bool leaves_ = false;  ///< he has thought better of it on his way

  TYPE(ShopCounter, SingletonBehaviour<ShopCounter>)
};

}  // namespace halvorn
