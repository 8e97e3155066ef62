#version 120
#extension GL_ARB_texture_rectangle : enable

// Smooths an image of SSAO in one direction, but not across edges.

[DIRECTIVES]

#define DEPTH_TEXTURE texture1
#include "DepthAndNormals.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0; // occlusion
uniform float powerFactor = 1.0;
uniform float reach = 3.0; // in pixels, to either side
uniform float stride = 1.0; // from one sample to the next

#ifdef DIR_X
const vec2 STEP = vec2(1.0, 0.0);
#else
const vec2 STEP = vec2(0.0, 1.0);
#endif

void main()
{
    vec2 at = gl_TexCoord[0].st;
    float depth = readDepth(at);
    if (depth == 1.0) discard;
    vec3 normal = readNormal(at);

    float sum = 0.0, count = 0.0;
    for (float i = -reach; i < reach - 0.5; i += stride) {
        vec2 offset = i * STEP;
        float occluder = 0.5 * (readDepth(at + offset) + readDepth(at - offset));
        float alike = abs(dot(readNormal(at + offset), normal));
        sum += texture2DRect(texture0, at + offset).a * alike +
               (1.0 - alike) * step(0.0, depth - occluder) * 0.5;
        count += 1.0;
    }
    float alpha = sum / count;
#ifdef DIR_Y
    alpha *= powerFactor;
#endif
    gl_FragColor = vec4(0.0, 0.0, 0.0, alpha);
}
#endif
