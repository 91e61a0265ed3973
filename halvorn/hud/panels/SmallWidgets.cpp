/*
 * Small parts of the HUD that stand alone: an icon, a shadow tint, a label for currency and a
 * notice that fades. The notice is driven by two times, elapsed_ and lifetime_; Show and Leave
 * only set these, and Update works out the alpha from them.
 */
#include "halvorn/hud/panels/SmallWidgets.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/util/objects/ColorUtil.h"
#include "halvorn/util/pools/ObjectPool.h"
#include "halvorn/util/time/TimeScaleUtility.h"

namespace halvorn {

DESCRIBE(DescribableIcon, FIELDS(image))
DESCRIBE(ShadowColourSetter, FIELDS(colour))
DESCRIBE(FadingNotice, FIELDS(group))
DESCRIBE(CurrencyLabel, FIELDS(text))

constexpr float kNoticeComes = 0.1f, kNoticeGoes = 0.25f;  // seconds

void DescribableIcon::SetSource(const IDescribable& source) { image->sprite = source.Icon(); }

void ShadowColourSetter::Start() {
  ColorUtil::SetColorOnAll(colour, GetComponentsInChildren<Shadow>());
}

void FadingNotice::Show(float seconds, bool wasThere) {
  const float alpha = wasThere ? group->Alpha() : 0;
  lifetime_ = seconds;
  // Starts at the point of fading in that has this alpha: 0.5 gives 0.05 s, and Update gets 0.5
  // from it again.
  elapsed_ = kNoticeComes * alpha;
  onPage_ = !MenuPage::IsAtRoot();
  isTrue = {};
  group->SetAlpha(alpha);
}

bool FadingNotice::IsLeaving() const { return elapsed_ >= lifetime_ - kNoticeGoes; }

void FadingNotice::Leave() {
  if (IsLeaving()) return;
  const float left = kNoticeGoes * group->Alpha();  // what has hardly come would blink
  // Past its coming, only the falling part of Update's minimum counts. Left at alpha 0.4, it has
  // 0.1 s to go, and 0.1 / 0.25 is 0.4 again, so nothing jumps.
  elapsed_ = std::max(elapsed_, kNoticeComes);
  lifetime_ = elapsed_ + left;
  ObjectPool::Despawn(gameObject, left);
}

void FadingNotice::Update() {
  if (isTrue && !isTrue()) Leave();
  // Told behind a page, it waits for whoever comes back from there; but not for who has fallen.
  const auto hud = HudManager::Instance();
  // Time stands still at 0 while it waits, and its removal is put a whole lifetime ahead each
  // frame.
  if (onPage_ && elapsed_ == 0 && !IsLeaving() && hud && hud->mainGroup->Alpha() < 1)
    return ObjectPool::Despawn(gameObject, lifetime_);
  elapsed_ += TimeScaleUtility::HandDelta();  // nobody reads more slowly in slow motion
  group->SetAlpha(std::min(elapsed_ / kNoticeComes, (lifetime_ - elapsed_) / kNoticeGoes));
  if (elapsed_ >= lifetime_) ObjectPool::End(gameObject);
}

void CurrencyLabel::Start() {
  for (GameEvent* event : {&SaveManager::CurrencyChanged, &SaveManager::ProfileReloaded})
    event->AddListener(Bind<&CurrencyLabel::Refresh>(this), {.alwaysActive = true});
  // The events tell only of later changes, so the first amount is fetched here.
  Refresh();
}

void CurrencyLabel::Refresh() {
  if (const auto saves = SaveManager::Instance())
    text->text = TextFormat::FormatNonZero(saves->profile.currency);
}

}  // namespace halvorn
