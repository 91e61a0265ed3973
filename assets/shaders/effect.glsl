// For passes over a whole picture: brings a vertex stage and the picture along. `uv` runs from 0 to
// 1, from the bottom left; `result` takes the new colour.
#include "camera.glsl"
#defaults cull=off depth=off

#ifdef VERTEX
layout(location = 0) in vec3 position;
layout(location = 3) in vec2 vertexUv;
out vec2 uv;
#ifndef OWN_VERTEX
void main() {
  uv = vertexUv;
  gl_Position = vec4(position.xy, 0, 1);
}
#endif
#else
in vec2 uv;
layout(location = 0) out vec4 result;
uniform sampler2D mainTexture;
uniform vec4 mainTextureTexel;  // size of a pixel, then of the texture
#endif
