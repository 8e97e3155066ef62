/*
 * Implements what the drawable components share: copying, XML output, modifiers for place and
 * billboard, the matrices around drawing, and the conversion between pixels and local lengths. A
 * modifier carries a property with the present value, and the setters write a new one back to the
 * member. PushTransform and PopTransform both test m_bBillboard to decide on a second matrix, so
 * the flag must not change between them.
 */
#include "engine/scene/drawn/LitDrawComponent.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/geosets/sglGeoSet.h"

#include <cmath>

#include <GL/gl.h>

namespace {

constexpr int LOCATION_LABEL = 11021;
constexpr int BILLBOARD_LABEL = 11265;
/// Long enough to be measured on the screen.
constexpr float STEP = 10;

template <class Property, class Value>
LitRef<Property> makeHidden(std::int32_t id, int label, const Value& value) {
    auto property = LitMake<Property>(id);
    property->SetValue(value);
    property->SetLabelId(label);
    property->SetAnimatable(false);
    property->SetVisible(false);
    return property;
}

} // namespace

CLitDrawComponent::CLitDrawComponent() = default;
CLitDrawComponent::~CLitDrawComponent() = default;

std::size_t CLitDrawComponent::GetMemoryUsage() const {
    return CLitModifiable::GetMemoryUsage() + m_location.GetMemoryUsage() +
           m_billboardLocation.GetMemoryUsage();
}

// The scene graph's first reference takes one of the engine's, and its last gives that back. The
// two must stay paired, or the object would leak or be deleted while a geode still holds it.
void CLitDrawComponent::onFirstReference() const { CLitObject::AddRef(1); }

void CLitDrawComponent::onLastReference() const { CLitObject::Release(1); }

void CLitDrawComponent::CopyFrom(const CLitModifiable& source) {
    const auto* component = dynamic_cast<const CLitDrawComponent*>(&source);
    // A source of another kind, or the component itself, changes nothing.
    if (!component || component == this) return;
    m_bEnabled = component->m_bEnabled;
    SetVornic(component->GetVornic());
    m_location = component->m_location;
    m_fScale = component->m_fScale;
    m_billboardLocation = component->m_billboardLocation;
    m_bBillboard = component->m_bBillboard;
    m_referencePoint = component->m_referencePoint;
    m_bStayOnTop = component->m_bStayOnTop;
    // The flag was taken from the source above, so it is the source's state that decides whether
    // the base class copies as well.
    if (m_bEnabled) CLitModifiable::CopyFrom(source);
}

void CLitDrawComponent::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    WriteXml(parent, context);
}

platform::XmlElement CLitDrawComponent::WriteXml(const platform::XmlElement& parent,
                                                 CLitSaveContext* context) {
    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    XmlSetAttribute(element, "Ident", GetName());
    SaveNeutral(element, context);
    SaveTracks(element, context);
    return element;
}

LitRef<CLitIModifier> CLitDrawComponent::MakeLocationModifier() {
    // The id is looked up on the first call and shared by later ones.
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Draw.Location");
    // The bound setter is virtual, so a subclass's override receives the value.
    return LitBind<&CLitDrawComponent::SetLocationFromProperty>(
        this, makeHidden<CLitPropLocation>(s_nId, LOCATION_LABEL, m_location));
}

LitRef<CLitIModifier> CLitDrawComponent::MakeBillboardModifier() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Draw.Billboard");
    return LitBind<&CLitDrawComponent::SetBillboardFromProperty>(
        this, makeHidden<CLitProp<bool>>(s_nId, BILLBOARD_LABEL, m_bBillboard));
}

void CLitDrawComponent::SetLocationFromProperty(CLitPropLocation* property) {
    if (property) m_location = property->GetValue();
}

void CLitDrawComponent::SetBillboardFromProperty(CLitProp<bool>* property) {
    if (property) m_bBillboard = property->GetValue();
}

sglRef<sglGeoSet> CLitDrawComponent::CreateGeoSet(CLitViewport*, const CLitFrame&, bool) {
    return nullptr;
}

void CLitDrawComponent::PushTransform() const {
    m_location.GetFrame().PushGLMatrix();
    if (m_bBillboard) PushBillboardRotation();
}

void CLitDrawComponent::PopTransform() const {
    // The billboard's rotation lies on the stack above the location's matrix, so a billboard needs
    // two pops.
    if (m_bBillboard) glPopMatrix();
    glPopMatrix();
}

void CLitDrawComponent::PushBillboardRotation() { CLitRenderer::BeginViewAlignedAt({}); }

float CLitDrawComponent::ComputeScreenScaleFactor(CLitFrame& viewFrame, const sglVec3f& point) {
    CLitMatRender current;
    // A failed capture returns before viewFrame is written; the other fallbacks to 1 come after it
    // has been set.
    if (!current.Capture()) return 1;
    viewFrame = current.GetModelViewFrame();
    const CLitMatRender* scene = CLitRenderer::GetSceneView();
    return scene && !CLitRenderer::Is2D() ? ComputeScreenScaleAt(viewFrame, *scene, point) : 1;
}

float CLitDrawComponent::ComputeScreenScaleAt(const CLitFrame& viewFrame,
                                              const CLitMatRender& scene, const sglVec3f& point) {
    if (!scene.IsCaptured()) return 1;
    const CLitFrame camera = scene.GetModelViewFrame();
    const auto project = [&](const sglVec3f& place) {
        // The eye's coordinates link the two frames: PointToLocal takes the place from the current
        // coordinates to the eye, and the camera's PointToGlobal takes it from there to the
        // scene's, which GetProjected expects.
        const sglVec3f seen =
            scene.GetProjected(camera.PointToGlobal(viewFrame.PointToLocal(place)), true);
        return sglVec2f{seen.x, seen.y};
    };
    // The step runs along the viewer's x axis, so it lies across the screen. If its 10 units cover
    // 40 pixels, a pixel is 10 / 40 = 0.25 units long. A step that projects to no length, or to
    // NaN, gives 1 instead of a useless quotient.
    const float pixels = (project(point + viewFrame.GetXAxis() * STEP) - project(point)).length();
    return pixels > 0 ? STEP / pixels : 1;
}

sglVec3f CLitDrawComponent::ProjectLocalPoint(const CLitMatRender& scene, const CLitFrame& frame,
                                              const sglVec3f& point) {
    return scene.GetProjected(frame.PointToGlobal(point), true);
}

std::array<sglVec3d, 2> CLitDrawComponent::TransformPointPair(const CLitFrame& frame,
                                                              const sglVec3f& a,
                                                              const sglVec3f& b) {
    return {sglVec3d(frame.PointToGlobal(a)), sglVec3d(frame.PointToGlobal(b))};
}
