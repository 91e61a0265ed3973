// A round window in which the sun sinks as a charge is used up.
#include "lit.glsl"

uniform float charge = 1;       // 0 is night
uniform float window = 0.8;     // its radius; the rest is rim
uniform vec4 sunFace = vec4(1);
uniform vec4 night = vec4(0, 0, 0, 1);
uniform float glow = 2.5;

#pass
#vertex
void main() { PlaceLit(); }
#fragment
// How much of this place lies within a circle of the window's size.
float Within(vec2 middle) {
  float edge = length(surface.uv * 2 - 1 - middle) - window;
  return clamp(0.5 - edge / max(fwidth(edge), 1e-4), 0, 1);
}
void main() {
  result = LitColor();
#ifndef LAMP
  float inside = Within(vec2(0)), sun = Within(vec2(0, 2 * window * (charge - 1)));
  result.rgb = mix(result.rgb, mix(night.rgb, sunFace.rgb * glow, sun), inside);
#endif
}
