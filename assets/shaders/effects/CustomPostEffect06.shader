// Red and blue slip to either side, most at the edges.
#include "answer.glsl"

uniform float across = 0.0021, up = 0.0021;

#pass
void main() {
  vec2 part = vec2(across, up) * UsualShare() * (0.4 + min(length(FromMiddle()), 1)) * weight * texture(mask, uv).r;
  vec3 color = OwnPixel();
  result = vec4(PictureAt(uv - part).r, color.g, PictureAt(uv + part).b, 1);
}
