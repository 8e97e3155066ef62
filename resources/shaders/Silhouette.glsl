#version 120
#extension GL_ARB_texture_rectangle : enable

// Black where a surface ends before one that lies farther away.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0; // depth
uniform float threshold;
uniform float reach; // in pixels

void main()
{
    vec2 at = gl_TexCoord[0].st;
    float around = texture2DRect(texture0, at + reach * vec2(-1.0, -1.0)).r +
                   texture2DRect(texture0, at + reach * vec2(1.0, -1.0)).r +
                   texture2DRect(texture0, at + reach * vec2(-1.0, 1.0)).r +
                   texture2DRect(texture0, at + reach * vec2(1.0, 1.0)).r;
    float difference = texture2DRect(texture0, at).r - around * 0.25;
    gl_FragColor = vec4(0.0, 0.0, 0.0, step(0.75 * threshold, difference));
}
#endif
