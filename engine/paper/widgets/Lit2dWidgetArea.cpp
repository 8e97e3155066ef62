/*
 * Keeps the areas of the view that images are taken from, and lets a person drag, fit, hide and
 * edit them. FindOrCreateWidgetArea looks an area up by its id and adds a missing one by a
 * command; the factory uses the same lookup, so that a stored element can fill the area already
 * there. The rectangle lives in the drawable, in millimetres or pixels as m_bUnconverted tells.
 * ChangeRect writes it in that unit through properties, while GetImageRect gives it in the pixels
 * of a viewport. Changes of size and drags of a handle end in NotifyChanged, which tells the
 * viewport manager.
 */
#include "engine/paper/widgets/Lit2dWidgetArea.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "platform/Texts.h"
#include "platform/Xml.h"
#include "sgl/nodes/sglGeode.h"

#include <QLineF>

#include <limits>
#include <numbers>

namespace {

enum AreaText : std::int32_t {
    AREA_LABEL_SHAPE = 11057,
    AREA_LABEL_RECTANGLE = 11072,
    AREA_LABEL_CIRCLE = 11074,
    AREA_PROMPT_HIDE = 11284,
    AREA_NAME = 72920,
    AREA_NAME_HI_RES_IMAGE = 72921,
    AREA_NAME_DETAIL_VIEW = 72922,
    AREA_LABEL_IN_PAPER_SPACE = 72923,
    AREA_PROMPT_FIT = 72924,
    AREA_PROMPT_CLOSE = 72925
};

// ReadId and SaveXML both go through this property, so the key that is read stays the key that is
// written.
LitRef<CLitPropNumerical<std::int32_t>> MakeAreaIdProperty(std::int32_t id) {
    const auto property = LitMake<CLitPropNumerical<std::int32_t>>(u"WidgetAreaId");
    property->SetValue(id);
    return property;
}

/// The square around the smallest circle that holds a few points: it passes through two of them
/// or through three.
QRectF GetSmallestEnclosingCircle(const QPolygonF& points) {
    // Needs at least two points: with fewer, no centre is offered and the radius stays infinite.
    QPointF best;
    double bestRadius = std::numeric_limits<double>::infinity();
    // The radius reaches to the farthest point, so whatever centre is offered, its circle holds
    // all points. Trying every possible centre and keeping the least radius is then enough.
    const auto offer = [&](const QPointF& center) {
        double radius = 0;
        for (const QPointF& point : points)
            radius = std::max(radius, QLineF(center, point).length());
        if (radius < bestRadius) best = center, bestRadius = radius;
    };
    // Starts in the middle between the two points and runs at right angles to their connection;
    // all its points are equally far from both.
    const auto bisector = [](const QPointF& a, const QPointF& b) {
        return QLineF((a + b) / 2, b).normalVector();
    };
    for (qsizetype i = 0; i < points.size(); ++i)
        for (qsizetype j = 0; j < i; ++j) {
            // First the circle that has the pair as its diameter. For (0,0), (4,0) and (0,2) the
            // pair (4,0), (0,2) wins with the centre (2,1) and a radius of about 2.24.
            offer((points[i] + points[j]) / 2);
            // Then the circle through three points, whose centre is where two bisectors cross. The
            // crossing may lie beyond the drawn ends of the lines. Points in a row have parallel
            // bisectors and offer nothing here; their outer pair has covered them.
            for (qsizetype k = 0; k < j; ++k)
                if (QPointF center; bisector(points[i], points[j])
                                        .intersects(bisector(points[i], points[k]), &center))
                    offer(center);
        }
    return {best - QPointF(bestRadius, bestRadius), QSizeF(2 * bestRadius, 2 * bestRadius)};
}

/// An element whose area the document has already is loaded into that area.
class CLit2dWidgetAreaFactory : public CLitWidgetFactoryOf<CLit2dWidgetArea, CLitDraw2dWidgetArea> {
public:
    // Three outcomes: an element that joins an open document is refused if it is to be attached or
    // its area exists; a missing area is created by the base class; an existing one is overwritten
    // with the element's values.
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        // Looks without creating, since a missing area has to come from the base class below.
        CLit2dWidgetArea* const area =
            m_pVornic ? FindOrCreateWidgetArea(*m_pVornic, ReadId(element), false) : nullptr;
        // What joins the document brings none: images would be cropped elsewhere.
        if (!context.m_bAsDocument && (area || attach)) return false;
        if (!area) return CLitWidgetFactoryOf::Create(element, created, attach, context);
        Prepare(*area, element, context);
        LoadValues(element, *area, context);
        return true;
    }

protected:
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        CLitWidgetFactoryOf::Prepare(actor, element, context);
        // The id must be on the actor before anyone searches for it, as FindOrCreateWidgetArea
        // compares nothing else.
        static_cast<CLit2dWidgetArea&>(actor).SetAreaId(ReadId(element));
    }

