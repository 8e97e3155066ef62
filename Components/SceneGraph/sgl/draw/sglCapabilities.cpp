/*
 * Asks the OpenGL driver what it can do and leaves the answers in globals of the namespace sgl. A
 * Probe weighs the version number and the extension names, looks up the functions behind a feature
 * and reads its limits from GL, so a context must be current. What it finds goes into flags,
 * limits, ready-made GL enums and the function pointers of sgl. Environment variables can turn
 * some features down afterwards. Until a probe has run, the globals hold modest values such as one
 * texture unit.
 */
#include "sgl/draw/sglCapabilities.h"

#include "sgl/base/sglOStream.h"
#include "sgl/sgl.h"
#include "sgl/state/sglStatelet.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <string>

namespace sgl {

bool s_initialized = false;
bool s_software_driver = false;
int s_num_texture_units = 1;
// Depends on the number of texture units; probeTextureUnits() sets both together.
int s_num_statelet_types = 42;
int s_num_lights = 0;

int s_max_texture_size = 64;
bool s_npot_textures = false;
// This and the next hold the enum for GL itself instead of a flag, with plain GL_CLAMP as the
// fallback.
GLenum s_clamp_to_edge_mode = GL_CLAMP;
GLenum s_clamp_to_border_mode = GL_CLAMP;
// 1 means no anisotropic filtering.
float s_max_anisotropy = 1;
bool s_generate_mipmap = false;
bool s_texture_lod = false;
bool s_texture_lod_bias = false;
float s_max_lod_bias = 0;
bool s_texture_compression = false;
std::set<GLenum> s_compressed_formats;
bool s_cube_map = false;
int s_max_cube_map_size = 0;
bool s_depth_texture = false;
bool s_shadow = false;
bool s_shadow_ambient = false;
bool s_shadow_funcs = false;

bool s_texenv_add = false;
bool s_texenv_combine = false;
bool s_texenv_crossbar = false;
bool s_texenv_dot3 = false;
bool s_envmap_bumpmap = false;
// GL enums counted from GL_TEXTURE0, not plain unit numbers.
std::vector<int> s_bump_units;
std::vector<float> s_bump_matrix;

// GL_NORMALIZE brings each normal to length 1 whatever the matrix does; GL_RESCALE_NORMAL is
// cheaper but only makes up for uniform scaling.
GLenum s_normal_rescale_mode = GL_NORMALIZE;
bool s_fog_distance = false;

bool s_point_sprite = false;
bool s_point_parameters = false;
float s_point_size_min = 0;
float s_point_size_max = 0;
float s_point_fade_threshold = 0;

bool s_vertex_program = false;
int s_vertex_program_kind = 0;
bool s_fragment_program = false;
int s_fragment_program_kind = 0;

int s_stencil_bits = 0;
GLenum s_stencil_incr_op = GL_INCR;
GLenum s_stencil_decr_op = GL_DECR;

bool s_occlusion_test = false;
bool s_occlusion_query = false;
bool s_pn_triangles = false;
int s_max_pn_tess_level = 0;
bool s_framebuffer_objects = false;

bool s_multisample = false;
bool s_multisample_alpha = false;

} // namespace sgl

namespace {

using Names = std::initializer_list<const char*>;

// Each call gives a new stream at the information level. probeBumpMapping() keeps one to write its
// line in pieces.
sglOStream log() { return sglOStream(SGL_INFORMATION); }

// Only int and float have a body, so any other type fails to build.
template <typename T = int>
T get(GLenum value);

template <>
int get(GLenum value) {
    // GL writes nothing when it rejects the value, so a failed query answers 0.
    GLint result = 0;
    glGetIntegerv(value, &result);
    return result;
}

template <>
float get(GLenum value) {
    GLfloat result = 0;
    glGetFloatv(value, &result);
    return result;
}

/// Asks one driver, in the order in which the log tells of it.
class Probe {
public:
    // The added space ends the last extension name like the others, which has() relies on. The
    // version takes the leading number of the text, 1.5 from "1.5.0", or 0 if there is none. It
    // must become a float to compare with the float limits: 1.2 as a double is slightly less than
    // 1.2f and would fail the test for version 1.2.
    explicit Probe(const sglDriver& driver)
        : m_driver(driver),
          m_extensions(driver.extensions + ' '),
          m_version(float(std::atof(driver.version.c_str()))) {}

