/*
 * Draws a line end or motif as a scene component and turns its outline into segments for vector
 * output. The shape and its look come from LitLineEnd, the place from the component's location.
 * Both ways of output ask IsFacingViewer for the orientation, so the second look of a back line
 * affects them alike.
 */
#include "engine/annotations/lines/LitDrawExtremity.h"

#include "engine/annotations/lines/LitStrokeProperties.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"

namespace {

const LitPropertyTable<CLitDrawExtremity>& GetExtremityProperties() {
    // Built once, at the first call, and then shared by all objects. Its functions therefore get
    // the object as an argument and must not capture one.
    static const auto properties = [] {
        constexpr std::int32_t GROUP = 7;
        LitPropertyTable<CLitDrawExtremity> table;
        table.AddMaker(u"Draw.Location", &CLitDrawExtremity::MakeLocationModifier);
        table.Add(
            MakeLineEndPrototype(u"ActorCurve.Extremity.Start", {LIT_LABEL_START, GROUP}, false),
            [](CLitDrawExtremity& end) { return std::uint32_t(end.m_nShape); },
            [](CLitDrawExtremity& end, std::uint32_t shape) {
                // Setting the present shape again doesn't reach SetShape.
                if (std::int32_t(shape) != end.m_nShape) end.SetShape(std::int32_t(shape));
            });
        table.AddField(
            MakeLineEndSizePrototype(GROUP), [](CLitDrawExtremity& end) { return &end; },
            &LitLineEnd::m_fSize);
        return table;
    }();
    return properties;
}

// Lets the component factory create a default extremity from the class name.
const LitComponentRegistrar s_extremityRegistrar("CLitDrawExtremity",
                                                 [](CLitActor&) -> LitRef<CLitDrawComponent> {
                                                     return LitMake<CLitDrawExtremity>();
                                                 });

} // namespace

// The second look starts with the fill colour of the given end, not with the member's default
// black. The shape is flat, so culling is off to show it from both sides.
CLitDrawExtremity::CLitDrawExtremity(const LitLineEnd& end)
    : LitLineEnd(end), m_altColor(end.m_fillColor) {
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet()});
}

CLitDrawExtremity* CLitDrawExtremity::Clone() const {
    auto* const copy = new CLitDrawExtremity;
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawExtremity::CopyFrom(const CLitModifiable& source) {
    // Assigns just the LitLineEnd part as a whole; each field that this class adds has to be
    // copied by name, so a new one needs a line here. From another type of source only the base
    // class copies.
    if (const auto* const other = dynamic_cast<const CLitDrawExtremity*>(&source)) {
        LitLineEnd::operator=(*other);
        m_bKeepFrame = other->m_bKeepFrame;
        m_bShownVisible = other->m_bShownVisible;
        m_bShownHidden = other->m_bShownHidden;
        m_bUseAltFacing = other->m_bUseAltFacing;
        m_bAltFaceViewer = other->m_bAltFaceViewer;
        m_nAltShape = other->m_nAltShape;
        m_fAltSize = other->m_fAltSize;
        m_altColor = other->m_altColor;
    }
    CLitDrawComponent::CopyFrom(source);
}

void CLitDrawExtremity::GetModifiers(CLitModifierList& list, bool all) {
    GetExtremityProperties().Append(*this, list, all);
}

void CLitDrawExtremity::SetAltShape(std::int32_t shape) {
    m_nAltShape = shape;
    // Follows from the shape, so an orientation of one's own has to be set after this call.
    m_bAltFaceViewer = FacesViewer(shape);
}

void CLitDrawExtremity::computeBound() {
    m_bound = CLitBBox({-1, -1, -1}, {1, 1, 1});
    clearBoundDirty();
}

void CLitDrawExtremity::drawImpl(const sglTexCoordList&) {
    if (!CLitDC::GetCurrent().GetViewport()) return;
    // Works on a copy, so that the orientation for this drawing doesn't change the component's
    // stored one.
    LitLineEnd end = *this;
    end.m_bFaceViewer = IsFacingViewer();
    if (m_bEnabled) PushTransform();
    end.Draw();
    if (m_bEnabled) PopTransform();
}

void CLitDrawExtremity::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    if (m_fOpacity <= 0) return;
    const LitVectorView view(frame, dc);
    // The outline has unit size and is scaled to a length in the scene: a size that makes 20
    // pixels, at 0.5 units per pixel at the frame's origin, gives the factor 10.
    const float length = PaperToPixels(m_fSize, view.GetViewport()) * view.GetPixelLength({});
    // The default frame leaves the outline in the XY plane; otherwise it is turned according to
    // the eye.
    const CLitFrame plane = m_bKeepFrame ? CLitFrame() : Orient(view.GetEye(), IsFacingViewer());
    std::vector<sglVec3f> outline;
    for (const sglVec3f& point : GetOutline(m_nShape))
        outline.push_back(plane.PointToGlobal(point * length));
    segments.clear();
    if (!outline.empty()) view.AppendStrip(segments[0], outline, true);
}
