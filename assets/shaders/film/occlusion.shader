// Corners get less light from around. First rough, at half the size, then smoothed.
#include "effect.glsl"

uniform sampler2D depthTexture;
uniform float radius = 6;  // metres, far away

#pass
void main() {
  float depth = texture(depthTexture, uv).r;
  if (depth == 1) {
    result = vec4(1);
    return;
  }
  vec3 place = WorldAt(uv, depth);
  vec3 normal = normalize(cross(dFdy(place), dFdx(place)));
  vec3 toEye = cameraPosition.xyz - place;
  if (dot(normal, toEye) < 0) normal = -normal;
  float distance = length(toEye);
  float reach = mix(radius * 0.2, radius, clamp(distance / 25, 0, 1));
  vec2 spread = vec2(projection[0][0], projection[1][1]) * 0.5 * reach / max(distance, 0.1);
  spread = min(spread, 0.25);

  // Each pixel of a block of 4 x 4 looks in other directions; the next pass puts them together.
  ivec2 pixel = ivec2(gl_FragCoord.xy) & 3;
  float turn = float((pixel.x * 4 + pixel.y * 7) & 15) / 16 * 6.2832;
  float hidden = 0;
  for (int i = 0; i < 6; ++i) {
    float angle = turn + float(i) * 2.39996;
    vec2 at = uv + spread * sqrt((float(i) + 0.5) / 6) * vec2(cos(angle), sin(angle));
    vec3 way = WorldAt(at, texture(depthTexture, at).r) - place;
    float size = length(way);
    hidden += max(dot(normal, way) / max(size, 0.001) - 0.08, 0) * max(1 - size / reach, 0);
  }
  result = vec4(clamp(1 - hidden * 0.45, 0, 1));
}

#pass
void main() {
  float sum = 0;
  for (int y = -1; y <= 1; y += 2)
    for (int x = -1; x <= 1; x += 2)
      sum += texture(mainTexture, uv + vec2(x, y) * mainTextureTexel.xy).r;
  result = vec4(sum / 4);
}
