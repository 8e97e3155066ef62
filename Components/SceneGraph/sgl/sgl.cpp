/*
 * Sets the library up and manages the OpenGL names that objects give back. Releasing only queues a
 * name under its context group, from any thread and without a context. Names leave the queue when
 * a context of that group is current, either for reuse by allocDisplayList or for deletion by the
 * flush calls. When a group goes, its queues are dropped with it.
 */
#include "sgl/sgl.h"

#include "platform/GlContext.h"
#include "sgl/base/sglOStream.h"
#include "sgl/text/sglBitmapFont.h"

#include <bit>
#include <map>
#include <mutex>
#include <vector>

namespace {

/// Names that were released and wait for a context of their group.
class ReleasedNames {
public:
    void add(unsigned name, int group) {
        // OpenGL never gives out 0 as a name, and takeLast returns it to say that there is none.
        if (name == 0) return;
        const std::lock_guard lock(m_mutex);
        m_names[group].push_back(name);
    }

    /// The name released last, 0 when there is none.
    unsigned takeLast(int group) {
        const std::lock_guard lock(m_mutex);
        const auto found = m_names.find(group);
        if (found == m_names.end() || found->second.empty()) return 0;
        const unsigned name = found->second.back();
        found->second.pop_back();
        return name;
    }

    std::vector<unsigned> takeAll(int group) {
        const std::lock_guard lock(m_mutex);
        const auto found = m_names.find(group);
        // Empties the queue under the lock and hands the names over, so that the caller's OpenGL
        // calls run outside it.
        return found == m_names.end() ? std::vector<unsigned>() : std::exchange(found->second, {});
    }

    void forget(int group) {
        const std::lock_guard lock(m_mutex);
        m_names.erase(group);
    }

private:
    std::mutex m_mutex; ///< objects are released on any thread
    std::map<int, std::vector<unsigned>> m_names;
};

/// Both stay until the process is gone: objects that live as long release theirs at its end.
/// @{
ReleasedNames& displayLists() {
    static ReleasedNames& names = *new ReleasedNames;
    return names;
}

ReleasedNames& textures() {
    static ReleasedNames& names = *new ReleasedNames;
    return names;
}
/// @}

int s_contextId = 0;
int s_defaultFontGroup = 0;

sglRef<sglBitmapFont>& defaultFont() {
    static sglRef<sglBitmapFont> font;
    return font;
}

/// What belongs to a group goes with its last context.
void forgetGroup(int group) {
    // The names died with the group. Kept here, they could be handed out again as valid ones
    // should the same group number come back.
    displayLists().forget(group);
    textures().forget(group);
    if (s_defaultFontGroup == group) defaultFont().reset();
}

} // namespace

bool sglDriver::isSoftware() const {
    for (const char* name : {"llvmpipe", "softpipe", "Software", "Generic"})
        if (renderer.find(name) != std::string::npos) return true;
    return false;
}

sglDriver sglDriver::current() {
    const auto text = [](GLenum name) {
        // glGetString gives null on failure, such as without a current context, and a std::string
        // can't be built from null; the field is then empty.
        const GLubyte* found = glGetString(name);
        return std::string(found ? reinterpret_cast<const char*>(found) : "");
    };
    return {text(GL_VENDOR), text(GL_RENDERER), text(GL_VERSION), text(GL_EXTENSIONS),
            sgl::getProcAddress};
}

void sgl::initialize(std::ostream& notifyStream, const sglDriver& driver) {
    // The stream comes first, so that messages of the steps below already reach it.
    setNotifyStream(&notifyStream);
    sglOStream(SGL_INFORMATION) << "Initializing SGL..." << std::endl;
    readCapabilities(driver);
    // The temporary reference lives until the end of the statement, by which time the default font
    // holds one of its own.
    setDefaultBitmapFont(sglMake<sglBitmapFont8x13>().get());
    // A repeated call reads the capabilities and sets the font again, but the callback is
    // registered just once.
    if (!s_initialized) platform::glWhenGroupGoes(forgetGroup);
    s_initialized = true;
    sglOStream(SGL_INFORMATION) << "Done initializing SGL." << std::endl;
}

int sgl::getCurrentGroup() {
    const platform::GlContext* context = platform::GlContext::current();
    // Without a context known to the platform layer, the number given to setCurrentContextId
    // stands in.
    return context ? context->group() : s_contextId;
}

void sgl::setCurrentContextId(int group) { s_contextId = group; }

unsigned sgl::allocDisplayList() {
    // Takes the name released last in this group before asking OpenGL for a new one. The result is
    // 0 when that fails too.
    if (const unsigned released = displayLists().takeLast(getCurrentGroup())) return released;
    const unsigned name = glGenLists(1);
    if (!name) sglOStream(SGL_WARNING) << "Error: could not generate display list" << std::endl;
    return name;
}

void sgl::releaseDisplayList(unsigned name, int group) { displayLists().add(name, group); }

void sgl::releaseTexture(unsigned name, int group) { textures().add(name, group); }

unsigned sgl::genTexture() {
    GLuint name = 0;
    glGenTextures(1, &name);
    return name;
}

void sgl::flushDeletedDisplayLists() {
    // Released names needn't be consecutive, while glDeleteLists takes a range, so each goes by
    // itself.
    for (const unsigned name : displayLists().takeAll(getCurrentGroup()))
        glDeleteLists(name, 1);
}

void sgl::flushDeletedTextures() {
    const std::vector<unsigned> names = textures().takeAll(getCurrentGroup());
    if (!names.empty()) glDeleteTextures(GLsizei(names.size()), names.data());
}

void sgl::setDefaultBitmapFont(sglBitmapFont* font) {
    defaultFont() = font;
    // Remembered so that the font is dropped when the group that was current here goes.
    s_defaultFontGroup = getCurrentGroup();
}

sglBitmapFont* sgl::getDefaultBitmapFont() { return defaultFont().get(); }

// 0 gives 1, 5 gives 8 and 8 stays 8. The result must fit an unsigned: with 32 bits, n may be 2^31
// at most.
unsigned sgl::nextPowerOfTwo(unsigned n) { return std::bit_ceil(n); }
