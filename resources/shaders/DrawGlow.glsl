#version 120

// Adds a plain texture to what is there.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2D texture0;

void main()
{
    gl_FragColor = texture2D(texture0, gl_TexCoord[0].st);
}
#endif
