// How much of what is around a place stands in its light.
#include "picture.glsl"

uniform vec4 creases = vec4(0.4, 1.5, 1, 0.01);  // metres, strength, how soon it fades, least depth
uniform sampler2D darkTexture;

#ifdef FRAGMENT
// As the camera sees it: cheaper than in the world.
vec3 SeenAt(vec2 at) {
  float distance = DistanceAt(at);
  vec2 side = (at * 2 - 1) / vec2(projection[0][0], projection[1][1]);
  return vec3(cameraPosition.w == 1 ? side : side * distance, -distance);
}
// Neighbours differ evenly, so the blur leaves none of it. Chance would leave blotches.
float Turn() { return 6.2832 * fract(53 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))); }
vec4 Light(vec3 normal, int looks) {
  vec3 place = SeenAt(uv);
  float turn = Turn();
  float size = creases.x * projection[1][1] * 0.5 / (cameraPosition.w == 1 ? 1 : -place.z);
  mat2 turned = mat2(cos(turn), sin(turn), -sin(turn), cos(turn));
  float hidden = 0;
  for (int i = 0; i < looks; ++i) {
    vec3 other = SeenAt(uv + turned * OnDisc(i, looks) * min(size, 0.2)) - place;
    float far = max(length(other), 1e-4);
    hidden += max(dot(normal, other) / far - 0.1, 0) * step(creases.w, dot(normal, other)) *
              pow(max(1 - far / (creases.x * 2), 0), creases.z);
  }
  if (cameraPosition.w == 0) hidden *= smoothstep(90, 40, -place.z);  // haze lies over what is far
  return vec4(clamp(1 - hidden / looks * creases.y * 2.5, 0, 1));
}
#endif

#pass few
void main() { result = Light(NormalAt(uv), 6); }
#pass more
void main() { result = Light(NormalAt(uv), 12); }
#pass many
void main() { result = Light(NormalAt(uv), 24); }

#pass by distances alone
void main() {
  vec3 place = SeenAt(uv), normal = normalize(cross(dFdx(place), dFdy(place)));
  result = Light(normal, 10);
}

#pass blur
void main() { result = vec4(Blurred(), 1); }
#pass over the picture
void main() { result = vec4(OwnPixel() * texture(darkTexture, uv).r, 1); }
