/*
 * Draws an axis as one line along its local Z, from minus to plus a half length, and lets it be
 * restyled, picked and measured. The current half length lives in the drawable, so the actor
 * reaches it through GetDrawAxis and has to cope with null before a geode is set. SetParent
 * decides the length: it records the old one when the axis leaves a parent, then takes a recorded
 * one back during undo or redo, or else fits the axis to its new surroundings. Later changes go
 * through SetLength, which also invalidates the bounds.
 */
#include "engine/actors/shapes/LitActorAxis.h"

#include "engine/actors/shapes/LitShapeRows.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/property/LitPropIDServer.h"

#include <GL/gl.h>

namespace {

const LitAnnotationRegistrar<CLitActorAxis, CLitDrawAxis> s_axisFactory{"CLitActorAxis"};

const LitPropertyTable<CLitActorAxis>& GetAxisProperties() {
    static const auto properties = [] {
        using Self = CLitActorAxis;
        constexpr std::int32_t LABEL_COLOR = 11541;
        LitPropertyTable<Self> table;
        LitActorRows<Self>::AddName(table);
        table.AddMaker(u"Actor.Location", &Self::MakeLocationModifier);
        const auto style = [](Self& axis) {
            return axis.GetDrawAxis() ? &*axis.GetDrawAxis()->m_lineStyle : nullptr;
        };
        const LitStrokeBinder<Self> stroke{style, &CLitDrawLineStyle::m_pLineStroke};
        stroke.AddTo(table, {.m_color = {u"Axis.Color", 0xFFFF, LABEL_COLOR}});
        stroke.AddTo(table, {.m_type = {u"Axis.Type"}}).Adjust([](Self&, CLitProperty& type) {
            type.SetAnimatable(false);
        });
        // Documents spell it so.
        table.Add(
            MakeLengthPrototype(u"Axis.Lenght", {.m_nOff = LIT_PROP_VISIBLE}),
            [](Self& axis) { return axis.GetDrawAxis() ? axis.GetDrawAxis()->m_fHalfLength : 0; },
            &Self::SetLength);
        return table;
    }();
    return properties;
}

} // namespace

CLitDrawAxis::CLitDrawAxis() {
    constexpr std::int32_t DASH_DOT = 3;
    CLitDrawLineStippleStyle& stroke = *m_lineStyle->m_pLineStroke;
    stroke.m_fWidth = 1;
    stroke.m_color = {125, 125, 125, 255};
    stroke.SetPattern(DASH_DOT);
    // Without a display list drawImpl runs for each frame, so a new style or length shows without
    // anything being recompiled.
    setDisplayListEnabled(false);
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(),
                     SmoothLinesStatelet()});
}

// A length of zero gives an empty box, not a box around the origin, so an axis that has not been
// fitted adds nothing to the bounds above it.
void CLitDrawAxis::computeBound() {
    m_bound =
        m_fHalfLength > 0 ? CLitBBox({0, 0, -m_fHalfLength}, {0, 0, m_fHalfLength}) : CLitBBox();
    clearBoundDirty();
}

void CLitDrawAxis::drawImpl(const sglTexCoordList&) {
    if (m_fHalfLength <= 0) return;
    // ApplyLineGL changes the line state of the context; the push and the pop keep that from
    // reaching whatever is drawn next.
    glPushAttrib(GL_LINE_BIT | GL_POINT_BIT);
    m_lineStyle->ApplyLineGL(1);
    glBegin(GL_LINES);
    glVertex3f(0, 0, -m_fHalfLength);
    glVertex3f(0, 0, m_fHalfLength);
    glEnd();
    glPopAttrib();
}

CLitActorAxis::CLitActorAxis(CLitVornic* core) : CLitPub(core) {
    StoreGeometryType(*this, LIT_GEOMETRY_CURVE);
    m_bPickWithoutBound = true;
}

CLitDrawAxis* CLitActorAxis::GetDrawAxis() const {
    return GetDrawables().empty() ? nullptr : dynamic_cast<CLitDrawAxis*>(GetDrawables()[0].get());
}

// The drawable's own bound is marked first, then those of the actor and its ancestors, which are
// built from it. Without a drawable the value is dropped.
void CLitActorAxis::SetLength(float halfLength) {
    CLitDrawAxis* const line = GetDrawAxis();
    if (!line) return;
    line->m_fHalfLength = halfLength;
    line->setDirty(SGL_DIRTY_BOUND);
    InvalidateBound();
    InvalidateBoundsAbove();
}

