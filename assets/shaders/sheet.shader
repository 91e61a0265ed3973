// A sheet one takes for the sky. It hides what stands behind it.
#include "surface.glsl"
#include "sky.glsl"

#pass
void main() {
#ifdef LAMP
  result = vec4(0);
#else
  result = vec4(SkyTowards(normalize(surface.position - cameraPosition.xyz)), 1);
#endif
}
