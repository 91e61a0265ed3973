// A round window in which the sun sinks as a charge is used up.
#include "lit.glsl"

uniform float charge = 1;  // 0 is night
uniform vec4 sunFace = vec4(1, 0.953, 0.816, 1);
uniform float glow = 2.5;

#pass
#vertex
void main() { PlaceLit(); }
#fragment
void main() {
  result = LitColor();
#ifndef LAMP
  float edge = length(surface.uv * 2 - 1 + vec2(0, 2 - 2 * charge)) - 1;
  float sun = clamp(0.5 - edge / max(fwidth(edge), 1e-4), 0, 1);
  result.rgb = mix(result.rgb, sunFace.rgb * glow, sun);
#endif
}
