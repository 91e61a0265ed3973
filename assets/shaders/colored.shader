// Lines and shapes that are drawn by hand, in their own colours, over everything.
#include "camera.glsl"

uniform vec4 color = vec4(1);

#pass blend=alpha cull=off depth=off
#vertex
layout(location = 0) in vec3 position;
layout(location = 5) in vec4 vertexColor;
out vec4 shade;
void main() {
  shade = vertexColor;
  gl_Position = viewProjection * vec4(position, 1);
}
#fragment
in vec4 shade;
layout(location = 0) out vec4 result;
void main() { result = shade * vec4(ToScreen(color.rgb), color.a); }
