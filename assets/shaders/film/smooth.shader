// Softens the steps along edges.
#include "effect.glsl"

#pass
void main() {
  vec2 texel = mainTextureTexel.xy;
  vec4 center = texelFetch(mainTexture, ivec2(uv * mainTextureTexel.zw), 0);
  // The brightness of the pixels around, from the left to the right, in pairs.
  vec4 below = textureGather(mainTexture, uv - 0.5 * texel, 3);  // left, middle, middle, left below
  vec4 above = textureGather(mainTexture, uv + 0.5 * texel, 3);
  float left = below.x, down = below.z, right = above.z, up = above.x;
  float low = min(center.a, min(min(left, right), min(up, down)));
  float high = max(center.a, max(max(left, right), max(up, down)));

  // Along the edge, which lies across the change.
  vec2 change = vec2(right - left, up - down);
  float size = length(change);
  vec2 along = vec2(-change.y, change.x) / max(size, 1e-4) * texel;
  vec3 blend = (texture(mainTexture, uv + along * 0.75).rgb + texture(mainTexture, uv - along * 0.75).rgb) / 2;
  float step = smoothstep(0.04, 0.12, (high - low) / max(high, 0.2));
  result = vec4(mix(center.rgb, blend, step * 0.75), 1);
}
