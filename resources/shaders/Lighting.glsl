#version 120
#extension GL_ARB_texture_rectangle : enable

// Lights an image by its normals and the first light.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0; // colour
uniform sampler2DRect texture2; // normals

void main()
{
    vec2 at = gl_TexCoord[0].st;
    vec4 color = texture2DRect(texture0, at);
    vec3 normal = texture2DRect(texture2, at).xyz * 2.0 - 1.0;
    float facing = max(dot(normal, normalize(gl_LightSource[0].position.xyz)), 0.0);
    gl_FragColor = vec4(color.rgb * gl_LightSource[0].diffuse.rgb * facing, color.a);
}
#endif
