// Softens the steps along edges: follows each edge to where it steps up or down, and lets pixels
// mix with those across it the more the nearer that is.
#include "effect.glsl"

// Four pixels around a corner: their shade, which is their alpha, or how red they are. Where two
// colours have the same shade, one is redder.
vec4 Four(vec2 at, bool red) {
  return red ? textureGather(mainTexture, at, 0) : textureGather(mainTexture, at, 3);
}

// A pixel and those around it.
struct Cross {
  float middle, left, right, up, down;
};
Cross Look(bool red) {
  vec4 below = Four(uv - 0.5 * mainTextureTexel.xy, red);
  vec4 above = Four(uv + 0.5 * mainTextureTexel.xy, red);
  return Cross(below.y, below.x, above.z, above.x, below.z);
}
float Contrast(Cross at) {
  return max(at.middle, max(max(at.left, at.right), max(at.up, at.down))) -
         min(at.middle, min(min(at.left, at.right), min(at.up, at.down)));
}

// How the mean of two rows along an edge differs from the one here, two pixels at a time.
vec2 Ahead(vec2 at, bool level, bool red, float middle) {
  vec4 four = Four(at, red);
  return (level ? four.wz + four.xy : four.wx + four.zy) / 2 - middle;
}

#pass copies, and marks edges depth=always
void main() {
  result = vec4(texelFetch(mainTexture, ivec2(uv * mainTextureTexel.zw), 0).rgb, 1);
  gl_FragDepth = max(Contrast(Look(false)), Contrast(Look(true)) * 0.5) > 0.03 ? 0 : 1;
}

#pass edges depth=greater
void main() {
  vec2 texel = mainTextureTexel.xy;
  Cross at = Look(false), atRed = Look(true);
  bool red = Contrast(atRed) > 2 * Contrast(at);
  if (red) at = atRed;
  float m = at.middle;
  vec4 aside = vec4(Four(uv - 0.5 * texel, red).w,  // the corners
                    Four(uv + 0.5 * texel, red).y, Four(uv + vec2(-0.5, 0.5) * texel, red).x,
                    Four(uv + vec2(0.5, -0.5) * texel, red).z);
  float changeUp = abs(aside.x + aside.z - 2 * at.left) + 2 * abs(at.up + at.down - 2 * m) +
                   abs(aside.y + aside.w - 2 * at.right);
  float changeAcross = abs(aside.z + aside.y - 2 * at.up) + 2 * abs(at.left + at.right - 2 * m) +
                       abs(aside.x + aside.w - 2 * at.down);
  bool level = changeUp >= changeAcross;
  float before = level ? at.down : at.left, after = level ? at.up : at.right;
  bool isBefore = abs(before - m) >= abs(after - m);
  float other = isBefore ? before : after;
  vec2 across = (level ? vec2(0, texel.y) : vec2(texel.x, 0)) * (isBefore ? -1 : 1);
  vec2 along = level ? vec2(texel.x, 0) : vec2(0, texel.y);

  // Both ways between the two rows until the edge is no longer there.
  float middle = (m + other) / 2, limit = abs(m - other) / 4;
  vec2 between = uv + across / 2;
  float back = 0, forth = 0, backEnd = 0, forthEnd = 0;
  bool backGoes = true, forthGoes = true;
  for (float way = 1.5; way < 40 && (backGoes || forthGoes); way += 2) {
    vec2 found = Ahead(between - along * way, level, red, middle).yx;
    for (int i = 0; i < 2; ++i) {
      backEnd = backGoes ? found[i] : backEnd;
      backGoes = backGoes && abs(found[i]) < limit;
      back += backGoes ? 1 : 0;
    }
    found = Ahead(between + along * way, level, red, middle);
    for (int i = 0; i < 2; ++i) {
      forthEnd = forthGoes ? found[i] : forthEnd;
      forthGoes = forthGoes && abs(found[i]) < limit;
      forth += forthGoes ? 1 : 0;
    }
  }

  // Only the side of the step that this pixel lies on gives way. Where something else begins, both
  // rows change: that is no step. Shadows end softly, there the next pixel tells.
  float nearest = back < forth ? backEnd : forthEnd;
  vec4 beyond = texture(mainTexture, between + along * (back < forth ? -back - 2 : forth + 2));
  vec2 ends = abs(vec2(nearest, (red ? beyond.r : beyond.a) - middle));
  bool isStep = any(lessThan(abs(ends - 2 * limit), vec2(0.6 * limit)));
  bool givesWay = isStep && (nearest < 0) != (m < middle);
  float share = givesWay ? 0.5 - (min(back, forth) + 0.5) / (back + forth + 1) : 0;
  // Slopes of one pixel up for each one across have no ends: there, and at single pixels, what
  // stands out from all around gives way a little.
  float around = (2 * (at.up + at.down + at.left + at.right) + dot(aside, vec4(1))) / 12;
  float lone = smoothstep(0, 1, abs(around - m) / max(abs(other - m), 0.01));
  share = max(share, lone * lone * 0.6);
  result = vec4(texture(mainTexture, uv + across * share).rgb, 1);
}
