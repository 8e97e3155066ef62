#pragma once

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglEntryPoints.h"

#include <functional>
#include <iosfwd>
#include <string>

class sglBitmapFont;

/// How an OpenGL driver introduces itself.
struct sglDriver {
    std::string vendor;
    std::string renderer;
    /// Begins with the number: "4.5 (Compatibility Profile)".
    std::string version;
    /// Names of extensions, separated by spaces.
    std::string extensions;
    std::function<sgl::Function(const std::string& name)> getFunction;

    /// By the names that such drivers give themselves.
    bool isSoftware() const;
    /// The driver of the current context.
    static sglDriver current();
};

/// The library as a whole: its start, and the OpenGL names it owns.
///
/// Contexts that share their objects form a group and have every name in common. A name can only be
/// deleted while a context of its group is current; what is released waits for that moment, at the
/// latest the next update of a scene.
namespace sgl {

/// Finds out what the driver of the current context can do. Once a process, before anything else
/// of the library is built; messages go to the stream from then on.
void initialize(std::ostream& notifyStream, const sglDriver& driver = sglDriver::current());

/// The group of the current context. `platform::GlContext` tells it; for any other context the
/// one that was set last counts.
int getCurrentGroup();
void setCurrentContextId(int group);

/// A display list of the current group; 0 on failure.
unsigned allocDisplayList();
/// May be called from any thread, like the next. 0 is ignored.
void releaseDisplayList(unsigned name, int group = getCurrentGroup());
void releaseTexture(unsigned name, int group = getCurrentGroup());
unsigned genTexture();
/// Delete what was released and belongs to the current group.
void flushDeletedDisplayLists();
void flushDeletedTextures();

/// The font for texts that nobody chose a font for; null removes it.
void setDefaultBitmapFont(sglBitmapFont* font);
sglBitmapFont* getDefaultBitmapFont();

/// The smallest power of two that isn't below n.
unsigned nextPowerOfTwo(unsigned n);

} // namespace sgl
