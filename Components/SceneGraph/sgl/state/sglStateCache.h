#pragma once

#include "sgl/draw/sglDrawItem.h"
#include "sgl/draw/sglGeoDrawer.h"
#include "sgl/state/sglStatelet.h"
#include "sgl/texture/sglMultiTextureStatelet.h"

#include <optional>
#include <vector>

#include <GL/gl.h>

class sglMaterial;

/// Brings OpenGL from the state of one drawable to that of the next with as few calls as possible,
/// and draws them. It knows what it applied last; nobody else may change that state between
/// `reset` and `finish`.
class sglStateCache {
public:
    sglStateCache() = default;
    sglStateCache(const sglStateCache&) = delete;
    sglStateCache& operator=(const sglStateCache&) = delete;

    /// Starts a pass: applies every statelet, whatever state OpenGL is in.
    void reset(const sglStateTable& table, const sglTransformStateletBase& transform);
    /// Applies what differs from the statelets applied last.
    void apply(const sglStateTable& table, const sglTransformStateletBase& transform);
    void draw(const sglDrawItem& item);
    /// See sglGeoDrawer.
    /// @{
    static bool needsPreparing(const sglDrawItem& item);
    void prepare(const std::vector<sglGeoDrawer::Coming>& coming) { m_drawer->prepare(coming); }
    /// @}
    /// Draws what is still waiting. Call it before OpenGL is used for anything else.
    void flush();
    /// For passes that want depths and no colours: everything writes them, and is mostly unlit.
    void setDepthsOnly(bool on);
    /// To whoever sets up programs for materials and textures.
    void announceSurface() const;
    /// Ends a pass: everything is drawn, and no buffer stays bound.
    void finish();

    /// The statelet in force of a type, whose class the caller knows.
    template <typename T>
    const T& getApplied(int type) const {
        return static_cast<const T&>(*m_applied[type]);
    }
    /// The same for a texturing type on a unit that there is.
    template <typename T>
    const T& getApplied(int type, unsigned unit) const {
        if (!unit) return getApplied<T>(type);
        const int typeOnUnit = type + sglStateletType::PerTextureUnit * int(unit);
        return static_cast<const T&>(
            *getApplied<sglMultiTextureStatelet>(typeOnUnit).getStatelet());
    }

    /// For the statelets whose state depends on several of them.
    /// @{
    void updateDepthMask();
    void updateBlending();
    /// @}

private:
    /// False when it was in force already.
    bool applyStatelet(const sglStatelet* statelet, int type);
    void setSmoothing(bool& current, bool wanted, GLenum capability);
    void drawOutlines(const sglDrawItem& item);
    void drawCall(const sglDrawItem& item);
    bool canGlow(const sglDrawItem& item) const;
    void startGlowing(const sglMaterial& material);
    void stopGlowing();

    std::vector<const sglStatelet*> m_applied; ///< by type
    const sglStateTable* m_table = nullptr;
    std::optional<sglGeoDrawer> m_drawer; ///< while a pass runs
    bool m_pointSmoothing = false;
    bool m_lineSmoothing = false;
    bool m_depthsOnly = false;
    /// Whose colour unlit surfaces have by its emission at the moment, or null, and the lights that
    /// are off meanwhile.
    const sglMaterial* m_glowing = nullptr;
    unsigned m_dimmedLights = 0;
};

namespace sgl {

/// Off, everything is drawn at once even where a display list was compiled. The render context
/// sets it with each context that it makes current.
extern bool s_display_lists_enabled;

/// Called around each drawable with the data given here and the owner of the drawable's first
/// geode; null when nobody listens.
using DrawHook = void (*)(void* data, void* owner);
extern DrawHook s_pre_draw_hook;
extern void* s_pre_draw_hook_data;
extern DrawHook s_post_draw_hook;
extern void* s_post_draw_hook_data;

/// Called with the data given here once another material or texture is in force, unless materials
/// apply only their line colour; null when nobody listens.
using SurfaceHook = void (*)(void* data, const sglStateCache& state);
extern SurfaceHook s_surface_hook;
extern void* s_surface_hook_data;

} // namespace sgl
