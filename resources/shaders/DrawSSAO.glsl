#version 120
#extension GL_ARB_texture_rectangle : enable

// Smooths an image of SSAO in one direction, but not across edges.

[DIRECTIVES]

#ifdef VERTEX_PROGRAM
void main()
{
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
}
#endif

#ifdef FRAGMENT_PROGRAM
uniform sampler2DRect texture0; // occlusion
uniform sampler2DRect texture1; // depth
uniform sampler2DRect texture2; // normals
uniform float powerFactor = 1.0;

#ifdef DIR_X
const vec2 STEP = vec2(1.0, 0.0);
#else
const vec2 STEP = vec2(0.0, 1.0);
#endif

float readDepth(vec2 at)
{
    vec4 depth = texture2DRect(texture1, at);
#ifdef ENCODED_DEDICATEDDEPTH
    return dot(depth, vec4(1.0, 1.0 / 255.0, 1.0 / 65025.0, 1.0 / 16581375.0));
#else
    return depth.r;
#endif
}

vec3 readNormal(vec2 at)
{
    return texture2DRect(texture2, at).xyz * 2.0 - 1.0;
}

void main()
{
    vec2 at = gl_TexCoord[0].st;
    float depth = readDepth(at);
    if (depth == 1.0) discard;
    vec3 normal = readNormal(at);

    float sum = 0.0;
    for (float i = -3.0; i <= 2.0; i += 1.0) {
        vec2 offset = i * STEP;
        float occluder = 0.5 * (readDepth(at + offset) + readDepth(at - offset));
        float alike = abs(dot(readNormal(at + offset), normal));
        sum += texture2DRect(texture0, at + offset).a * alike +
               (1.0 - alike) * step(0.0, depth - occluder) * 0.5;
    }
    float alpha = sum / 6.0;
#ifdef DIR_Y
    alpha *= powerFactor;
#endif
    gl_FragColor = vec4(0.0, 0.0, 0.0, alpha);
}
#endif
