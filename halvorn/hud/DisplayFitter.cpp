#include "halvorn/hud/DisplayFitter.h"

#include <algorithm>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/map/AnimatedEntryScreen.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/menus/results/RunResultsPresenter.h"

namespace halvorn {

DESCRIBE(DisplayFitter, FIELDS(hands, captions, notices, effects, opponent, card, found))

// All in canvas units.
constexpr float kEdge = 48, kBottom = 40, kGap = 12;
constexpr float kBody = 188;                   // the widest health disc, and a gap
constexpr float kPanel = 300, kDisc = 104;     // a weapon's panel, and folded
constexpr float kRow = 3 * kDisc + 2 * 4;      // three of those, side by side
constexpr float kCaption = 900, kTight = 780;  // as wide as captions are, and may at least be

void DisplayFitter::Start() { LateUpdate(); }

void DisplayFitter::LateUpdate() {
  const Vector2 room = RectTransform::Of(*this)->Size();
  if (std::exchange(room_, room) != room) Fit();
  for (const RectTransform& hand : Alive(hands)) FoldMany(hand);

  constexpr float kPace = 700, kFade = 5;  // a second
  const Vector2 place = notices->AnchoredPosition();
  const float next = Mathf::MoveTowards(place.y, NoticePlace(), kPace * Time::unscaledDeltaTime);
  if (next != place.y) notices->SetAnchoredPosition({place.x, next});

  // Clocks stand above what he fires, or they would lie over his hand.
  const auto above = static_cast<float>(hands.back()->transform->Children().size());
  const Vector2 clocks(-kEdge, kBottom + above * (kDisc + kGap));
  if (effects->AnchoredPosition() != clocks) effects->SetAnchoredPosition(clocks);

  // Where the card has no room beside the list, that waits.
  const auto entry = AnimatedEntryScreen::Instance();
  const float alpha = isFolded_ && entry && entry->IsShown() ? 0 : 1;
  found->SetAlpha(Mathf::MoveTowards(found->Alpha(), alpha, kFade * Time::unscaledDeltaTime));
}

void DisplayFitter::Fit() {
  // What stands below to the left, and to the right.
  const auto left = [](float hand) { return kEdge + kBody + hand + kGap; };
  const auto right = [](float hand) { return kEdge + hand + kGap; };
  isFolded_ = room_.x - left(kRow) - right(kPanel) < kTight;
  const float hand = isFolded_ ? kDisc : kRow;

  const float width = std::min(kCaption, room_.x - left(hand) - right(hand));
  const float aside = std::max(left(hand) + width / 2 - room_.x / 2, 0.f);
  for (RectTransform& caption : Alive(captions)) {
    caption.SetSize(Axis::Horizontal, width);
    caption.SetAnchoredPosition({aside, caption.AnchoredPosition().y});
  }
  if (const auto told = OverlayCaptionPanel::Instance()) told->FollowLayout();
  notices->SetSize(Axis::Horizontal, room_.x - 2 * left(hand));

  constexpr float kOpponent = 780, kCorner = 364;
  opponent->SetSize(Axis::Horizontal, std::min(kOpponent, room_.x - 2 * kCorner));
  card->SetAnchoredPosition({isFolded_ ? -kEdge : -390, card->AnchoredPosition().y});

  // The list of what is to be found ends above the weapons and a row of clocks.
  constexpr float kAbove = 228, kBelow = 3 * kDisc + 88, kEntry = 58;
  if (const auto status = LevelStatusHud::Instance()) {
    const int fits = static_cast<int>((room_.y - kAbove - kBelow) / kEntry);
    status->maxShownEntries = std::clamp(fits, 2, 10);
    status->ShowChildren();
  }
}

/// A high pile of panels would hide what the hand holds: they fold, and lie in a row if there is
/// room for one.
void DisplayFitter::FoldMany(const RectTransform& hand) const {
  constexpr int kMany = 3;
  const std::vector<Transform*> panels = hand.Children();
  const auto shown =
      std::ranges::count_if(panels, [](const auto* it) { return it->gameObject->activeSelf(); });
  if (const auto row = hand.GetComponent<HorizontalLayoutGroup>()) {
    const bool isRow = shown >= kMany && !isFolded_, stays = row->enabled() == isRow;
    constexpr float kFade = 7;  // a second; they change places unseen
    const auto group = hand.GetComponent<CanvasGroup>();
    group->SetAlpha(
        Mathf::MoveTowards(group->Alpha(), stays ? 1 : 0, kFade * Time::unscaledDeltaTime));
    if (!stays && group->Alpha() > 0) return;
    row->SetEnabled(isRow);
    hand.GetComponent<VerticalLayoutGroup>()->SetEnabled(!isRow);
  }
  for (const Transform* child : panels)
    if (const auto panel = child->GetComponent<WeaponHudPanel>())
      panel->SetFolded(isFolded_ || shown >= kMany);
}

/// From below: clear of the crosshair, and of whoever speaks.
float DisplayFitter::NoticePlace() const {
  constexpr float kHighest = 258, kStack = 280, kClose = 4;  // two or three notices
  const auto board = RunResultsPresenter::Instance();        // its keys stand where notices else do
  const float usual =
      board && board->IsShown() ? kEdge : std::clamp(room_.y / 2 - kStack, kEdge, kHighest);
  const auto panel = OverlayCaptionPanel::Instance();
  if (!panel || !panel->IsOverlayActive() || panel->PausesGame()) return usual;
  return std::max(usual, panel->Top() + kClose);
}

}  // namespace halvorn
