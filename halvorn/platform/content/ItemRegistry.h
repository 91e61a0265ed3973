#pragma once

#include <vector>

#include "halvorn/core/SingletonAsset.h"

namespace halvorn {

class ContentCatalog;

/// Lists what the game has to offer; `assets/settings/ItemRegistry.asset`.
class ItemRegistry : public SingletonAsset<ItemRegistry> {
 public:
  std::vector<Ref<ContentCatalog>> characters;
  std::vector<Ref<ContentCatalog>> extraCharacters;  ///< for developers, with allContentPooled

  TYPE(ItemRegistry, SingletonAsset<ItemRegistry>)
};

}  // namespace halvorn
