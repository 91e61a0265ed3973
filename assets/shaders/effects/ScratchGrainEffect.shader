// Grain and scratches. A place is an offset and how often its texture fits on the picture.
#include "picture.glsl"

uniform sampler2D grainTexture, scratchTexture;
uniform vec4 grainPlace = vec4(0, 0, 8, 8), scratchPlace = vec4(0, 0, 1, 1), strength = vec4(0.1);
uniform float coloured = 0;

#pass
void main() {
  vec2 at = uv * grainPlace.zw + grainPlace.xy;
  vec3 grain = texture(grainTexture, at).rrr;
  if (coloured == 1)
    grain = vec3(grain.r, texture(grainTexture, at + 0.37).r, texture(grainTexture, at + 0.71).r);
  float scratch = texture(scratchTexture, uv * scratchPlace.zw + scratchPlace.xy).a;
  result = vec4(OwnPixel() + (grain - 0.5) * strength.x + scratch * strength.y * 2, 1);
}
