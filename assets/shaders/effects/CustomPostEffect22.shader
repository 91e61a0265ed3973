// A ring of light runs outwards and bends what it passes.
#include "answer.glsl"

uniform float width = 1, strength = 1, bend = 1, warmth = 1;

#pass
void main() {
  vec2 off = FromMiddle();
  float far = length(off), radius = (1 - weight) * 1.25;
  float ring = smoothstep(width * 0.1, 0, abs(far - radius)) * smoothstep(0, 0.3, weight);
  ring *= texture(mask, uv).r;
  vec3 color = PictureAt(uv - off / max(far, 0.01) / Shape() * ring * bend * 0.02);
  color = Screen(color, mix(vec3(1), kPaper * vec3(1, 0.85, 0.6), warmth) * ring * strength * 0.5);
  result = vec4(color, 1);
}
