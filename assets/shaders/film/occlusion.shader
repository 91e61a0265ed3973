// Corners get less light from around. First rough, at half the size, then smoothed.
#include "effect.glsl"

uniform sampler2D depthTexture;
uniform vec4 depthTextureTexel;
uniform float radius = 6;  // metres, far away
uniform float power = 1.3; // of the darkness

// In the space of the camera: cheaper than in the world.
vec3 PlaceAt(vec2 at) {
  // In the middle of the pixel that is read, or slopes get stripes.
  at = (floor(at * depthTextureTexel.zw) + 0.5) * depthTextureTexel.xy;
  float depth = texture(depthTexture, at).r * 2 - 1;
  float distance = cameraPosition.w == 1 ? (projection[3][2] - depth) / -projection[2][2]
                                         : projection[3][2] / (depth + projection[2][2]);
  vec2 side = (at * 2 - 1) / vec2(projection[0][0], projection[1][1]);
  return vec3(cameraPosition.w == 1 ? side : side * distance, distance);
}

#pass
void main() {
  vec3 place = PlaceAt(uv);
  vec3 normal = normalize(cross(dFdx(place), dFdy(place)));
  normal *= -sign(dot(normal, place));
  float reach = mix(radius * 0.2, radius, clamp(place.z / 25, 0, 1));
  vec2 spread = min(vec2(projection[0][0], projection[1][1]) * 0.5 * reach / place.z, 0.25);

  // Each pixel of a block of 4 x 4 looks in other directions; the next pass puts them together.
  ivec2 pixel = ivec2(gl_FragCoord.xy) & 3;
  float turn = float((pixel.x * 4 + pixel.y * 7) & 15) / 16 * 6.2832;
  vec2 way = vec2(cos(turn), sin(turn));
  const mat2 next = mat2(-0.7374, 0.6755, -0.6755, -0.7374);  // the golden angle
  float hidden = 0;
  for (int i = 0; i < 6; ++i) {
    vec3 other = PlaceAt(uv + spread * sqrt((float(i) + 0.5) / 6) * way) - place;
    float closeness = inversesqrt(dot(other, other) + 1e-6);
    hidden += max(dot(normal, other) * closeness - 0.08, 0) * max(1 - 1 / (closeness * reach), 0);
    way = next * way;
  }
  result = vec4(clamp(1 - hidden * 0.45, 0, 1));
}

#pass
void main() {
  float sum = 0;
  for (float y = -0.5; y < 2; y += 2)  // between pixels: each look takes in four
    for (float x = -0.5; x < 2; x += 2)
      sum += texture(mainTexture, uv + vec2(x, y) * mainTextureTexel.xy).r;
  result = vec4(pow(sum / 4, power));
}
