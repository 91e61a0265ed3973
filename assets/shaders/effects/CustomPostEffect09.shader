// Another balance of colours.
#include "answer.glsl"

uniform float red = 1, green = 1, blue = 1, saturation = 1, brightness = 1;

#pass
void main() {
  vec3 color = OwnPixel();
  color = mix(vec3(BrightnessOf(color)), color, saturation) * vec3(red, green, blue) * brightness;
  result = Over(color, Share());
}
