/*
 * Shows single points by markers that carry their own size, style, colours and border, and creates
 * them from documents. The marker is the first drawable and holds the look, so the colour and
 * alpha methods of the base class are overridden to read and write it there. The factory makes
 * either one actor for an element or, when the element names a geometry, one for each vertex of
 * its point sets. Property rows and overrides reach the marker through GetDrawPoint, which is null
 * until there is a geode.
 */
#include "engine/actors/shapes/LitActorPoint.h"

#include "engine/actors/shapes/LitDrawPoint.h"
#include "engine/actors/shapes/LitLooseGeometry.h"
#include "engine/actors/shapes/LitShapeRows.h"
#include "engine/annotations/lines/LitDrawExtremity.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/nodes/sglGeode.h"

namespace {

using PointTable = LitPropertyTable<CLitActorPoint>;

LitRef<CLitPropEnum> MakePointStylePrototype() {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(u"ActorPoint.Style", {10595, 0, 30});
    // The square has a value of its own in the point look and borrows only its label from the line
    // ends; for the other shapes one number serves as both value and label source.
    prototype->AddItemById(LitPointLook::SQUARE, LitLineEnd::GetLabelId(LIT_END_SQUARE));
    for (const LitLineEndShape shape : {LIT_END_ROUND, LIT_END_PLUS, LIT_END_CROSS, LIT_END_STAR})
        prototype->AddItemById(shape, LitLineEnd::GetLabelId(shape));
    return prototype;
}

void AddPointBorderRows(PointTable& table) {
    constexpr std::int32_t GROUP = 2;
    // The rows get at their target through a function that may return null, so they can be built
    // once and used for actors that have no marker yet.
    const auto marker = &CLitActorPoint::GetDrawPoint;
    const auto color = [](CLitActorPoint& point) {
        return point.GetDrawPoint() ? &point.GetDrawPoint()->m_borderColor : nullptr;
    };
    table.AddField(
        MakePropertyPrototype<CLitProp<bool>>(u"ActorCurve.Border", {LIT_LABEL_SHOW, GROUP}),
        marker, &LitPointLook::m_bBorder);
    // Taken after the row that switches the border on, so the condition below covers only width,
    // opacity and colour. If it covered the switch as well, a border that is off could not be
    // turned on again.
    const std::size_t details = table.GetSize();
    table.AddField(
        MakeLineWidthPrototype(u"ActorCurve.Border.Width", {LIT_LABEL_BORDER_WIDTH, GROUP}), marker,
        &LitPointLook::m_fBorderWidth);
    table.AddField(MakePropertyPrototype<CLitPropUChar>(u"ActorCurve.Border.Opacity",
                                                        {LIT_LABEL_BORDER_OPACITY, GROUP}),
                   color, &CLitColor::m_nAlpha);
    table.Add(
        MakePropertyPrototype<CLitPropColor>(u"ActorCurve.Border.Color",
                                             {LIT_LABEL_BORDER_COLOR, GROUP}),
        [=](CLitActorPoint& point) { return color(point) ? *color(point) : CLitColor(); },
        [=](CLitActorPoint& point, const CLitColor& value) {
            // Only the colour reference is passed on, since opacity has its own row.
            if (color(point)) color(point)->SetColorRef(value.GetColorRef());
        });
    table.Since(details).When([](CLitActorPoint& point) {
        return point.GetDrawPoint() && point.GetDrawPoint()->m_bBorder;
    });
}

const PointTable& GetPointProperties() {
    static const auto properties = [] {
        using Self = CLitActorPoint;
        constexpr std::int32_t LABEL_SIZE = 11277;
        PointTable table;
        LitActorRows<Self>::AddName(table);
        table.AddMaker(u"Actor.Location", &Self::MakeLocationModifier);
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop", {LIT_LABEL_STAY_ON_TOP}),
                  &Self::IsStayOnTop, [](Self& point, bool on) {
                      if (point.GetDrawPoint()) point.GetDrawPoint()->SetStayOnTop(on);
                  });
        table.AddMaker(u"Actor.Alpha", &Self::MakeAlphaModifier);
        table.AddMaker(u"Actor.Color", &Self::MakeColorModifier);
        table.AddField(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Millimetre>(
                           u"ActorPoint.Width", {LABEL_SIZE}, 0.1f, 30),
                       &Self::GetDrawPoint, &LitPointLook::m_fSize);
        table.AddField(MakePointStylePrototype(), &Self::GetDrawPoint, &LitPointLook::m_eStyle);
        AddPointBorderRows(table);
        AddModelRows(table);
        return table;
    }();
    return properties;
}

