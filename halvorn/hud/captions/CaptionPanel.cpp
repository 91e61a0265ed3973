/*
 * Builds a caption from text labels and key glyphs, and pulses the glyphs until it is hidden. Show
 * replaces whatever stood there; Hide, or the tracker's report of the awaited key, removes it.
 * Hiding it temporarily touches only the alpha, so the elements survive until Restore.
 */
#include "halvorn/hud/captions/CaptionPanel.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/util/objects/HierarchyUtility.h"

namespace halvorn {

DESCRIBE(CaptionPanel, FIELDS(canvasGroup, textPrefab, keyPrefab, target, beatDelay))

void CaptionPanel::Start() {
  // RestorePosition returns here, so it has to be read before SnapToTarget first moves the panel.
  homePosition_ = RectTransform::Of(*this)->AnchoredPosition();
  FirstEncounterTracker::KeySeen.AddListener(Bind<&CaptionPanel::OnKeySeen>(this));
}

/// He has done it.
void CaptionPanel::OnKeySeen(const std::string& key) {
  if (!waitKey_.empty() && key == waitKey_) Hide();
}

void CaptionPanel::ClearElements() {
  for (const Ref<GameObject>& element : elements_) HierarchyUtility::DestroyUnseen(element);
  elements_.clear();
  keys_.clear();
  words_.clear();
  waitKey_.clear();
}

void CaptionPanel::Show(const CaptionLine& line) {
  ClearElements();
  canvasGroup->SetAlpha(1);
  isWanted_ = true;
  waitKey_ = line.waitKey;
  shownTime_ = 0;
  for (const CaptionPrompt& prompt : line.prompts) {
    if (prompt.isBinding) {
      keys_.push_back(Instantiate(keyPrefab, transform));
      keys_.back()->SetAction(prompt.value);
      elements_.push_back(keys_.back()->gameObject);
    } else {
      const auto text = Instantiate(textPrefab, transform);
      text->text = prompt.GetText();
      elements_.push_back(text->gameObject);
      // The prompt is kept with its label so that Translate can fetch the text again.
      words_.push_back({text, prompt});
    }
  }
}

void CaptionPanel::Translate() {
  for (const Word& word : words_)
    if (word.label) word.label->text = word.prompt.GetText();
}

void CaptionPanel::Hide() {
  ClearElements();
  isWanted_ = false;
  canvasGroup->SetAlpha(0);
}

void CaptionPanel::Update() {
  // The time shown stands still while the caption is hidden temporarily.
  if (canvasGroup->Alpha() == 0) return;
  shownTime_ += Time::unscaledDeltaTime;
  const float late = shownTime_ - beatDelay;
  // The absolute sine peaks about once a second (pi / 3), after beatDelay has passed.
  const float beat = late > 0 ? std::abs(std::sin(late * 3)) : 0;
  for (BindingGlyph& key : Alive(keys_)) {
    // Long names keep off the word beside them.
    const float scale = 1 + beat * std::min(0.12f, 10 / RectTransform::Of(key)->Size().x);
    // A key 200 units wide grows by at most 10 / 200 = 0.05; below about 83 units the limit of
    // 0.12 applies.
    key.transform->SetLocalScale({scale, scale, 1});
    // What can't be pressed on this controller isn't shown.
    const auto binding = InputManager::FindActionElementMapForActiveController(key.actionName);
    key.gameObject->SetActive(bool(binding));
  }
}

void CaptionPanel::HideTemporarily() { canvasGroup->SetAlpha(0); }
// Gives 0 if Hide has been called meanwhile, so an ended caption doesn't come back.
void CaptionPanel::Restore() { canvasGroup->SetAlpha(isWanted_); }

void CaptionPanel::SnapToTarget() {
  // Without a target the panel thus ends at its home position.
  RestorePosition();
  if (target) transform->SetPosition(target->Position());
}
void CaptionPanel::RestorePosition() {
  RectTransform::Of(*this)->SetAnchoredPosition(homePosition_);
}

}  // namespace halvorn