private:
    static std::int32_t ReadId(const platform::XmlElement& element) {
        // Starts from the default id, which stays if reading sets no value. A stored 0 is turned
        // into the same id, as in FindOrCreateWidgetArea.
        const auto id = MakeAreaIdProperty(LIT_AREA_HI_RES_IMAGE);
        id->ReadXml(element, {});
        return id->GetValue() ? id->GetValue() : LIT_AREA_HI_RES_IMAGE;
    }
};

const LitFactoryRegistrar<CLit2dWidgetAreaFactory> s_areaRegistrar{"CLit2dWidgetArea"};

// Builds an area that belongs to no scene yet. The geode is set before the rectangle, because
// SetPixelRect does nothing without a drawable.
LitRef<CLit2dWidgetArea> MakeWidgetArea(CLitVornic& core, std::int32_t id) {
    const bool detail = id == LIT_AREA_DETAIL_VIEW;
    const auto drawable = sglMake<CLitDraw2dWidgetArea>();
    drawable->m_nShape = detail ? LIT_AREA_CIRCLE : LIT_AREA_RECTANGLE;
    const auto area = LitMake<CLit2dWidgetArea>(&core);
    area->SetAreaId(id);
    area->SetDisplayName(platform::text(detail ? AREA_NAME_DETAIL_VIEW : AREA_NAME_HI_RES_IMAGE));
    area->SetGeode(MakeAnnotationGeode(drawable.get()).get());

    const CLitViewport* const viewport = core.GetCurrentViewport();
    const QSizeF size = viewport ? viewport->GetSize() : QSize();
    // Half the viewport's size, starting at a quarter: 800 by 600 pixels give 400 by 300 at
    // (200,150).
    const QRectF middle(QPointF(size.width(), size.height()) / 4, size / 2);
    // Without a viewport, or with one that has no size yet, the middle would be an empty
    // rectangle; a fixed one of 90 by 90 at (10,10) takes its place.
    if (size.isEmpty())
        area->SetPixelRect({10, 10, 90, 90}, nullptr);
    else
        area->SetPixelRect(detail ? CLitDraw2dWidgetArea::GetCenteredSquare(middle) : middle,
                           viewport);
    area->CaptureNeutralSet();
    return area;
}

} // namespace

CLit2dWidgetArea* FindOrCreateWidgetArea(CLitVornic& core, std::int32_t id, bool create,
                                         bool undoable) {
    CLitSceneManager* const scene = core.GetSceneManager();
    if (!scene) return nullptr;
    // Has to come before the search, or 0 would match no area and a second one of the default id
    // could be made.
    if (id == 0) id = LIT_AREA_HI_RES_IMAGE;
    for (CLitActor* const actor : scene->GetActors(LitActorCategory::LIT_SPECIAL))
        if (auto* const area = dynamic_cast<CLit2dWidgetArea*>(actor);
            area && area->GetAreaId() == id)
            return area;
    if (!create) return nullptr;

    // This reference keeps the new area alive up to the return, whatever becomes of the command.
    const LitRef<CLit2dWidgetArea> area = MakeWidgetArea(core, id);
    const auto command = LitMake<CLitCmdChangeActors>(&core);
    if (command->AddActor(area.get()) != CLitCmdChangeActors::LIT_DONE) return nullptr;
    if (undoable && core.GetCommandManager())
        core.GetCommandManager()->PushCommand(command);
    else
        command->Apply();
    // The caller gets a bare pointer, so it is handed out only if the scene has taken the area;
    // otherwise the area could end with the local references.
    return scene->IsRegistered(area.get()) ? area.get() : nullptr;
}

