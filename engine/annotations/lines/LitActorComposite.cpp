/*
 * Serves an actor's components from two places. The drawables in the geode supply the bound and
 * the polylines for line recognition, while the list m_components supplies the properties, the
 * frames and the saved child elements. AddComponent, RemoveComponent and ClearComponents change
 * the list alone, so whoever changes one place has to bring the other into line. Copying fills the
 * list from the actor's own drawables after the base class has copied, so that both places refer
 * to the same objects.
 */
#include "engine/annotations/lines/LitActorComposite.h"

#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "sgl/geosets/sglLineStripSet.h"

#include <algorithm>

CLitActorComposite::CLitActorComposite(CLitVornic* core) : CLitPub(core) {
    m_bPickWithoutBound = true;
}

CLitActorComposite::~CLitActorComposite() = default;

CLitActorComposite* CLitActorComposite::Clone() const {
    auto* const copy = new CLitActorComposite(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorComposite::CopyFrom(const CLitModifiable& source) {
    if (const auto* const composite = dynamic_cast<const CLitActorComposite*>(&source))
        RebuildComponents(*composite);
    else
        CLitPub::CopyFrom(source);
}

// The list is emptied before the base class copies, then filled from the drawables that this actor
// has afterwards. Taking over the source's entries would list objects that aren't the ones drawn
// here. Disabled components are left out.
void CLitActorComposite::RebuildComponents(const CLitActorComposite& source) {
    const CLitMaterial* const material = source.GetMaterial();
    // A clone keeps later changes to one actor's material from reaching the other.
    SetMaterial(material ? LitClone(*material) : nullptr);
    ClearComponents();
    CLitPub::CopyFrom(source);
    for (const auto& drawable : GetDrawables())
        if (auto* const component = dynamic_cast<CLitDrawComponent*>(drawable.get());
            component && component->m_bEnabled)
            AddComponent(component);
    // Without a geode there are no drawables to gather, so the source's enabled components are
    // cloned. The temporary reference keeps each clone alive until the list holds its own.
    if (GetGeode()) return;
    for (const LitRef<CLitDrawComponent>& component : source.m_components)
        if (component->m_bEnabled) AddComponent(LitClone(*component).get());
}

void CLitActorComposite::AddComponent(CLitDrawComponent* component) {
    if (component) m_components.emplace_back(component);
}

bool CLitActorComposite::RemoveComponent(CLitDrawComponent* component) {
    // Compares the raw pointers. Of a component that is listed twice, the second entry stays.
    const auto entry = std::ranges::find(m_components, component, &LitRef<CLitDrawComponent>::get);
    if (entry == m_components.end()) return false;
    m_components.erase(entry);
    return true;
}

void CLitActorComposite::ClearComponents() { m_components.clear(); }

void CLitActorComposite::SetGeode(sglNode* node) {
    if (!node) ClearComponents();
    CLitPub::SetGeode(node);
}

const CLitBBox& CLitActorComposite::GetBound() {
    const CLitBBox present = GetDrawablesBound();
    // Components may change their bounds without telling the actor, so the box of the drawables is
    // compared with the one from the last call. Without InvalidateBound the base class could go on
    // returning its cached box.
    if (present.min != m_drawablesBound.min || present.max != m_drawablesBound.max) {
        m_drawablesBound = present;
        InvalidateBound();
    }
    return CLitPub::GetBound();
}

double CLitActorComposite::PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis*) {
    // Without a ray the content is drawn as a whole.
    return CLitPub::PickDepth(dc, buffer, nullptr);
}

void CLitActorComposite::RecognizeFeatures() {
    // Comes before the early return below, so that features of former polylines vanish even when
    // none are left.
    ReleaseRecognizedFeatures();
    std::vector<sglVec3f> points;
    std::vector<unsigned> lengths;
    for (const auto& drawable : GetDrawables()) {
        const auto* const polyline = dynamic_cast<CLitDrawPolyline*>(drawable.get());
        if (!polyline) continue;
        // The points of a disabled polyline are taken without its location, as the default frame
        // leaves them in place.
        const CLitFrame place =
            polyline->m_bEnabled ? polyline->m_location.GetFrame() : CLitFrame();
        for (const std::span<const sglVec3f> strip : polyline->SplitStrips()) {
            // A single point makes no line. It must be skipped before its point is stored, since
            // the lengths divide up the common point array: strips of 3, 1 and 2 points give 5
            // points and the lengths 3 and 2.
            if (strip.size() < 2) continue;
            for (const sglVec3f& point : strip)
                points.push_back(place.PointToGlobal(point));
            lengths.push_back(unsigned(strip.size()));
        }
    }
    if (lengths.empty()) return;
    const auto strips = sglMake<sglLineStripSet>();
    strips->setNumPrimitives(unsigned(lengths.size()));
    strips->setVertices(
        geoset::Fill<sglVec3f>(points.size(), [&](std::size_t i) { return points[i]; }));
    strips->setStripLengths(
        geoset::Fill<unsigned>(lengths.size(), [&](std::size_t i) { return lengths[i]; }));
    RecognizeStraightLines(*strips);
}

void CLitActorComposite::GetFramedComponents(std::vector<FramedComponent>& list) {
    for (const LitRef<CLitDrawComponent>& component : m_components)
        list.push_back({component, component->m_location.GetFrame()});
}

void CLitActorComposite::GetModifiers(CLitModifierList& list, bool all) {
    // Asking for all properties overrides a switched-off update.
    if (!all && !IsUpdateEnabled()) return;
    list.push_back(MakeNameModifier());
    if (all || HasOwnToolTip()) list.push_back(MakeToolTipModifier());
    list.push_back(MakeLocationModifier());
    list.push_back(CLitAssyGroup::MakeColorModifier());
    for (const LitRef<CLitDrawComponent>& component : m_components)
        component->GetModifiers(list, all);
    if (const LitRef<CLitIModifier> linked = MakeLinkedToolTipPropertyModifier())
        list.push_back(linked);
    list.push_back(MakeLinkedToolTipPropertyNameModifier());
}

void CLitActorComposite::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    WriteXml(parent, context);
}

platform::XmlElement CLitActorComposite::WriteXml(const platform::XmlElement& parent,
                                                  CLitSaveContext* context) {
    const platform::XmlElement element = WriteAnnotationElement(parent, context);
    // An actor that isn't stored has no element, and its components are then skipped as well.
    if (element)
        for (const LitRef<CLitDrawComponent>& component : m_components)
            component->SaveXML(element, context);
    return element;
}
