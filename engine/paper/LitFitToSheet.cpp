/*
 * Moves and scales what lies on a sheet of paper when the sheet gets another size. LitFitToSheet
 * collects the actors and lenses, and SheetFitter reads the values of each in every state that the
 * document stores: at present, at rest, in the views and at the keys' times. Fit computes the new
 * values of one state from its former ones, without changing the object. The results gather in
 * three commands, which Push hands to the history at the end. Until then the document has to keep
 * its former values, because labels are fitted by those of their panels.
 */
#include "engine/paper/LitFitToSheet.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/bom/table/LitVectorImageBOM.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/text/Lit2dWidgetText.h"
#include "engine/paper/text/LitText2d.h"
#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

namespace {

using Real = CLitPropNumerical<float>;

/// The values that say where and how large an object is, by their ids.
class SheetValues {
public:
    // Keys that the object doesn't have are left out. Set changes nothing for these later, so the
    // code that fits can name any key without asking first.
    SheetValues(const CLitModifiable& object, const std::vector<QStringView>& keys) {
        for (const QStringView key : keys)
            if (auto value = object.GetPropertyById(CLitPropIDServer::Instance().GetID(key)))
                m_values.emplace(value->GetNameID(), std::move(value));
    }

    const std::map<std::int32_t, LitRef<CLitProperty>>& GetAll() const { return m_values; }
    void Replace(const LitRef<CLitProperty>& value) {
        // Null leaves the value that is there, so a state without a value of its own falls back on
        // the one below it.
        if (value) m_values[value->GetNameID()] = value;
    }
    bool IsEmpty() const { return m_values.empty(); }
    /// Null when there is none.
    template <class Property>
    const Property* Find(QStringView key) const {
        const auto found = m_values.find(CLitPropIDServer::Instance().GetID(key));
        return found == m_values.end() ? nullptr
                                       : dynamic_cast<const Property*>(found->second.get());
    }
    float GetLength(QStringView key) const {
        const Real* const length = Find<Real>(key);
        // A missing length counts as 0.
        return length ? length->GetValue() : 0;
    }
    /// Only what there is.
    template <class Property>
    void Set(QStringView key, const typename Property::ValueType& value) {
        const Property* const former = Find<Property>(key);
        if (!former) return;
        // Copies of SheetValues share their properties. Changing a clone keeps the former state
        // intact while the fitted one is made.
        const LitRef<Property> copy = LitClone(*former);
        copy->SetValue(value);
        Replace(copy);
    }

private:
    std::map<std::int32_t, LitRef<CLitProperty>> m_values;
};

/// Where something of that size begins on a line of the new length, so that the room on both of its
/// sides is shared as before.
double MoveAlongEdge(double start, double size, double line, double newSize, double newLine) {
    // The room is what the object leaves free on the line. With start 25 and size 100 on a line of
    // 200, a quarter of the room lies before it. On a line of 300 with the size unchanged the new
    // room is 200, and it starts at 50.
    const double room = line - size, newRoom = newLine - newSize;
    // The clamp brings something that stuck out beyond an end back to that end.
    if (room > 0 && newRoom > 0) return std::clamp(start / room, 0.0, 1.0) * newRoom;
    // With no room on one of the lines there is nothing to share, and the middle keeps its
    // proportion instead. What filled a line of 200 and grows to 300 with it has its middle at 150
    // and starts at 0 again.
    return (start + size / 2) / line * newLine - newSize / 2;
}

// Needs a panel with a drawable. The size may be negative, so callers normalize the rectangle
// where they need its visible box.
QRectF GetRect(const CLit2dWidgetPanel& panel, const SheetValues& values) {
    const auto* const text =
        dynamic_cast<const CLitDraw2dWidgetTextPaperSpace*>(panel.GetDrawable2d());
    // The stored size doesn't hold for a text that fits itself to its content, nor the stored
    // height for a panel that keeps its aspect.
    QSizeF size(values.GetLength(u"Widget.Width"), values.GetLength(u"Widget.Height"));
    if (text && text->m_bAutofit)
        size = {panel.GetWidth(), panel.GetHeight()};
    else if (panel.GetDrawable2d()->m_bKeepAspectRatio)
        size.setHeight(panel.GetImageHeightForWidth(float(size.width())));
    return {QPointF(values.GetLength(u"Widget.Left"), values.GetLength(u"Widget.Top")), size};
}

/// Around the place of a label, in millimetres of a sheet that the window shows whole. Most labels
/// have a font for the screen, and take more of a sheet that is shown smaller.
QRectF MeasureLabel(const CLitText& label, const CLitViewport& viewport, const QSizeF& sheet) {
    const CLitDrawText::Extent extent = label.GetDrawText()->GetTextExtent(viewport);
    const double line = extent.m_fLineHeight, height = extent.m_fHeight;
    // Pixels per millimetre. A published label has a font for the paper, so its scale doesn't
    // depend on the sheet. For the others the tighter side decides: a window of 1000 by 800 shows
    // a sheet of 400 by 200 at 2.5.
    const double scale = label.IsPublished()
                             ? CLitPaperOutputManager::PaperToScreenLength(&viewport, 1.0)
                             : std::min(viewport.GetSize().width() / sheet.width(),
                                        viewport.GetSize().height() / sheet.height());
    // Half a line on each side. The origin is the start of the base line and y grows downwards:
    // with lines of 4, a height of 10 and a width of 30, the box begins at -2, -12 and measures 34
    // by 14 before scaling.
    const double margin = line / 2;
    return QTransform::fromScale(1 / scale, 1 / scale)
        .mapRect(QRectF(-margin, -height - margin, extent.m_fWidth + line, height + line));
}

/// The values that an object has in one state of the document: at present, at rest, in a view or at
/// a time.
using ReadState = std::function<SheetValues(CLitModifiable&, const SheetValues& present)>;

SheetValues ReadAtRest(CLitModifiable& object, const SheetValues& present) {
    // Starts from the present values, because some of them may have no neutral one.
    SheetValues values = present;
    for (const auto& [id, value] : present.GetAll())
        values.Replace(object.GetNeutralProperty(id));
    return values;
}

/// The panel on the sheet that a label of one points at; null without one.
CLit2dWidgetPanel* GetLabelledPanel(const CLitModifiable& label) {
    const auto* const text = dynamic_cast<const CLitText2dPaperSpace*>(&label);
    const CLitAnchor* const target = text ? text->FindAnchor(LIT_ANCHOR_TARGET) : nullptr;
    auto* const panel = target ? dynamic_cast<CLit2dWidgetPanel*>(target->GetOwner()) : nullptr;
    // The drawable is checked here because GetRect needs it.
    const bool isOnSheet =
        panel && panel->GetDrawable2d() && panel->GetUnits() == LitWidgetUnits::LIT_MILLIMETRES;
    return isOnSheet ? panel : nullptr;
}

// Collects the new values of many objects before any is applied. Add may be called for labels and
// panels in any order, since each label fits its panel anew from the former values; Push comes
// once, after the last of them.
class SheetFitter {
public:
    SheetFitter(CLitVornic& core, const QSizeF& former, const QSizeF& sheet);

