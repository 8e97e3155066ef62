// For programs over the depths and normals that the lighting program has written. They name the
// sampler of the depths DEPTH_TEXTURE.

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect DEPTH_TEXTURE;
uniform sampler2DRect texture2; // normals

float readDepth(vec2 at)
{
    vec4 depth = texture2DRect(DEPTH_TEXTURE, at);
#ifdef ENCODED_DEDICATEDDEPTH
    // Where nothing was drawn all four are 1.
    return min(dot(depth, vec4(1.0, 1.0 / 255.0, 1.0 / 65025.0, 1.0 / 16581375.0)), 1.0);
#else
    return depth.r;
#endif
}

vec3 readNormal(vec2 at)
{
    return texture2DRect(texture2, at).xyz * 2.0 - 1.0;
}
#endif
