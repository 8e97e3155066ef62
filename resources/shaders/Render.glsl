#version 120
#extension GL_ARB_texture_rectangle : enable

// Lights the surfaces of the scene and writes, for effects over the whole image, their normals and
// depths as further colours.

#define LIGHT_TYPE_NONE 0
#define LIGHT_TYPE_DIR 1
#define LIGHT_TYPE_POS 2
#define LIGHT_TYPE_SPOT 3

[DIRECTIVES]

#ifndef LIGHT_0
#define LIGHT_0 LIGHT_TYPE_NONE
#endif
#ifndef LIGHT_1
#define LIGHT_1 LIGHT_TYPE_NONE
#endif
#ifndef LIGHT_2
#define LIGHT_2 LIGHT_TYPE_NONE
#endif

#ifndef COMPUTE_LIGHTING
#undef PER_PIXEL_LIGHTING
#endif
#ifndef PER_PIXEL_LIGHTING
#undef SHADOW
#endif

varying vec3 vNormal;
#ifdef PER_PIXEL_LIGHTING
varying vec3 vPosition;
#else
varying vec4 vColor;
#endif
#ifdef SHADOW
varying vec4 vShadow;
#endif

#ifdef COMPUTE_LIGHTING
vec3 lit(gl_LightSourceParameters light, int type, vec3 normal, vec3 position)
{
    if (type == LIGHT_TYPE_NONE) return vec3(0.0);
    vec3 toLight = light.position.xyz;
    if (type != LIGHT_TYPE_DIR) toLight -= position;
    toLight = normalize(toLight);
    if (type == LIGHT_TYPE_SPOT &&
        dot(-toLight, normalize(light.spotDirection)) <= light.spotCosCutoff)
        return vec3(0.0);

    float facing = clamp(dot(toLight, normal), 0.0, 1.0);
    if (facing == 0.0) return vec3(0.0);
#ifdef PER_PIXEL_LIGHTING
    float shine = dot(reflect(toLight, normal), normalize(position));
#else
    float shine = type == LIGHT_TYPE_DIR ? dot(normal, light.halfVector.xyz)
                                         : dot(reflect(toLight, normal), normalize(position));
#endif
    shine = pow(max(shine, 0.0001), gl_FrontMaterial.shininess);
    return gl_FrontMaterial.diffuse.rgb * light.diffuse.rgb * facing +
           gl_FrontMaterial.specular.rgb * light.specular.rgb * shine;
}

vec4 litByAll(vec3 normal, vec3 position)
{
    vec3 color = gl_FrontLightModelProduct.sceneColor.rgb;
    color += lit(gl_LightSource[0], LIGHT_0, normal, position);
    color += lit(gl_LightSource[1], LIGHT_1, normal, position);
    color += lit(gl_LightSource[2], LIGHT_2, normal, position);
    return vec4(color, gl_FrontMaterial.diffuse.a);
}
#endif

#ifdef VERTEX_PROGRAM
void main()
{
    vec3 position = vec3(gl_ModelViewMatrix * gl_Vertex);
    vNormal = gl_NormalMatrix * normalize(gl_Normal);
#ifdef PER_PIXEL_LIGHTING
    vPosition = position;
#elif defined(COMPUTE_LIGHTING)
    vColor = litByAll(normalize(vNormal), position);
#else
    vColor = gl_FrontMaterial.diffuse;
#endif
#ifdef SHADOW
    vShadow = gl_TextureMatrix[3] * gl_ModelViewMatrix * gl_Vertex;
#endif
#ifdef TEXTURE0
    gl_TexCoord[0] = gl_TextureMatrix[0] * gl_MultiTexCoord0;
#endif
#ifdef TEXTURE1
    // as mirrored by a sphere
    vec3 mirrored = reflect(normalize(position), normalize(vNormal));
    float m = 2.0 * sqrt(dot(mirrored.xy, mirrored.xy) + (mirrored.z + 1.0) * (mirrored.z + 1.0));
    gl_TexCoord[1] = vec4(mirrored.xy / m + 0.5, 0.0, 1.0);
#endif
    gl_ClipVertex = gl_ModelViewMatrix * gl_Vertex;
    gl_Position = ftransform();
}
#endif

#ifdef FRAGMENT_PROGRAM
#ifdef TEXTURE0
uniform sampler2D sTexture0;
#endif
#ifdef TEXTURE1
uniform sampler2D sTexture1;
#endif

#ifdef SHADOW
uniform sampler2DShadow sShadow1;

float getBrightness()
{
    float brightness = shadow2DProj(sShadow1, vShadow).r;
#ifdef SHADOWSMOOTH
    float texel = vShadow.w / 1024.0;
    for (float x = -3.5; x <= 3.5; x += 1.0)
        for (float y = -3.5; y <= 3.5; y += 1.0)
            brightness += shadow2DProj(sShadow1, vShadow + vec4(x * texel, y * texel, 0.0, 0.0)).r;
    brightness /= 64.0;
#endif
    return clamp(brightness + 0.3, 0.0, 1.0);
}
#endif

void main()
{
    vec3 normal = normalize(gl_FrontFacing ? vNormal : -vNormal);
#ifdef PER_PIXEL_LIGHTING
    vec4 color = litByAll(normal, vPosition);
#ifdef SHADOW
    color.rgb *= getBrightness();
#endif
#else
    vec4 color = vColor;
#endif

#ifdef TEXTURE0
    vec4 texture0 = texture2D(sTexture0, gl_TexCoord[0].st);
#ifdef TEXENV0_REPLACE
    color.rgb = mix(color.rgb, texture0.rgb, texture0.a);
#else
    color *= texture0;
#endif
#endif
#ifdef TEXTURE1
    vec4 texture1 = texture2D(sTexture1, gl_TexCoord[1].st);
#ifdef TEXENV1_REPLACE
    color *= texture1;
#else
    color.rgb = mix(color.rgb, texture1.rgb, texture1.a);
#endif
#endif

    gl_FragData[0] = color;
#ifdef NORMAL
    gl_FragData[1] = vec4((normal + 1.0) * 0.5, 1.0);
#endif
#ifdef DEDICATEDDEPTH
#ifdef ENCODED_DEDICATEDDEPTH
    vec4 encoded = fract(vec4(1.0, 255.0, 65025.0, 16581375.0) * gl_FragCoord.z);
    gl_FragData[2] = encoded - encoded.yzww * vec4(1.0 / 255.0, 1.0 / 255.0, 1.0 / 255.0, 0.0);
#else
    gl_FragData[2] = vec4(gl_FragCoord.z, 0.0, 0.0, 1.0);
#endif
#endif
}
#endif
