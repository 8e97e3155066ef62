#version 120
#extension GL_ARB_texture_rectangle : enable

// Draws an object in the colour that names it. Blue without red and green is the ground, behind
// everything else.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform vec4 vColor;

void main()
{
    gl_FragDepth = vColor == vec4(0.0, 0.0, 1.0, 1.0) ? 0.999999 : gl_FragCoord.z;
    gl_FragColor = vColor;
}
#endif
