#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/scene/group/LitHandleT.h"
#include "Fennix/values/LitColor.h"

class CLitDC;
class CLitDraw;
class CLitSensor;

/// How a handle looks. Shapes marked 2D or 3D draw nothing for anchors of the other kind.
enum LitAnchorShape : std::uint8_t {
    LIT_ANCHOR_DISC = 0,
    /// 2D.
    LIT_ANCHOR_TRIANGLE = 1,
    LIT_ANCHOR_SQUARE = 2,
    LIT_ANCHOR_ICON = 3,
    /// 2D: four arrows.
    LIT_ANCHOR_MOVE = 4,
    /// 3D.
    LIT_ANCHOR_DIAMOND = 5,
    /// 3D.
    LIT_ANCHOR_QUARTERED_SQUARE = 6,
    /// 3D: can be grabbed but not be seen.
    LIT_ANCHOR_PICK_TARGET = 7
};

/// Which arrows surround a handle that is being dragged.
enum LitAnchorArrows : std::uint8_t {
    /// Red ones in space, blue ones on the screen.
    LIT_ARROWS_COLORED = 0,
    LIT_ARROWS_WHITE = 1,
    LIT_ARROWS_NONE = 2,
    /// 3D: two, along the anchor's X axis.
    LIT_ARROWS_ALONG_X = 3
};

/// Attributes of an anchor besides its position.
struct LitAnchorData {
    std::int32_t m_nId = -1;
    CLitColor m_color{207, 48, 48, 255};
    bool m_bVisible = true;
    /// A handle that the user can grab; others aren't drawn.
    bool m_bDraggable = false;
    /// With its object.
    bool m_bSaved = true;
    /// A ring around the handle.
    bool m_bEmphasis = false;
    LitAnchorShape m_nShape = LIT_ANCHOR_DISC;
    LitAnchorArrows m_nHighlightStyle = LIT_ARROWS_WHITE;
    /// Axes of the handle's plane. Arrows of triangles follow the first.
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
    /// `counted` keeps the owner alive, so that the anchor stays in its place when the owner has
    /// left the document; the anchor's own sensor is never counted.
    void SetOwner(CLitModifiable* owner, bool counted = true);
    const LitRef<CLitHandle>& GetOwnerHandle() const { return m_owner; }
    /// Of an owner that isn't there, the frame in the world may be known, so that the anchor stays
    /// in its place; null if not.
    void SetOwnerHandle(const LitRef<CLitHandle>& handle, const LitRef<CLitFrame>& place = {}) {
        m_owner = handle;
        m_ownerPlace = place;
    }
    /// The owner's frame in the world; null without an owner, or when nobody knows it.
    const CLitFrame* FindOwnerFrame() const;
    /// The anchor's frame in the world.
    CLitFrame GetWorldFrame() const;
    /// Places the anchor so that it has this frame in the world.
    void SetWorldFrame(const CLitFrame& frame);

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
    // Where it stood, as long as it isn't there. Shared by copies: never changed.
    LitRef<CLitFrame> m_ownerPlace;
};

/// In space.
class CLitAnchor3D : public CLitAnchor {
public:
    CLitAnchor3D* Clone() const override { return new CLitAnchor3D(*this); }
    std::size_t GetObjectSize() const override { return sizeof(CLitAnchor3D); }

    void Draw(CLitDC* dc) override;
    void DrawHighlight(CLitDC* dc) override;
};

/// On the screen or on paper. The origin is in pixels from the viewport's top left corner unless
/// the owner, or the sensor, has another idea (CLitSensor::PlaceAnchor2D).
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
    sglVec3f GetPlace() const;
    void DrawHandle(const sglVec3f& place, CLitDC* dc) const;

    bool m_bPercent = false;
};
