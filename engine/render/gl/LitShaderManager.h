#pragma once

#include <QString>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

/// Programs over whole images, by their numbers.
enum LitProgramKind : int {
    LIT_PROGRAM_EDGE_DETECT = 0,
    LIT_PROGRAM_SILHOUETTE = 1,
    LIT_PROGRAM_SSAO = 2,
    LIT_PROGRAM_DRAW_SSAO_X = 3,
    LIT_PROGRAM_DRAW_SSAO_Y = 4,
    LIT_PROGRAM_SHADOW = 5,
    LIT_PROGRAM_LIGHTING = 6,
    /// Blurs: over 5 or 9 pixels, or as many as "nSize" says, in one direction.
    /// @{
    LIT_PROGRAM_BLUR_5_X = 7,
    LIT_PROGRAM_BLUR_5_Y = 8,
    LIT_PROGRAM_BLUR_9_X = 9,
    LIT_PROGRAM_BLUR_9_Y = 10,
    LIT_PROGRAM_BLUR_X = 11,
    LIT_PROGRAM_BLUR_Y = 12,
    /// @}
    LIT_PROGRAM_PICKING = 13,
    LIT_PROGRAM_GLOW = 14,
    LIT_PROGRAM_DRAW_GLOW = 15,
    /// See LitDrawSampleMean.
    LIT_PROGRAM_SAMPLE_MEAN = 16
};

/// Features of a lighting shader, combined with |.
enum LitLightingFlag : std::uint32_t {
    LIT_LIGHTING_ON = 0x1,
    LIT_LIGHTING_PER_PIXEL = 0x2,
    /// Colours of vertices take the place of the material's diffuse colour, and of its ambient one.
    /// @{
    LIT_LIGHTING_VERTEX_COLORS = 0x4,
    LIT_LIGHTING_AMBIENT_VERTEX_COLORS = 0x8,
    /// @}
    /// Writes normals, and depth, as further colours.
    /// @{
    LIT_LIGHTING_NORMALS = 0x10,
    LIT_LIGHTING_DEPTH_COLOR = 0x20,
    /// @}
    LIT_LIGHTING_SHADOW = 0x40,
    LIT_LIGHTING_SMOOTH_SHADOW = 0x80
};

/// How a texture combines with the colour under it, as OpenGL names it.
enum class LitTextureMode { LIT_OFF, LIT_MODULATE, LIT_DECAL, LIT_REPLACE, LIT_BLEND, LIT_ADD };

/// The bits of a lighting program for texture unit 0 or 1. A texture that mirrors takes its
/// coordinates from the normals, as a sphere map.
constexpr std::uint32_t LitTextureFlags(unsigned unit, LitTextureMode mode, bool mirrors = false) {
    return (2 * std::uint32_t(mode) + mirrors) << (8 + 4 * unit);
}

enum class LitLightType { LIT_NONE, LIT_DIRECTIONAL, LIT_POSITIONAL, LIT_SPOT };

/// The bits of a lighting program for the light of that index, 0 to 7.
constexpr std::uint32_t LitLightFlags(int light, LitLightType type) {
    return std::uint32_t(type) << (16 + 2 * light);
}

/// A linked program of a vertex and a fragment shader.
class CLitShaderProgram {
public:
    /// Null, with the driver's reasons on the standard output, when it can't be built.
    static std::unique_ptr<CLitShaderProgram> Build(const std::string& vertexSource,
                                                    const std::string& fragmentSource);
    ~CLitShaderProgram();
    CLitShaderProgram(const CLitShaderProgram&) = delete;
    CLitShaderProgram& operator=(const CLitShaderProgram&) = delete;

    void Begin();
    void End();
    /// Ends whichever program is in use.
    static void UseNone();
    bool IsActive() const { return m_bActive; }

    /// Between Begin and End. Names that the program lacks are ignored.
    /// @{
    void SetUniform(const char* name, int value);
    void SetUniform(const char* name, float value);
    void SetUniform(const char* name, float x, float y, float z);
    void SetUniform(const char* name, float x, float y, float z, float w);
    /// @}
    bool HasUniform(const char* name) { return GetUniformLocation(name) >= 0; }

private:
    explicit CLitShaderProgram(std::uint32_t program) : m_nProgram(program) {}
    int GetUniformLocation(const char* name);

    std::uint32_t m_nProgram;
    bool m_bActive = false;
    // The driver is asked once a name.
    std::vector<std::pair<std::string, int>> m_locations;
};

/// Builds a render context's programs when they are first asked for, from the texts in
/// resources/shaders. A text holds both stages; what it is to do is defined at its mark
/// "[DIRECTIVES]", and a line #include "Name.glsl" stands for that text. What failed to build is
/// null and isn't tried again. Used with the render context current.
class CLitShaderManager {
public:
    /// `supported` is false for a driver without programs: everything is null then.
    explicit CLitShaderManager(bool supported) : m_bSupported(supported) {}

    /// Null also for numbers that there aren't.
    CLitShaderProgram* GetProgram(int kind);
    /// Work for another thread that has the render context until it is needed here again: builds
    /// the program there, and answers it.
    std::function<CLitShaderProgram*()> BuildAside(LitProgramKind kind);
    /// `flags` are bits of LitLightingFlag, LitTextureFlags and LitLightFlags.
    CLitShaderProgram* GetLightingProgram(std::uint32_t flags);
    /// Added to the flags of every lighting program: set before each pass.
    /// @{
    void SetExtraLightingFlags(std::uint32_t flags) { m_nExtraLightingFlags = flags; }
    std::uint32_t GetExtraLightingFlags() const { return m_nExtraLightingFlags; }
    /// @}

private:
    /// The texts of a program's stages; empty when they can't be read.
    struct Stages {
        std::string m_vertex, m_fragment;
    };

    void DropOutdated();
    static Stages LoadStages(int kind);
    static Stages LoadStages(const QString& name, const std::string& directives);
    static std::unique_ptr<CLitShaderProgram> Build(const Stages& stages);

    bool m_bSupported;
    bool m_bLightingFailed = false;
    bool m_bDepthEncoded = false;
    std::uint32_t m_nExtraLightingFlags = 0;
    std::map<int, std::unique_ptr<CLitShaderProgram>> m_programs;
    std::map<std::uint32_t, std::unique_ptr<CLitShaderProgram>> m_lightingPrograms;
};