void CLitActorAxis::SetParent(CLitAssyGroup* parent) {
    // The key has to be spelled as in the property table, since the stored mark belongs to that
    // row.
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Axis.Lenght");
    const bool isStored = HasNeutralProperty(s_nId);
    // Only a detachment, with a null parent, leaves a record. The parent's address serves as a key
    // to compare and is not followed.
    if (!parent && GetParent() && GetDrawAxis())
        m_formerLengths[GetParent()] = {GetDrawAxis()->m_fHalfLength, isStored};
    CLitPub::SetParent(parent);
    const auto resize = [this](const Length& length) {
        SetLength(length.m_fHalf);
        if (length.m_bIsStored)
            AddNeutralProperty(s_nId);
        else if (GetNeutralSet())
            GetNeutralSet()->RemoveProperty(s_nId);
    };
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    // Null is never recorded as a parent, so a detachment finds nothing here and ends further down
    // with an empty room, keeping its length.
    const auto former = m_formerLengths.find(parent);
    if (history && (history->IsUndoing() || history->IsRedoing()) &&
        former != m_formerLengths.end())
        return resize(former->second);
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    CLitBBox room;
    // Any other kind of parent leaves the room empty, and then the axis keeps the length it has.
    if (const auto* const actor = dynamic_cast<const CLitActor*>(parent))
        room = actor->GetDrawablesBound();
    else if (scene && dynamic_cast<CLitAssyRoot*>(parent))
        room = scene->GetSceneBounds();
    // One that comes from another group is about to get the place there that keeps it where it is.
    const float scale =
        m_formerLengths.empty() ? 1 : FrameToLocal(GetWorldFrame()).GetZAxis().length();
    // The test is written as a negation so that it also turns away a scale that is not a number.
    // With a diagonal of 10 and a scale of 2 the half length becomes 10 / 2 / 2 = 2.5, and since 2
    // is not nearly 1 it is marked as stored.
    if (room.isEmpty() || !(scale > 0)) return;
    // When the document is opened, it is fitted before it has its place. Turns leave a scale of
    // nearly 1.
    resize({room.GetDiagonal() / 2 / scale, isStored || !qFuzzyCompare(scale, 1.0f)});
}

std::optional<sglVec3f> CLitActorAxis::FindPointOnRay(const CLitAxis& ray, const CLitViewport&,
                                                      CLitIntersectResult& result) const {
    const CLitFrame& frame = GetWorldFrame();
    const float half = GetDrawAxis() ? GetDrawAxis()->m_fHalfLength : 0;
    const sglVec3f start = frame.PointToGlobal({0, 0, -half});
    const sglVec3f end = frame.PointToGlobal({0, 0, half});
    // FindNearest gives a fraction of the way from start to end: with a half length of 4 and a
    // fraction of 0.75 the hit lies at Z = 2. That point is only the surface hit; the point
    // returned for measuring is the origin.
    result.m_vSurfacePoint = start + (end - start) * CLitDrawPolyline::FindNearest(ray, start, end);
    result.m_vNormal = frame.GetZAxis().normalized();
    return result.m_vNearestVertex = frame.GetOrigin();
}

void CLitActorAxis::GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) {
    if (!GetDrawAxis()) return;
    for (const float direction : {1.0f, -1.0f}) {
        const auto half = LitMake<CLitLine>();
        // The line runs along its frame's X axis, so that axis is turned to plus or minus Z. Both
        // halves start at the origin.
        half->GetFrame().SetFromOriginAndXAxis({}, {0, 0, direction});
        half->SetLength(GetDrawAxis()->m_fHalfLength);
        list.push_back(half);
    }
}

void CLitActorAxis::GetFramedComponents(std::vector<FramedComponent>& list) {
    const CLitDrawAxis* const axis = GetDrawAxis();
    if (!axis) return;
    // The style is cloned, so the polyline does not share the one that the axis goes on using.
    const auto line = LitMake<CLitDrawPolyline>(LitClone(*axis->m_lineStyle), this);
    line->SetPoints({{0, 0, -axis->m_fHalfLength}, {0, 0, axis->m_fHalfLength}});
    list.push_back({line, {}, 1});
}

void CLitActorAxis::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetAxisProperties().Append(*this, list, all);
}
