/*
 * Words an objective from what was picked for it. The cases are tried in order and the first that
 * fits returns, so time limits come before picked things, and a bare count is used only when
 * nothing more specific applies.
 */
#include "halvorn/run/objectives/ObjectiveTexts.h"

#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

void ObjectiveTexts::Write(RunModifier& objective, const ContentRoller& choice) {
  const RunModifierDefinition& definition = *objective.definition;
  const auto fill = [&](const auto&... parts) {
    objective.title = definition.TitleFor(parts...);
    objective.description = definition.DescriptionFor(parts...);
  };
  if (dynamic_cast<const TimeLimitDefinition*>(&definition))
    return fill(TextFormat::FormatMinutesSeconds(choice.timeLimit));
  if (!objective.pickedEntry.IsEmpty())
    return fill(objective.pickedEntry.source->GetLocalizedName());
  if (objective.pickedItem) return fill(objective.pickedItem->DisplayName());
  // The texts get name, count and weapon in this order; without a weapon the third is empty, so
  // the places keep their numbers.
  if (const auto* actors = dynamic_cast<const ActorTypeDefinition*>(&definition))
    return fill(objective.pickedActorType.Name(), objective.targetCount,
                actors->weapon ? actors->weapon->DisplayName() : "");
  if (objective.targetCount > 0) return fill(objective.targetCount);
  objective.title = definition.Title();
  objective.description = definition.Description();
}

}  // namespace halvorn
