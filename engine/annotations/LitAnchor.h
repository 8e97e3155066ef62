#pragma once

#include "engine/geometry/LitFrame.h"
#include "engine/scene/LitHandleT.h"
#include "Fennix/LitColor.h"

class CLitDC;
class CLitDraw;
class CLitSensor;

/// What an anchor says beside its place.
struct LitAnchorData {
    std::int32_t m_nId = -1;
    CLitColor m_color{207, 48, 48, 255};
    bool m_bVisible = true;
    /// A handle that the user can grab; others aren't drawn.
    bool m_bDraggable = false;
    /// Saved with its object.
    bool m_bValid = true;
    /// A ring around the handle.
    bool m_bEmphasis = false;
    /// 0 disc, 2 grey square, 3 icon, 5 diamond, 6 quartered square, 7 seen by picks only
    std::uint8_t m_nShape = 0;
    std::uint8_t m_nHighlightStyle = 1;
    /// Of the handle's plane.
    sglVec3f m_directionU{1, 0, 0};
    sglVec3f m_directionV{0, 1, 0};
};

/// A point of an object to which annotations attach, with a frame in its owner's coordinates (the
/// world's without one): it follows the owner without being touched. Kept by a sensor under its id.
class CLitAnchor : public CLitFrame, public LitAnchorData {
public:
    CLitAnchor();
    CLitAnchor(const CLitAnchor& other);
    CLitAnchor& operator=(const CLitAnchor& other);
    ~CLitAnchor() override;

    CLitAnchor* Clone() const override = 0;

    /// Owner, frame, id, colour and flags; neither shape nor axes count.
    bool IsEqual(const CLitAnchor& other) const;

    /// Null when the anchor isn't attached, or its owner hasn't come yet or has gone.
    CLitDraw* GetOwner() const;
    void SetOwner(CLitModifiable* owner);
    const LitRef<CLitHandle>& GetOwnerHandle() const { return m_owner; }
    void SetOwnerHandle(const LitRef<CLitHandle>& handle) { m_owner = handle; }

    virtual void Draw(CLitDC* dc) = 0;
    /// Arrows around a handle that is being dragged.
    virtual void DrawHighlight(CLitDC* dc) = 0;
    /// 2D anchors: the origin is given in percent of the viewport.
    virtual bool IsPercentMode() const { return false; }
    virtual void SetPercentMode(bool) {}

    /// "label (Anchor.3)"
    QString GetCaption() const;

    /// The one that keeps the anchor; not owned.
    CLitSensor* m_pSensor = nullptr;

private:
    LitRef<CLitHandle> m_owner;
};

/// In space.
class CLitAnchor3D : public CLitAnchor {
public:
    CLitAnchor3D* Clone() const override { return new CLitAnchor3D(*this); }
    std::size_t GetObjectSize() const override { return sizeof(CLitAnchor3D); }

    void Draw(CLitDC* dc) override;
    void DrawHighlight(CLitDC* dc) override;
};

/// On the screen or on paper.
class CLitAnchor2D : public CLitAnchor {
public:
    CLitAnchor2D() { m_color = {255, 255, 255, 255}; }

    CLitAnchor2D* Clone() const override { return new CLitAnchor2D(*this); }
    std::size_t GetObjectSize() const override { return sizeof(CLitAnchor2D); }

    void Draw(CLitDC* dc) override;
    void DrawHighlight(CLitDC* dc) override;
    bool IsPercentMode() const override { return m_bPercent; }
    void SetPercentMode(bool on) override { m_bPercent = on; }

private:
    bool m_bPercent = false;
};
