// Bands of the picture slip aside and back: standing ones in the first pass, lying ones in the second.
#include "answer.glsl"
#keywords WAVES PARTING

uniform float speed = 1, current = 1, bands = 1, share = 1, glow = 1, realTime = 0;

#ifdef FRAGMENT
vec4 Slipped(vec2 along, float across) {
  float seconds = realTime > 0 ? time.y : time.x;
  float band = floor(across * max(bands, 0.1) * 10), beat = floor(seconds * speed * 4);
  float chosen = step(Hash(vec2(band, beat)), share * 0.1);
#ifdef WAVES
  float slip = sin(seconds * speed * 9 + band * 2.4);
#else
  float slip = Hash(vec2(beat, band + 5)) * 2 - 1;
#endif
  vec2 off = along * slip * current * 0.01 * chosen * Share() * UsualShare();
  vec3 color = PictureAt(uv + off);
#ifdef PARTING
  color.r = PictureAt(uv + off * 2.5).r;
#endif
  return vec4(Screen(color, color * chosen * glow * 0.18 * Share()), 1);
}
#endif

#pass
void main() { result = Slipped(vec2(0, 1), uv.x); }
#pass
void main() { result = Slipped(vec2(1, 0), uv.y); }
