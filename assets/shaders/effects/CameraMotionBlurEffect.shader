// Blur along ways, which are given in shares of the picture.
#include "picture.glsl"

uniform mat4 before = mat4(1);
uniform vec4 velocities = vec4(8, 0.1, 0.375, 0.05);  // most and least pixels, shutter, jitter
uniform vec4 motion = vec4(0);  // of the camera in pixels: up, across, around, ahead
uniform float softDistance = 0.005, shownScale = 1, fineness = 1;
uniform sampler2D velocityTexture, aroundTexture;

#ifdef FRAGMENT
vec2 Limited(vec2 way) {
  float pixels = length(way * mainTextureTexel.zw) / fineness;
  return pixels < velocities.y ? vec2(0) : way * min(velocities.x / max(pixels, 1e-4), 1);
}
float Jitter() { return (Hash(gl_FragCoord.xy) - 0.5) * (0.5 + velocities.w); }

vec4 Along(vec2 way, int looks) {
  vec3 sum = vec3(0);
  float start = Jitter();
  for (int i = 0; i < looks; ++i) sum += PictureAt(uv + way * ((i + 0.5 + start) / looks - 0.5) * 2);
  return vec4(sum / looks, 1);
}

// The fastest around may cover this place: what is behind it doesn't, nor what stands still.
vec4 Rebuilt(int looks) {
  vec2 way = texture(aroundTexture, uv).xy;
  vec3 own = OwnPixel();
  float most = length(way);
  if (most < 1e-5) return vec4(own, 1);
  float distance = DistanceAt(uv), speed = length(texture(velocityTexture, uv).xy), start = Jitter();
  vec4 sum = vec4(own, 1);
  for (int i = 0; i < looks; ++i) {
    vec2 off = way * ((i + 0.5 + start) / looks - 0.5) * 2, at = uv + off;
    float far = length(off), other = DistanceAt(at);
    float before = clamp((distance - other) / (distance * softDistance) + 1, 0, 1);
    float covers = before * step(far, length(texture(velocityTexture, at).xy)) + (1 - before) * step(far, speed);
    sum += vec4(PictureAt(at), 1) * covers;
  }
  return vec4(sum.rgb / sum.a, 1);
}
#endif

#pass along the camera
void main() {
  vec2 off = uv - 0.5;
  vec2 way = motion.yx + vec2(-off.y, off.x) * motion.z + off * motion.w;
  result = Along(Limited(way * mainTextureTexel.xy * velocities.z), 9);
}
#pass along its own way
void main() { result = Along(texture(velocityTexture, uv).xy, 9); }
#pass rebuilt
void main() { result = Rebuilt(9); }
#pass rebuilt finely
void main() { result = Rebuilt(19); }
#pass rebuilt evenly
void main() { result = Along(texture(aroundTexture, uv).xy, 9); }

#pass velocity
void main() {
  vec4 was = before * vec4(PlaceAt(uv), 1);
  result = vec4(Limited((uv - (was.xy / was.w * 0.5 + 0.5)) * velocities.z), 0, 1);
}
#pass fastest of a tile
void main() {
  ivec2 first = ivec2(gl_FragCoord.xy) * int(velocities.x), last = ivec2(mainTextureTexel.zw) - 1;
  vec2 most = vec2(0);
  for (int y = 0; y < int(velocities.x); y += 2)
    for (int x = 0; x < int(velocities.x); x += 2) {
      vec2 way = texelFetch(mainTexture, min(first + ivec2(x, y), last), 0).xy;
      most = dot(way, way) > dot(most, most) ? way : most;
    }
  result = vec4(most, 0, 1);
}
#pass fastest around
void main() {
  vec2 most = vec2(0);
  for (int i = 0; i < 9; ++i) {
    vec2 way = texture(mainTexture, uv + (vec2(i % 3, i / 3) - 1) * mainTextureTexel.xy).xy;
    most = dot(way, way) > dot(most, most) ? way : most;
  }
  result = vec4(most, 0, 1);
}
#pass show
void main() { result = vec4(abs(texture(velocityTexture, uv).xy) * shownScale * 60, 0, 1); }
