// Softens the steps along edges: follows each edge to where it steps up or down, and lets pixels
// mix with those across it the more the nearer that is.
#include "effect.glsl"

// The brightness of a pixel, which is its alpha, and of those around it.
struct Cross {
  float middle, left, right, up, down;
};
Cross Look() {
  // A gather looks at four pixels around a corner.
  vec4 below = textureGather(mainTexture, uv - 0.5 * mainTextureTexel.xy, 3);
  vec4 above = textureGather(mainTexture, uv + 0.5 * mainTextureTexel.xy, 3);
  return Cross(below.y, below.x, above.z, above.x, below.z);
}

#pass copies, and marks edges depth=always
void main() {
  result = texelFetch(mainTexture, ivec2(uv * mainTextureTexel.zw), 0);
  Cross at = Look();
  float low = min(at.middle, min(min(at.left, at.right), min(at.up, at.down)));
  float high = max(at.middle, max(max(at.left, at.right), max(at.up, at.down)));
  gl_FragDepth = high - low > max(0.04, high * 0.1) ? 0 : 1;
}

#pass edges depth=greater
void main() {
  vec2 texel = mainTextureTexel.xy;
  Cross at = Look();
  float m = at.middle, left = at.left, right = at.right, up = at.up, down = at.down;
  bool level = abs(up + down - 2 * m) >= abs(left + right - 2 * m);
  float before = level ? down : left, after = level ? up : right;
  bool isBefore = abs(before - m) >= abs(after - m);
  float other = isBefore ? before : after;
  vec2 across = (level ? vec2(0, texel.y) : vec2(texel.x, 0)) * (isBefore ? -1 : 1);
  vec2 along = level ? vec2(texel.x, 0) : vec2(0, texel.y);

  // Both ways between the two rows until the edge is no longer there.
  float middle = (m + other) / 2, limit = abs(m - other) / 4;
  vec2 between = uv + across / 2;
  float back = 0, forth = 0, backEnd = 0, forthEnd = 0, step = 1;
  bool backGoes = true, forthGoes = true;
  do {
    back += backGoes ? step : 0;
    forth += forthGoes ? step : 0;
    backEnd = texture(mainTexture, between - along * back).a - middle;
    forthEnd = texture(mainTexture, between + along * forth).a - middle;
    backGoes = backGoes && abs(backEnd) < limit;
    forthGoes = forthGoes && abs(forthEnd) < limit;
    step *= 1.5;
  } while ((backGoes || forthGoes) && step < 12);

  // Only the side of the step that this pixel lies on gives way.
  float nearest = back < forth ? backEnd : forthEnd;
  bool givesWay = (nearest < 0) != (m < middle);
  float share = givesWay ? 0.5 - min(back, forth) / max(back + forth, 1) : 0;
  result = vec4(texture(mainTexture, uv + across * share).rgb, 1);
}
