/*
 * Shows one of the level's objectives, chosen by number, on a plate that grows to fit its words.
 * Each Update finds the objective, reduces it to a state, fades the line towards that state's
 * alpha and passes a present one on to Show, which writes the texts and lets Fit set the width.
 * When the objective is gone, the last words stay while the line fades out.
 */
#include "halvorn/hud/panels/ObjectiveLine.h"

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/level/LevelManager.h"

namespace halvorn {

DESCRIBE(ObjectiveLine, FIELDS(number, group, disc, title, progress, description, sign, isHeard))

constexpr float kFailedAlpha = 0.45f;

ObjectiveLine::State ObjectiveLine::StateOf(const RunModifier* objective) {
  if (!objective) return State::None;
  // Failure is tested first, so an objective marked both failed and completed counts as failed.
  if (objective->failed) return State::Failed;
  return objective->completed ? State::Met : State::Pending;
}

/// After what he did: a half sun that has healed him would sound as if it refused to.
static void SoundFailed() {
  constexpr float kAfter = 0.6f;  // seconds
  if (const auto sounds = SoundLibrary::Instance())
    SoundEventManager::PostEventDelayed(sounds->objectCueB, kAfter);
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
  group->FadeTowards(alpha, kPace * Time::unscaledDeltaTime);
  if (objective) Show(*objective, state);
  // Show must see the old state_, from which it knows that the line is just appearing, so the new
  // one is stored only now. A sound needs a step from Pending; an objective already met when it
  // first appears is silent.
  const State before = std::exchange(state_, state);
  if (state == before || !isHeard || before != State::Pending || !LevelManager::CanAct()) return;
  if (state == State::Met) SoundLibrary::PlayStageDone({});
  if (state == State::Failed) SoundFailed();
}

void ObjectiveLine::Show(const RunModifier& objective, State state) {
  title->text = objective.title;
  if (description) description->text = objective.description;
  progress->text = objective.ProgressText();
  disc->gameObject->SetActive(state == State::Met);
  if (state_ == State::None) {
    words_ = 0;  // those of the last level say nothing about these
    sign->sprite = objective.Sign();
    sign->gameObject->SetActive(bool(sign->sprite));
  }
  Fit();
}

/// Its plate is as wide as the words need.
void ObjectiveLine::Fit() {
  constexpr float kBetween = 16;  // canvas units
  constexpr float kPace = 300;    // canvas units a second
  const auto plate = RectTransform::Of(*this);
  if (edges_ == 0) edges_ = plate->Width() - RectTransform::Of(*title)->Width();
  const float counted = progress->text.empty() ? 0 : kBetween + progress->PreferredSize().x;
  const float ofSign = sign->sprite ? RectTransform::Of(*sign)->Width() : 0;
  RectTransform::Of(*progress)->SetAnchoredPosition(RectTransform::Of(*title)->AnchoredPosition() -
                                                    Vector2(ofSign, 0));
  const float words = title->PreferredSize().x + counted + ofSign;
  // From 0 the width jumps straight to its goal; after that it glides.
  words_ = words_ == 0 ? words : Mathf::MoveTowards(words_, words, kPace * Time::unscaledDeltaTime);
  plate->SetSize(Axis::Horizontal, edges_ + words_);
  // With a title of 200, a sign of 24 and a count of 40, words is 280. Growing from 224, the count
  // appears at 264, after about 0.13 seconds.
  const bool hasRoom = words_ >= words - kBetween;  // else what is counted would lie over its name
  progress->maxVisibleCharacters = hasRoom ? Label::kWholeText : 0;
}

}  // namespace halvorn
