// Corners get less light from around. First rough, at a quarter of the size, then smoothed.
#include "effect.glsl"

uniform sampler2D depthTexture;
uniform vec4 depthTextureTexel;
uniform float radius = 6;  // metres, far away
uniform float power = 1.3; // of the darkness

// In the space of the camera: cheaper than in the world.
vec3 PlaceAt(vec2 at) {
  at = (floor(at * depthTextureTexel.zw) + 0.5) * depthTextureTexel.xy;
  float depth = texture(depthTexture, at).r * 2 - 1;
  float distance = cameraPosition.w == 1 ? (projection[3][2] - depth) / -projection[2][2]
                                         : projection[3][2] / (depth + projection[2][2]);
  vec2 side = (at * 2 - 1) / vec2(projection[0][0], projection[1][1]);
  return vec3(cameraPosition.w == 1 ? side : side * distance, distance);
}

// Which way the surface goes on: to the side on which it doesn't end.
vec3 Slope(vec3 place, vec2 step) {
  vec3 before = place - PlaceAt(uv - step), after = PlaceAt(uv + step) - place;
  return abs(before.z) < abs(after.z) ? before : after;
}

#pass
void main() {
  vec3 place = PlaceAt(uv);
  vec2 step = depthTextureTexel.xy * 2;
  vec3 normal = normalize(cross(Slope(place, vec2(step.x, 0)), Slope(place, vec2(0, step.y))));
  normal *= -sign(dot(normal, place));
  float reach = mix(radius * 0.2, radius, clamp(place.z / 25, 0, 1));
  vec2 spread = min(vec2(projection[0][0], projection[1][1]) * 0.5 * reach / place.z, 0.25);

  // Each pixel of a block of 4 x 4 looks elsewhere; the next pass puts them together.
  const int kLooks = 8;
  ivec2 pixel = ivec2(gl_FragCoord.xy) & 3;
  float turn = (float((pixel.x * 4 + pixel.y * 7) & 15) + 0.5) / 16;
  vec2 way = vec2(cos(turn * 6.2832), sin(turn * 6.2832));
  const mat2 next = mat2(-0.7374, 0.6755, -0.6755, -0.7374);  // the golden angle
  float hidden = 0;
  for (int i = 0; i < kLooks; ++i) {
    float share = fract(turn * 7 + 0.5);
    vec3 other = PlaceAt(uv + spread * sqrt((float(i) + share) / kLooks) * way) - place;
    float closeness = inversesqrt(dot(other, other) + 1e-6);
    hidden += max(dot(normal, other) * closeness - 0.08, 0) * max(1 - 1 / (closeness * reach), 0);
    way = next * way;
  }
  result = vec4(clamp(1 - hidden * 2.7 / kLooks, 0, 1), length(place), 0, 0);
}

// Mixes the looks of a block where they belong to the same surface.
#pass
void main() {
  // Each gather takes in 2 x 2 pixels, counted from the upper left clockwise.
  vec4 light[4], distance[4];
  for (int i = 0; i < 4; ++i) {
    vec2 corner = uv + (vec2(i & 1, i >> 1) * 2 - 0.5) * mainTextureTexel.xy;
    light[i] = textureGather(mainTexture, corner, 0);
    distance[i] = textureGather(mainTexture, corner, 1);
  }
  float own = distance[0].y;
  float across = min(abs(distance[0].x - own), abs(distance[1].x - own));
  float up = min(abs(distance[0].z - own), abs(distance[2].z - own));
  float most = 0.05 + 0.02 * own + 2.5 * (across + up);
  float sum = 0, count = 0;
  for (int i = 0; i < 4; ++i) {
    vec4 same = step(abs(distance[i] - own), vec4(most));
    sum += dot(light[i], same);
    count += dot(same, vec4(1));
  }
  // Both in one number, which is read in one look.
  result = vec4(floor(own * 256) + clamp(1 - pow(sum / count, power), 0, 0.99));
}
