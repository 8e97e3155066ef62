// The vertex stage of the programs that only work on pixels.

#ifdef VERTEX_PROGRAM
void main()
{
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_ClipVertex = gl_ModelViewMatrix * gl_Vertex;
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
}
#endif
