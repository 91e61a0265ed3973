// Printed on rough paper: dots in three colours, larger where the picture is darker.
#include "answer.glsl"

uniform float softness = 0.05, dots = 250, smear = 0.0088, roughness = 0.02, contrast = 1.3;

float InkAt(vec2 at, float angle, int channel) {
  float c = cos(angle), s = sin(angle);
  vec2 grid = mat2(c, s, -s, c) * at * dots;
  vec2 middle = transpose(mat2(c, s, -s, c)) * (floor(grid) + 0.5) / dots;
  float light = (PictureAt(middle / Shape() + 0.5)[channel] - 0.5) * contrast + 0.5;
  float radius = sqrt(clamp(1 - light, 0, 1)) * 0.72;
  float soft = softness + dots * mainTextureTexel.y;
  return smoothstep(radius + soft, radius - soft, length(fract(grid) - 0.5));
}

#pass
void main() {
  vec2 at = FromMiddle(), off = vec2(smear, 0) * 0.1;
  vec3 ink = vec3(InkAt(at - off, 0.26, 0), InkAt(at, 1.31, 1), InkAt(at + off, 0, 2));
  vec3 paper = kPaper * (1 + roughness * (Hash(floor(gl_FragCoord.xy / 2)) * 2 - 1));
  // Signs stay whole: what is as dark as ink or brighter than paper isn't printed over.
  vec3 own = OwnPixel();
  float bright = max(own.r, max(own.g, own.b));
  float plain = smoothstep(0.25, 0.4, bright) * smoothstep(0.98, 0.85, bright);
  result = Over(paper * (1 - ink * 0.9), weight * plain);
}
