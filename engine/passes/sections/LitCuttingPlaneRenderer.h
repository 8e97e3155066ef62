#pragma once

#include "engine/render/renderer/LitIRenderPasses.h"
#include "sgl/sglVec.h"

class CLitBBox;
class CLitCuttingPlane;
class CLitViewport;

/// Draws the scene of a viewport while cutting planes are enabled: the caps, what lies behind the
/// planes and what lies in front of them, each as opaque as the first plane says, and the planes.
///
/// The scene goes through the view as in any frame, which keeps its sorting and its effects. A
/// callback before each drawable switches the clip planes.
class CLitCuttingPlaneRenderer : public LitISections {
public:
    explicit CLitCuttingPlaneRenderer(CLitRenderer& renderer) : m_renderer(renderer) {}

    void DrawCutScene(sglView& view, const std::optional<sglMatrixf>& reflection) override;
    void DrawCaps() override;
    void DrawPlanes() override;

    /// While it is on, frames show only plain caps, where what isn't cut doesn't hide them.
    void SetVectorizeCapture(bool on) { m_bVectorizeCapture = on; }

private:
    class Pass;
    /// Where an actor lies; a pass draws a combination of these.
    enum Side : unsigned { NOT_SEEN = 0, UNCUT = 1, BACK = 2, CUT = 4, FRONT = 8, ON_TOP = 16 };
    /// Some of the enabled planes.
    using Cutters = unsigned;
    static constexpr Cutters ALL_CUTTERS = ~0u;
    /// An enabled plane, turned round if it flips by itself. Its clip plane is that of its place.
    struct Cutter {
        CLitCuttingPlane* m_pPlane;
        sglVec3f m_origin;
        sglVec3f m_normal;
    };

    /// False without an enabled plane.
    bool FindPlanes();
    /// Those that cut the actor, a bit for each.
    Cutters FindCutters(const CLitActor& actor) const;
    /// Those in which the actor has a face, though it lies in the space that they cut away.
    Cutters FindCuttersAtFaces(const CLitActor& actor) const;
    Side Classify(CLitActor& actor, Cutters cutters) const;
    Side ClassifyBox(const CLitBBox& box, Cutters cutters) const;
    /// Loads the equations, that of the cutter at `flipped` turned round, and enables the first
    /// `count` of them.
    void LoadClipPlanes(std::size_t count, const Cutter* flipped = nullptr);
    /// Loads the same again, for actors that these planes cut at a face.
    void SetClipPlanes(Cutters atFaces) const;
    void DrawFrontSpace(sglView& view, std::uint8_t alpha);
    /// Opaque caps go before the scene, translucent ones after it.
    void DrawCapsOfPlanes(bool translucent) const;
    /// Loads the matrices of the camera, or of what it sees in the mirror.
    bool SetupProjection() const;
    float GetLineScale() const;

    CLitRenderer& m_renderer;
    bool m_bVectorizeCapture = false;

    // Of the frame that is being drawn; the storage is used again.
    std::optional<sglMatrixf> m_reflection;
    const CLitCuttingPlane* m_pFirst = nullptr;
    std::vector<Cutter> m_cutters;
    std::vector<CLitActor*> m_actors;
    std::vector<Side> m_sides;
    std::vector<Cutters> m_cuttersOf;
    std::size_t m_nLoaded = 0;
    const Cutter* m_pFlipped = nullptr;
};

/// True for an annotation if all that it is about lies in spaces that the viewport's cutting planes
/// make invisible. It is neither drawn nor picked.
bool IsHiddenByCuttingPlanes(const CLitActor& actor, const CLitViewport& viewport);
