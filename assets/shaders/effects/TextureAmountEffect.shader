// A texture in place of the picture, where it isn't clear.
#include "picture.glsl"

uniform sampler2D overTexture;

#pass
void main() {
  vec4 over = texture(overTexture, uv);
  result = vec4(mix(OwnPixel(), over.rgb, over.a), 1);
}
