// A pen drawing over the picture.
#include "picture.glsl"

uniform vec4 tintColour = vec4(0, 0, 0, 1);
uniform float weight = 1;  // of the effect's volumes
uniform float mode = 0, strength = 1, inverted = 0, style = 0, depthSource = 0, fades = 1, isAlive = 1;
uniform float hatching = 1, darkTone = 0.3, brightTone = 0.7, keepsColours = 1, washed = 0.15, lineShare = 0.6;
uniform float byDistance = 1, byBends = 1, byColour = 1, least = 0.1, lineWidth = 1;
uniform float wobble = 0.5, wobbleSize = 0.005, fadeStart = 5, fadeEnd = 10, fadeRest = 0.3;

#pass
// How much the distances around a place miss a plane, and the colours one tone.
float EdgeAt(vec2 at) {
  vec2 pixel = mainTextureTexel.xy * max(round(mainTextureTexel.w / 720), 1) * lineWidth;
  float own = ShownDistanceAt(at), ends = 0, bends = 0;
  vec3 change = vec3(0);
  for (int i = 0; i < 2; ++i) {
    vec2 side = i == 0 ? vec2(pixel.x, 0) : vec2(0, pixel.y);
    float before = ShownDistanceAt(at - side), after = ShownDistanceAt(at + side);
    bends += abs(own / before + own / after - 2);  // over a plane, 1 / distance changes evenly
    ends = max(ends, max(abs(before - own), abs(after - own)));
    change += abs(PictureAt(at + side) - PictureAt(at - side));
  }
  float edge = max(bends * 8 * byDistance, length(change) * 0.6 * byColour);
  if (depthSource == 0) edge = max(edge, step(1e-3, ends) * bends * 60 * byBends);
  return smoothstep(least, least + 0.3, edge);
}
float Hatch(float along, float tone) {
  float line = abs(fract(along * mainTextureTexel.y * 60) - 0.5) * 2;  // 60 across the height
  float width = lineShare * clamp((brightTone - tone) / max(brightTone - darkTone, 0.01), 0, 1);
  return smoothstep(width, width - 0.3, line) * step(0.01, width);
}

void main() {
  float hand = isAlive == 1 ? floor(time.x * 6) : 0;
  vec2 tremble = vec2(sin(uv.y * 57 + hand * 2.1), cos(uv.x * 49 + hand * 1.7)) * wobble * wobbleSize * 0.5;
  vec3 color = OwnPixel();
  float tone = BrightnessOf(color), distance = ShownDistanceAt(uv);
  vec2 place = gl_FragCoord.xy + tremble * mainTextureTexel.zw;
  float ink = Hatch(place.x + place.y, tone) * hatching * 0.6;
  if (style == 1) ink = max(ink, Hatch(place.x - place.y, tone + 0.2) * hatching * 0.6);
  ink = max(ink, EdgeAt(uv + tremble));

  vec3 paper = vec3(1, 0.953, 0.816), pen = tintColour.rgb;
  vec3 ground = mode == 1 ? paper : mix(keepsColours == 1 ? color : vec3(tone), paper, washed);
  vec3 drawn = mix(ground, pen, ink);
  if (inverted == 1) drawn = mix(pen, ground, ink);
  float share = fades == 1 ? mix(1, fadeRest, smoothstep(fadeStart, fadeEnd, distance)) : 1;
  result = vec4(mix(color, drawn, weight * strength * share), 1);
}
