#include "halvorn/hud/panels/ObjectiveLine.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(ObjectiveLine, FIELDS(number, group, disc, title, progress, description, isHeard))

constexpr float kFailedAlpha = 0.45f;

ObjectiveLine::State ObjectiveLine::StateOf(const RunModifier* objective) {
  if (!objective) return State::None;
  if (objective->failed) return State::Failed;
  return objective->completed ? State::Met : State::Pending;
}

void ObjectiveLine::Update() {
  const auto level = LevelManager::Instance();
  const auto choice = level ? level->levelChoice : nullptr;
  const bool isThere = choice && level->timeRunning && !level->IsLevelOver() && number >= 0 &&
                       number < static_cast<int>(choice->modifiers.size());
  const RunModifier* objective = isThere ? &choice->modifiers[number] : nullptr;
  const State state = StateOf(objective);
  constexpr float kPace = 4;  // a second
  const float alpha = state == State::None ? 0 : state == State::Failed ? kFailedAlpha : 1;
  group->SetAlpha(Mathf::MoveTowards(group->Alpha(), alpha, kPace * Time::unscaledDeltaTime));
  if (objective) {
    const bool hasNews = HasNews(objective->ProgressText());
    const bool isSilent = state == State::Pending && progress->text.empty();  // an empty ring
    wholeness_ = Mathf::MoveTowards(wholeness_, hasNews || isSilent ? 1 : 0,
                                    kPace * Time::unscaledDeltaTime);
    Fit();
  }
  if (state == state_ && (!objective || objective->title == shown_)) return;

  const State before = std::exchange(state_, state);
  newsEnd_ = Time::time + (before == State::None ? 2 : 1) * kNewsTime;  // at first there are three
  if (objective) Show(*objective, state);
  if (!isHeard || before != State::Pending || !LevelManager::CanAct()) return;
  if (state == State::Met) SoundLibrary::PlayStageDone({});
  if (state == State::Failed) SoundLibrary::PlayDenied();
}

void ObjectiveLine::Show(const RunModifier& objective, State state) {
  shown_ = objective.title;
  title->text = objective.title;
  if (description) description->text = objective.description;
  disc->gameObject->SetActive(state == State::Met);
}

/// A clock goes on each second, which is none.
bool ObjectiveLine::HasNews(const std::string& told) {
  constexpr float kClock = 1.5f;  // seconds
  if (progress->text != told) {
    progress->text = told;
    if (Time::time > std::exchange(told_, Time::time) + kClock) newsEnd_ = Time::time + kNewsTime;
  }
  return Time::time < newsEnd_;
}

/// Its plate is as wide as the words need.
void ObjectiveLine::Fit() {
  constexpr float kBetween = 16, kShown = 0.6f;  // canvas units; of the way
  constexpr float kPace = 300;                   // canvas units a second
  const auto plate = RectTransform::Of(*this);
  if (edges_ == 0) edges_ = plate->Width() - RectTransform::Of(*title)->Width();
  const float counted = progress->text.empty() ? 0 : progress->PreferredSize().x;
  const float between = progress->text.empty() ? 0 : kBetween;
  const float whole = title->PreferredSize().x + between + counted;
  const float least = progress->text.empty() ? plate->Height() - edges_ : counted;
  least_ = Mathf::MoveTowards(least_, least, kPace * Time::unscaledDeltaTime);
  plate->SetSize(Axis::Horizontal, edges_ + Mathf::Lerp(least_, whole, wholeness_));
  title->color.a = Mathf::InverseLerp(kShown, 1, wholeness_);
}

}  // namespace halvorn
