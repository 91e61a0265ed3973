// Seven films. Whatever they do, what leads on keeps its colour, and cyan is a machine's.
#include "picture.glsl"

uniform vec4 tones = vec4(0.05, 0.2, 4, 0);  // softness, share of the picture, number
uniform vec4 dots = vec4(0.2, 18, 0, 0);     // share of the paper, number across a tenth of the height
uniform float fineness = 1;                  // pixels that stand for one
uniform vec4 leading = vec4(1, 0.8, 0.5, 1);   // what leads on in this place
uniform vec4 air = vec4(1, 0.5, 0.3, 1);       // before its far walls, which may look much like that

#ifdef FRAGMENT
const vec3 kInk = vec3(0.106, 0.075, 0.271), kPaper = vec3(1, 0.953, 0.816);

// How much a colour means: bright cyan does, and the place's own gold, but not its walls and haze.
// Far off all is in that gold.
float MeaningOf(vec3 color) {
  float most = max(max(color.r, color.g), max(color.b, 0.01));
  float off = distance(color / most, leading.rgb), hazy = distance(color / most, air.rgb);
  float gold = smoothstep(0.2, 0.12, off) * smoothstep(0.46, 0.36, off / max(off + hazy, 0.001));
  gold *= smoothstep(55, 35, ShownDistanceAt(uv));
  float cyan = smoothstep(0.16, 0.34, min(color.g, color.b) - color.r);
  return max(cyan, gold) * smoothstep(0.5, 0.75, most);
}
vec4 Kept(vec3 filtered, vec3 color) { return vec4(mix(filtered, color, MeaningOf(color)), 1); }

// As pale as it looks without its colour: the lit gold of a wall must not become a machine's white.
float PalenessOf(vec3 color) {
  float most = max(max(color.r, color.g), max(color.b, 0.01));
  float colourful = 1 - min(min(color.r, color.g), color.b) / most, bright = BrightnessOf(color);
  return bright * (1 - 0.6 * colourful * bright * bright);
}

// How much the picture changes there.
float Edge() {
  vec2 pixel = mainTextureTexel.xy * fineness;
  vec3 across = PictureAt(uv + vec2(pixel.x, 0)) - PictureAt(uv - vec2(pixel.x, 0));
  vec3 up = PictureAt(uv + vec2(0, pixel.y)) - PictureAt(uv - vec2(0, pixel.y));
  return sqrt(dot(across, across) + dot(up, up));
}
// 0 to 1 in each of the cells that `place` counts.
vec2 Cell(float turn) {
  vec2 place = gl_FragCoord.xy * mainTextureTexel.y * 10 * dots.y;
  return fract(mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * place) - 0.5;
}
#endif

#pass print
void main() {
  vec3 color = OwnPixel();
  float tone = smoothstep(0.05, 0.85, PalenessOf(color));
  vec3 second = mix(kInk, vec3(0.86, 0.3, 0.34), smoothstep(0, 0.5, tone));
  result = Kept(mix(second, kPaper, smoothstep(0.45, 1, tone)), color);
}

#pass paper
void main() {
  vec3 color = OwnPixel();
  float most = max(max(color.r, color.g), max(color.b, 0.01)), step = most * tones.z;
  float flatTone = (floor(step) + smoothstep(0.5 - tones.x, 0.5 + tones.x, fract(step))) / tones.z;
  result = vec4(mix(color * flatTone / most, color, tones.y), 1);
}

// Dabs of paint, mostly of the calmest of four corners around: so they end where a shape does.
#pass brush
void main() {
  vec2 pixel = mainTextureTexel.xy * fineness;
  vec4 dab = vec4(0);  // and how much all corners count together
  for (int corner = 0; corner < 4; ++corner) {
    vec2 way = vec2(corner % 2, corner / 2) * 2 - 1;
    vec3 sum = vec3(0), squares = vec3(0);
    for (int i = 0; i < 9; ++i) {
      vec3 color = PictureAt(uv + way * (vec2(i % 3, i / 3) * 2 + 0.5) * pixel);
      sum += color / 9;
      squares += color * color / 9;
    }
    float unrest = dot(squares - sum * sum, vec3(1)) + 0.0005;
    dab += vec4(sum, 1) / (unrest * unrest);
  }
  vec3 own = OwnPixel(), color = dab.rgb / dab.a;  // a small light is no dab, but mustn't be lost
  result = vec4(mix(color, own, smoothstep(0.3, 0.6, distance(own, color))), 1);
}

#pass silver
void main() {
  vec3 color = OwnPixel();
  float tone = PalenessOf(color);
  result = Kept(vec3(mix(tone, tone * tone * (3 - 2 * tone), 0.7)) * vec3(1, 0.985, 0.95), color);
}

#pass dots
void main() {
  vec3 color = OwnPixel();
  float size = sqrt(1 - clamp(PalenessOf(color) * 1.3, 0, 1)) * 0.72;
  float dot = smoothstep(size + 0.08, size - 0.08, length(Cell(0.6)));
  result = Kept(mix(mix(color * 1.25, kPaper, dots.x), kInk, dot * 0.85), color);
}

#pass soft
void main() {
  vec3 color = OwnPixel(), soft = vec3(0);
  for (int i = 0; i < 10; ++i) soft += PictureAt(uv + OnDisc(i, 10) * 0.012) / 10;
  result = vec4(mix(color, Screen(color, soft * soft * 0.7), 0.75), 1);
}

#pass pencil
void main() {
  vec3 soft = vec3(0);
  for (int i = 0; i < 6; ++i) soft += PictureAt(uv + OnDisc(i, 6) * 0.002) / 6;
  result = vec4(mix(soft, vec3(BrightnessOf(soft)) * kPaper, 0.25), 1);
}
#pass pen
void main() { result = vec4(OwnPixel(), 1); }
#pass lines
void main() {
  vec3 color = OwnPixel();
  float shade = 1 - BrightnessOf(color);
  float hatch = abs(fract((gl_FragCoord.x + gl_FragCoord.y) / (5 * fineness)) - 0.5) * 2;
  float ink = max(smoothstep(0.12, 0.4, Edge()), smoothstep(hatch, hatch + 0.3, shade * 1.1 - 0.25) * 0.55);
  result = Kept(mix(mix(kPaper, color, 0.18), kInk, ink), color);
}

#pass ink
void main() {
  vec3 color = OwnPixel();
  float size = (1 - clamp(PalenessOf(color) * 1.3, 0, 1)) * 0.5;
  float line = smoothstep(size + 0.06, size - 0.06, abs(Cell(0.6).y));
  result = Kept(mix(mix(color * 1.25, kPaper, dots.x), kInk, line * 0.85), color);
}
