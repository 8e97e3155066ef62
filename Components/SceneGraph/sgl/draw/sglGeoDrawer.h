#pragma once

#include "sgl/draw/sglGeoStore.h"
#include "sgl/geosets/sglDrawable.h"

#include <optional>
#include <vector>

class sglGeoSet;

/// Draws drawables one after another in the current context, as OpenGL's state stands. Geometry
/// sets come from buffers that many of them share: they are bound when they change, and small sets
/// that lie side by side are drawn with one call. Made for one draw pass, on the stack.
class sglGeoDrawer {
public:
    sglGeoDrawer();
    ~sglGeoDrawer() { release(); }
    sglGeoDrawer(const sglGeoDrawer&) = delete;
    sglGeoDrawer& operator=(const sglGeoDrawer&) = delete;

    /// A geometry set may be drawn later, by the next flush at the latest.
    void draw(sglDrawable& drawable, const sglStateSet& stateSet);

    /// A geometry set that was never drawn, and that `prepare` can take.
    static bool needsPreparing(const sglDrawable& drawable);
    struct Coming {
        sglDrawable* drawable;
        const sglStateSet* stateSet;
    };
    /// Puts such sets into their buffers, as their first draws would, but on all processors. Takes
    /// them from the front, as many as a moment and a little memory allow.
    void prepare(const std::vector<Coming>& coming);

    /// Draws what is waiting. Call it before changing any state of OpenGL.
    void flush();
    /// As flush, and leaves buffers and client arrays as they were.
    void release();

private:
    friend class sglGeoSet;

    /// Sent once for a whole set.
    struct Overall {
        std::optional<sglVec4f> color;
        std::optional<sglVec3f> normal;

        bool operator==(const Overall&) const = default;
    };

    /// Draw function of all geometry sets.
    static void drawAlone(sglDrawable& drawable, const sglTexCoordList& texCoords);

    void drawSet(sglGeoSet& set, const sglStateSet& stateSet);
    /// True when the geometry changed before it settled.
    static bool dropOldSlices(sglGeoSet& set);
    void drawPlace(const sglGeoSet& set, const sglGeoPlace* place);
    /// Keeps the client state of others until `release`.
    void begin();

    sglGeoStore& m_store;
    bool m_begun = false;
    /// Source of the context's vertices; null until something is bound.
    std::shared_ptr<const sglGeoPage> m_page;

    /// What the next flush draws, or null, and how much follows it in the same page.
    const sglGeoPlace* m_waiting = nullptr;
    sglGeoExtent m_more;
    Overall m_overall;
    /// Drawn so far, and when the driver was last told to begin.
    std::size_t m_numIndices = 0;
    std::size_t m_numBegun = 0;
};
