/*
 * Names the parts of a reward's view for the engine; choosing, placing, showing and hiding leave
 * the view as it is.
 */
#include "halvorn/run/RewardItemView.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Graphic.h"
#include "halvorn/run/ContentRoller.h"

namespace halvorn {

DESCRIBE(RewardItemView, FIELDS(icon, halo, badge, outlines))

void RewardItemView::ApplyChoice() {}
void RewardItemView::Place(int, float, float) {}
void RewardItemView::PlayShow() {}
void RewardItemView::PlayHide() {}
void RewardItemView::Update() {}
void RewardItemView::OnDestroy() {}

}  // namespace halvorn