/// An element that names a set of points gives one actor for each of them.
class CLitActorPointFactory : public CLitAnnotationFactoryOf<CLitActorPoint, CLitDrawPoint> {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        // Without a named geometry the element describes one point and takes the usual way.
        if (XmlGetAttribute(element, "IdentGeom").isEmpty())
            return CLitAnnotationFactory::Create(element, created, attach, context);
        LitDrawableList drawables;
        CLitActor::CollectNodeDrawables(LitLoadLooseGeometry(*m_pVornic, element, context).get(),
                                        drawables);
        const QString ident = XmlGetAttribute(element, "Ident");
        // Counts across all the sets, so names stay distinct: sets of 3 and 2 points give the
        // numbers 1 to 5. The first point bears the plain Ident, and the second is the first to
        // get a number, 2.
        int number = 0;
        for (const auto& drawable : drawables) {
            const auto* const set = dynamic_cast<const sglPointSet*>(drawable.get());
            // Drawables that are not point sets, or whose vertices cannot be used, are passed over
            // without using up a number.
            if (!set || !set->getVertices().isUsable()) continue;
            for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
                const LitRef<CLitActor> actor = CreateActor(*m_pVornic);
                // Documents that link this one know each point by a name that is always the same.
                actor->SetName(++number == 1 ? ident : LitAppendNumber(ident, number));
                actor->SetGeode(MakeAnnotationGeode(CreateDrawable(*actor).get()).get());
                // Loading has to come before the move: the scale is asked for the actor's parent,
                // and MoveTo starts from the actor's local frame.
                LoadObject(element, *actor, created, attach, context);
                // The next version of a linked product may have other numbers for the same lengths.
                const double scale = context.m_quantities.GetNumberScale(actor->GetParent());
                MoveTo(*actor, set->getVertices().getPoint<float>(i) * float(scale));
            }
        }
        // An element whose geometry holds no usable point counts as not created.
        return number > 0;
    }

protected:
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override {
        const auto marker = sglMake<CLitDrawPoint>();
        // Without a paper manager the marker keeps its default size.
        if (const CLitPaperOutputManager* const paper = m_pVornic->GetPaperOutputManager())
            marker->m_fSize = float(paper->GetPointSize());
        return marker;
    }

private:
    static void MoveTo(CLitActor& actor, const sglVec3f& point) {
        CLitFrame frame = actor.GetLocalFrame();
        // The vertex is given in the actor's own coordinates, and the frame takes it to those of
        // the parent. With the origin at (10, 0, 0) and a quarter turn about Z, the vertex (1, 2,
        // 0) turns to (-2, 1, 0) and the new origin is (8, 1, 0). Only the origin changes; the
        // axes stay.
        frame.SetOrigin(frame.PointToGlobal(point));
        actor.SetLocalFrame(frame);
        // The modifier is made after the frame is set, so its property holds the new place, and
        // that becomes the neutral value. Otherwise a reset to neutral would not lead back to the
        // vertex.
        actor.SetNeutralValue(actor.MakeLocationModifier()->GetProperty());
    }
};

const LitFactoryRegistrar<CLitActorPointFactory> s_pointFactory{"CLitActorPoint"};

} // namespace

CLitActorPoint::CLitActorPoint(CLitVornic* core) : CLitPub(core) {
    StoreGeometryType(*this, LIT_GEOMETRY_POINT);
    m_bPickWithoutBound = true;
}

CLitActorPoint* CLitActorPoint::Clone() const {
    auto* const copy = new CLitActorPoint(GetVornic());
    copy->CopyFrom(*this);
    copy->UpdateGeodeTransform();
    return copy;
}

CLitDrawPoint* CLitActorPoint::GetDrawPoint() const {
    // Null also when the first drawable is of another type, so callers have to test the result
    // even when there is a geode.
    return GetDrawables().empty() ? nullptr : dynamic_cast<CLitDrawPoint*>(GetDrawables()[0].get());
}

CLitMaterial& CLitActorPoint::GetMaterial(CLitMaterial& material, bool force) const {
    const CLitDrawPoint* const marker = GetDrawPoint();
    // The marker's colour is written into the caller's material, and that same object is returned.
    // The force argument matters only to the base class, when there is no marker.
    return marker ? material = CLitMaterial(marker->m_color)
                  : CLitPub::GetMaterial(material, force);
}

void CLitActorPoint::SetColor(CLitPropColor* property) {
    if (property && GetDrawPoint())
        GetDrawPoint()->m_color.SetColorRef(property->GetValue().GetColorRef());
}

// The value goes to the marker, which is what is drawn, and is stored for the actor as well.
// Without a marker neither happens.
void CLitActorPoint::SetAlpha(CLitPropUChar* property) {
    if (!property || !GetDrawPoint()) return;
    GetDrawPoint()->m_color.m_nAlpha = property->GetValue();
    LitStoreAlpha(*this, property->GetValue());
}

// The base class builds the modifier, then its value is replaced by the marker's colour, so an
// editor starts from what is on screen. The static cast relies on the base making a CLitPropColor.
LitRef<CLitIModifier> CLitActorPoint::MakeColorModifier() {
    const LitRef<CLitIModifier> modifier = CLitPub::MakeColorModifier();
    if (const CLitDrawPoint* const marker = GetDrawPoint())
        static_cast<CLitPropColor*>(modifier->GetProperty())->SetValue(marker->m_color);
    return modifier;
}

LitRef<CLitIModifier> CLitActorPoint::MakeAlphaModifier() {
    const LitRef<CLitIModifier> modifier = CLitPub::MakeAlphaModifier();
    if (const CLitDrawPoint* const marker = GetDrawPoint())
        static_cast<CLitPropUChar*>(modifier->GetProperty())->SetValue(marker->m_color.m_nAlpha);
    return modifier;
}

void CLitActorPoint::GetFramedComponents(std::vector<FramedComponent>& list) {
    // A marker with alpha 0 is left out, so a point that is fully transparent on screen adds no
    // component either.
    if (const CLitDrawPoint* const marker = GetDrawPoint(); marker && marker->m_color.m_nAlpha)
        list.push_back({LitMake<CLitDrawExtremity>(marker->GetMarker())});
}

void CLitActorPoint::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetPointProperties().Append(*this, list, all);
}
