// Light drawn out away from the sun.
#include "picture.glsl"

uniform vec4 sun = vec4(0.5, 0.5, 1.78, 0.75);  // place; width by height of the picture; reach
uniform vec4 threshold = vec4(0.87, 0.74, 0.65, 1), shaftColour = vec4(1);
uniform float radius = 0.003, strength = 1;
uniform sampler2D softTexture;

#ifdef FRAGMENT
vec4 Shining(float share) {
  float near = max(1 - length((uv - sun.xy) * vec2(1, 1 / sun.z)) / sun.w, 0);
  return vec4(LightAbove(threshold.rgb, 2) * near * share, 1);
}
vec3 Shafts() { return texture(softTexture, uv).rgb * shaftColour.rgb * strength; }
#endif

#pass what is far away
void main() { result = Shining(smoothstep(40, 90, DistanceAt(uv))); }
#pass what is bright
void main() { result = Shining(1); }

#pass away from the sun
void main() {
  vec2 way = (sun.xy - uv) * radius;
  vec3 sum = vec3(0);
  for (int i = 0; i < 6; ++i) sum += PictureAt(uv + way * i);
  result = vec4(sum / 6, 1);
}

#pass screen over the picture
void main() { result = vec4(Screen(OwnPixel(), Shafts()), 1); }
#pass add over the picture
void main() { result = vec4(OwnPixel() + Shafts(), 1); }
