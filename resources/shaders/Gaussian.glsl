#version 120
#extension GL_ARB_texture_rectangle : enable

// Blurs an image in one direction.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0;
uniform float glowFactor = 1.0;
#ifdef RADIUS_CUSTOM
uniform int nSize = 5;
#endif

#ifdef DIR_X
const vec2 STEP = vec2(1.0, 0.0);
#else
const vec2 STEP = vec2(0.0, 1.0);
#endif

vec4 readPair(float distance)
{
    vec2 at = gl_TexCoord[0].st;
    return texture2DRect(texture0, at + distance * STEP) +
           texture2DRect(texture0, at - distance * STEP);
}

void main()
{
    vec4 color = texture2DRect(texture0, gl_TexCoord[0].st);
#if defined(RADIUS_5)
    color += 0.9 * readPair(1.0) + 0.5 * readPair(2.0) + 0.1 * readPair(3.0);
    color /= 4.0;
#elif defined(RADIUS_9)
    color += 0.93 * readPair(1.0);
    for (float i = 2.0; i <= 9.0; i += 1.0)
        color += (1.0 - i * 0.1) * readPair(i);
    color /= 10.06;
#else
    float weights = 1.0;
    for (int i = 0; i < nSize; ++i) {
        float weight = float(nSize - i) * 0.93 / float(nSize);
        color += weight * readPair(float(i + 1));
        weights += 2.0 * weight;
    }
    color /= weights;
#endif
#ifdef DIR_Y
    color *= glowFactor;
#endif
    gl_FragColor = color;
}
#endif
