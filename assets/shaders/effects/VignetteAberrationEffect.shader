// Dark, soft edges, and colours that part.
#include "picture.glsl"

uniform vec4 edges = vec4(0.04, 0, 0, 0);        // darkness, blur
uniform vec4 fringe = vec4(0.2, 0.5, 2.5, 4);    // by the edge, everywhere, pixels, 1 / least difference
uniform sampler2D softTexture;

#pass blur
void main() { result = vec4(Blurred(), 1); }

#pass vignette
void main() {
  vec2 off = uv * 2 - 1;
  float far = dot(off, off);
  vec3 color = OwnPixel();
  if (edges.y > 0) color = mix(color, texture(softTexture, uv).rgb, clamp(far * edges.y, 0, 1));
  result = vec4(color * max(1 - far * edges.x * 0.5, 0), 1);
}

#pass fringe
void main() {
  vec2 off = uv * 2 - 1, way = off * dot(off, off) * UsualPixel() * fringe.x * 10;
  vec3 color = OwnPixel();
  result = vec4(PictureAt(uv + way).r, color.g, PictureAt(uv - way).b, 1);
}

// Green, which the eye sees best, stays; the others run where the picture changes.
#pass running fringe
void main() {
  vec2 off = uv * 2 - 1, way = (off * dot(off, off) * fringe.x * 4 + fringe.y) * UsualPixel();
  vec3 color = OwnPixel(), soft = vec3(0);
  for (int i = 0; i < 8; ++i) soft += PictureAt(uv + OnDisc(i, 8) * fringe.z / 720 + way) / 8;
  float changes = clamp(fringe.w * abs(BrightnessOf(soft) - BrightnessOf(color)), 0, 1);
  result = vec4(mix(color, vec3(soft.r, color.g, soft.b), changes), 1);
}
