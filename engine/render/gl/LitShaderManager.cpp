/*
 * Turns GLSL text files into linked programs on first request and keeps them for later ones. A
 * request goes through LoadStages, which expands includes and inserts the directives for each
 * stage, then through compiling and linking; fixed programs are kept by kind, lighting programs by
 * their flags. Requests first drop what was built for another way of storing depth, so a returned
 * pointer may be stale after the next request. Building and using programs needs a current
 * context, and failures go to the log and come back as null.
 */
#include "engine/render/gl/LitShaderManager.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/services/LitXmlLogStream.h"
#include "platform/Folders.h"

#include <QCursor>
#include <QFile>
#include <QGuiApplication>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QRegularExpression>

#include <array>

namespace {

QOpenGLFunctions& ShaderGl() { return *QOpenGLContext::currentContext()->functions(); }

// One file can serve several programs that differ in their directives, as DrawSSAO does for DIR_X
// and DIR_Y. The directives must end with a line break, because ENCODED_DEPTH may be appended
// directly.
struct ProgramSource {
    const char* m_name;
    const char* m_directives;
    /// Reads depth that may be kept in the four bytes of a colour.
    bool m_bReadsDepth = false;
};

/// By LitProgramKind.
constexpr std::array<ProgramSource, 17> SOURCES{{
    {"EdgeDetect", ""},
    {"Silhouette", ""},
    {"SSAO", "", true},
    {"DrawSSAO", "#define DIR_X\n", true},
    {"DrawSSAO", "#define DIR_Y\n", true},
    {"Shadow", ""},
    {"Lighting", ""},
    {"Gaussian", "#define RADIUS_5\n#define DIR_X\n"},
    {"Gaussian", "#define RADIUS_5\n#define DIR_Y\n"},
    {"Gaussian", "#define RADIUS_9\n#define DIR_X\n"},
    {"Gaussian", "#define RADIUS_9\n#define DIR_Y\n"},
    {"Gaussian", "#define RADIUS_CUSTOM\n#define DIR_X\n"},
    {"Gaussian", "#define RADIUS_CUSTOM\n#define DIR_Y\n"},
    {"RenderPicking", ""},
    {"Glow", ""},
    {"DrawGlow", ""},
    {"SampleMean", ""},
}};

struct FlagDirective {
    std::uint32_t m_nFlag;
    const char* m_name;
};

constexpr FlagDirective LIGHTING_DIRECTIVES[] = {
    {LIT_LIGHTING_ON, "COMPUTE_LIGHTING"},
    {LIT_LIGHTING_PER_PIXEL, "PER_PIXEL_LIGHTING"},
    {LIT_LIGHTING_VERTEX_COLORS, "VERTEX_COLORS"},
    {LIT_LIGHTING_AMBIENT_VERTEX_COLORS, "AMBIENT_VERTEX_COLORS"},
    {LIT_LIGHTING_NORMALS, "NORMAL"},
    {LIT_LIGHTING_DEPTH_COLOR, "DEDICATEDDEPTH"},
    {LIT_LIGHTING_SHADOW, "SHADOW"},
    {LIT_LIGHTING_SMOOTH_SHADOW, "SHADOWSMOOTH"},
};
constexpr const char* LIGHT_TYPES[] = {"LIGHT_TYPE_NONE", "LIGHT_TYPE_DIR", "LIGHT_TYPE_POS",
                                       "LIGHT_TYPE_SPOT"};
/// By LitTextureMode.
constexpr const char* TEXTURE_MODES[] = {nullptr,           "TEXTURE_MODULATE", "TEXTURE_DECAL",
                                         "TEXTURE_REPLACE", "TEXTURE_BLEND",    "TEXTURE_ADD"};

const std::string ENCODED_DEPTH = "#define ENCODED_DEDICATEDDEPTH\n";

/// Depth images with four bytes a pixel hold the depth spread over these.
bool IsDepthEncoded() {
    return CLitPreferences::GetInstance().GetHardwareSupportDedicatedDepthBuffer() == GL_RGBA8;
}

// Bits 8 to 11 and 12 to 15 describe the two texture units: the lowest bit says whether it
// mirrors, the rest is the mode, at most 5. A value of 5 gives TEXTURE_DECAL with mirrors "true".
// From bit 16 on, each of eight lights has two bits: 0x00090000 makes light 0 LIGHT_TYPE_DIR,
// light 1 LIGHT_TYPE_POS and the others LIGHT_TYPE_NONE.
std::string GetLightingDirectives(std::uint32_t flags) {
    std::string directives;
    for (const FlagDirective& directive : LIGHTING_DIRECTIVES)
        if (flags & directive.m_nFlag)
            directives += std::string("#define ") + directive.m_name + '\n';
    if (flags & LIT_LIGHTING_DEPTH_COLOR && IsDepthEncoded()) directives += ENCODED_DEPTH;
    const auto define = [&](const std::string& name, const char* value) {
        directives += "#define " + name + ' ' + value + '\n';
    };
    for (int unit = 0; unit < 2; ++unit) {
        const std::uint32_t texture = flags >> (8 + 4 * unit) & 15;
        const std::string name = "TEXTURE" + std::to_string(unit);
        // Below 2 the mode is 0, no texture, so the null entry of TEXTURE_MODES isn't read.
        if (texture < 2) continue;
        define(name, TEXTURE_MODES[texture / 2]);
        define(name + "_MIRRORS", texture % 2 ? "true" : "false");
    }
    for (int light = 0; light < 8; ++light)
        define("LIGHT_" + std::to_string(light), LIGHT_TYPES[flags >> (16 + 2 * light) & 3]);
    return directives;
}

/// With the texts that it includes; empty when one of them is missing.
QString LoadShaderResource(const QString& fileName) {
    QFile file(platform::resourcesFolder() + QLatin1String("/shaders/") + fileName);
    if (!file.open(QIODevice::ReadOnly)) return {};
    QString text = QString::fromUtf8(file.readAll());
    static const QRegularExpression s_include(QStringLiteral(R"-(#include "(\w+\.glsl)")-"));
    // The search starts afresh after each replacement, since positions have shifted. Included text
    // arrives already expanded by the recursion, so files must not include each other in a circle.
    // An empty file counts as missing.
    for (auto line = s_include.match(text); line.hasMatch(); line = s_include.match(text)) {
        const QString included = LoadShaderResource(line.captured(1));
        if (included.isEmpty()) return {};
        text.replace(line.capturedStart(), line.capturedLength(), included);
    }
    return text;
}

/// 0 when it doesn't compile.
GLuint CompileShader(GLenum stage, const std::string& source) {
    const GLuint shader = ShaderGl().glCreateShader(stage);
    const char* text = source.c_str();
    ShaderGl().glShaderSource(shader, 1, &text, nullptr);
    ShaderGl().glCompileShader(shader);
    GLint compiled = GL_FALSE;
    ShaderGl().glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;
    GLint length = 0;
    ShaderGl().glGetShaderiv(shader, GL_INFO_LOG_LENGTH, &length);
    std::string log(std::size_t(std::max(length, 0)), '\0');
    if (length) ShaderGl().glGetShaderInfoLog(shader, length, nullptr, log.data());
    GetXmlLogStream() << log.c_str() << std::endl;
    ShaderGl().glDeleteShader(shader);
    return 0;
}

} // namespace

