#version 120
#extension GL_ARB_texture_rectangle : enable

// The bright areas of an image; the others are transparent.

[DIRECTIVES]

#include "PlainVertices.glsl"

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0;
// Greater than 0 for images without a background: only what is opaque glows there, this much
// brighter, in colours that are multiplied by their opacity.
uniform float cutOutFactor = 0.0;

void main()
{
    vec4 pixel = texture2DRect(texture0, gl_TexCoord[0].st);
    vec3 color = pixel.rgb;
    float brightness = (color.r + color.g + color.b) / 3.0;
    float glow = smoothstep(0.5, 0.9, brightness);
    if (cutOutFactor > 0.0) {
        glow *= pixel.a;
        color = min(color * cutOutFactor, 1.0) * glow;
    }
    gl_FragColor = vec4(color, glow);
}
#endif