    bool HasLensInViews() const {
        return std::ranges::any_of(m_views, [](const LitRef<CLitView>& view) {
            return view->HasSet(CLitView::LIT_DIGGER);
        });
    }
    void Add(CLitModifiable& object, const std::vector<QStringView>& keys);
    void Push();

private:
    SheetValues Fit(CLitModifiable& object, const SheetValues& present,
                    const ReadState& read) const;
    void FitLabel(const CLitText& label, SheetValues& values) const;
    void KeepOnSheet(const CLitText& label, CLit2dWidgetPanel& panel, const ReadState& read,
                     const SheetValues& former, SheetValues& values) const;
    /// How both sides of a panel of that size grow, if it fits into any shape.
    std::optional<QSizeF> Stretch(const CLit2dWidgetPanel& panel, const QSizeF& size) const;
    void FitRect(const QRectF& rect, const QSizeF& scale, SheetValues& values) const;
    // Each side goes by its own ratio, so a point in the middle of the sheet stays there. Use it
    // for places, not for lengths, which would be distorted.
    sglVec3f FitPoint(const sglVec3f& point) const {
        return {float(point.x * m_sheet.width() / m_former.width()),
                float(point.y * m_sheet.height() / m_former.height()), point.z};
    }
    void AddKeys(CLitModifiable& object, const SheetValues& present);
    void AddInView(CLitView& view, CLitModifiable& object, const SheetValues& present,
                   const SheetValues& fittedRest);

