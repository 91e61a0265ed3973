// Everything wavers as seen through water, darker below, with glints of the surface above.
#include "answer.glsl"

uniform float waves = 0.5, strength = 1, scrolled = 0, depth = 1, glints = 1;

#pass
void main() {
  vec2 at = FromMiddle() * waves * 62.8;
  vec2 off = vec2(sin(at.y + scrolled * 2) + sin(at.y * 0.6 - scrolled * 1.3),
                  sin(at.x * 0.8 + scrolled * 1.7));
  vec3 color = PictureAt(uv + off * 0.003 * strength * Share() * UsualShare());
  color *= mix(vec3(1), vec3(0.55, 0.8, 0.95), depth * (1 - uv.y) * 0.8);
  float net = sin(at.x * 0.7 + off.x * 2) * sin(at.y * 0.9 + off.y * 2 + scrolled);
  color = Screen(color, vec3(0.6, 0.9, 1) * smoothstep(0.82, 1, net) * glints * uv.y * 0.3);
  result = Over(color, Share());
}
