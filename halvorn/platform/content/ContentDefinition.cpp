/*
 * Answers what an offered thing is called, how it looks and where it sorts. Texts are looked up
 * under the asset's name, with a suffix for description and subtitle, and the fields serve as
 * fallbacks. The kind is a key into GameSettings, which supplies a sign when no texture lies at
 * the asset's own path. An icon is looked for once and then kept; ListIcons offers that as
 * separate jobs, so that it can be done before a page asks.
 */
#include "halvorn/platform/content/ContentDefinition.h"

#include "engine/base/Language.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/FirstSights.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/TextFormat.h"

namespace halvorn {

DESCRIBE(ContentDefinition,
         FIELDS(id, displayNameFallback, shortName, descriptionFallback, subtitleFallback, caption,
                kind, unlockPrice, excludedFromPools, unlockedByDefault, requiredDiscovery))

constexpr std::string_view kKinds = "Kinds", kEmptyKind = "Empty";

static std::string TranslateIfAny(const std::string& term, const std::string& fallback) {
  // A blank fallback means that there is no such text: the term isn't looked up, so a translation
  // alone never shows.
  if (TextFormat::IsBlank(fallback)) return {};
  return Localizer::Translate(term, ContentDefinition::kCategory, fallback);
}

const std::string& ContentDefinition::Id() {
  if (id.empty()) id = Name();
  return id;
}

std::string ContentDefinition::DisplayName() const {
  return Localizer::Translate(Name(), kCategory, displayNameFallback);
}

std::string ContentDefinition::ShortName() const {
  std::string name;
  // Only the translation is put in capitals; the fallback appears as it was written.
  return Localizer::TryTranslate(Name(), kCategory, name) ? ToUpper(name) : shortName;
}

std::string ContentDefinition::Description() const {
  return TranslateIfAny(Name() + kDescriptionSuffix, descriptionFallback);
}

std::string ContentDefinition::Subtitle() const {
  return TranslateIfAny(Name() + kSubtitleSuffix, subtitleFallback);
}

std::string ContentDefinition::KindLabel() const { return Localizer::Translate(kind, kKinds); }

Ref<Asset> ContentDefinition::KindValue() const {
  return GameSettings::Instance()->FindEntryValue(kind);
}

Ref<Asset> ContentDefinition::Icon() const {
  // An empty optional means not looked for yet. One that holds a null reference means looked for
  // and not found, so a missing texture isn't asked for again.
  if (!ownIcon_) {
    const auto picture = Resources::Load<Texture2D>(Path());
    ownIcon_ = picture ? Ref<Asset>(Sprite::Create(picture, {}, {0.5f, 0.5f})) : nullptr;
  }
  return *ownIcon_ ? *ownIcon_ : KindValue();
}

/// A page may show twenty new ones at once.
static void ListIcons(std::vector<std::function<void()>>& work) {
  for (const Ref<Object>& object : Resources::Loaded())
    if (auto* thing = dynamic_cast<ContentDefinition*>(object.Get()))
      work.emplace_back([thing = Ref<ContentDefinition>(thing)] {
        const Ref<Asset> icon = thing ? thing->Icon() : nullptr;
        if (const auto* sprite = dynamic_cast<const Sprite*>(icon.Get()); sprite && sprite->texture)
          Device::Get().Upload(*sprite->texture);
      });
}
AT_START(AlsoPrepare(&ListIcons));

Ref<Asset> ContentDefinition::KindEntry() const {
  const TuningEntry* entry = GameSettings::Instance()->FindEntry(kind);
  return entry ? entry->extra : Ref<Asset>();
}

bool ContentDefinition::HasKind() const { return kind == kEmptyKind; }

int ContentDefinition::Compare(const ContentDefinition* other) const {
  // Two for an empty hand each give 1, so Before is false both ways and a sort takes them as
  // equals.
  if (!other || HasKind()) return 1;
  if (other->HasKind()) return -1;
  return CompareWords(DisplayName(), other->DisplayName());
}

}  // namespace halvorn