    CLitVornic& m_core;
    // Neither may be empty, as the ratios divide by their sides; LitFitToSheet sees to that. The
    // common scale is the root of the ratio of the areas: from 210 by 297 to 297 by 420 it is
    // about 1.41, and it is 1 for a turned sheet.
    const QSizeF m_former, m_sheet;
    /// Of all lengths.
    const double m_dScale;
    // A set, so the view of the animation isn't fitted twice if it is also among the others.
    std::set<LitRef<CLitView>> m_views;
    const LitRef<CLitCmdChangePropertyMap> m_present;
    const LitRef<CLitCmdKeepValues> m_stored;
    const LitRef<CLitKCmdMoveKeys> m_keys;
};

// A sheet that is only turned leaves all sizes as they are.
SheetFitter::SheetFitter(CLitVornic& core, const QSizeF& former, const QSizeF& sheet)
    : m_core(core),
      m_former(former),
      m_sheet(sheet),
      m_dScale(std::sqrt(sheet.width() * sheet.height() / (former.width() * former.height()))),
      m_present(LitMake<CLitCmdChangePropertyMap>(core.GetPropertyManager())),
      m_stored(LitMake<CLitCmdKeepValues>(core.GetPropertyManager())),
      m_keys(LitMake<CLitKCmdMoveKeys>(core.GetKeyframer())) {
    m_keys->SetLeavingView(true);
    for (const std::int32_t kind : {CLitView::LIT_VIEW, CLitView::LIT_LAYER, CLitView::LIT_CAD_VIEW,
                                    CLitView::LIT_CAD_PMI_VIEW})
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews(kind))
            if (!core.GetObjGlobalServer()->IsNameOfInstance(view->GetName())) m_views.insert(view);
    if (CLitView* const animation = core.GetViewOfAnimation()) m_views.insert(animation);
    for (const LitRef<CLitView>& view : m_views)
        view->GetPropertyMap(true);
}

// A table does, and a frame around the page, which keeps its margins.
std::optional<QSizeF> SheetFitter::Stretch(const CLit2dWidgetPanel& panel,
                                           const QSizeF& size) const {
    // A table takes the ratio of both sides whatever its size.
    if (dynamic_cast<const CLitVectorImageBOM*>(&panel))
        return QSizeF(m_sheet.width() / m_former.width(), m_sheet.height() / m_former.height());
    constexpr double LEAST_SHARE = 0.8;
    const CLitDraw2dWidget* const drawable = panel.GetDrawable2d();
    const auto* const text = dynamic_cast<const CLitDraw2dWidgetTextPaperSpace*>(drawable);
    // A text that fits itself to its content has no size to stretch, and of the other panels only
    // vector images can take any shape.
    const bool hasOwnSize =
        text ? !text->m_bAutofit : dynamic_cast<const CLitVectorImage*>(&panel) != nullptr;
    if (!hasOwnSize || drawable->m_bKeepAspectRatio ||
        size.width() < LEAST_SHARE * m_former.width() ||
        size.height() < LEAST_SHARE * m_former.height())
        return {};
    // The margins grow by the common scale and the frame gets the rest. A frame of 180 by 280 on a
    // sheet of 200 by 300 has margins of 20 in all; turned to 300 by 200 it becomes 280 by 180, so
    // its sides grow by 1.56 and 0.64. The lower limit keeps wide margins from eating up the
    // frame.
    const QSizeF frame = (m_sheet - (m_former - size) * m_dScale).expandedTo(m_sheet * LEAST_SHARE);
    return QSizeF(frame.width() / size.width(), frame.height() / size.height());
}

