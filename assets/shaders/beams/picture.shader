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
  float own = texelFetch(airDistances, ivec2(gl_FragCoord.xy), 0).r, count = 0;
  result = vec4(0);
  for (int i = 0; i < 4; ++i) {
    vec2 at = uv + (vec2(i & 1, i >> 1) * 2 - 1.5) * blurRadius * mainTextureTexel.xy;
    float share = max(1 - abs(texture(airDistances, at).r - own) / (0.5 + 0.1 * own), 0.001);
    result += texture(mainTexture, at) * share;
    count += share;
  }
  result /= count;
}

// Goes on from the picture before, where that showed the same.
#pass history
void main() {
  vec4 now = texelFetch(mainTexture, ivec2(gl_FragCoord.xy), 0), low = now, high = now;
  for (int i = 0; i < 4; ++i) {
    vec4 other = texture(mainTexture, uv + (vec2(i & 1, i >> 1) * 2 - 1) * mainTextureTexel.xy);
    low = min(low, other);
    high = max(high, other);
  }
  float away = texelFetch(airDistances, ivec2(gl_FragCoord.xy), 0).r;
  vec3 far = WorldAt(uv, 0.9) - cameraPosition.xyz;
  vec3 place = cameraPosition.xyz + far * away / -dot(vec3(view[0].z, view[1].z, view[2].z), far);
  vec4 before = previousViewClip * vec4(place, 1);
  vec2 at = before.xy / before.w * 0.5 + 0.5;
  vec4 past = texture(historyTexture, at), kept = clamp(past, low, high);
  float same = 1 - clamp(length(past - kept) * 8, 0, 1);
  bool isOutside = before.w <= 0 || clamp(at, 0, 1) != at;
  result = mix(now, kept, isOutside ? 0 : mix(historyBlend.x, historyBlend.y, same));
}

// Between pixels that end at other surfaces the one counts that ends at the same.
#pass composite blend=premultiplied
void main() {
  result = texture(airLight, uv);
  if (result == vec4(0)) discard;  // most of the picture, and cheap
  vec2 size = textureSize(airDistances, 0), corner = floor(uv * size - 0.5) + 1;
  vec4 away = textureGather(airDistances, corner / size);
  float own = DistanceAt(uv);
  vec4 off = abs(away - own);
  float least = min(min(off.x, off.y), min(off.z, off.w));
  float most = max(max(off.x, off.y), max(off.z, off.w));
  vec2 best = off.x == least   ? vec2(-0.5, 0.5)
              : off.y == least ? vec2(0.5, 0.5)
              : off.z == least ? vec2(0.5, -0.5)
                               : vec2(-0.5, -0.5);
  // On a floor that runs away from the eye it lies between them, and so does the light.
  float between = smoothstep(0.1, 0.4, least / max(most, 1e-4));
  if (most > 0.2 + 0.1 * own)
    result = texture(airLight, mix((corner + best) / size, uv, between));
}
