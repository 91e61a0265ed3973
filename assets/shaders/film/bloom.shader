// A glow around bright things, built from ever smaller pictures.
#include "effect.glsl"

uniform float threshold = 0.9;
uniform float pixelSize = 4;  // of the first small picture, in those of the large one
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

// Round also where one pixel of the small picture covers many: a cubic curve through 16 of them, in
// four looks between pixels.
vec3 Roundly() {
  vec2 place = uv / mainTextureTexel.xy - 0.5, cell = floor(place), f = place - cell;
  vec2 first = (1 - f) * (1 - f) * (1 - f) / 6, last = f * f * f / 6;
  vec2 second = 2.0 / 3 - f * f + f * f * f / 2, third = 1 - first - second - last;
  vec2 low = first + second, high = third + last;
  vec2 a = (cell - 0.5 + second / low) * mainTextureTexel.xy;
  vec2 b = (cell + 1.5 + last / high) * mainTextureTexel.xy;
  return low.y * (low.x * texture(mainTexture, a).rgb +
                  high.x * texture(mainTexture, vec2(b.x, a.y)).rgb) +
         high.y * (low.x * texture(mainTexture, vec2(a.x, b.y)).rgb +
                   high.x * texture(mainTexture, b).rgb);
}

#pass what is bright
void main() {
  float looks = ceil(pixelSize / 2);  // across: each takes in two pixels
  vec3 light = vec3(0);
  for (float y = 0.5; y < looks; ++y)
    for (float x = 0.5; x < looks; ++x) light += Look((vec2(x, y) / looks - 0.5) * pixelSize);
  light = min(light / (looks * looks), 6);
  float brightest = max(light.r, max(light.g, light.b));
  result = vec4(glowColor.rgb * light * max(brightest - threshold, 0) / max(brightest, 0.001), 1);
}

#pass smaller
void main() { result = vec4(Around(2), 1); }

#pass larger blend=add
void main() { result = vec4(Around(1) * 0.7, 0); }

#pass largest, with the light that it lies around
void main() {
  vec3 own = vec3(0);
  for (int i = 0; i < 4; ++i) {  // between pixels: each look takes in four
    vec2 corner = vec2(i & 1, i >> 1) * 2 - 1;
    own += texture(ownTexture, uv + corner * 0.5 * ownTextureTexel.xy).rgb;
  }
  result = vec4(Roundly() * 0.7 + own / 4, 1);
}