void SheetFitter::FitRect(const QRectF& rect, const QSizeF& scale, SheetValues& values) const {
    // Placing works on the visible box, as a flipped panel has its left value at the right edge.
    const QRectF seen = rect.normalized();
    const QSizeF size(seen.width() * scale.width(), seen.height() * scale.height());
    const QPointF corner(
        MoveAlongEdge(seen.left(), seen.width(), m_former.width(), size.width(), m_sheet.width()),
        MoveAlongEdge(seen.top(), seen.height(), m_former.height(), size.height(),
                      m_sheet.height()));
    // Carries a point from the former box to the new one, in the same proportion. It also works
    // for points outside the box, such as the tip of an arrow.
    const auto move = [&](const QPointF& point) {
        const QPointF way = point - seen.topLeft();
        return corner + QPointF(way.x() * scale.width(), way.y() * scale.height());
    };
    // The panel's own corner, not that of the visible box: with left 100 and width -40 the box
    // spans 60 to 100, and the left value has to end up at the right edge again.
    const QPointF start = move(rect.topLeft());
    values.Set<Real>(u"Widget.Left", float(start.x()));
    values.Set<Real>(u"Widget.Top", float(start.y()));
    // Scales the stored sizes, which keeps their signs. They can differ from the rectangle where
    // the panel finds its own size.
    values.Set<Real>(u"Widget.Width", values.GetLength(u"Widget.Width") * float(scale.width()));
    values.Set<Real>(u"Widget.Height", values.GetLength(u"Widget.Height") * float(scale.height()));
    if (const auto* const origin = values.Find<CLitPropVect>(u"Widget.Arrow.Origin"))
        values.Set<CLitPropVect>(u"Widget.Arrow.Origin",
                                 ToVector(move(ToPoint(origin->GetValue()))));
}

// Its place is that of its text's last base line, in shares of the sheet.
void SheetFitter::FitLabel(const CLitText& label, SheetValues& values) const {
    const auto* const place = values.Find<CLitPropVect>(u"Text.Callout2D");
    const CLitViewport* const viewport = m_core.GetCurrentViewport();
    if (!place || !viewport || !label.GetDrawText()) return;
    // Measured for both sheets, since a font for the screen covers a different part of each.
    const QRectF before = MeasureLabel(label, *viewport, m_former),
                 after = MeasureLabel(label, *viewport, m_sheet);
    const sglVec3f& start = place->GetValue();
    const QRectF box = before.translated(start.x * m_former.width(), start.y * m_former.height());
    // The box begins half a line before the text, so this is that half line in millimetres.
    const double margin = -before.left();
    // Widened by the margin around the text: a label whose letters just touch the edge still
    // counts as on the sheet.
    const QRectF former = QRectF(QPointF(), m_former).adjusted(-margin, -margin, margin, margin);
    // Zero stands for none, and many lie beside the sheet without anybody printing them.
    if (start == sglVec3f() || !former.contains(box)) return;
    const double left =
        MoveAlongEdge(box.left(), box.width(), m_former.width(), after.width(), m_sheet.width());
    const double top =
        MoveAlongEdge(box.top(), box.height(), m_former.height(), after.height(), m_sheet.height());
    // Goes back from the corner of the box to the start of the base line, then to shares. With the
    // box at 50, its left at -2 and a sheet 300 wide, x becomes 52 / 300, about 0.173.
    values.Set<CLitPropVect>(u"Text.Callout2D",
                             {float((left - after.left()) / m_sheet.width()),
                              float((top - after.top()) / m_sheet.height()), start.z});
}

