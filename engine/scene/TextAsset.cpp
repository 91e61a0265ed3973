/*
 * Describes TextAsset and gives Resources the function that fills in its text.
 */
#include "engine/scene/TextAsset.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(TextAsset)

AT_START(Resources::Keep<TextAsset>("texts", "txt", [](Asset& asset, const std::string& text) {
  static_cast<TextAsset&>(asset).text = text;
}));

}  // namespace engine
