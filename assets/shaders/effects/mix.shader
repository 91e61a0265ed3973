// Lays an effect over the picture that it was made from, in part.
#include "picture.glsl"

uniform sampler2D overTexture;
uniform float amount = 1;

#pass
void main() {
  result = vec4(mix(OwnPixel(), texelFetch(overTexture, ivec2(gl_FragCoord.xy), 0).rgb, amount), 1);
}
