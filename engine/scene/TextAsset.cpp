#include "engine/scene/TextAsset.h"

#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"

namespace engine {

DESCRIBE(TextAsset)

static const bool kept = Resources::Keep<TextAsset>(
    "texts", "txt",
    [](Asset& asset, const std::string& text) { static_cast<TextAsset&>(asset).text = text; });

}  // namespace engine
