#version 120
#extension GL_ARB_texture_rectangle : enable

// How much of the light from all around is kept away from each pixel, as alpha.

[DIRECTIVES]

#define DEPTH_TEXTURE texture0
#include "DepthAndNormals.glsl"

#ifdef FRAGMENT_PROGRAM
uniform vec3 NearFar; // near, far, far - near
uniform float radius = 15.0;

float toDistance(float depth)
{
    return NearFar.y * NearFar.x / (NearFar.y - depth * NearFar.z);
}

void main()
{
    vec2 at = gl_TexCoord[0].st;
    float depth = readDepth(at);
    if (depth == 1.0) discard;
    vec3 normal = readNormal(at);
    float distance = toDistance(depth);
    float reach = radius * (1.0 - (distance - NearFar.x) / NearFar.z) * NearFar.z / NearFar.y;
    float noise = sin(dot(at, vec2(12.9898, 78.233)));

    float occlusion = 0.0;
    for (float i = 1.0; i <= 32.0; i += 1.0) {
        vec3 random = fract(noise * vec3(43758.5453, 95644.6521, 21549.2654) * i) * 2.0 - 1.0;
        vec3 ray = reach * normalize(random);
        if (dot(ray, normal) < 0.0) ray = -ray;
        float occluder =
            0.5 * (toDistance(readDepth(at + ray.xy)) + toDistance(readDepth(at - ray.xy)));
        float behind = distance - occluder;
        occlusion += step(0.0, behind) * (1.0 - step(0.005, behind / NearFar.z)) *
                     (1.0 - abs(dot(readNormal(at + ray.xy), normal)));
    }
    gl_FragColor = vec4(0.0, 0.0, 0.0, occlusion / 32.0);
}
#endif
