#include "halvorn/hud/DisplayFitter.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "halvorn/hud/captions/CaptionPanel.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/map/AnimatedEntryScreen.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/menus/pages/PageScaler.h"
#include "halvorn/menus/results/RunResultsPresenter.h"

namespace halvorn {

DESCRIBE(DisplayFitter,
         FIELDS(hands, wishes, effects, card, body, captions, notices, signs, opponent, found))

constexpr float kEdge = 48;  // canvas units

/// Weapons grow with the picture, and texts with what the player has chosen: 1 where both are as
/// the display is meant, less where it is larger.
static float PartOf(Vector2 room) { return std::min(room.x / 1920, room.y / 1080); }

void DisplayFitter::Start() {
  bodyPlace_ = body->AnchoredPosition();
  LateUpdate();
}

static bool IsAtBoard() {
  const auto board = RunResultsPresenter::Instance();
  return board && board->IsShown();
}

void DisplayFitter::LateUpdate() {
  const Vector2 room = RectTransform::Of(*this)->Size();
  // Who speaks as it closes does so to the end, or his words would leap into other lines.
  const auto told = OverlayCaptionPanel::Instance();
  const bool isAtBoard = IsAtBoard() || (isAtBoard_ && told && told->IsOverlayActive());
  const bool isSame = room == room_ && isAtBoard == isAtBoard_;
  room_ = room;
  isAtBoard_ = isAtBoard;
  if (!isSame) Fit();
  FitBody();
  FitKeys();
  for (const RectTransform& hand : Alive(hands)) FoldPanels(hand);

  constexpr float kPace = 700, kFade = 5;  // a second
  const Vector2 place = notices->AnchoredPosition();
  const float next = Mathf::MoveTowards(place.y, NoticePlace(), kPace * Time::unscaledDeltaTime);
  if (next != place.y) notices->SetAnchoredPosition({place.x, next});

  PlaceSigns();
  KeepBelowCrosshair();

  // The card of the level has its place first.
  const auto entry = AnimatedEntryScreen::Instance();
  const float alpha = entry && entry->IsShown() ? 0 : 1;
  found->FadeTowards(alpha, kFade * Time::unscaledDeltaTime);
}

/// Each where it may stand: in a fight or before the board, where the game waits, over a page.
void DisplayFitter::FitCaptions() {
  constexpr float kBetweenHands = 480, kReadable = 400;
  constexpr float kCaption = 900, kBeside = 600;  // over a page, and what stands beside it there
  constexpr float kTwoLines = 121;
  for (const Ref<RectTransform>& caption : captions)
    caption->SetSize(Axis::Horizontal, std::min(kCaption, room_.x - kBeside));
  // Below the board's keys and what is said of the ride, which don't grow with the display, there
  // is room for two lines.
  constexpr float kBelowRide = 181, kBelow = 20, kBesideBoard = 320;
  captions.front()->SetSize(Axis::Horizontal,
                            isAtBoard_ ? std::min(kCaption, room_.x - kBesideBoard)
                                       : std::max(kBetweenHands * PartOf(room_), kReadable));
  const float below = isAtBoard_ ? kBelowRide * PartOf(room_) - kTwoLines : kBelow;
  captions.front()->SetAnchoredPosition({0, std::clamp(below, 0.f, kBelow)});
  // Over a page there is only the strip above its disc, which grows less than the display, too.
  constexpr float kDisc = 856, kUsual = 28;
  const float strip = room_.y - kDisc * std::min(PartOf(room_) * PageScaler::kMostScale, 1.f);
  const float part = std::min(strip / kTwoLines, 1.f);
  RectTransform& above = *captions.back();
  above.SetLocalScale(Vector3::One * part);
  above.SetSize(Axis::Horizontal, std::min(kCaption, (room_.x - kBeside) / part));
  above.SetAnchoredPosition(
      {above.AnchoredPosition().x, -std::clamp(strip - kTwoLines * part, 0.f, kUsual)});
  if (const auto told = OverlayCaptionPanel::Instance()) told->FollowLayout();
}

void DisplayFitter::Fit() {
  if (!captions.empty()) FitCaptions();
  // In a large display, what he holds and what he is to do leave room for what is said.
  constexpr float kRoom = 1480, kCard = 1.13f;
  const Vector3 part = Vector3::One * std::min(room_.x / kRoom, 1.f);
  for (RectTransform& hand : Alive(hands)) hand.SetLocalScale(part);
  wishes->SetLocalScale(part);
  card->SetLocalScale(Vector3::One * std::min(PartOf(room_) * kCard, 1.f));

  // Below those wishes two plates stand on each other, or else beside each other.
  constexpr float kColumn = 812, kShort = 104, kLong = 328;
  const bool isColumn = room_.y >= kColumn;
  effects->GetComponent<VerticalLayoutGroup>()->SetEnabled(isColumn);
  effects->GetComponent<HorizontalLayoutGroup>()->SetEnabled(!isColumn);
  effects->SetSize(Axis::Horizontal, isColumn ? kShort : kLong);
  effects->SetSize(Axis::Vertical, isColumn ? kLong : kShort);

  constexpr float kClocks = 160;
  notices->SetSize(Axis::Horizontal, room_.x - 2 * kClocks);

  constexpr float kOpponent = 780, kCorner = 364;
  opponent->SetSize(Axis::Horizontal, std::min(kOpponent, room_.x - 2 * kCorner));

  // Names of what is to be found never reach down to the middle.
  constexpr float kAbove = 244, kEntry = 58, kUpper = 0.42f;
  if (const auto status = LevelStatusHud::Instance())
    status->maxNamedEntries = std::max(static_cast<int>((room_.y * kUpper - kAbove) / kEntry), 1);
}

void DisplayFitter::FitBody() {
  constexpr float kPace = 2;  // a second
  const float whole = isAtBoard_ ? std::min(PartOf(room_), 1.f) : 1;
  const float now = body->LocalScale().x;
  const float next = Mathf::MoveTowards(now, whole, kPace * Time::unscaledDeltaTime);
  if (next == now) return;
  body->SetLocalScale(Vector3::One * next);
  body->SetAnchoredPosition(bodyPlace_ * next);
}

/// Those that somebody speaks of stay between the names of his hands' buttons, however long theirs
/// are.
void DisplayFitter::FitKeys() const {
  const auto told = OverlayCaptionPanel::Instance();
  if (!told || !told->captionPanel || captions.empty()) return;
  RectTransform& keys = *RectTransform::Of(*told->captionPanel);
  const float room = told->PausesGame() ? room_.x : captions.front()->Width();
  keys.SetLocalScale(Vector3::One * std::min(room / keys.Width(), 1.f));
}

/// A plate tells its name and its words while they are of use, and where it has the corner for
/// itself; else it would lie over what the hands hold, or below what somebody says.
void DisplayFitter::FoldPanels(const RectTransform& hand) const {
  const float reach = std::abs(hand.AnchoredPosition().x) + hand.Width() * hand.LocalScale().x;
  const auto told = OverlayCaptionPanel::Instance();
  const bool isCovered = told && told->IsOverlayActive() && !told->PausesGame() &&
                         reach > (room_.x - told->Width()) / 2;
  const std::vector<Transform*>& panels = hand.Children();
  const auto shown =
      std::ranges::count_if(panels, [](const auto* it) { return it->gameObject->activeSelf(); });
  for (const Transform* child : panels)
    if (const auto panel = child->GetComponent<WeaponHudPanel>())
      panel->SetFolded(shown > 1 || isCovered || !panel->HasNews());
}

/// From there on the crosshair has its place.
static float HighestBelowCrosshair(Vector2 room) {
  constexpr float kFree = 24;  // canvas units
  return room.y / 2 - kFree;
}

/// Over two lines, where there is room for them.
void DisplayFitter::PlaceSigns() const {
  constexpr float kTwoLines = 144;
  const float lowest = std::min(notices->AnchoredPosition().y + kTwoLines,
                                HighestBelowCrosshair(room_) - signs->Height());
  signs->SetAnchoredPosition({0, lowest});
}

/// Of notices that would pile up to there, with what his button does here, the oldest go. So they
/// do below a terminal's signs.
void DisplayFitter::KeepBelowCrosshair() const {
  constexpr float kSpacing = 12;  // canvas units
  const bool hasSigns = !signs->Children().empty();
  const float top = hasSigns ? signs->AnchoredPosition().y : HighestBelowCrosshair(room_);
  float room = top - notices->AnchoredPosition().y;
  const std::vector<Transform*> all = notices->Children();
  for (const bool isNotice : {false, true})
    for (auto newest = all.rbegin(); newest != all.rend(); ++newest) {
      const auto notice = (*newest)->GetComponent<FadingNotice>();
      if (!(*newest)->gameObject->activeSelf() || bool(notice) != isNotice) continue;
      room -= RectTransform::Of(*newest)->Height();
      if (isNotice && room < 0 && !notice->IsLeaving()) notice->Leave();
      room -= kSpacing;
    }
}

/// From below: clear of the crosshair, of whoever speaks, and of the names of his hands' buttons.
float DisplayFitter::NoticePlace() const {
  // Two or three notices, or one above what a button does here.
  constexpr float kLowest = 176, kHighest = 258, kStack = 280, kClose = 4;
  // The board's keys stand where notices else do.
  const float usual = isAtBoard_ ? kEdge : std::clamp(room_.y / 2 - kStack, kLowest, kHighest);
  const auto panel = OverlayCaptionPanel::Instance();
  if (!panel || !panel->IsOverlayActive() || panel->PausesGame()) return usual;
  return std::max(usual, panel->Top() + kClose);
}

}  // namespace halvorn
