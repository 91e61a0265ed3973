/*
 * Shows the average frame rate over an interval on a label, and can force a low rate while a key
 * is held. Both behaviours work through the global QualitySettings.
 */
#include "halvorn/developer/FrameRateCounter.h"

#include <utility>

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"

namespace halvorn {

DESCRIBE(FrameRateCounter, FIELDS(interval, realTime, targetFrameRate, format), NEEDS(Label))
DESCRIBE(SlowFrameRateKey, FIELDS(slowFrameRate))

void FrameRateCounter::Awake() {
  label_ = GetComponent<Label>();
  if (targetFrameRate > 0) QualitySettings::targetFrameRate = targetFrameRate;
}

void FrameRateCounter::Update() {
  ++frameCount_;
  elapsed_ += realTime ? Time::unscaledDeltaTime : Time::deltaTime;
  if (elapsed_ <= interval) return;

  // An average: 61 frames in 1.02 seconds give 59.8, shown as 60.
  const int rate = Mathf::RoundToInt(static_cast<float>(frameCount_) / elapsed_);
  label_->text = format;
  if (const auto place = format.find("{}"); place != format.npos)
    label_->text.replace(place, 2, Text(rate));
  frameCount_ = 0;
  elapsed_ = 0;
}

void SlowFrameRateKey::Update() { SetSlow(Input::GetKey(KeyCode::Space)); }

void SlowFrameRateKey::SetSlow(bool slow) {
  // Acts only on a change. Without this, the second frame of holding the key would save the slow
  // settings as those to restore.
  if (slow == std::exchange(slow_, slow)) return;
  if (slow) {
    savedFrameRate_ = QualitySettings::targetFrameRate;
    savedVSyncCount_ = QualitySettings::vSyncCount;
  }
  QualitySettings::targetFrameRate = slow ? slowFrameRate : savedFrameRate_;
  QualitySettings::vSyncCount = slow ? 0 : savedVSyncCount_;
}

}  // namespace halvorn
