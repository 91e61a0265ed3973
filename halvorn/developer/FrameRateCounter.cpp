#include "halvorn/developer/FrameRateCounter.h"

#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"

namespace halvorn {

DESCRIBE(FrameRateCounter, FIELDS(interval, format))

void FrameRateCounter::Awake() { label_ = GetComponent<Label>(); }

void FrameRateCounter::Update() {
  ++frameCount_;
  elapsed_ += Time::deltaTime;
  if (elapsed_ <= interval) return;

  const int rate = Mathf::RoundToInt(static_cast<float>(frameCount_) / elapsed_);
  label_->text = format;
  if (const auto place = format.find("{}"); place != format.npos)
    label_->text.replace(place, 2, Text(rate));
  frameCount_ = 0;
  elapsed_ = 0;
}

}  // namespace halvorn
