/*
 * Tells the engine how the content of a level is read and written, and turns its keys into the
 * text that is shown. Reading an entry finds its prefab and builds the entry anew from it, so what
 * is copied from the prefab is not stored in the data. Title and description go through the
 * Localizer, unless the definition marks its text as literal.
 */
#include "halvorn/run/choice/RewardDefinition.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {

// Both are written as the name of the prefab that they are made from.
template <class Entry, class Source>
void ReadEntry(JsonReader& reader, const Json& from, Entry& entry) {
  Ref<Source> source;
  reader.Read(from, source);
  // Goes through the constructor, which copies the other fields from the prefab; setting the
  // source alone would leave them empty or out of date.
  entry = Entry(source);
}
template <class Entry, class Source>
Json WriteEntry(const Entry& entry) {
  return ToJson(KindOf<Ref<Source>>(), &entry.source);
}
AT_START(SpellAs<ContentEntry, &ReadEntry<ContentEntry, WorldItem>,
                 &WriteEntry<ContentEntry, WorldItem>>());
AT_START(SpellAs<ActorTypeEntry, &ReadEntry<ActorTypeEntry, ModuleIdentity>,
                 &WriteEntry<ActorTypeEntry, ModuleIdentity>>());

DESCRIBE(RewardDefinition,
         FIELDS(titleKey, textIsLiteral, descriptionFallback, colour, musicEvent, firstEncounterSet,
                skipSealing, noAlarm, layoutKinds, actorTypes, mainEntry, fixedEntries,
                requiredEntries, optionalEntries, leadPool, leadPoolFloorFive, spawnScale,
                itemPickScale, weaponPickScale, entryBonusScale, deviceRate, timeScale,
                sealingScale, excludedModuleTags, paletteKey, palette),
         MUST_HAVE(descriptionFallback))

constexpr std::string_view kLevels = "Levels", kDescription = " description";

static std::string DescriptionOf(const std::string& key, std::string_view category,
                                 const std::string& fallback) {
  // Without a fallback there is no description, and the Localizer isn't asked. The key is the
  // title's with a suffix: "Mine" is looked up as "Mine description".
  return fallback.empty() ? "" : Localizer::Translate(Text(key, kDescription), category, fallback);
}

ContentEntry::ContentEntry(Ref<WorldItem> from) : source(from) {
  // Without an item the defaults stay: kind 14 and an empty nameKey, by which IsEmpty knows it.
  if (!from) return;
  nameKey = from->nameKey;
  icon = from->icon;
  kind = from->kind;
}

bool ContentEntry::IsMainThing() const {
  return kind == WorldItemKind::Objective || kind == WorldItemKind::Machine;
}

ActorTypeEntry::ActorTypeEntry(Ref<ModuleIdentity> from) : source(from) {
  if (from) bodyKey = from->BodyEntry();
}

std::string ActorTypeEntry::Name() const { return source ? source->GetDisplayName() : ""; }

std::string RewardDefinition::SceneName() const { return Resources::NameOf(*this); }

std::string RewardDefinition::Title() const {
  return textIsLiteral ? titleKey : Localizer::Translate(titleKey, kLevels);
}

std::string RewardDefinition::Description() const {
  return textIsLiteral ? descriptionFallback
                       : DescriptionOf(titleKey, kLevels, descriptionFallback);
}

}  // namespace halvorn
