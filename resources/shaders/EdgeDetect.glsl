#version 120
#extension GL_ARB_texture_rectangle : enable

// Where the image changes.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0;

void main()
{
    vec2 at = gl_TexCoord[0].st;
    vec4 sum = -9.0 * texture2DRect(texture0, at);
    for (float x = -1.0; x <= 1.0; x += 1.0)
        for (float y = -1.0; y <= 1.0; y += 1.0)
            sum += texture2DRect(texture0, at + vec2(x, y));
    gl_FragColor = sum;
}
#endif
