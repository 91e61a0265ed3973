// Works on the small picture of light in the air, and lays it over the large one.
#include "picture.glsl"

uniform sampler2D airLight, airDistances;  // metres along the view, for each of its pixels
uniform float blurRadius = 1;
uniform sampler2D historyTexture;
uniform mat4 previousViewClip;
uniform vec4 historyBlend;  // share of the past for what has changed and for what hasn't

// Of the nearest or the farthest of some pixels in turn: one of them is like those around.
#pass distances
void main() {
  vec4 depth = textureGather(depthTexture, uv) * 2 - 1;
  vec4 away = cameraPosition.w == 1 ? (projection[3][2] - depth) / -projection[2][2]
                                    : projection[3][2] / (depth + projection[2][2]);
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  float near = min(min(away.x, away.y), min(away.z, away.w));
  float far = max(max(away.x, away.y), max(away.z, away.w));
  result = vec4(((pixel.x + pixel.y) & 1) == 0 ? near : far);
}

// Puts the looks of a block of 4 x 4 pixels together, as far as they end at the same surface.
#pass blur
void main() {
  ivec2 pixel = ivec2(gl_FragCoord.xy), last = textureSize(mainTexture, 0) - 1;
  float own = texelFetch(airDistances, pixel, 0).r, most = 0.5 + 0.1 * own, count = 0;
  result = vec4(0);
  for (int i = 0; i < 4; ++i) {
    vec2 at = uv + (vec2(i & 1, i >> 1) * 2 - 1.5) * blurRadius * mainTextureTexel.xy;
    float share = max(1 - abs(texture(airDistances, at).r - own) / most, 0);
    result += texture(mainTexture, at) * share;
    count += share;
  }
  // At an edge these lie between both sides. There every other pixel is like this one.
  float missing = 1 - count;
  for (int i = 0; i < 8 && missing > 0; ++i) {
    ivec2 at = clamp(pixel + ivec2((i & 1) * 2 - 1 + (i >> 1 & 1), (i >> 1) - 1), ivec2(0), last);
    float share = max(1 - abs(texelFetch(airDistances, at, 0).r - own) / most, 0) * missing;
    result += texelFetch(mainTexture, at, 0) * share;
    count += share;
  }
  result /= count;
}

// Goes on from the picture before, where that showed the same.
#pass history
void main() {
  vec4 now = texelFetch(mainTexture, ivec2(gl_FragCoord.xy), 0), low = now, high = now;
  float away = texelFetch(airDistances, ivec2(gl_FragCoord.xy), 0).r, most = 0.5 + 0.1 * away;
  for (int i = 0; i < 4; ++i) {
    vec2 at = uv + (vec2(i & 1, i >> 1) * 2 - 1) * mainTextureTexel.xy;
    // Not across an edge: what moved away from there would stay as a fringe.
    vec4 other = abs(texture(airDistances, at).r - away) < most ? texture(mainTexture, at) : now;
    low = min(low, other);
    high = max(high, other);
  }
  vec3 far = WorldAt(uv, 0.9) - cameraPosition.xyz;
  vec3 place = cameraPosition.xyz + far * away / -dot(vec3(view[0].z, view[1].z, view[2].z), far);
  vec4 before = previousViewClip * vec4(place, 1);
  vec2 at = before.xy / before.w * 0.5 + 0.5;
  vec4 past = texture(historyTexture, at), kept = clamp(past, low, high);
  float same = 1 - clamp(length(past - kept) * 8, 0, 1);
  bool isOutside = before.w <= 0 || clamp(at, 0, 1) != at;
  result = mix(now, kept, isOutside ? 0 : mix(historyBlend.x, historyBlend.y, same));
}

