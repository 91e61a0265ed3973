// Parts of an earlier picture flash up, in streaks.
#include "answer.glsl"

uniform sampler2D pattern, earlier;
uniform float strength = 1, hasEarlier = 0;

#pass
void main() {
  vec4 chance = texture(pattern, uv);
  vec3 past = texture(earlier, uv + (chance.xy - 0.5) * 0.06 * chance.a * UsualShare()).rgb;
  past = Screen(past, kPaper * 0.12);
  result = Over(past, step(0.62, chance.b) * hasEarlier * strength * Share());
}
