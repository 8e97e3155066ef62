#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <set>
#include <vector>

class CLitRenderer;
class CLitViewport;

/// How the image is being made.
enum class LitDrawMode : std::int32_t {
    LIT_SCREEN = 0,
    /// A large image, tile by tile.
    LIT_TILES = 1,
    /// Captured as lines.
    LIT_VECTORIZE = 2
};

/// What a pass draws (CLitDC::m_nPass).
enum LitDrawPass : std::int32_t {
    LIT_PASS_ORDINARY = 0,
    LIT_PASS_SELECTION = 1,
    LIT_PASS_HIGHLIGHT = 2
};

/// Drawing context: the renderer and the kind of pass for which drawables draw. They consult the
/// current context; each renderer has one of its own, which it assigns to it before it lets them
/// draw.
class CLitDC : public CLitObject {
public:
    CLitDC() = default;
    CLitDC(const CLitDC& other);
    ~CLitDC() override { ReleaseObjects(); }
    CLitDC& operator=(const CLitDC&) = delete;

    std::size_t GetObjectSize() const override { return sizeof(CLitDC); }
    CLitDC* Clone() const override { return new CLitDC(*this); }

    using CLitObject::Assign;
    /// All but the mode, which belongs to the current context alone.
    CLitDC& Assign(const CLitDC& other);

    /// The one that drawables draw for.
    static CLitDC& GetCurrent();
    LitDrawMode GetMode() const { return m_nMode; }
    void SetMode(LitDrawMode mode) { m_nMode = mode; }

    /// Null when there is none, or none any more.
    CLitViewport* GetViewport() const;
    void SetViewport(CLitViewport* viewport) { m_pViewport = viewport; }
    /// The viewport's renderer.
    CLitRenderer* GetRenderer() const;
    /// Device pixels for one pixel of the sizes that things have on the screen; 1 without a
    /// viewport.
    float GetPixelRatio() const;
    /// Viewports enter themselves and leave when they go.
    static std::set<const CLitViewport*>& GetLiveViewports();

    /// Stamps the start time, in milliseconds.
    void StartClock();
    std::uint32_t GetStartTime() const { return m_nStartTime; }

    /// Objects that live as long as the context, or until they are let go, the last one first.
    /// Contexts don't pass them on to each other.
    /// @{
    void HoldObject(CLitObject* object) { m_heldObjects.emplace_back(object); }
    void ReleaseLastObject();
    void ReleaseObjects();
    /// @}

    /// A LitDrawPass. In all but the ordinary one the colour that is set stays.
    std::int32_t m_nPass = LIT_PASS_ORDINARY;
    /// 0 none; otherwise actors draw their outline too, with 2 nothing else.
    std::int32_t m_nHiddenEdges = 0;
    bool m_bLines = false;
    std::int32_t m_nWidthFactor = 5;

private:
    CLitViewport* m_pViewport = nullptr; // not owned, possibly gone
    LitDrawMode m_nMode = LitDrawMode::LIT_SCREEN;
    std::uint32_t m_nStartTime = 0;
    std::vector<LitRef<CLitObject>> m_heldObjects;
};
