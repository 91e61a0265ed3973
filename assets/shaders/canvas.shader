// Flat pictures and text on the screen, in its own colours.
#include "camera.glsl"

uniform vec4 color = vec4(1);
uniform sampler2D mainTexture;

#pass blend=alpha cull=off depth=off
#vertex
layout(location = 0) in vec3 position;
layout(location = 3) in vec2 vertexUv;
layout(location = 5) in vec4 vertexColor;
out vec2 uv;
out vec4 shade;
void main() {
  uv = vertexUv;
  shade = vertexColor;
  gl_Position = viewProjection * vec4(position, 1);
}
#fragment
in vec2 uv;
in vec4 shade;
layout(location = 0) out vec4 result;
void main() { result = texture(mainTexture, uv) * shade * vec4(ToScreen(color.rgb), color.a); }