// Passes `create` as false, so that asking for an image doesn't change the document. A hidden area
// or one without a drawable has an empty rectangle and counts as none.
const LitIImageRegion* FindShownImageArea(const CLitViewport& viewport) {
    CLitVornic* const core = viewport.GetVornic();
    const CLit2dWidgetArea* const area =
        core ? FindOrCreateWidgetArea(*core, LIT_AREA_HI_RES_IMAGE, false) : nullptr;
    return area && !area->GetImageRect(viewport).isEmpty() ? area : nullptr;
}

CLit2dWidgetArea::CLit2dWidgetArea(CLitVornic* core) : CLit2dWidgetPanelPaperSpace(core) {
    // Its buttons and its frame are seen and clicked before all other widgets.
    m_nDepth = std::numeric_limits<std::int32_t>::max();
    // A general name; MakeWidgetArea replaces it by the one for the area's id.
    CLitActor::SetDisplayName(platform::text(AREA_NAME));
}

// Geometry

CLitDraw2dWidgetArea* CLit2dWidgetArea::GetAreaDrawable() const {
    return dynamic_cast<CLitDraw2dWidgetArea*>(GetDrawable2d());
}

LitAreaShape CLit2dWidgetArea::GetShape() const {
    return GetAreaDrawable() ? GetAreaDrawable()->m_nShape : LIT_AREA_RECTANGLE;
}

// Ignores numbers beyond the last shape and the shape that is already set, so setting a value
// twice doesn't touch the rectangle.
void CLit2dWidgetArea::OnShapeChanged(std::uint32_t shape) {
    if (!GetAreaDrawable() || shape > LIT_AREA_CIRCLE || LitAreaShape(shape) == GetShape()) return;
    GetAreaDrawable()->m_nShape = LitAreaShape(shape);
    // An area that is being read gets its rectangle next.
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    // Only a registered area outside an update is squared. The rectangle is asked for without a
    // viewport, which gives the area's own units as ChangeRect expects them. The change makes no
    // step of its own in the history.
    if (shape == LIT_AREA_CIRCLE && scene && !scene->IsUpdating() && scene->IsRegistered(this))
        ChangeRect(CLitDraw2dWidgetArea::GetCenteredSquare(GetDrawable2d()->GetPixelRect(nullptr)),
                   false);
}

// An area on paper has its millimetres already, and the viewport doesn't matter. One in pixels
// needs a viewport for the scale; without it, or without a drawable, a small fixed rectangle is
// returned.
QRectF CLit2dWidgetArea::GetPaperRect(const CLitViewport* viewport) const {
    if (!viewport) viewport = GetViewport();
    if (!GetDrawable2d() || (m_bUnconverted && !viewport)) return {0, 0, 10, 10};
    if (!m_bUnconverted) return GetDrawable2d()->GetPixelRect(nullptr);
    // The mapping leads from millimetres to pixels, hence the inverse: at 4 pixels to a
    // millimetre, a width of 400 pixels becomes 100.
    return GetWidgetMapping(LitWidgetUnits::LIT_MILLIMETRES, viewport)
        .inverted()
        .mapRect(GetDrawable2d()->GetPixelRect(viewport));
}

