// A glow around bright things, built from ever smaller pictures.
#include "effect.glsl"

uniform float threshold = 0.9;
uniform vec4 glowColor = vec4(1);
uniform sampler2D ownTexture;
uniform vec4 ownTextureTexel;

vec3 Look(vec2 pixels) { return texture(mainTexture, uv + pixels * mainTextureTexel.xy).rgb; }

// What lies around, the middle weighing most.
vec3 Around(float reach) {
  vec3 sum = vec3(0);
  for (int y = -1; y <= 1; ++y)
    for (int x = -1; x <= 1; ++x) sum += Look(vec2(x, y) * reach) * ((2 - abs(x)) * (2 - abs(y)));
  return sum / 16;
}

#pass what is bright
void main() {
  vec3 light = (Look(vec2(-1, -1)) + Look(vec2(1, -1)) + Look(vec2(-1, 1)) + Look(vec2(1, 1))) / 4;
  light = min(light, 6);
  float brightest = max(light.r, max(light.g, light.b));
  result = vec4(glowColor.rgb * light * max(brightest - threshold, 0) / max(brightest, 0.001), 1);
}

#pass smaller
void main() { result = vec4(Around(2), 1); }

#pass larger blend=add
void main() { result = vec4(Around(1) * 0.7, 1); }

#pass largest, with the light that it lies around
void main() {
  vec3 sum = vec3(0), own = vec3(0);
  for (int i = 0; i < 4; ++i) {  // between pixels: each look takes in four
    vec2 corner = vec2(i & 1, i >> 1) * 2 - 1;
    sum += Look(corner * 0.75);
    own += texture(ownTexture, uv + corner * 0.5 * ownTextureTexel.xy).rgb;
  }
  result = vec4(sum / 4 * 0.7 + own / 4, 1);
}
