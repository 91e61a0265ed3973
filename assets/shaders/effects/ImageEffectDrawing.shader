// A texture that things before it cover.
#include "picture.glsl"

uniform float nearest = 0;  // metres along the view: what is nearer stays

#pass blend=alpha
void main() {
  result = texture(mainTexture, uv);
  if (DistanceAt(gl_FragCoord.xy * targetSize.zw) < nearest) discard;
}