// One program

std::unique_ptr<CLitShaderProgram> CLitShaderProgram::Build(const std::string& vertexSource,
                                                            const std::string& fragmentSource) {
    const GLuint vertex = CompileShader(GL_VERTEX_SHADER, vertexSource);
    // A failed vertex stage saves compiling the fragments; the 0 then skips linking too.
    const GLuint fragment = vertex ? CompileShader(GL_FRAGMENT_SHADER, fragmentSource) : 0;
    GLuint program = 0;
    GLint linked = GL_FALSE;
    if (vertex && fragment) {
        program = ShaderGl().glCreateProgram();
        ShaderGl().glAttachShader(program, vertex);
        ShaderGl().glAttachShader(program, fragment);
        ShaderGl().glLinkProgram(program);
        ShaderGl().glGetProgramiv(program, GL_LINK_STATUS, &linked);
    }
    // The program keeps them as long as it needs them; 0 is ignored.
    ShaderGl().glDeleteShader(vertex);
    ShaderGl().glDeleteShader(fragment);
    if (linked) return std::unique_ptr<CLitShaderProgram>(new CLitShaderProgram(program));
    if (program) {
        std::array<char, 1024> log{};
        ShaderGl().glGetProgramInfoLog(program, GLsizei(log.size()), nullptr, log.data());
        GetXmlLogStream() << log.data() << std::endl;
        ShaderGl().glDeleteProgram(program);
    }
    return nullptr;
}

CLitShaderProgram::~CLitShaderProgram() {
    // A program can be deleted just in a context that knows it, so the owner must make that one
    // current first, as CLitRC's destructor does.
    if (QOpenGLContext::currentContext()) ShaderGl().glDeleteProgram(m_nProgram);
}

void CLitShaderProgram::Begin() {
    ShaderGl().glUseProgram(m_nProgram);
    m_bActive = true;
}

void CLitShaderProgram::UseNone() { ShaderGl().glUseProgram(0); }

void CLitShaderProgram::End() {
    UseNone();
    m_bActive = false;
}

