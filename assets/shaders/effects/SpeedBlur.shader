// Draws the edge of the picture outwards and lets bright lines fly past.
#include "effect.glsl"

uniform float intensity = 0, clearRadius = 0.3, reach = 0.12, lines = 0.5;
uniform vec4 color = vec4(1);

float Random(float seed) { return fract(sin(seed * 91.345) * 47453.5453); }

#pass
void main() {
  vec2 shape = vec2(mainTextureTexel.z / mainTextureTexel.w, 1);
  vec2 way = (uv - 0.5) * shape;
  float off = length(way);
  float edge = smoothstep(clearRadius, 0.9, off) * intensity;

  vec3 sum = vec3(0);
  vec2 pull = way / shape * edge * reach * 2 / max(off, 1);  // no further in a wide picture
  float jitter = Random(dot(gl_FragCoord.xy, vec2(0.0671, 0.0583)));
  for (int i = 0; i < 10; ++i) sum += texture(mainTexture, uv - pull * (i + jitter) / 10).rgb;
  sum /= 10;

  // A line in some of the directions, at a place that runs outwards.
  float turn = atan(way.y, way.x) / 6.2831853 * 140;
  float which = floor(turn), across = abs(fract(turn) - 0.5) * 2;
  float run = fract(Random(which) + time.x * (2 + 2 * Random(which + 7)));
  float along = (off - clearRadius - run) / 0.16;
  // The seeds stay small: of large numbers many a card knows the sine only roughly.
  float drawn = floor(mod(time.x, 64) * 2 + Random(which));
  float line = step(0.8, Random(which + drawn * 13)) *
               smoothstep(1, 0.5, across) * smoothstep(1, 0, abs(along));
  result = vec4(mix(sum, color.rgb, line * edge * lines), 1);
}
