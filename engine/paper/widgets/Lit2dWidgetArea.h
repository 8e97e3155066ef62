#pragma once

#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"
#include "engine/paper/widgets/LitDraw2dWidgetArea.h"
#include "engine/passes/images/LitImageRequest.h"

/// "WidgetAreaId". A document has at most one area of each.
enum LitAreaId : std::int32_t { LIT_AREA_HI_RES_IMAGE = 1, LIT_AREA_DETAIL_VIEW = 2 };

/// Marks the part of the view that an image is taken from. It is dragged by its frame; two buttons
/// in its top right corner fit it to the selection and hide it.
class CLit2dWidgetArea : public CLit2dWidgetPanelPaperSpace, public LitIImageRegion {
public:
    explicit CLit2dWidgetArea(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetArea); }
    /// An area can't be copied.
    CLit2dWidgetArea* Clone() const override { return nullptr; }
    std::uint32_t GetKinds() const override {
        return CLit2dWidgetPanelPaperSpace::GetKinds() | LIT_KIND_2D_AREA;
    }

    std::int32_t GetAreaId() const { return m_nAreaId; }
    void SetAreaId(std::int32_t id) { m_nAreaId = id; }
    /// May be null.
    CLitDraw2dWidgetArea* GetAreaDrawable() const;
    LitAreaShape GetShape() const;
    /// A circle takes the square in the middle of the former rectangle.
    void OnShapeChanged(std::uint32_t shape);

    /// The rectangle is in millimetres of the sheet, or else in pixels. A person changes the unit,
    /// not what is seen.
    void SetOnPaper(bool on);
    /// In millimetres, as a viewport shows it; null stands for the current one.
    QRectF GetPaperRect(const CLitViewport* viewport = nullptr) const;
    /// The square of a circle; empty while the area is hidden.
    QRectF GetImageRect(const CLitViewport& viewport) const override;
    void OnWidthChanged(float width) override;
    void OnHeightChanged(float height) override;
    /// Around the parts among the actors, as one step to undo.
    void FitToActors(const std::vector<CLitActor*>& actors);

    double GetScreenPickDepth(int x, int y) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    CLitIMagnet* AsMagnet() override { return nullptr; }

    void GetModifiers(CLitModifierList& list, bool all) override;
    void GetFramedComponents(std::vector<FramedComponent>&) override {}
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    bool CanHaveLeader() const override { return false; }
    /// A circle grows around its centre.
    QRectF MoveHandle(const QRectF& rect, std::int32_t corner, const QPointF& point) const override;

private:
    bool IsOnFrame(const QPointF& point) const;
    void Close();
    void NotifyChanged();
    /// By its properties; the rectangle is in the area's units.
    void ChangeRect(const QRectF& rect, bool undoable);

    std::int32_t m_nAreaId = LIT_AREA_HI_RES_IMAGE;
};

/// The document's area of that id, where 0 stands for LIT_AREA_HI_RES_IMAGE. With `create` a
/// missing one is made over the middle of the current viewport, and `undoable` records that. Null
/// when there is none.
CLit2dWidgetArea* FindOrCreateWidgetArea(CLitVornic& core, std::int32_t id, bool create,
                                         bool undoable = false);

/// The area that images are taken from while it is shown; null stands for all of the picture.
const LitIImageRegion* FindShownImageArea(const CLitViewport& viewport);
