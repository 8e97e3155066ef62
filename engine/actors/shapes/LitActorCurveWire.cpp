/*
 * Shows curves from the geometry file as line strips and gives them a width, a stipple and a depth
 * rule. SetGeode reads the width and stipple from the first drawable; later edits change the
 * fields, and StyleLines carries them to the drawables. Length and midpoint are worked out in
 * world coordinates from the strips on each call, whereas the recognized arcs and lines are cached
 * until the geode changes. A factory for cutting lines also reports each loaded name to the
 * viewport manager.
 */
#include "engine/actors/shapes/LitActorCurveWire.h"

#include "engine/actors/shapes/LitShapeRows.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/outline/LitPolylines.h"
#include "engine/geometry/outline/LitReverseEngineering.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"

#include <optional>
#include <tuple>
#include <utility>

namespace {

// Lines without a width statelet count as 1, which is GL's own default, so they compare equal to a
// wire that was never changed.
float GetWidth(const sglDrawable& lines) {
    const auto* const width = FindStatelet<sglLineWidth>(lines);
    return width ? width->getWidth() : 1;
}

/// Pattern and factor.
std::pair<std::uint16_t, std::int32_t> GetStipple(const sglDrawable& lines) {
    const auto* const stipple = FindStatelet<sglLineStipple>(lines);
    if (!stipple) return {sglLineStipple::Solid, 1};
    return {stipple->getPattern(), stipple->getFactor()};
}

/// Of all its strips, in the world; nothing when it has none.
std::optional<LitSegments> GetWorldSegments(const CLitActor& wire) {
    // The optional keeps two cases apart: no strips at all, and strips that are too short to hold
    // a segment.
    std::optional<LitSegments> segments;
    const CLitFrame& world = wire.GetWorldFrame();
    for (const auto& drawable : wire.GetDrawables()) {
        const auto* const strips = dynamic_cast<const sglLineStripSet*>(drawable.get());
        if (!strips) continue;
        if (!segments) segments.emplace();
        ReadPolylines(*strips).ForEach([&](std::span<const sglVec3f> points) {
            // Starting at 1 pairs each point with the one before it: four points give three
            // segments, and none or one gives no segment.
            for (std::size_t i = 1; i < points.size(); ++i)
                segments->push_back(
                    {world.PointToGlobal(points[i - 1]), world.PointToGlobal(points[i])});
        });
    }
    return segments;
}

class CLitActorCurveWireFactory : public CLitActorFactory {
protected:
    LitRef<CLitModifiable> CreateActor() override { return LitMake<CLitActorCurveWire>(m_pVornic); }
};

class CLitCuttingLineFactory : public CLitActorFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        // The base class appends to the list, so the size beforehand is the index of the first
        // object it adds. The cast is to a reference and throws if that object is not modifiable.
        const std::size_t place = created.size();
        if (!CLitActorFactory::Create(element, created, attach, context)) return false;
        if (CLitViewportManager* const manager = m_pVornic->GetViewportManager())
            manager->NoteName(CLitViewportManager::NameWord::LIT_CUTTING_LINE,
                              dynamic_cast<CLitModifiable&>(*created[place]).GetDisplayName());
        return true;
    }

protected:
    LitRef<CLitModifiable> CreateActor() override { return LitMake<CLitCuttingLine>(m_pVornic); }
};

const LitFactoryRegistrar<CLitActorCurveWireFactory> s_wireFactory{"CLitActorCurveWire",
                                                                   "CLitActorCurve"};
const LitFactoryRegistrar<CLitCuttingLineFactory> s_cuttingLineFactory{"CLitCuttingLine"};

} // namespace

CLitActorCurveWire::CLitActorCurveWire(CLitVornic* core) : CLitActorCurve(core) {
    StoreGeometryType(*this, LIT_GEOMETRY_CURVE);
    // Like a part it takes its colour from its geometry.
    CLitColor none;
    none.m_bDefined = false;
    SetOwnColor(none, false);
}

