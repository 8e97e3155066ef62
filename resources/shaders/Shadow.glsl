#version 120
#extension GL_ARB_texture_rectangle : enable

// Darkens the pixels that a light can't see.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0; // depth, as the viewer sees it
uniform sampler2D texture1;     // and as the light does

void main()
{
    float depth = texture2DRect(texture0, gl_TexCoord[0].st).r;
    vec4 seen = gl_TextureMatrix[1] * vec4(gl_FragCoord.xy, depth, 1.0);
    seen.xyz /= seen.w;
    float lit = texture2D(texture1, seen.xy).r;
    bool dark = depth < 1.0 && lit < 1.0 && seen.z > lit;
    gl_FragColor = vec4(0.0, 0.0, 0.0, dark ? 0.8 : 0.0);
}
#endif
