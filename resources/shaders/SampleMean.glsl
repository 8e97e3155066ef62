#version 150 compatibility

// The mean of each pixel's samples. Pixels are counted by texture coordinates: drivers that turn
// windows upside down get gl_FragCoord wrong in the first draw to another target.

[DIRECTIVES]

#ifdef VERTEX_PROGRAM
void main()
{
    gl_TexCoord[0] = gl_Vertex * 0.5 + 0.5;
    gl_Position = gl_Vertex;
}
#endif

#ifdef FRAGMENT_PROGRAM
uniform sampler2DMS texture0;
uniform int numSamples;

void main()
{
    ivec2 pixel = ivec2(gl_TexCoord[0].st * vec2(textureSize(texture0)));
    vec4 sum = vec4(0.0);
    if (numSamples == 4) // as nearly always, and faster than the loop
        sum = texelFetch(texture0, pixel, 0) + texelFetch(texture0, pixel, 1) +
              texelFetch(texture0, pixel, 2) + texelFetch(texture0, pixel, 3);
    else
        for (int i = 0; i < numSamples; ++i)
            sum += texelFetch(texture0, pixel, i);
    gl_FragColor = sum / float(numSamples);
}
#endif
