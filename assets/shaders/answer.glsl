// What the effects share with which the picture answers to what happens to the player.
#include "picture.glsl"
#ifdef FRAGMENT

uniform float weight = 1;  // of the effect's volumes
uniform float usualWidth = 1;
uniform sampler2D mask;    // none for everywhere
uniform float edgesOnly = 0, clearMiddle = 0.9;

const vec3 kInk = vec3(0.106, 0.071, 0.22), kPaper = vec3(1, 0.953, 0.816);

vec2 Shape() { return vec2(mainTextureTexel.z / mainTextureTexel.w, 1); }
vec2 FromMiddle() { return (uv - 0.5) * Shape(); }  // in heights of the picture
// Shares of the width are told for 16:9: in a wider picture they would reach further.
vec2 UsualShare() { return vec2(usualWidth, 1); }
// How far out a place is, whose sides lie no further than those of 16:9.
float FarOut() { return length(FromMiddle() * UsualShare()); }

// How much of an effect is seen here.
float Share() {
  float off = length(uv * 2 - 1) * 0.7071;
  float edge = mix(1, smoothstep(0, 1, (off - clearMiddle) / max(1 - clearMiddle, 0.01)), edgesOnly);
  return weight * edge * texture(mask, uv).r;
}
vec4 Over(vec3 color, float share) { return vec4(mix(OwnPixel(), color, clamp(share, 0, 1)), 1); }
#endif
