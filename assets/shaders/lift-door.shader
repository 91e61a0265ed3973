// A door whose blades close round a hole, like an eye.
#include "lit.glsl"

uniform float opening = 1.25;    // 0 is closed, 1.25 quite open
uniform float angle = 0;         // degrees by which the blades are turned
uniform float proportion = 1.2;  // width by height
uniform vec4 edgeColor = vec4(1, 0.953, 0.816, 1);

#ifdef FRAGMENT
const float kBlades = 9;
// How far a place lies behind the edge of its blade, which is open below 0; and which blade it is.
vec2 Blade() {
  vec2 place = (surface.uv * 2 - 1) * vec2(proportion, 1);
  float each = 6.2831853 / kBlades;
  float turn = atan(place.y, place.x) + radians(angle) + opening + length(place) * 0.5;
  float blade = floor(turn / each);
  return vec2(length(place) * cos(turn - (blade + 0.5) * each) - opening * 1.35,
              mod(blade, kBlades));
}
#endif

#pass
#vertex
void main() { PlaceLit(); }
#fragment
void main() {
  vec2 blade = Blade();
  result = LitColor();  // first: beside what is discarded, some cards know no slopes
  if (blade.x < 0) discard;
  result.rgb *= 0.7 + 0.3 * fract(blade.y * 0.38);
  result.rgb = mix(result.rgb, edgeColor.rgb * 1.5, smoothstep(0.035, 0.025, blade.x));
}

#pass depth
void main() {
  if (Blade().x < 0) discard;
}