int CLitShaderProgram::GetUniformLocation(const char* name) {
    for (const auto& [known, location] : m_locations)
        if (known == name) return location;
    // Names that the program doesn't have are kept too, with -1, which OpenGL ignores when a value
    // is set.
    return m_locations.emplace_back(name, ShaderGl().glGetUniformLocation(m_nProgram, name)).second;
}

// Applies to the program in use, so Begin must come first. The argument's type picks the overload:
// a float uniform needs 1.0f, because OpenGL refuses an integer for it.
void CLitShaderProgram::SetUniform(const char* name, int value) {
    ShaderGl().glUniform1i(GetUniformLocation(name), value);
}

void CLitShaderProgram::SetUniform(const char* name, float value) {
    ShaderGl().glUniform1f(GetUniformLocation(name), value);
}

void CLitShaderProgram::SetUniform(const char* name, float x, float y, float z) {
    ShaderGl().glUniform3f(GetUniformLocation(name), x, y, z);
}

void CLitShaderProgram::SetUniform(const char* name, float x, float y, float z, float w) {
    ShaderGl().glUniform4f(GetUniformLocation(name), x, y, z, w);
}

// All of a context

CLitShaderProgram* CLitShaderManager::GetProgram(int kind) {
    if (!m_bSupported || kind < 0 || kind >= int(SOURCES.size())) return nullptr;
    DropOutdated();
    // A failed build leaves its null entry in the map, so later requests return null at once
    // instead of compiling again.
    const auto [entry, isNew] = m_programs.try_emplace(kind);
    if (isNew) entry->second = Build(LoadStages(kind));
    return entry->second.get();
}

std::function<CLitShaderProgram*()> CLitShaderManager::BuildAside(LitProgramKind kind) {
    if (!m_bSupported) return [] { return nullptr; };
    DropOutdated();
    // The text is loaded now, while compiling waits for the call, which needs a current context
    // and a living manager. A program that was built meanwhile is returned as it is. The manager's
    // own Build is bypassed, so the cursor stays unchanged.
    return [this, kind, stages = LoadStages(kind)] {
        auto& program = m_programs[kind];
        if (!program) program = CLitShaderProgram::Build(stages.m_vertex, stages.m_fragment);
        return program.get();
    };
}

CLitShaderProgram* CLitShaderManager::GetLightingProgram(std::uint32_t flags) {
    if (!m_bSupported) return nullptr;
    DropOutdated();
    // One failure blocks all lighting programs, including those already built. DropOutdated has to
    // come before this test because it may lift the block.
    if (m_bLightingFailed) return nullptr;
    flags |= m_nExtraLightingFlags;
    const auto [entry, isNew] = m_lightingPrograms.try_emplace(flags);
    if (isNew) {
        entry->second = Build(LoadStages(QStringLiteral("Render"), GetLightingDirectives(flags)));
        m_bLightingFailed = !entry->second;
    }
    return entry->second.get();
}

// Each is built for one way of keeping depth, which the preferences may change at any time.
void CLitShaderManager::DropOutdated() {
    const bool encoded = IsDepthEncoded();
    // Stores the new state and compares the old one in a single step. The programs are destroyed
    // below, so a context must be current for OpenGL to free them.
    if (std::exchange(m_bDepthEncoded, encoded) == encoded) return;
    m_programs.clear();
    m_lightingPrograms.clear();
    m_bLightingFailed = false;
}

CLitShaderManager::Stages CLitShaderManager::LoadStages(int kind) {
    const ProgramSource& source = SOURCES[std::size_t(kind)];
    std::string directives = source.m_directives;
    if (source.m_bReadsDepth && IsDepthEncoded()) directives += ENCODED_DEPTH;
    return LoadStages(QLatin1String(source.m_name), directives);
}

CLitShaderManager::Stages CLitShaderManager::LoadStages(const QString& name,
                                                        const std::string& directives) {
    const QString source = LoadShaderResource(name + QLatin1String(".glsl"));
    // Both stages come from the same file and differ in the first define. The kind with DIR_X gets
    // "#define VERTEX_PROGRAM", then "#define DIR_X" in its vertex stage. A missing file leaves
    // both texts empty, which Build checks.
    const auto getStage = [&](const char* stage) {
        const std::string all = std::string("#define ") + stage + '\n' + directives;
        return QString(source)
            .replace(QLatin1String("[DIRECTIVES]"), QString::fromStdString(all))
            .toStdString();
    };
    return {getStage("VERTEX_PROGRAM"), getStage("FRAGMENT_PROGRAM")};
}

std::unique_ptr<CLitShaderProgram> CLitShaderManager::Build(const Stages& stages) {
    if (stages.m_vertex.empty()) return nullptr;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    auto program = CLitShaderProgram::Build(stages.m_vertex, stages.m_fragment);
    QGuiApplication::restoreOverrideCursor();
    return program;
}
