/*
 * Spawns a square field of prefab copies and shows how long the motion kit took for its last fixed
 * step and frame. Both buttons change the side length and then rebuild the whole field through
 * Respawn, while Update rewrites the text each frame from static timings in MotionKitManager.
 */
#include "halvorn/developer/motion/KitBenchmark.h"

#include <algorithm>

#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "engine/ui/Selectable.h"
#include "halvorn/animation/kit/KitDebugDraw.h"
#include "halvorn/animation/kit/MotionKit.h"
#include "halvorn/platform/texts/Localizer.h"

namespace halvorn {

DESCRIBE(KitBenchmark, FIELDS(increaseButton, decreaseButton, statsText, prefab, spacing, count),
         CALLS(Increase, Decrease), MUST_HAVE(statsText))

void KitBenchmark::Start() {
  if (increaseButton) increaseButton->onClick.AddListener(Bind<&KitBenchmark::Increase>(this));
  if (decreaseButton) decreaseButton->onClick.AddListener(Bind<&KitBenchmark::Decrease>(this));
  Respawn();
}

void KitBenchmark::Increase() {
  ++count;
  Respawn();
}

void KitBenchmark::Decrease() {
  count = std::max(count - 1, 0);
  Respawn();
}

void KitBenchmark::Respawn() {
  // count is one side: 10 makes 100 bodies.
  total_ = count * count;
  // The old copies go first, or each rebuild would add to them. This clears the object's children,
  // so keep nothing else beneath it.
  KitDebugDraw::DestroyChildren(gameObject);
  for (int i = 0; i < count; ++i)
    for (int j = 0; j < count; ++j) {
      const Vector3 place(spacing.x * static_cast<float>(i), spacing.y,
                          spacing.z * static_cast<float>(j));
      Instantiate(prefab, transform->TransformPoint(place), transform->Rotation(), transform);
    }
}

void KitBenchmark::Update() {
  if (!statsText) return;
  const auto line = [](std::string_view word, float milliseconds) {
    // Rounds to hundredths: 1.236 becomes 123.6, then 124, then 1.24.
    return Text('\n', Localizer::Translate(word, "Motion"), ' ',
                Mathf::Round(milliseconds * 100) / 100, " ms");
  };
  statsText->text = Text(total_, ' ', Localizer::Translate("bodies", "Motion")) +
                    line("fixed step", MotionKitManager::lastFixedMilliseconds) +
                    line("frame", MotionKitManager::lastUpdateMilliseconds);
}

}  // namespace halvorn
