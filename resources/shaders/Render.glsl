#version 120
#extension GL_ARB_texture_rectangle : enable

// Lights and textures the surfaces of the scene as OpenGL does without a program, and writes, for
// effects over the whole image, their normals and depths as further colours.

#define LIGHT_TYPE_NONE 0
#define LIGHT_TYPE_DIR 1
#define LIGHT_TYPE_POS 2
#define LIGHT_TYPE_SPOT 3

#define TEXTURE_MODULATE 1
#define TEXTURE_DECAL 2
#define TEXTURE_REPLACE 3
#define TEXTURE_BLEND 4
#define TEXTURE_ADD 5

[DIRECTIVES]

#ifndef COMPUTE_LIGHTING
#undef PER_PIXEL_LIGHTING
#endif
#ifndef PER_PIXEL_LIGHTING
#undef SHADOW
#endif

varying vec3 vNormal;
#ifdef PER_PIXEL_LIGHTING
varying vec3 vPosition;
varying vec4 vDiffuse;
#else
varying vec4 vColor;
varying vec4 vBackColor;
#endif
#ifdef SHADOW
varying vec4 vShadow;
#endif

#ifdef COMPUTE_LIGHTING
vec3 getAmbient(vec4 diffuse)
{
#ifdef AMBIENT_VERTEX_COLORS
    return diffuse.rgb;
#else
    return gl_FrontMaterial.ambient.rgb;
#endif
}

vec3 lit(gl_LightSourceParameters light, int type, vec4 diffuse, vec3 normal, vec3 position)
{
    if (type == LIGHT_TYPE_NONE) return vec3(0.0);
    vec3 toLight = light.position.xyz;
    if (type != LIGHT_TYPE_DIR) toLight -= position;
    toLight = normalize(toLight);
    float strength = 1.0;
    if (type == LIGHT_TYPE_SPOT) {
        float inside = dot(-toLight, normalize(light.spotDirection));
        if (inside <= light.spotCosCutoff) return vec3(0.0);
        strength = pow(max(inside, 0.0001), light.spotExponent);
    }

    vec3 color = getAmbient(diffuse) * light.ambient.rgb;
    float facing = dot(toLight, normal);
    if (facing > 0.0) {
        float shine = max(dot(normal, normalize(toLight + vec3(0.0, 0.0, 1.0))), 0.0001);
        shine = pow(shine, gl_FrontMaterial.shininess);
        color += diffuse.rgb * light.diffuse.rgb * facing +
                 gl_FrontMaterial.specular.rgb * light.specular.rgb * shine;
    }
    return color * strength;
}

vec4 litByAll(vec4 diffuse, vec3 normal, vec3 position)
{
    vec3 color = gl_FrontMaterial.emission.rgb + getAmbient(diffuse) * gl_LightModel.ambient.rgb;
    color += lit(gl_LightSource[0], LIGHT_0, diffuse, normal, position);
    color += lit(gl_LightSource[1], LIGHT_1, diffuse, normal, position);
    color += lit(gl_LightSource[2], LIGHT_2, diffuse, normal, position);
    color += lit(gl_LightSource[3], LIGHT_3, diffuse, normal, position);
    color += lit(gl_LightSource[4], LIGHT_4, diffuse, normal, position);
    color += lit(gl_LightSource[5], LIGHT_5, diffuse, normal, position);
    color += lit(gl_LightSource[6], LIGHT_6, diffuse, normal, position);
    color += lit(gl_LightSource[7], LIGHT_7, diffuse, normal, position);
    return vec4(clamp(color, 0.0, 1.0), diffuse.a);
}
#endif

#ifdef VERTEX_PROGRAM
vec4 mirroredBySphere(vec3 position, vec3 normal)
{
    vec3 mirrored = reflect(normalize(position), normal);
    float m = 2.0 * sqrt(dot(mirrored.xy, mirrored.xy) + (mirrored.z + 1.0) * (mirrored.z + 1.0));
    return vec4(mirrored.xy / m + 0.5, 0.0, 1.0);
}

void main()
{
    vec3 position = vec3(gl_ModelViewMatrix * gl_Vertex);
    vNormal = normalize(gl_NormalMatrix * normalize(gl_Normal));
#ifdef VERTEX_COLORS
    vec4 diffuse = gl_Color;
#else
    vec4 diffuse = gl_FrontMaterial.diffuse;
#endif
#ifdef PER_PIXEL_LIGHTING
    vPosition = position;
    vDiffuse = diffuse;
#elif defined(COMPUTE_LIGHTING)
    vColor = litByAll(diffuse, vNormal, position);
    vBackColor = litByAll(diffuse, -vNormal, position);
#else
    vColor = diffuse;
    vBackColor = diffuse;
#endif
#ifdef SHADOW
    vShadow = gl_TextureMatrix[2] * gl_ModelViewMatrix * gl_Vertex;
#endif
#ifdef TEXTURE0
    gl_TexCoord[0] = gl_TextureMatrix[0] *
                     (TEXTURE0_MIRRORS ? mirroredBySphere(position, vNormal) : gl_MultiTexCoord0);
#endif
#ifdef TEXTURE1
    gl_TexCoord[1] = gl_TextureMatrix[1] *
                     (TEXTURE1_MIRRORS ? mirroredBySphere(position, vNormal) : gl_MultiTexCoord1);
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

// Surfaces that one can see through are drawn in two passes: what lies behind the nearest of them,
// and those.
uniform sampler2DShadow sNearest;
uniform vec3 toNearest; // size of a pixel, 0 outside of these passes; what to add to the depth

vec4 textured(vec4 color, vec4 texel, int mode)
{
    if (mode == TEXTURE_DECAL) return vec4(mix(color.rgb, texel.rgb, texel.a), color.a);
    color.a *= texel.a;
    if (mode == TEXTURE_REPLACE)
        color.rgb = texel.rgb;
    else if (mode == TEXTURE_BLEND) // with black
        color.rgb *= 1.0 - texel.rgb;
    else if (mode == TEXTURE_ADD)
        color.rgb += texel.rgb;
    else
        color.rgb *= texel.rgb;
    return color;
}

#ifdef SHADOW
uniform sampler2DShadow sShadow1;

float getBrightness()
{
    if (vShadow.w <= 0.0) return 1.0; // behind a spot, where its map would appear upside down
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
    if (toNearest.x > 0.0) {
        vec3 place = vec3(gl_FragCoord.xy * toNearest.xy, gl_FragCoord.z + toNearest.z);
        if (shadow2D(sNearest, place).a == 0.0) discard;
    }

    vec3 normal = normalize(gl_FrontFacing ? vNormal : -vNormal);
#ifdef PER_PIXEL_LIGHTING
    vec4 color = litByAll(vDiffuse, normal, vPosition);
#ifdef SHADOW
    color.rgb *= getBrightness();
#endif
#else
    vec4 color = gl_FrontFacing ? vColor : vBackColor;
#endif

#ifdef TEXTURE0
    color = textured(color, texture2D(sTexture0, gl_TexCoord[0].st), TEXTURE0);
#endif
#ifdef TEXTURE1
    color = textured(color, texture2D(sTexture1, gl_TexCoord[1].st), TEXTURE1);
#endif

    gl_FragData[0] = color;
    gl_FragData[3] = color; // on another background, in images with transparency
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