    // The order of the steps is the order of the log. Each probe writes its own globals, so a
    // later one never has to undo an earlier one.
    void run() {
        log() << "GL_VENDOR: " << m_driver.vendor << std::endl;
        log() << "GL_RENDERER: " << m_driver.renderer << std::endl;
        log() << "GL Extensions: " << m_extensions << '.' << std::endl;
        log() << "GL version: " << m_version << std::endl;
        GLfloat range[2] = {};
        glGetFloatv(GL_LINE_WIDTH_RANGE, range);
        log() << "line width range: " << range[0] << ", " << range[1] << std::endl;
        sgl::s_max_texture_size = get(GL_MAX_TEXTURE_SIZE);
        log() << "max_texture_size = " << sgl::s_max_texture_size << std::endl;

        sgl::s_npot_textures =
            tell(has({"GL_ARB_texture_non_power_of_two"}), "NPOT Textures Supported ");
        // The answers for edge, rescale and border are kept in locals because the log tells of
        // them only after the texture, stencil and occlusion probes.
        const bool edge = has(1.2f, {"GL_EXT_texture_edge_clamp", "GL_SGIS_texture_edge_clamp"});
        sgl::s_clamp_to_edge_mode = edge ? GL_CLAMP_TO_EDGE : GL_CLAMP;
        const bool rescale = has(1.2f, {"GL_EXT_rescale_normal"});
        sgl::s_normal_rescale_mode = rescale ? GL_RESCALE_NORMAL : GL_NORMALIZE;
        const bool border =
            has(1.3f, {"GL_ARB_texture_border_clamp", "GL_SGIS_texture_border_clamp"});
        sgl::s_clamp_to_border_mode = border ? GL_CLAMP_TO_BORDER : GL_CLAMP;

        probeTextureUnits();
        probeTextures();
        probeTextureCompression();
        probeStencilAndOcclusion();

        tell(edge, "clamp_to_edge supported");
        tell(border, "clamp_to_border supported");
        tell(rescale, "rescale_normal supported");
        tell(sgl::s_occlusion_test, "occlusion_cull supported");

        const char* disabled = std::getenv("SGL_DISABLE_MSALPHA");
        // Only the environment decides here and no extension is asked for: unset or starting with
        // 0 leaves it on, a value like 1 turns it off. True therefore doesn't mean that the driver
        // has multisampling.
        sgl::s_multisample_alpha = !disabled || *disabled == '0';
        log() << (sgl::s_multisample_alpha ? "Using Multisample Alpha, if available."
                                           : "Disabling Multisample Alpha.")
              << std::endl;

        probePoints();
        probeCubeMaps();
        probePNTriangles();
        probeFramebufferObjects();
        probeBumpMapping();
        sgl::s_num_lights = get(GL_MAX_LIGHTS);
        log() << "number of supported lights = " << sgl::s_num_lights << std::endl;
    }

private:
    // One of the names is enough. The space after the name stops it from matching the start of a
    // longer one: GL_NV_fragment_program isn't found in GL_NV_fragment_program2.
    bool has(Names extensions) const {
        return std::any_of(extensions.begin(), extensions.end(), [&](const char* name) {
            return m_extensions.find(std::string(name) + ' ') != std::string::npos;
        });
    }
    // From the given version on the feature belongs to GL itself, so the driver need not list the
    // extension any more.
    bool has(float sinceVersion, Names extensions) const {
        return m_version >= sinceVersion || has(extensions);
    }
    // Hands its argument back, so that a test can be logged and stored or branched on in one
    // expression. A missing feature leaves no line.
    static bool tell(bool found, const char* message) {
        if (found) log() << message << std::endl;
        return found;
    }