QRectF CLit2dWidgetArea::GetImageRect(const CLitViewport& viewport) const {
    if (!GetDrawable2d() || !IsVisible()) return {};
    const QRectF rect = GetDrawable2d()->GetPixelRect(&viewport);
    return GetShape() == LIT_AREA_CIRCLE ? CLitDraw2dWidgetArea::GetCenteredSquare(rect) : rect;
}

void CLit2dWidgetArea::NotifyChanged() {
    if (CLitViewportManager* const viewports =
            m_pVornic ? m_pVornic->GetViewportManager() : nullptr)
        viewports->NotifyWidgetAreaChanged(this);
}

// The width is raised to the minimum before the base class sees it, and the viewports are told
// after the base class is done with it.
void CLit2dWidgetArea::OnWidthChanged(float width) {
    CLit2dWidgetPanelPaperSpace::OnWidthChanged(std::max(width, GetMinimumSize()));
    NotifyChanged();
}

void CLit2dWidgetArea::OnHeightChanged(float height) {
    CLit2dWidgetPanelPaperSpace::OnHeightChanged(std::max(height, GetMinimumSize()));
    NotifyChanged();
}

// Needs m_pVornic. All four lengths go into one command, so that a single undo brings the whole
// rectangle back.
void CLit2dWidgetArea::ChangeRect(const QRectF& rect, bool undoable) {
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    for (const auto& [key, value] : {std::pair<QStringView, double>{u"Widget.Width", rect.width()},
                                     {u"Widget.Height", rect.height()},
                                     {u"Widget.Left", rect.left()},
                                     {u"Widget.Top", rect.top()}}) {
        const auto property = LitMake<CLitPropNumerical<float>>(key);
        property->SetValue(float(value));
        command->GetMap().SetProperty(this, property);
    }
    // Without a history the change is still made, but can't be undone.
    if (undoable && m_pVornic->GetCommandManager())
        m_pVornic->GetCommandManager()->PushCommand(command);
    else
        command->Apply();
}

void CLit2dWidgetArea::SetOnPaper(bool on) {
    // Read before the unit switches: afterwards the same numbers would stand for another place on
    // the screen.
    const QRectF rect = GetScreenRect();
    // The exchange gives the former flag. It equals `on` just when the unit really changes: an
    // area in pixels holds true, and SetOnPaper(true) stores false. The old screen rectangle is
    // then written back in the new unit. Outside an edit the numbers are left as they are.
    if (std::exchange(m_bUnconverted, !on) == on && !rect.isEmpty() && IsBeingEdited())
        ChangeScreenRect(rect);
}

void CLit2dWidgetArea::FitToActors(const std::vector<CLitActor*>& actors) {
    constexpr std::uint32_t IGNORED = LIT_KIND_PANEL | LIT_KIND_CAMERA | LIT_KIND_MEASUREMENT |
                                      LIT_KIND_ANNOTATION | LIT_KIND_GROUND | LIT_KIND_COMPASS |
                                      LIT_KIND_CUTTING_PLANE | LIT_KIND_LIGHT | LIT_KIND_2D_OVERLAY;
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(GetViewport());
    if (!projection || !GetDrawable2d()) return;
    CLitBBox box;
    for (CLitActor* const actor : actors)
        if (!actor->HasKind(IGNORED)) box.Merge(actor->GetWorldBound());
    // Nothing selected, or nothing but ignored kinds: the area keeps its rectangle.
    if (box.isEmpty()) return;

    std::vector<sglVec3f> corners;
    box.GetCorners(corners);
    QPolygonF seen;
    for (const sglVec3f& corner : corners) {
        // A corner that isn't in front of the viewer has no usable pixel, so the fit is given up
        // rather than made around the remaining corners.
        if (!projection->IsInFront(corner)) return;
        const sglVec2f pixel = projection->Project(corner);
        seen << QPointF(pixel.x, pixel.y);
    }
    QRectF rect = seen.boundingRect();
    // A fortieth on each side: 400 by 200 pixels grow by 10 and 5 per side to 420 by 210.
    const QSizeF margin = rect.size() / 40;
    rect.adjust(-margin.width(), -margin.height(), margin.width(), margin.height());
    // Taken from the projected corners and not from the widened rectangle, so a circle gets no
    // margin.
    if (GetShape() == LIT_AREA_CIRCLE) rect = GetSmallestEnclosingCircle(seen);
    ChangeRect(GetDrawable2d()->GetMapping(GetViewport()).inverted().mapRect(rect), true);
}