// The label of a panel keeps its distance, unless it would run off the sheet.
void SheetFitter::KeepOnSheet(const CLitText& label, CLit2dWidgetPanel& panel,
                              const ReadState& read, const SheetValues& former,
                              SheetValues& values) const {
    const CLitViewport* const viewport = m_core.GetCurrentViewport();
    const auto* const offset = values.Find<CLitPropVect>(u"Text.Position");
    if (!viewport || !offset || !label.GetDrawText()) return;
    // The panel's present values are the base that its other states are read upon, here and in the
    // fit below.
    const SheetValues present(panel, LitGetSheetKeys(panel));
    // GetLabelledPanel found the panel through this anchor, so it exists. Its origin counts in
    // shares of the panel's sides.
    const sglVec3f& target = label.FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin();
    const auto getBox = [&](const SheetValues& place, const SheetValues& text,
                            const QSizeF& sheet) {
        const QRectF rect = GetRect(panel, place).normalized();
        // The label can be measured only with the font it has now. Another state may have another
        // size: 12 points there against 10 now enlarge the box by 1.2.
        const auto* const font = text.Find<CLitPropLogFont>(u"Text.Font");
        const double scale = font ? double(font->GetValue().GetPointSize()) /
                                        std::max(1, label.GetDrawText()->GetFont().GetPointSize())
                                  : 1;
        // The box lies around the text's origin. It is moved by the panel's corner, the anchored
        // point on the panel and the label's offset.
        return QTransform::fromScale(scale, scale)
            .mapRect(MeasureLabel(label, *viewport, sheet))
            .translated(rect.topLeft() +
                        QPointF(target.x * rect.width(), target.y * rect.height()) +
                        ToPoint(text.Find<CLitPropVect>(u"Text.Position")->GetValue()));
    };
    const QPointF before = getBox(read(panel, present), former, m_former).center();
    // A label whose middle was off the former sheet was put there, and keeps its scaled offset.
    if (!QRectF({}, m_former).contains(before)) return;
    // The panel is fitted in the same state as the label, as its place may differ between views
    // and times.
    const QRectF box = getBox(Fit(panel, present, read), values, m_sheet);
    // Zero while the box is on the sheet. On a width of 300, a box from 280 to 310 moves by -10
    // and one from -5 to 40 by 5. If it is wider than the sheet, the left and top edges win.
    const QPointF way(std::max(-box.left(), std::min(0.0, m_sheet.width() - box.right())),
                      std::max(-box.top(), std::min(0.0, m_sheet.height() - box.bottom())));
    values.Set<CLitPropVect>(u"Text.Position", offset->GetValue() + ToVector(way));
}