CLitActorCurveWire* CLitActorCurveWire::Clone() const {
    auto* const copy = new CLitActorCurveWire(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// The inherited Clone would make a plain wire and lose LIT_KIND_CUTTING_LINE. CopyFrom needs no
// override, because the class adds no fields.
CLitCuttingLine* CLitCuttingLine::Clone() const {
    auto* const copy = new CLitCuttingLine(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

// The call goes to CLitActor and passes over CLitActorCurve, so the line style and the stay-on-top
// flag have to be copied here by hand. The fields are set after the base has run, so the source's
// values win over any that were read from a geode. A source that is not a wire gives only its
// actor part.
void CLitActorCurveWire::CopyFrom(const CLitModifiable& source) {
    CLitActor::CopyFrom(source);
    const auto* const wire = dynamic_cast<const CLitActorCurveWire*>(&source);
    if (!wire) return;
    m_lineStyle->CopyFrom(*wire->m_lineStyle);
    m_bStayOnTop = wire->m_bStayOnTop;
    m_fWidth = wire->m_fWidth;
    m_nPattern = wire->m_nPattern;
    m_nPatternRatio = wire->m_nPatternRatio;
    StyleLines();
}

void CLitActorCurveWire::SetGeode(sglNode* node) {
    CLitActorCurve::SetGeode(node);
    // The cached features describe the old strips; once the list is empty, the next request
    // recognizes them anew.
    m_features.clear();
    if (!GetDrawables().empty()) {
        const sglDrawable& first = *GetDrawables().front();
        // Taking the values from the geometry makes them equal to those of the first line, so
        // StyleLines then leaves the width and stipple of all the lines as they came.
        m_fWidth = GetWidth(first);
        std::tie(m_nPattern, m_nPatternRatio) = GetStipple(first);
    }
    StyleLines();
}

// The wire's values are those of its first line. While that is as it came, so are the others.
void CLitActorCurveWire::StyleLines() {
    static const sglRef<sglStatelet> nearerWins = sglMake<sglDepthTest>(GL_LESS);
    if (GetDrawables().empty()) return;
    // The lines get back what they came with before anything is compared, otherwise the test would
    // see the result of an earlier call. Say the first line came with width 2 and another with 3.
    // Setting 5 gives both 5; setting 2 again restores 2 and 3, finds the first equal to the
    // field, and leaves the other at 3.
    for (const auto& drawable : GetDrawables())
        for (const int type : {sglStateletType::LineWidth, sglStateletType::LineStipple})
            OwnLook::Restore(*this, *drawable, type);
    const sglDrawable& first = *GetDrawables().front();
    const bool hasOwnWidth = GetWidth(first) == m_fWidth;
    // Pattern and factor are judged as a pair: if either differs, both are replaced.
    const bool hasOwnStipple = GetStipple(first) == std::pair(m_nPattern, m_nPatternRatio);
    for (const auto& drawable : GetDrawables()) {
        if (drawable->getPrimitiveClass() != SGL_LINES) continue;
        ReplaceStatelet(*drawable, LightingStatelet(false));
        // Other wires may have the same geometry.
        if (!hasOwnWidth) OwnLook::Replace(*this, *drawable, LineWidthStatelet(m_fWidth));
        if (!hasOwnStipple)
            OwnLook::Replace(*this, *drawable,
                             sglMake<sglLineStipple>(m_nPattern, m_nPatternRatio));
        // One of the two depth rules is set each time, so switching stay-on-top off also takes the
        // on-top statelet away.
        ReplaceStatelet(*drawable, m_bStayOnTop ? OnTopStatelet() : nearerWins);
    }
}

// The preference is read when recognition runs, so changing it does not touch features that are
// already cached. Arcs come before lines in the list.
void CLitActorCurveWire::RecognizeFeatures() {
    const auto recognize = CLitPreferences::GetInstance().GetAdvancedCurvesDetection()
                               ? CLitReverseEngineering::RecognizeAdvanced
                               : CLitReverseEngineering::Recognize;
    double deviation = GetChordalError();
    CLitReverseEngineering::Arcs arcs;
    CLitReverseEngineering::Lines lines;
    recognize(GetDrawables(), {}, arcs, lines, deviation);
    m_features.assign(arcs.begin(), arcs.end());
    m_features.insert(m_features.end(), lines.begin(), lines.end());
}

void CLitActorCurveWire::GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) {
    // An empty list also means that nothing was found, so a wire without arcs or lines is examined
    // again at each request.
    if (m_features.empty()) RecognizeFeatures();
    list.insert(list.end(), m_features.begin(), m_features.end());
}

// The segments are in world coordinates, so a scale on the actor counts: a strip of length 3 under
// a uniform scale of 2 measures 6. Without line strips the result is -1.
float CLitActorCurveWire::GetCurveLength() const {
    const std::optional<LitSegments> segments = GetWorldSegments(*this);
    return segments ? float(GetLength(*segments)) : -1;
}

bool CLitActorCurveWire::GetCurveMidPoint(sglVec3f& point) const {
    const std::optional<sglVec3f> middle =
        FindMiddle(GetWorldSegments(*this).value_or(LitSegments()));
    // The middle is sought in the world, because an uneven scale can move the halfway point to
    // another segment, and only the result is brought back to local coordinates. When there is
    // none, the argument stays untouched.
    if (middle) point = GetWorldFrame().PointToLocal(*middle);
    return middle.has_value();
}

const LitPropertyTable<CLitActorCurveWire>& CLitActorCurveWire::GetProperties() {
    static const auto properties = [] {
        using Self = CLitActorCurveWire;
        using Number = CLitPropNumerical<std::uint32_t>;
        constexpr LitPropertyLook HIDDEN{.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE};
        const auto self = [](Self& wire) { return &wire; };
        LitPropertyTable<Self> table;
        table.AddMaker(u"Text.StayOnTop", &Self::MakeStayOnTopModifier);
        LitActorRows<Self>::AddName(table);
        table.AddMaker(u"Actor.Location", &Self::MakeLocationModifier);
        table.AddMaker(u"Actor.Alpha", &Self::MakeAlphaModifier);
        table.AddMaker(u"Actor.Color", &Self::MakeColorModifier);
        table.AddMaker(u"Scale.X", &Self::MakeScaleXModifier);
        table.AddMaker(u"Scale.Y", &Self::MakeScaleYModifier);
        table.AddMaker(u"Scale.Z", &Self::MakeScaleZModifier);
        AddModelRows(table);
        const std::size_t first = table.GetSize();
        table.AddField(MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Pixel>(
                           u"ActorCurve.Width", {LIT_LABEL_LINE_WIDTH}, 0.5f, 8),
                       self, &Self::m_fWidth);
        table.AddField(MakePropertyPrototype<Number>(u"DrawPolyline.Pattern", HIDDEN), self,
                       &Self::m_nPattern);
        table.AddField(MakePropertyPrototype<Number>(u"DrawPolyline.PatternRatio", HIDDEN), self,
                       &Self::m_nPatternRatio);
        // Rows added from the remembered index on call StyleLines after a change. A new row that
        // alters the look of the lines belongs after that index, or its value would not reach the
        // drawables.
        table.Since(first).Then(&Self::StyleLines);
        return table;
    }();
    return properties;
}

void CLitActorCurveWire::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetProperties().Append(*this, list, all);
}
