#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Base of what a run can offer: weapons, gadgets, pieces of a level. Its texts are written in the
/// base language and translated under the asset's name.
class ContentDefinition : public Asset {
 public:
  static constexpr std::string_view kCategory = "Content";  ///< of its texts
  static constexpr const char* kDescriptionSuffix = " description";
  static constexpr const char* kSubtitleSuffix = " subtitle";

  std::string id;  ///< what saved games call it; the asset's name when empty
  std::string displayNameFallback;
  std::string shortName;  ///< for the weapon panel, in the base language
  std::string descriptionFallback;
  std::string subtitleFallback;
  Ref<Asset> caption;  ///< tells of it when the player meets it for the first time
  std::string kind;    ///< has a sign in GameSettings::tuningEntries

  // Levels offer only what is the player's own.
  int unlockPrice = 0;             ///< coins for which the shop makes it his own
  bool unlockedByDefault = false;  ///< it is from the start
  std::string requiredDiscovery;   ///< a deed that earns it; not for sale before. None for most
  bool excludedFromPools = false;  ///< no level offers it and no collection shows it

  const std::string& Id();
  std::string DisplayName() const;
  std::string Description() const;
  std::string Subtitle() const;
  virtual std::string KindLabel() const;

  virtual float StartingAmmo() const { return 0; }  ///< and the most it can have; also of charges
  virtual Ref<Asset> KindValue() const;             ///< the icon of its kind
  virtual Ref<Asset> KindEntry() const;             ///< what else belongs to its kind
  bool HasKind() const;                             ///< it is the one that stands for an empty hand
  virtual bool ShowsAmmo() const { return false; }
  virtual bool IsConsumable() const { return false; }  ///< is gone when its ammunition is used up

  virtual bool ExtraFlag() const { return false; }
  virtual std::string InfoText() const { return {}; }
  virtual float ExtraValue() const { return 0; }
  /// Above 0 when it comes after the other one: by name, those for an empty hand last. Two of these
  /// both come after each other; sort with Before.
  virtual int Compare(const ContentDefinition* other) const;
  virtual std::string FallbackName() const { return displayNameFallback; }
  virtual std::string Label() const { return DisplayName(); }
  std::string ShortName() const;
  virtual std::string SubtitleText() const { return Subtitle(); }

  /// The texture beside it under its name, or the sign of its kind. May be none.
  Ref<Asset> Icon() const;

  static bool Before(const ContentDefinition& a, const ContentDefinition& b) {
    return a.Compare(&b) < 0;
  }

 private:
  mutable std::optional<Ref<Asset>> ownIcon_;  ///< once it was looked for

  TYPE(ContentDefinition, Asset)
};

}  // namespace halvorn