// Mouse

bool CLit2dWidgetArea::IsOnFrame(const QPointF& point) const {
    const QRectF rect = GetScreenRect();
    const double pixel = GetViewport()->GetPixelRatio();
    if (GetShape() == LIT_AREA_RECTANGLE) {
        // The band reaches 5 pixels to both sides of the edge, times the pixel ratio. With a left
        // edge at 100 and a ratio of 1, x = 104 is on the frame and x = 106 is inside, where the
        // area isn't hit.
        const QMarginsF band = QMarginsF(5, 5, 5, 5) * pixel;
        return (rect + band).contains(point) && !(rect - band).contains(point);
    }
    const double radius = std::min(rect.width(), rect.height()) / 2;
    // The band grows with the circle, up to half of the gap between the circle and the corner of
    // its square. A radius of 100 gives 20, so distances between 80 and 120 count. Below a radius
    // of about 4.8 the floor is 0 and only the corners are left.
    if (std::abs(QLineF(rect.center(), point).length() - radius) <
        std::floor((std::numbers::sqrt2 - 1) * radius / 2))
        return true;
    // The handles at the corners of the square lie outside that band and are tested on their own.
    return std::ranges::any_of(std::array{0, 1, 2, 3}, [&](std::int32_t corner) {
        return QLineF(GetCorner(rect, corner), point).length() < 4 * pixel;
    });
}

// Returns 0 for no hit. The buttons are asked before the frame because they may overlap its band,
// and their prompts have to win. A point inside the area hits nothing, which leaves the parts
// behind it within reach.
double CLit2dWidgetArea::GetScreenPickDepth(int x, int y) {
    if (!GetAreaDrawable() || !GetViewport() || !IsVisible()) return 0;
    const QPointF point(x, y);
    QString prompt;
    if (GetAreaDrawable()->GetFitButton(*GetViewport()).contains(point))
        prompt = platform::text(AREA_PROMPT_FIT);
    else if (GetAreaDrawable()->GetCloseButton(*GetViewport(), true).contains(point))
        prompt = platform::text(AREA_PROMPT_CLOSE);
    else if (IsOnFrame(point))
        prompt = platform::text(AREA_PROMPT_HIDE) + QStringLiteral(" : ") + GetDisplayName();
    else
        return 0;
    if (CLitIOManager* const io = m_pVornic->GetIOManager()) io->ShowPrompt(prompt);
    return GetPickValue();
}

bool CLit2dWidgetArea::OnMouseDown(CLitViewport* viewport, const QPoint& point) {
    if (!viewport || !GetAreaDrawable()) return false;
    if (GetAreaDrawable()->GetCloseButton(*viewport, false).contains(point)) {
        Close();
        // A press on a button is finished here; without the cancel it could go on as a drag of the
        // area.
        m_pVornic->GetSelectionManager()->CancelInteraction();
        return false;
    }
    if (GetAreaDrawable()->GetFitButton(*viewport).contains(point)) {
        const std::set<CLitActor*> selected =
            m_pVornic->GetSelectionManager()->CollectSelectedActors();
        std::vector<CLitActor*> actors(selected.begin(), selected.end());
        KeepSeen(actors);
        // With nothing to fit to, the area stays as it is, but the press is used up all the same.
        FitToActors(actors);
        m_pVornic->GetSelectionManager()->CancelInteraction();
        m_pVornic->RedrawAll();
        return false;
    }
    return CLit2dWidgetPanelPaperSpace::OnMouseDown(viewport, point);
}

