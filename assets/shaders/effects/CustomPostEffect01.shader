// Something lies over the picture, thickest at its edge.
#include "answer.glsl"

uniform sampler2D overlay;
uniform float strength = 0.55;

#pass
void main() {
  vec4 over = texture(overlay, uv * Shape());
  float edge = 0.35 + 0.65 * smoothstep(0.2, 0.9, FarOut());
  result = Over(over.rgb, over.a * strength * edge * weight);
}