// Computes the values of one state. The read function supplies that state, for the object and also
// for the panel that a label points at. The result has the same ids as the present values, because
// Set replaces values but adds none.
SheetValues SheetFitter::Fit(CLitModifiable& object, const SheetValues& present,
                             const ReadState& read) const {
    const SheetValues values = read(object, present);
    SheetValues fitted = values;
    // LitGetSheetKeys gives this key just for panels on the sheet that have a drawable, so GetRect
    // may be used from here on.
    const auto* const panel = values.Find<Real>(u"Widget.Left")
                                  ? dynamic_cast<const CLit2dWidgetPanel*>(&object)
                                  : nullptr;
    const QRectF rect = panel ? GetRect(*panel, values) : QRectF();
    const QSizeF size = rect.normalized().size();
    const std::optional<QSizeF> stretch = panel ? Stretch(*panel, size) : std::nullopt;
    double scale = m_dScale;
    // What fitted on the former sheet has to fit on the new one. A panel of 190 by 280 on 210 by
    // 297 gets 0.75 instead of 1 when the sheet is turned. Without a panel the size is 0 by 0; the
    // divisions give infinity and the common scale stays.
    if (!stretch && size.width() <= m_former.width() && size.height() <= m_former.height())
        scale = std::min({scale, m_sheet.width() / size.width(), m_sheet.height() / size.height()});
    // Fonts have whole sizes, and the panel goes by its text.
    if (const auto* const font = values.Find<CLitPropLogFont>(u"Text.Font")) {
        CLitLogFont other = font->GetValue();
        const int points = std::max(1, other.GetPointSize());
        const double exact = points * scale;
        // Rounds down when the panel was limited above, as rounding up could push it over the edge
        // again; otherwise to the nearest. At least one point remains.
        const int newPoints =
            std::max(1, int(scale < m_dScale ? std::floor(exact) : std::round(exact)));
        // From here on all goes by the size the font really got: 10 points at 1.41 become 14, and
        // the scale 1.4.
        scale = double(newPoints) / points;
        if (newPoints != points) other.SetPointSize(newPoints);
        fitted.Set<CLitPropLogFont>(u"Text.Font", other);
        fitted.Set<CLitPropNumerical<std::uint32_t>>(u"Text.Height", std::uint32_t(newPoints));
    }
    if (panel) FitRect(rect, stretch.value_or(QSizeF(scale, scale)), fitted);
    // Lengths are taken from the former values and go by the one scale.
    for (const QStringView key : {u"VectorImage.Scale.Line", u"Digger.Radius"})
        fitted.Set<Real>(key, values.GetLength(key) * float(scale));
    // Offsets are distances from another object, so they are scaled like lengths and not placed on
    // the sheet.
    for (const QStringView key :
         {u"Text.Position", u"Text.Position.Middle", u"Text.Position.Center"})
        if (const auto* const offset = values.Find<CLitPropVect>(key))
            fitted.Set<CLitPropVect>(key, offset->GetValue() * float(scale));
    // These are places on the sheet, so each axis has its own ratio.
    for (const QStringView key : {u"ActorMagnetLine.pntA", u"ActorMagnetLine.pntB",
                                  u"Digger.Position", u"UpdatableCapture.PaperSize"})
        if (const auto* const point = values.Find<CLitPropVect>(key))
            fitted.Set<CLitPropVect>(key, FitPoint(point->GetValue()));
    if (const auto* const label = dynamic_cast<const CLitText*>(&object)) {
        FitLabel(*label, fitted);
        // Comes after the font and the offset have been scaled, because both decide where the
        // label's box lies.
        if (CLit2dWidgetPanel* const target = GetLabelledPanel(*label))
            KeepOnSheet(*label, *target, read, values, fitted);
    }
    // The width is the distance between the ends, so it is taken after both have moved. The ratios
    // of the two axes can differ, and no single scale would give it.
    const auto* const lineStart = fitted.Find<CLitPropVect>(u"ActorMagnetLine.pntA");
    const auto* const lineEnd = fitted.Find<CLitPropVect>(u"ActorMagnetLine.pntB");
    if (lineStart && lineEnd)
        fitted.Set<Real>(u"ActorMagnetLine.LineWidth",
                         lineStart->GetValue().distance(lineEnd->GetValue()));
    return fitted;
}

void SheetFitter::Add(CLitModifiable& object, const std::vector<QStringView>& keys) {
    const SheetValues present(object, keys);
    // Nothing of the object depends on the sheet, so no state needs a look.
    if (present.IsEmpty()) return;
    const SheetValues fitted =
        Fit(object, present, [](CLitModifiable&, const SheetValues& values) { return values; });
    // What follows from another value is set with that one.
    for (const auto& [id, value] : fitted.GetAll())
        if (value->GetName() != u"Text.Height" && value->GetName() != u"ActorMagnetLine.LineWidth")
            m_present->GetMap().SetProperty(&object, value);

    // Fitted as a state of its own, since sizes and places at rest can differ from the present
    // ones. AddInView compares with the result to see what a view changes.
    const SheetValues fittedRest = Fit(object, present, ReadAtRest);
    for (const auto& [id, value] : fittedRest.GetAll())
        if (object.HasNeutralProperty(id)) m_stored->SetAtRest(object, value);
    for (const LitRef<CLitView>& view : m_views)
        AddInView(*view, object, present, fittedRest);
    AddKeys(object, present);
}