// Where the pixels around end at several surfaces, those at the one that is seen count. What none of
// them shows lies between the next before and the next behind, and so does its light.
#pass composite blend=premultiplied
vec4 LightOf(float distance, vec4 away, ivec2 corner) {
  ivec2 at = corner + (away.x == distance   ? ivec2(0, 1)
                       : away.y == distance ? ivec2(1, 1)
                       : away.z == distance ? ivec2(1, 0)
                                            : ivec2(0));
  return texelFetch(airLight, clamp(at, ivec2(0), textureSize(airLight, 0) - 1), 0);
}
// Of all pixels near by that end as far away; negative where there are none.
vec4 LightAround(ivec2 corner, vec2 place, float own, float most) {
  vec4 sum = vec4(0);
  float count = 0;
  for (int i = 0; i < 16; ++i) {
    ivec2 at = corner + ivec2(i & 3, i >> 2) - 1;
    vec2 near = max(1.5 - abs(place - at), 0);
    at = clamp(at, ivec2(0), textureSize(airLight, 0) - 1);
    float alike = max(1 - abs(texelFetch(airDistances, at, 0).r - own) / most, 0);
    sum += texelFetch(airLight, at, 0) * near.x * near.y * alike;
    count += near.x * near.y * alike;
  }
  return count > 0.1 ? sum / count : vec4(-1);
}
// A floor that runs away from the eye differs as much from pixel to pixel, but evenly.
bool IsFlat(float own, vec2 pixel) {
  vec2 bend = vec2(1 / DistanceAt(uv + vec2(pixel.x, 0)) + 1 / DistanceAt(uv - vec2(pixel.x, 0)),
                   1 / DistanceAt(uv + vec2(0, pixel.y)) + 1 / DistanceAt(uv - vec2(0, pixel.y)));
  bend = abs(bend * own - 2);
  return max(bend.x, bend.y) < 0.02;
}
void main() {
  result = texture(airLight, uv);
  if (result == vec4(0)) discard;  // most of the picture, and cheap
  vec2 size = textureSize(airDistances, 0), corner = floor(uv * size - 0.5);
  vec4 away = textureGather(airDistances, (corner + 1) / size);
  float own = DistanceAt(uv);
  vec4 off = abs(away - own);
  float most = 0.2 + 0.04 * own;
  bool isEdge = max(max(off.x, off.y), max(off.z, off.w)) > most;
  for (; isEdge; isEdge = false) {  // a loop costs nothing where no pixel begins it
    if (IsFlat(own, 1 / size)) break;
    vec4 same = LightAround(ivec2(corner), uv * size - 0.5, own, most);
    if (same.a >= 0) {
      result = same;
      break;
    }
    const float kNone = 1e6;
    vec4 nearer = mix(vec4(-kNone), away, lessThanEqual(away, vec4(own)));
    vec4 farther = mix(vec4(kNone), away, greaterThanEqual(away, vec4(own)));
    float before = max(max(nearer.x, nearer.y), max(nearer.z, nearer.w));
    float behind = min(min(farther.x, farther.y), min(farther.z, farther.w));
    if (before == -kNone) before = behind;
    if (behind == kNone) behind = before;
    result = mix(LightOf(before, away, ivec2(corner)), LightOf(behind, away, ivec2(corner)),
                 (own - before) / max(behind - before, 1e-4));
  }
}

// Once more where it is large, but never from one surface to another.
#pass soften
void main() {
  float own = DistanceAt(uv), most = 0.5 + 0.1 * own, count = 1;
  result = texelFetch(mainTexture, ivec2(gl_FragCoord.xy), 0);
  for (int i = 0; i < 4; ++i) {
    vec2 at = uv + (vec2(i & 1, i >> 1) * 2 - 1) * blurRadius * mainTextureTexel.xy;
    float share = max(1 - abs(DistanceAt(at) - own) / most, 0);
    result += texture(mainTexture, at) * share;
    count += share;
  }
  result /= count;
}
#pass over blend=premultiplied
void main() { result = texelFetch(mainTexture, ivec2(gl_FragCoord.xy), 0); }
