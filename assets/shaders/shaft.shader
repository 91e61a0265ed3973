// A shaft of light in the air: bright where one looks through much of it, and gone at its rim.
#include "surface.glsl"
#include "lighting.glsl"
#queue 3000

uniform vec4 color = vec4(1);
uniform float strength = 0.35;
uniform float reach = 60;  // metres from its top until it is gone
uniform float top = 30;

#pass blend=add cull=off depth=keep
void main() {
  vec3 toEye = cameraPosition.xyz - surface.position;
  float distance = length(toEye), facing = abs(dot(normalize(surface.normal), toEye / distance));
  float along = clamp(1 - (top - surface.position.y) / reach, 0, 1);
  float haze = HazeAmount(distance, surface.position.y);
  result = vec4(color.rgb * surface.color.rgb * (strength * facing * facing * along * along * (1 - 0.6 * haze)), 0);
}