void SheetFitter::AddInView(CLitView& view, CLitModifiable& object, const SheetValues& present,
                            const SheetValues& fittedRest) {
    // A view that holds no value for the object shows it as it is at rest, which is covered
    // already.
    const auto isRecorded = [&view](CLitModifiable& other, const SheetValues& values) {
        return std::ranges::any_of(values.GetAll(), [&](const auto& value) {
            return bool(view.GetRecord(other, value.first));
        });
    };
    // A label can need a value in a view that has none for it: if the view moves its panel, the
    // offset that keeps the label on the sheet may differ there.
    CLit2dWidgetPanel* const panel = GetLabelledPanel(object);
    if (!isRecorded(object, present) &&
        !(panel && isRecorded(*panel, SheetValues(*panel, LitGetSheetKeys(*panel)))))
        return;
    // The state in a view is that at rest with the view's records laid over it. If a view records
    // just a new width, the fitted left can differ from the one at rest, and then it is stored in
    // the view too.
    const SheetValues fitted =
        Fit(object, present, [&view](CLitModifiable& other, const SheetValues& now) {
            SheetValues values = ReadAtRest(other, now);
            for (const auto& [id, value] : now.GetAll())
                values.Replace(view.GetRecord(other, id));
            return values;
        });
    // The place also follows from the size, which the view may have alone.
    for (const auto& [id, value] : fitted.GetAll())
        if (view.GetRecord(object, id) ||
            (value->ShouldSave() &&
             !LitObjectState::HaveSameValue(*value, *fittedRest.GetAll().at(id))))
            m_stored->SetInView(view, object, value);
}

void SheetFitter::AddKeys(CLitModifiable& object, const SheetValues& present) {
    // All key times of the object's tracks together, each once. The values depend on one another,
    // so each time is fitted with all of them.
    std::set<std::int32_t> times;
    for (const auto& [id, value] : present.GetAll())
        if (const CLitTrack* const track = object.GetTrack(id); track && track->GetKeyMap())
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                times.insert(time);
    for (const std::int32_t time : times) {
        // The state at a time takes from every filled track its value at that time, also between
        // keys, and the rest value where there is no track.
        const SheetValues fitted =
            Fit(object, present, [time](CLitModifiable& other, const SheetValues& now) {
                SheetValues values = ReadAtRest(other, now);
                for (const auto& [id, value] : now.GetAll())
                    if (CLitTrack* const track = other.GetTrack(id); track && !track->IsEmpty())
                        values.Replace(track->GetValueAt(float(time)));
                return values;
            });
        // Only keys that exist are changed. If the left has keys at 0 and 100 and the width one at
        // 50, the left is read at 50 for the fit, but only the width is written there.
        const auto keys = LitMake<CLitPropertyMap>();
        for (const auto& [id, value] : fitted.GetAll())
            if (const CLitTrack* const track = object.GetTrack(id);
                track && track->GetKeyMap() && track->GetKeyMap()->HasKey(time))
                keys->SetProperty(&object, value);
        m_keys->SetKeys(time, *keys);
    }
}

// Puts the present values first into the history, then those at rest and in views, then the keys.
// Each is a command of its own, and an empty one is left out.
void SheetFitter::Push() {
    CLitCommandManager& history = *m_core.GetCommandManager();
    // All that follows from the new places is among the values already.
    const LitUntrackedChange untracked(m_core.GetKeyframer(), false);
    if (!m_present->GetMap().IsEmpty()) history.PushCommand(m_present);
    if (!m_stored->IsEmpty()) history.PushCommand(m_stored);
    if (!m_keys->IsEmpty()) history.PushCommand(m_keys);
}

} // namespace