    /// The function under its own name or with one of the suffixes; false when there is none.
    template <typename F>
    bool load(F*& function, const std::string& name, Names suffixes = {}) const {
        // The plain name comes first and a suffix is tried only while the pointer is null, so
        // glActiveTexture wins over glActiveTextureARB. The pointer is written even on failure and
        // ends up null, dropping what an earlier probe had loaded.
        function = reinterpret_cast<F*>(m_driver.getFunction(name));
        for (auto suffix = suffixes.begin(); !function && suffix != suffixes.end(); ++suffix)
            function = reinterpret_cast<F*>(m_driver.getFunction(name + *suffix));
        return function != nullptr;
    }

    bool loadMultitexturing();
    void probeTextureUnits();
    void probeTextures();
    void probeTextureCompression();
    void probeStencilAndOcclusion();
    void probePoints();
    void probeCubeMaps();
    void probePNTriangles();
    void probeFramebufferObjects();
    void probeBumpMapping();

    // Held by reference, so the driver must outlive the Probe.
    const sglDriver& m_driver;
    const std::string m_extensions;
    const float m_version;
};

bool Probe::loadMultitexturing() {
    // Joined with &= and not &&, so that a missing function doesn't keep the following ones from
    // being looked up.
    bool complete = load(sgl::glActiveTexture, "glActiveTexture", {"ARB"});
    complete &= load(sgl::glClientActiveTexture, "glClientActiveTexture", {"ARB"});
    // A driver that lacks any of the family can't be trusted with the rest.
    void (*function)() = nullptr;
    // Looks for all 16 vector forms. Their addresses overwrite each other in one variable, since
    // only their presence counts.
    for (const char components : {'1', '2', '3', '4'})
        for (const char type : {'s', 'i', 'f', 'd'}) {
            // The two underscores at 15 and 16 are placeholders: '3' and 'f' make
            // glMultiTexCoord3fv.
            std::string name = "glMultiTexCoord__v";
            name[15] = components;
            name[16] = type;
            complete &= load(function, name, {"ARB"});
        }
    // The loop has already checked this name with '4' and 'f', so the result can be dropped; this
    // call fills the pointer that stays in use.
    load(sgl::glMultiTexCoord4fv, "glMultiTexCoord4fv", {"ARB"});
    return complete;
}

void Probe::probeTextureUnits() {
    int units = 1;
    if (has(1.3f, {"GL_ARB_multitexture"})) {
        // A failed query answers 0, but one unit is always there.
        units = std::max(1, get(GL_MAX_TEXTURE_UNITS));
        // A single unit works without the multitexture functions, so their absence costs only the
        // additional units.
        if (units > 1 && !loadMultitexturing()) units = 1;
        log() << "number of texture units = " << units << std::endl;
        const char* forced = std::getenv("SGL_NUM_TEXTURE_UNITS");
        // The variable can only lower the number: with 4 units, "2" gives 2, while "8" or a word,
        // which atoi() reads as 0, leaves 4.
        const int wanted = forced ? std::atoi(forced) : 0;
        if (wanted >= 1 && wanted < units) {
            units = wanted;
            log() << "** Forcing number of texture units = " << units << " **" << std::endl;
        }
    }
    sgl::s_num_texture_units = units;
    // The count with one unit already includes the first, so 4 units add three times
    // PerTextureUnit. This has to follow the forced value above, or the count would include units
    // that are not used.
    sgl::s_num_statelet_types =
        sglStateletType::CountWithOneUnit + sglStateletType::PerTextureUnit * (units - 1);
}

void Probe::probeTextures() {
    // Set again here so that a driver without the extension doesn't inherit the value of an
    // earlier probe.
    sgl::s_max_anisotropy = 1;
    if (has({"GL_EXT_texture_filter_anisotropic"})) {
        sgl::s_max_anisotropy = get<float>(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
        log() << "max_texture_max_anisotropy = " << sgl::s_max_anisotropy << std::endl;
    }
    sgl::s_point_sprite = tell(has({"GL_ARB_point_sprite"}), "ARB_point_sprite supported.");
    sgl::s_depth_texture =
        tell(has(1.4f, {"GL_ARB_depth_texture"}), "ARB_depth_texture supported.");
    sgl::s_shadow = tell(has(1.4f, {"GL_ARB_shadow"}), "ARB_shadow supported.");
    sgl::s_shadow_ambient = tell(has({"GL_ARB_shadow_ambient"}), "ARB_shadow ambient supported.");
    sgl::s_shadow_funcs = tell(has(1.5f, {"GL_EXT_shadow_funcs"}), "EXT_shadow_funcs supported.");

    // The ARB program is preferred, then the NV ones from newer to older. GL_NV_vertex_program1_1
    // keeps kind 0, the same as no support at all, so the flag has to be asked as well as the
    // kind.
    sgl::s_vertex_program = true;
    sgl::s_vertex_program_kind = 0;
    if (tell(has({"GL_ARB_vertex_program"}), "GL_ARB_vertex_program supported."))
        sgl::s_vertex_program_kind = 4;
    else if (tell(has({"GL_NV_vertex_program2"}), "GL_NV_vertex_program2 supported."))
        sgl::s_vertex_program_kind = 1;
    else
        sgl::s_vertex_program =
            tell(has({"GL_NV_vertex_program1_1"}), "GL_NV_vertex_program1_1 supported.");

    // The first match wins, so a driver with several of these extensions gets the kind of the
    // topmost. Here kind 0 goes only with a false flag.
    sgl::s_fragment_program = true;
    sgl::s_fragment_program_kind = 0;
    if (tell(has({"GL_ARB_fragment_program"}), "GL_ARB_fragment_program supported."))
        sgl::s_fragment_program_kind = 5;
    else if (tell(has({"GL_NV_fragment_program"}), "GL_NV_fragment_program2 supported."))
        sgl::s_fragment_program_kind = 3;
    else if (tell(has({"GL_NV_texture_shader2"}), "GL_NV_texture_shader2 supported."))
        sgl::s_fragment_program_kind = 2;
    else
        sgl::s_fragment_program = false;

    sgl::s_texenv_combine =
        tell(has(1.3f, {"GL_ARB_texture_env_combine"}), "TexEnv GL_COMBINE extension supported.");
    sgl::s_texenv_crossbar =
        tell(has(1.4f, {"GL_ARB_texture_env_crossbar", "GL_NV_texture_env_combine4"}),
             "GL_COMBINE 'crossbar' extension supported.");
    sgl::s_texenv_dot3 =
        tell(has(1.3f, {"GL_ARB_texture_env_dot3"}), "TexEnv dot3 extension supported.");
    sgl::s_texenv_add = tell(has(1.3f, {"GL_EXT_texture_env_add", "GL_ARB_texture_env_add"}),
                             "TexEnv GL_ADD extension supported.");
    sgl::s_fog_distance =
        tell(has({"GL_NV_fog_distance"}), "nVidia fog distance equation supported");
    sgl::s_texture_lod = tell(has(1.2f, {"GL_SGIS_texture_lod", "GL_EXT_texture_lod"}),
                              "texture level of detail supported");

    sgl::s_max_lod_bias = 0;
    sgl::s_texture_lod_bias = has(1.4f, {"GL_EXT_texture_lod_bias"});
    if (sgl::s_texture_lod_bias) {
        // GL keeps errors until they are read. One left over from earlier calls would otherwise be
        // blamed on the query below.
        while (glGetError() != GL_NO_ERROR) {
        }
        sgl::s_max_lod_bias = get<float>(GL_MAX_TEXTURE_LOD_BIAS);
        // Some drivers offer the bias but reject the question for its limit. The query then left
        // 0, which would rule out any bias, so 20 takes its place.
        if (glGetError() == GL_INVALID_ENUM) {
            sglOStream(SGL_WARNING) << "EXT_texture_lod_bias broken: "
                                    << "Default MAX(20) supplied.  See sgl." << std::endl;
            sgl::s_max_lod_bias = 20;
        }
        log() << "max_texture_lod_bias = " << sgl::s_max_lod_bias << std::endl;
    }

    sgl::s_generate_mipmap = tell(has(1.4f, {"GL_EXT_generate_mipmap", "GL_SGIS_generate_mipmap"}),
                                  "auto mipmap generation supported");
    // The mere presence of the variable turns mipmap generation off, even with the value 0, unlike
    // SGL_DISABLE_MSALPHA.
    if (sgl::s_generate_mipmap && std::getenv("SGL_DISABLE_HARDWARE_MIPMAP")) {
        sgl::s_generate_mipmap = false;
        log() << "** Forcing hardware mipmap generation off **" << std::endl;
    }
}

void Probe::probeTextureCompression() {
    // Formats are only ever added below, so those of an earlier driver have to go first.
    sgl::s_compressed_formats.clear();
    const bool s3tc = tell(has({"GL_EXT_texture_compression_s3tc", "GL_S3_s3tc"}),
                           "S3TC texture compression supported");
    if (s3tc)
        sgl::s_compressed_formats.insert(
            {GL_COMPRESSED_RGB_S3TC_DXT1_EXT, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT,
             GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT});
    const bool fxt1 =
        tell(has({"GL_3DFX_texture_compression_FXT1"}), "3DFX texture compression supported");
    if (fxt1)
        sgl::s_compressed_formats.insert(
            {GL_COMPRESSED_RGB_FXT1_3DFX, GL_COMPRESSED_RGBA_FXT1_3DFX});
    const bool arb =
        tell(has(1.3f, {"GL_ARB_texture_compression"}), "ARB texture compression supported");
    // The ARB extension brings the functions but no formats of its own here: with it alone the
    // flag is true and the set of formats stays empty.
    sgl::s_texture_compression = s3tc || fxt1 || arb;
    if (sgl::s_texture_compression) {
        load(sgl::glCompressedTexImage2D, "glCompressedTexImage2D", {"ARB"});
        load(sgl::glCompressedTexSubImage2D, "glCompressedTexSubImage2D", {"ARB"});
        load(sgl::glGetCompressedTexImage, "glGetCompressedTexImage", {"ARB"});
    }
}

void Probe::probeStencilAndOcclusion() {
    const bool wraps = tell(has(1.4f, {"GL_EXT_stencil_wrap"}), "stencil_wrap supported");
    // The wrapping operations go from the largest value to 0 and back, so increments and
    // decrements cancel out in any order. The plain ones stop at the ends and lose count there.
    sgl::s_stencil_incr_op = wraps ? GL_INCR_WRAP : GL_INCR;
    sgl::s_stencil_decr_op = wraps ? GL_DECR_WRAP : GL_DECR;
    sgl::s_stencil_bits = get(GL_STENCIL_BITS);
    log() << "num_stencil_bits = " << sgl::s_stencil_bits << std::endl;

    // The chain stops at the first function that is missing and leaves the pointers after it as
    // they were, so these may be called only when the flag is true.
    sgl::s_occlusion_test = has(1.5f, {"GL_ARB_occlusion_query"}) &&
                            load(sgl::glGenQueries, "glGenQueries", {"ARB"}) &&
                            load(sgl::glDeleteQueries, "glDeleteQueries", {"ARB"}) &&
                            load(sgl::glBeginQuery, "glBeginQuery", {"ARB"}) &&
                            load(sgl::glEndQuery, "glEndQuery", {"ARB"}) &&
                            load(sgl::glGetQueryObjectuiv, "glGetQueryObjectuiv", {"ARB"});
    sgl::s_occlusion_query = false;
    // A separate extension with its own functions and flag, independent of the ARB test above. The
    // names already end in NV, so no suffixes are tried.
    if (has({"GL_NV_occlusion_query"})) {
        bool complete = load(sgl::glGenOcclusionQueriesNV, "glGenOcclusionQueriesNV");
        complete &= load(sgl::glDeleteOcclusionQueriesNV, "glDeleteOcclusionQueriesNV");
        complete &= load(sgl::glBeginOcclusionQueryNV, "glBeginOcclusionQueryNV");
        complete &= load(sgl::glEndOcclusionQueryNV, "glEndOcclusionQueryNV");
        complete &= load(sgl::glGetOcclusionQueryuivNV, "glGetOcclusionQueryuivNV");
        sgl::s_occlusion_query = complete;
        if (complete)
            log() << "NV_occlusion_query supported - depth: " << get(GL_PIXEL_COUNTER_BITS_NV)
                  << " bits." << std::endl;
    }
}

void Probe::probePoints() {
    sgl::s_point_parameters = has(
        1.4f, {"GL_ARB_point_parameters", "GL_EXT_point_parameters", "GL_SGIS_point_parameters"});
    if (!sgl::s_point_parameters) return;
    // The suffixes are tried from ARB down to SGIS, to match whichever of the three extensions the
    // driver offers.
    bool complete = load(sgl::glPointParameterf, "glPointParameterf", {"ARB", "EXT", "SGIS"});
    complete &= load(sgl::glPointParameterfv, "glPointParameterfv", {"ARB", "EXT", "SGIS"});
    sgl::s_point_parameters = complete;
    sgl::s_point_size_min = get<float>(GL_POINT_SIZE_MIN);
    sgl::s_point_size_max = get<float>(GL_POINT_SIZE_MAX);
    sgl::s_point_fade_threshold = get<float>(GL_POINT_FADE_THRESHOLD_SIZE);
    log() << "Point Parameters supported:" << std::endl;
    log() << "   MinSize: " << sgl::s_point_size_min << " MaxSize: " << sgl::s_point_size_max
          << " FadeThreshold: " << sgl::s_point_fade_threshold << std::endl;
}

void Probe::probeCubeMaps() {
    sgl::s_cube_map = tell(
        has(1.3f, {"GL_ARB_texture_cube_map", "GL_EXT_texture_cube_map", "GL_NV_texture_cube_map"}),
        "Cube map supported.");
    // Asked only with cube maps present, since GL would otherwise record an error that a later
    // glGetError() finds.
    sgl::s_max_cube_map_size = sgl::s_cube_map ? get(GL_MAX_CUBE_MAP_TEXTURE_SIZE) : 0;
    if (sgl::s_cube_map)
        log() << "   max_cube_map_texture_size = " << sgl::s_max_cube_map_size << std::endl;
}

void Probe::probePNTriangles() {
    // The extension is tested first, so a driver without it is never asked for the function. As
    // with cube maps, the limit is read only when both are there.
    sgl::s_pn_triangles =
        has({"GL_ATI_pn_triangles"}) && load(sgl::glPNTrianglesiATI, "glPNTrianglesiATI");
    sgl::s_max_pn_tess_level =
        sgl::s_pn_triangles ? get(GL_MAX_PN_TRIANGLES_TESSELATION_LEVEL_ATI) : 0;
    if (sgl::s_pn_triangles)
        log() << "ATI PN Triangles Supported.  Max tess level: " << sgl::s_max_pn_tess_level
              << std::endl;
}

void Probe::probeFramebufferObjects() {
    sgl::s_framebuffer_objects = false;
    if (m_extensions.find("GL_EXT_framebuffer_object") == std::string::npos) return;

    // Collects the names that fail instead of stopping at the first, so that the report is
    // complete.
    std::vector<std::string> missing;
    // Takes the pointer as auto& because every function has a type of its own. The names come
    // without "gl", which is put in front only for the lookup.
    const auto need = [&](auto& function, const char* name) {
        if (!load(function, std::string("gl") + name)) missing.emplace_back(name);
    };
    need(sgl::glIsRenderbufferEXT, "IsRenderbufferEXT");
    need(sgl::glBindRenderbufferEXT, "BindRenderbufferEXT");
    need(sgl::glDeleteRenderbuffersEXT, "DeleteRenderbuffersEXT");
    need(sgl::glGenRenderbuffersEXT, "GenRenderbuffersEXT");
    need(sgl::glRenderbufferStorageEXT, "RenderbufferStorageEXT");
    need(sgl::glGetRenderbufferParameterivEXT, "GetRenderbufferParameterivEXT");
    need(sgl::glIsFramebufferEXT, "IsFramebufferEXT");
    need(sgl::glBindFramebufferEXT, "BindFramebufferEXT");
    need(sgl::glDeleteFramebuffersEXT, "DeleteFramebuffersEXT");
    need(sgl::glGenFramebuffersEXT, "GenFramebuffersEXT");
    need(sgl::glCheckFramebufferStatusEXT, "CheckFramebufferStatusEXT");
    need(sgl::glFramebufferTexture1DEXT, "FramebufferTexture1DEXT");
    need(sgl::glFramebufferTexture2DEXT, "FramebufferTexture2DEXT");
    need(sgl::glFramebufferTexture3DEXT, "FramebufferTexture3DEXT");
    need(sgl::glFramebufferRenderbufferEXT, "FramebufferRenderbufferEXT");
    need(sgl::glGetFramebufferAttachmentParameterivEXT, "GetFramebufferAttachmentParameterivEXT");
    need(sgl::glGenerateMipmapEXT, "GenerateMipmapEXT");

    // One missing function turns the whole feature off, even though the others are loaded by now.
    sgl::s_framebuffer_objects = missing.empty();
    log() << (missing.empty() ? "Frame Buffer Objects supported."
                              : "Driver BUG?: Frame Buffer Objects NOT supported.")
          << std::endl;
    for (std::string& name : missing) {
        // Moves the capital to lower case, IsFramebufferEXT to isFramebufferEXT. This works only
        // because each name above starts with a capital letter.
        name[0] = char(name[0] - 'A' + 'a');
        std::printf("failed: %s\n", name.c_str());
    }
}

void Probe::probeBumpMapping() {
    // Cleared before the first return, so that giving up early reads as not supported.
    sgl::s_envmap_bumpmap = false;
    sgl::s_bump_units.clear();
    sgl::s_bump_matrix.clear();
    if (!has({"GL_ATI_envmap_bumpmap"})) return;
    bool complete = load(sgl::glTexBumpParameterfvATI, "glTexBumpParameterfvATI");
    complete &= load(sgl::glGetTexBumpParameterivATI, "glGetTexBumpParameterivATI");
    complete &= load(sgl::glGetTexBumpParameterfvATI, "glGetTexBumpParameterfvATI");
    if (!complete) return;

    GLint units = 0;
    sgl::glGetTexBumpParameterivATI(GL_BUMP_NUM_TEX_UNITS_ATI, &units);
    // The vector must have its full size before GL writes that many enums into it. A negative
    // count would turn into a huge size, hence the 0.
    sgl::s_bump_units.resize(std::max(0, units));
    if (units > 0) sgl::glGetTexBumpParameterivATI(GL_BUMP_TEX_UNITS_ATI, sgl::s_bump_units.data());
    const sglOStream message = log();
    message << "ATI EnvmapBumpmap Supported on texture units: [ ";
    // GL_TEXTURE0 + 1 is shown as 1.
    for (const int unit : sgl::s_bump_units)
        message << unit - GL_TEXTURE0 << ' ';
    message << ']' << std::endl;

    GLint size = 0;
    sgl::glGetTexBumpParameterivATI(GL_BUMP_ROT_MATRIX_SIZE_ATI, &size);
    // Without a matrix size the feature stays off, although its units are already stored and
    // logged. The flag is therefore set only after this test.
    if (size <= 0) {
        log() << "Error querying default matrix size." << std::endl;
        return;
    }
    sgl::s_envmap_bumpmap = true;
    // GL writes the default matrix straight into the vector, so it needs room for all values
    // first.
    sgl::s_bump_matrix.resize(size);
    sgl::glGetTexBumpParameterfvATI(GL_BUMP_ROT_MATRIX_ATI, sgl::s_bump_matrix.data());
    message << "\tMatrix Size: " << size << " default: { ";
    for (const float value : sgl::s_bump_matrix)
        message << value << ' ';
    message << '}' << std::endl;
}

} // namespace

// Needs a current context, as the Probe queries GL directly. The Probe lasts only for this
// statement, so its reference to the driver can't dangle.
void sgl::readCapabilities(const sglDriver& driver) {
    s_software_driver = driver.isSoftware();
    Probe(driver).run();
}