// Hides the area by a command instead of deleting it. Undo can show it again, and
// FindOrCreateWidgetArea still finds it with its old rectangle.
void CLit2dWidgetArea::Close() {
    const auto hide = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    hide->SetActorVisibility(this, LIT_MODE_HIDDEN);
    m_pVornic->GetCommandManager()->PushCommand(hide);
    CLitKSelectionManager& selections = *m_pVornic->GetSelectionManager();
    if (selections.GetSelection()->Contains(this)) {
        // Works on a copy that then replaces the selection as a whole; a hidden area would
        // otherwise stay selected.
        LitValue<CLitSelection> rest;
        *rest += *selections.GetSelection();
        rest->Remove(this);
        selections.Select(*rest);
    }
    m_pVornic->RedrawAll();
}

void CLit2dWidgetArea::OnAnchorDrag(CLitAnchor* anchor) {
    CLit2dWidgetPanelPaperSpace::OnAnchorDrag(anchor);
    NotifyChanged();
}

QRectF CLit2dWidgetArea::MoveHandle(const QRectF& rect, std::int32_t corner,
                                    const QPointF& point) const {
    if (GetShape() == LIT_AREA_RECTANGLE)
        return CLit2dWidgetPanelPaperSpace::MoveHandle(rect, corner, point);
    // The corner of a square around 0, so both coordinates are 1 or -1 and point from the centre
    // towards the dragged handle.
    const QPointF outwards = GetCorner({-1, -1, 2, 2}, corner);
    // The minimum is in the area's units and the rectangle in pixels, hence the scale.
    const double least = 2 * MINIMUM_SIZE * GetDrawable2d()->GetMapping(GetViewport()).m11();
    // The product adds up the pointer's distances along both axes, which is the side of the
    // square. With the centre (100,100), the lower right corner and the pointer at (150,130), it
    // is 50 + 30 = 80, and the square runs from 60 to 140. Behind the centre the sum is negative
    // and the minimum holds.
    const double side = std::max(QPointF::dotProduct(point - rect.center(), outwards), least);
    return {rect.center() - QPointF(side, side) / 2, QSizeF(side, side)};
}

// Properties

void CLit2dWidgetArea::GetModifiers(CLitModifierList& list, bool all) {
    // Built once and shared by all areas, so the entries must take the area as an argument and
    // keep none themselves.
    static const auto s_properties = [] {
        LitPropertyTable<CLit2dWidgetArea> table;
        // True stands for millimetres on the sheet and false for pixels, whatever the key
        // suggests.
        table.Add(
            MakePropertyPrototype<CLitProp<bool>>(
                u"Widget.PixelMode", {AREA_LABEL_IN_PAPER_SPACE, 0, 1, LIT_PROP_ANIMATABLE}),
            [](CLit2dWidgetArea& area) { return !area.m_bUnconverted; },
            &CLit2dWidgetArea::SetOnPaper);
        // The number of the choice goes to OnShapeChanged, so the labels have to keep the order of
        // LitAreaShape.
        table.Add(MakeChoicePrototype(u"ActorArea.Shape",
                                      {AREA_LABEL_SHAPE, 0, 2, LIT_PROP_ANIMATABLE},
                                      {AREA_LABEL_RECTANGLE, AREA_LABEL_CIRCLE}),
                  &CLit2dWidgetArea::GetShape, &CLit2dWidgetArea::OnShapeChanged);
        return table;
    }();
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all, {u"Actor.Name"});
    // The unit and the shape stand before the rectangle; OnShapeChanged counts on the rectangle
    // following the shape when an area is read.
    s_properties.Append(*this, list, all);
    AppendPanelModifiers(
        list, all,
        {u"Widget.Left", u"Widget.Top", u"Widget.Width", u"Widget.Height", u"Actor.Style"});
}

void CLit2dWidgetArea::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (const platform::XmlElement element = WriteAnnotationElement(parent, context))
        MakeAreaIdProperty(m_nAreaId)->WriteXml(element);
}
