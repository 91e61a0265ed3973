// Almost everything in the world.
#include "lit.glsl"

#pass
#vertex
void main() { PlaceLit(); }
#fragment
void main() { result = LitColor(); }
