// From any amount of light to what can be shown.
#include "picture.glsl"

uniform vec4 tone = vec4(1.5, 0.4, 4, 0);  // exposure, middle grey, white point squared
uniform sampler2D curve, luminance;        // red the mean, green the brightest
uniform float curveRange = 0.5, adaptation = 1;

#ifdef FRAGMENT
float Curved(float light) { return texture(curve, vec2(clamp(light * curveRange, 0.002, 0.998), 0.5)).r; }
// Straight in the dark, flat in the light, with a soft toe.
vec3 Filmic(vec3 x) { return (x * (0.15 * x + 0.05) + 0.004) / (x * (0.15 * x + 0.5) + 0.06) - 0.0667; }
// So that the mean becomes the middle grey; `white` and more is white.
vec4 Adapted(float white) {
  vec3 light = OwnPixel();
  float own = max(BrightnessOf(light), 1e-4), scaled = own * tone.y / max(texture(luminance, vec2(0.5)).r, 0.001);
  return vec4(light / own * scaled * (1 + scaled / white) / (1 + scaled), 1);
}
#endif

#pass evenly
void main() { vec3 light = OwnPixel() * tone.x; result = vec4(light / (1 + light), 1); }
#pass by a curve
void main() { vec3 light = OwnPixel(); result = vec4(Curved(light.r), Curved(light.g), Curved(light.b), 1); }
#pass deep
void main() { result = vec4(Filmic(OwnPixel() * tone.x * 2) / Filmic(vec3(11.2)), 1); }
#pass deeper
void main() {
  vec3 light = max(OwnPixel() * tone.x - 0.004, 0);
  result = vec4(ToLight(light * (6.2 * light + 0.5) / (light * (6.2 * light + 1.7) + 0.06)), 1);
}
#pass photograph
void main() { result = vec4(1 - exp2(-OwnPixel() * tone.x * 0.5), 1); }
#pass by the mean
void main() { result = Adapted(tone.z); }
#pass by the mean and the brightest place
void main() {
  vec2 seen = texture(luminance, vec2(0.5)).rg;
  float white = max(seen.g * tone.y / max(seen.r, 0.001), 1);
  result = Adapted(white * white);
}

#pass measure
void main() { result = vec4(BrightnessOf(min(PictureAt(uv), 16))); }
#pass mean and brightest of four
void main() {
  vec4 mean = textureGather(mainTexture, uv, 0), most = textureGather(mainTexture, uv, 1);
  result = vec4(dot(mean, vec4(0.25)), max(max(most.x, most.y), max(most.z, most.w)), 0, 1);
}
#pass get used to it blend=alpha
void main() { result = vec4(PictureAt(vec2(0.5)).rg, 0, adaptation); }