// Names the values of an actor that depend on the sheet. Keys may be listed that the actor doesn't
// have, as SheetValues passes over these.
std::vector<QStringView> LitGetSheetKeys(const CLitActor& actor) {
    std::vector<QStringView> keys;
    const auto add = [&keys](std::initializer_list<QStringView> some) {
        keys.insert(keys.end(), some);
    };
    // A text in the scene has only the place of its callout in shares of the sheet.
    if (!actor.Is2dOverlay()) return {u"Text.Callout2D"};
    const auto* const panel = dynamic_cast<const CLit2dWidgetPanel*>(&actor);
    // A panel without a drawable can't be measured and gets no keys, which keeps it out of
    // GetRect.
    if (panel && !panel->GetDrawable2d()) return keys;
    // Panels that count in another unit belong to the window and don't follow the sheet.
    const bool isOnSheet = panel ? panel->GetUnits() == LitWidgetUnits::LIT_MILLIMETRES
                                 : dynamic_cast<const CLitText2dPaperSpace*>(&actor) != nullptr;
    if (panel && isOnSheet)
        add({u"Widget.Left", u"Widget.Top", u"Widget.Width", u"Widget.Height",
             u"Widget.Arrow.Origin", u"VectorImage.Scale.Line", u"UpdatableCapture.PaperSize"});
    if (isOnSheet) add({u"Text.Position", u"Text.Position.Middle", u"Text.Position.Center"});
    if (actor.HasKind(LIT_KIND_MAGNET_LINE))
        add({u"ActorMagnetLine.pntA", u"ActorMagnetLine.pntB", u"ActorMagnetLine.LineWidth"});
    // Also some texts that stand in the window have a font for the sheet.
    if (actor.IsPublished() || actor.IsBomVectorImage()) add({u"Text.Font", u"Text.Height"});
    return keys;
}

// Call it when the paper manager has the new size already; the former one comes from the caller.
void LitFitToSheet(CLitVornic& core, const QSizeF& former) {
    const QSizeF sheet = core.GetPaperOutputManager()->GetPaperSize();
    // An equal size leaves nothing to do, and an empty one would lead to divisions by zero.
    if (sheet == former || sheet.isEmpty() || former.isEmpty()) return;
    SheetFitter fitter(core, former, sheet);
    // Those that are hidden are in the tree alone.
    std::vector<CLitActor*> actors;
    core.GetSceneManager()->GetAssyRoot()->CollectActors(actors);
    // Keeps overlays and texts. Other actors have no place on the sheet.
    std::erase_if(actors, [](const CLitActor* actor) {
        return !actor->Is2dOverlay() && !actor->IsTextActor();
    });
    // Added after the filter, which it therefore doesn't have to pass.
    if (CLitVectorImageBOM* const table = FindBomTable(&core)) actors.push_back(table);
    for (CLitActor* const actor : actors)
        fitter.Add(*actor, LitGetSheetKeys(*actor));
    CLitViewport* const current = core.GetCurrentViewport();
    // If views switch the lens on, it has to exist before the loop below, which looks only at
    // lenses that are there. Otherwise the values that the views hold for it would keep to the
    // former sheet.
    if (current && fitter.HasLensInViews()) current->GetDigger(); // made on first use
    for (const LitForwardRef<CLitViewport>& viewport : core.GetViewportManager()->GetViewports())
        if (CLitInspector* const lens = viewport->GetDiggerAsInspector())
            fitter.Add(*lens, {u"Digger.Position", u"Digger.Radius"});
    // Applied after the last object has been read, so that each was fitted by the former state of
    // the others.
    fitter.Push();
}
