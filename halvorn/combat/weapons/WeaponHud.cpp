// What the player reads of a weapon.
#include "engine/base/Language.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/StatModifierDefinition.h"

namespace halvorn {

// With a magazine this tells how full that is, whatever ammo holds: 3 loaded of 12 give 0.25. A
// maxAmmo of 0 gives 0 instead of a division by zero. Nothing is clamped, so 15 of 10 would give
// 1.5.
float WeaponController::AmmoFraction() const {
  const auto weapon = HeldWeapon();
  if (weapon && weapon->HasMagazine()) return loadedAmmo / weapon->magazineSize;
  return maxAmmo > 0 ? ammo / maxAmmo : 0;
}

// The first case that fits decides: a thrown weapon that is away, then one coming back, then
// ammunition, and last the wait until nextFireTime.
float WeaponController::ChargeFraction() const {
  const auto weapon = HeldWeapon();
  if (!weapon) return 0;
  if (thrown_ && thrown_->IsOut()) return 0;
  if (thrown_ && thrown_->IsReturning())  // and rests meanwhile, if it has pulled him
    return Mathf::Min(thrown_->ReturnProgress(), AmmoFraction());
  if (thrown_ || weapon->ShowsAmmo()) return AmmoFraction();
  // A nextFireTime in the past counts as no wait. With a fireInterval of 2 and 0.5 seconds to go
  // the result is 1 - 0.25 = 0.75.
  const float wait = Mathf::Max(0.f, nextFireTime - Time::time);
  return weapon->fireInterval > 0 ? Mathf::Clamp01(1 - wait / weapon->fireInterval) : 1;
}

// Goes by ammo and maxAmmo even where there is a magazine. The limit itself counts as low, and so
// does 0, so ShowWeaponOnHud has to ask for the empty state first.
bool WeaponController::IsAmmoLow() const {
  const auto weapon = HeldWeapon();
  return weapon && weapon->ShowsAmmo() && maxAmmo != 0 &&
         ammo / maxAmmo <= GameSettings::Instance()->lowAmmoFraction;
}

WeaponController::Supply WeaponController::AmmoState() const {
  const auto weapon = HeldWeapon();
  if (!weapon || weapon->HasKind() || !weapon->ShowsAmmo()) return Supply::Full;
  if (ammo == 0) return Supply::Empty;
  return AmmoFraction() < 1 ? Supply::NotFull : Supply::Full;
}

// Gives 1 for a weapon whose pause doesn't grow, the same as for one that has reached its
// delayLimit. A pause of 0.3 with a limit of 0.6 gives 0.5.
float WeaponController::IntervalHeatFraction() const {
  const auto weapon = HeldWeapon();
  const bool heats = weapon && weapon->delayGrowth != 0 && weapon->delayLimit != 0;
  return heats ? heat_.pause / weapon->delayLimit : 1;
}

std::string WeaponController::GetAmmoText() const {
  constexpr std::string_view kTexts = "Weapons";
  const auto weapon = HeldWeapon();
  const auto gadget = HeldGadget();
  // A held weapon decides alone; the gadget is asked only when there is none.
  if (weapon ? weapon->RegeneratesAmmo() : gadget && gadget->rechargeTime > 0)
    return Localizer::Translate("Recharges", kTexts);
  const bool counts = weapon ? weapon->ShowsAmmo() : gadget && !gadget->statFlag;
  if (!counts) return Localizer::Translate("Needs none", kTexts);
  // Rounded up, so that a begun unit still counts: 2.1 of 10 reads as 3 / 10. A gadget or a full
  // weapon shows the one number.
  if (!weapon || ammo >= maxAmmo) return Text("× ", Mathf::CeilToInt(ammo));
  return Text(Mathf::CeilToInt(ammo), " / ", Mathf::CeilToInt(maxAmmo));
}

void WeaponController::ShowReadyCue() {
  if (ammo > 0 && model_) model_->PlayReady();
}

// Needs a heldItem, whose name goes into the text. Without a HudManager the result is empty, which
// EndOnceReady accepts.
Ref<Label> WeaponController::ShowNotice(std::string_view term) const {
  const auto hud = HudManager::Instance();
  if (!hud) return {};
  const std::string text = Format(Localizer::Translate(term, "Weapons"), heldItem->DisplayName());
  return hud->SpawnUiElement(text, false, kNoticeTime, true);
}

/// Or it would still say that he has to wait while he fires again.
void WeaponController::EndOnceReady(const Ref<Label>& notice) {
  constexpr float kRead = 1;  // second; it would only flash if it went before
  if (!notice) return;
  notice->GetComponentInParent<FadingNotice>(true)->isTrue = [self = Ref(this), item = heldItem,
                                                              read = Time::unscaledTime + kRead] {
    // Unscaled time, so that this second passes even while the game's time is slowed or stopped.
    if (Time::unscaledTime < read) return true;
    // The notice can outlast the controller or the item in hand, and then it has nothing left to
    // say.
    if (!self || self->heldItem != item) return false;
    const auto weapon = self->HeldWeapon();
    return weapon ? self->IsDry(*weapon) : self->ammo < 1;
  };
}

// ---- Its panel ---------------------------------------------------------------------------------

void WeaponController::RefreshHudIfAmmoChanged() {
  // Has to choose between loadedAmmo and ammo just as RefreshHud does when it sets shownAmmo_, or
  // it would compare two different amounts.
  const auto weapon = HeldWeapon();
  if (weapon && weapon->HasMagazine() ? shownAmmo_ != loadedAmmo : shownAmmo_ != ammo) RefreshHud();
}

void WeaponController::RefreshHud() {
  const auto weapon = HeldWeapon();
  // Noted before the panel is checked, so that without a panel the same change isn't found again
  // at the next call.
  shownAmmo_ = weapon && weapon->HasMagazine() ? loadedAmmo : ammo;
  showsWaitingShot_ = bool(detonatable_.Target());
  if (!hudPanel) return;
  // Has to come before heldItem is used below.
  if (IsHoldingNothing()) return hudPanel->Clear();
  hudPanel->ShowFull();
  hudPanel->SetNameText(heldItem->ShortName());
  hudPanel->SetIcon(heldItem->Icon());
  if (weapon) {
    hudPanel->HideSlide();
    return ShowWeaponOnHud(*weapon);
  }
  if (const auto gadget = HeldGadget(); gadget && !gadget->statFlag)
    return ShowGadgetOnHud(*gadget);
  hudPanel->ShowReady();
  hudPanel->SetPercentText(1);
  hudPanel->SetMarkerActive(false);
  hudPanel->SlideIn();  // it works by itself
}

void WeaponController::ShowGadgetOnHud(const StatModifierDefinition& gadget) {
  hudPanel->HideSlide();
  hudPanel->SetMarkerActive(false);
  placedGadget_ ? hudPanel->ShowRunningOut() : hudPanel->ShowReady();
  if (gadget.rechargeTime > 0) {
    // Of whoever has found the same thing twice it tells how often he may use it.
    ammo > 1 ? hudPanel->SetCountText(ammo, 1) : hudPanel->SetPercentText(ammo);
    // Less than one whole use is left: 0.4 shows as a share and dimmed, 1 as full and bright.
    if (ammo < 1) hudPanel->ShowDimmed();
    return;
  }
  // Keeps the total from falling below the amount: 5 with a maxAmmo of 3 is passed as 5 of 5.
  hudPanel->SetValueTextWithSuffix(ammo, Mathf::Max(ammo, maxAmmo));
  if (placedGadget_) hudPanel->SetLabelText(Localizer::Translate(gadget.hudLabel, "Weapons"));
  if (ammo == 0) hudPanel->ShowDimmed();
}

void WeaponController::ShowWeaponOnHud(const WeaponItem& weapon) {
  constexpr float kQuick = 0.8f;  // seconds; such a wait needs no words
  hudPanel->SetMarkerActive(weapon.IsConsumable());
  if (thrown_ || !weapon.ShowsAmmo()) {
    hudPanel->ShowReadiness(ChargeFraction(), !thrown_ && weapon.fireInterval < kQuick);
    if (thrown_ && thrown_->IsOut())
      hudPanel->SetLabelText(Localizer::Translate("Away", "Weapons"), false);
    return;
  }
  if (weapon.HasMagazine())
    hudPanel->SetCountText(ammo, AmmoFraction());
  else
    hudPanel->SetValueText(ammo, maxAmmo);
  // The order matters: the cheat goes before the rest but needs some ammo, and empty goes before
  // low, since 0 would pass for low too.
  if (*CheatCommands::infiniteAmmo && ammo > 0)
    hudPanel->ShowEndless();
  else if (AmmoState() == Supply::Empty || (weapon.RegeneratesAmmo() && IsDry(weapon)))
    hudPanel->ShowEmpty();  // until it can fire again, be it a moment later
  else if (IsAmmoLow())
    hudPanel->ShowRunningOut();
  else
    hudPanel->ShowReady();
  if (showsWaitingShot_) hudPanel->SetLabelText(Localizer::Translate("Set it off", "Weapons"));
}

}  // namespace halvorn
