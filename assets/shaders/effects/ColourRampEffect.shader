// Colours by brightness.
#include "picture.glsl"

uniform sampler2D rampTexture;

#pass
void main() {
  result = vec4(texture(rampTexture, vec2(clamp(BrightnessOf(OwnPixel()), 0.004, 0.996), 0.5)).rgb, 1);
}
