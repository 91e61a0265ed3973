#include "halvorn/player/eye/DamageDirectionHud.h"

#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(DamageDirectionHud, FIELDS(flashTexture, splatTexture, arrowTexture))

}  // namespace halvorn
