#version 120
#extension GL_ARB_texture_rectangle : enable

// The bright areas of an image; the others are transparent.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0;

void main()
{
    vec3 color = texture2DRect(texture0, gl_TexCoord[0].st).rgb;
    float brightness = (color.r + color.g + color.b) / 3.0;
    gl_FragColor = vec4(color, smoothstep(0.5, 0.9, brightness));
}
#endif
