// The light sinks, comes back and sinks, first at the edges.
#include "answer.glsl"
#keywords WAVES

uniform float current = 1, speed = 1, paleness = 1, edge = 1, realTime = 0;

#pass
void main() {
  float seconds = realTime > 0 ? time.y : time.x;
#ifdef WAVES
  float now = 0.6 + 0.4 * sin(seconds * speed * 5) * sin(seconds * speed * 1.7);
#else
  float now = 0.75 + 0.25 * Hash(vec2(floor(seconds * speed * 12), 3));
#endif
  float dark = clamp(current * now, 0, 1) * mix(1, smoothstep(0, 0.9, FarOut()), edge);
  vec3 color = OwnPixel();
  color = mix(color, vec3(BrightnessOf(color)), dark * paleness * 0.7);
  result = Over(mix(color, kInk, dark * 0.75), Share());
}
