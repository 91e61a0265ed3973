/*
 * Turns an objective's definition into the texts and the reward that one level shows. RunModifier
 * asks the definition through its virtual methods, so derived kinds can word and price themselves.
 */
#include "halvorn/run/RunModifier.h"

#include "engine/scene/Describe.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/ContentRoller.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(RunModifierDefinition,
         FIELDS(rewardMultiplier, weight, minimumLevel, repeatable, completeAtLevelEnd, titleText,
                descriptionText, excludedDefinitions))

constexpr std::string_view kObjectives = "Objectives", kDescription = " description";

std::string RunModifierDefinition::Title() const {
  return titleText.empty() ? "" : Localizer::Translate(Name(), kObjectives, titleText);
}

// The suffix gives the description a key of its own, as title and description share one table.
std::string RunModifierDefinition::Description() const {
  if (descriptionText.empty()) return {};
  return Localizer::Translate(Text(Name(), kDescription), kObjectives, descriptionText);
}

// The definition must not be null. A base reward of 20 with a multiplier of 1.5 is kept as 30;
// fractions stay until EarnedReward cuts them off.
RunModifier::RunModifier(const ContentRoller& choice, Ref<RunModifierDefinition> definition)
    : definition(definition),
      title(definition->Title()),
      description(definition->Description()),
      reward(choice.BaseReward() * definition->Multiplier()) {}

}  // namespace halvorn
