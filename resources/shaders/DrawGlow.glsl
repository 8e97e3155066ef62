#version 120

// Adds a plain texture to what is there.

[DIRECTIVES]

#ifdef VERTEX_PROGRAM
void main()
{
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
}
#endif

#ifdef FRAGMENT_PROGRAM
uniform sampler2D texture0;

void main()
{
    gl_FragColor = texture2D(texture0, gl_TexCoord[0].st);
}
#endif
