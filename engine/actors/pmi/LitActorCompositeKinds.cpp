/*
 * Keeps the components of a composite actor in step with its colour, opacity and stay-on-top
 * state, and draws the faces that belong to a PMI item. The setters store a value in the actor and
 * then walk through GetComponents(), while AddComponent applies stored values to a component that
 * arrives later. Component classes are told apart by dynamic_cast, so a new class gets no colour
 * until it has its own branch. The property tables are built on first use and shared by the actors
 * of a class.
 */
#include "engine/actors/pmi/LitActorCompositeKinds.h"

#include "engine/actors/pmi/LitDrawSurface.h"
#include "engine/actors/pmi/LitDrawText3DTexture.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

// Null and components of other classes fall through both casts untouched, which lets AddComponent
// pass its pointer on unchecked.
void PaintPmiArea(CLitDrawComponent* component, const CLitColor& color) {
    if (auto* const text = dynamic_cast<CLitDrawText3DTexture*>(component))
        text->SetColor(color);
    else if (auto* const surface = dynamic_cast<CLitDrawSurface*>(component))
        surface->SetColor(color);
}

// Switching off removes the depth-test statelet instead of putting in an opposite one, so the
// component is left without a depth-test statelet of its own.
void PutComponentOnTop(CLitDrawComponent& component, bool on) {
    if (auto* const line = dynamic_cast<CLitDrawPolyline*>(&component)) line->m_bAlwaysInFront = on;
    component.SetStayOnTop(on);
    if (on)
        ReplaceStatelet(component, OnTopStatelet());
    else
        RemoveStatelets(component, sglStateletType::DepthTest);
}

// Both tables take these rows from here, so a row added here appears for intersections and PMI
// items alike. It is a template because the table type and the maker pointers depend on the actor
// class.
template <class Actor>
void AddCompositeRows(LitPropertyTable<Actor>& table) {
    LitActorRows<Actor>::AddName(table);
    table.AddMaker(u"Actor.Location", &Actor::MakeLocationModifier);
    table.AddMaker(u"Actor.Color", &Actor::MakeColorModifier);
    table.AddMaker(u"Actor.Alpha", &Actor::MakeAlphaModifier);
    table.AddMaker(u"Actor.LinkedToolTipProperty", &Actor::MakeLinkedToolTipPropertyModifier);
    table.AddMaker(u"Actor.LinkedToolTipPropertyName",
                   &Actor::MakeLinkedToolTipPropertyNameModifier);
}

const LitPropertyTable<CLitActorCompositeIntersect>& GetIntersectProperties() {
    // The lambda runs once, at the first call, and the table then serves every intersection. Rows
    // therefore hold member pointers and never the state of a single actor.
    static const auto properties = [] {
        using Self = CLitActorCompositeIntersect;
        constexpr std::int32_t LABEL_WIDTH = 11039;
        LitPropertyTable<Self> table;
        AddCompositeRows(table);
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop", {LIT_LABEL_STAY_ON_TOP}),
                  &Self::IsStayOnTop, &Self::SetStayOnTop);
        table.Add(MakeLineWidthPrototype(u"Line.Width", {LABEL_WIDTH}), &Self::GetLineWidth,
                  &Self::SetLineWidth);
        return table;
    }();
    return properties;
}

/// Of the faces that light up with a PMI, in the selection and highlight passes.
CLitColor GetCrossHighlightColor(const CLitViewportPropSet& settings, std::int32_t pass) {
    CLitColor color =
        pass == LIT_PASS_SELECTION ? settings.GetSelectionColor() : settings.GetHighLightColor();
    // Half the intensity factor scales the highlight's own alpha: a factor of 2 leaves an alpha of
    // 200 as it is, and a factor of 4 would give 400, which is cut to 255. The clamp has to come
    // before the cast, because converting an out-of-range double to an 8-bit integer is undefined.
    // The selection pass ignores the factor and takes a fixed 64, about a quarter of full opacity.
    const double strength = CLitPreferences::GetInstance().GetImageIntensityFactor() / 2;
    color.m_nAlpha = pass == LIT_PASS_SELECTION
                         ? 64
                         : std::uint8_t(std::clamp(strength * color.m_nAlpha, 0.0, 255.0));
    return color;
}

} // namespace

// One colour

CLitActorCompositeColored::CLitActorCompositeColored(CLitVornic* core) : CLitActorComposite(core) {
    const CLitColor black(0, 0, 0, 255);
    // The material is where GetColor and UpdateRenderStates keep the colour. Without one,
    // UpdateRenderStates would drop each new colour and components added later would get the
    // default one.
    SetMaterial(LitMake<CLitMaterial>(black));
    SetOwnColor(black, false);
    m_bPickWithoutBound = false;
}

CLitColor CLitActorCompositeColored::GetColor() const {
    // Only a place for GetMaterial to write to; the diffuse colour is copied out before it goes
    // out of scope.
    CLitMaterial material;
    return GetMaterial(material).m_diffuse;
}

// Documents keep the colours of polylines, but not those of texts and surfaces.
void CLitActorCompositeColored::AddComponent(CLitDrawComponent* component) {
    CLitActorComposite::AddComponent(component);
    PaintPmiArea(component, GetColor());
}

CLitMaterial& CLitActorCompositeColored::GetMaterial(CLitMaterial& material, bool) const {
    // The caller's object is overwritten with a copy, so changing the result doesn't change the
    // actor. An actor without a material yields a default one.
    return material = GetMaterial() ? *GetMaterial() : CLitMaterial();
}

void CLitActorCompositeColored::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    if (GetMaterial()) GetMaterial()->m_diffuse = material.m_diffuse;
}

// The alpha of the property doesn't reach the areas; the actor's opacity does. Choosing (255, 0,
// 0, 255) for an actor with alpha 128 paints them (255, 0, 0, 128), so a change of colour doesn't
// undo a transparency set before.
void CLitActorCompositeColored::SetColor(CLitPropColor* property) {
    if (!property) return;
    SetOwnColor(property->GetValue(), false);
    CLitColor color = property->GetValue();
    color.m_nAlpha = GetAlpha();
    Paint(color);
}

// The counterpart of SetColor: red, green and blue come from the material and only the alpha is
// new, since Paint takes a whole colour.
void CLitActorCompositeColored::SetAlpha(CLitPropUChar* property) {
    if (!property) return;
    LitStoreAlpha(*this, property->GetValue());
    CLitColor color = GetColor();
    color.m_nAlpha = property->GetValue();
    Paint(color);
}

void CLitActorCompositeColored::Paint(const CLitColor& color) {
    // The material is updated along with the components, so a component added later gets the same
    // colour from GetColor as its neighbours have now.
    UpdateRenderStates(CLitMaterial(color));
    for (const LitRef<CLitDrawComponent>& component : GetComponents()) {
        PaintPmiArea(component.get(), color);
        // Polylines are handled here and not in PaintPmiArea, because AddComponent calls that
        // function too and has to leave the colour that a line was loaded with.
        if (const auto* const line = dynamic_cast<CLitDrawPolyline*>(component.get()))
            line->m_pLineStyle->m_pLineStroke->m_color = color;
    }
}

// Intersections

CLitActorCompositeIntersect::CLitActorCompositeIntersect(CLitVornic* core)
    : CLitActorCompositeColored(core) {
    // The core may be null, and it may have no paper output manager; the default width from the
    // class then stays.
    if (const CLitPaperOutputManager* const paper = core ? core->GetPaperOutputManager() : nullptr)
        m_fLineWidth = paper->GetLineWidth();
}

CLitActorCompositeIntersect* CLitActorCompositeIntersect::Clone() const {
    auto* const copy = new CLitActorCompositeIntersect(GetVornic());
    copy->m_bStayOnTop = m_bStayOnTop;
    // The constructor has just taken the width from the paper settings, so this actor's width has
    // to replace it or a changed width would be lost in the copy.
    copy->m_fLineWidth = m_fLineWidth;
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorCompositeIntersect::AddComponent(CLitDrawComponent* component) {
    CLitActorCompositeColored::AddComponent(component);
    // Applies the current state to the newcomer, so that one added after SetStayOnTop(false)
    // doesn't stay in front. The check is needed because PutComponentOnTop takes a reference.
    if (component) PutComponentOnTop(*component, m_bStayOnTop);
}

void CLitActorCompositeIntersect::SetStayOnTop(bool on) {
    m_bStayOnTop = on;
    for (const LitRef<CLitDrawComponent>& component : GetComponents())
        PutComponentOnTop(*component, on);
}

// Reaches the polylines present at the time of the call; surfaces and texts have no stroke and are
// passed over.
void CLitActorCompositeIntersect::SetLineWidth(float width) {
    m_fLineWidth = width;
    for (const LitRef<CLitDrawComponent>& component : GetComponents())
        if (const auto* const line = dynamic_cast<CLitDrawPolyline*>(component.get()))
            line->m_pLineStyle->m_pLineStroke->m_fWidth = width;
}

void CLitActorCompositeIntersect::GetModifiers(CLitModifierList& list, bool all) {
    // With `all` the rows are listed even while updates are disabled for the actor.
    if (all || IsUpdateEnabled()) GetIntersectProperties().Append(*this, list, all);
}

// Product manufacturing information

CLitActorCompositePmi::CLitActorCompositePmi(CLitVornic* core) : CLitActorCompositeColored(core) {
    m_nTreeFlags = 6;
}

CLitActorCompositePmi::~CLitActorCompositePmi() = default;

CLitActorCompositePmi* CLitActorCompositePmi::Clone() const {
    auto* const copy = new CLitActorCompositePmi(GetVornic());
    copy->m_ePmiType = m_ePmiType;
    copy->m_associatedGeometry = m_associatedGeometry;
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorCompositePmi::SetAssociatedGeometry(sglGeode* geode) {
    m_associatedGeometry = geode;
    // ComputeBound merges the boxes of these faces, so the old bound is stale as soon as the geode
    // changes, also when it is set to null.
    InvalidateBound();
}

// The faces may lie well away from the annotation itself. DrawContent draws them as part of this
// actor, so its bound has to enclose them too.
void CLitActorCompositePmi::ComputeBound() {
    CLitActorCompositeColored::ComputeBound();
    LitDrawableList faces;
    CollectNodeDrawables(m_associatedGeometry.get(), faces);
    for (const auto& face : faces)
        m_bound.Merge(face->getBound());
}

// The annotation itself is drawn in each pass, but the faces only in the selection and highlight
// passes and in GL selection mode. In that mode GL records hits instead of pixels, which is how a
// click on a face finds this item; no tint is needed then.
void CLitActorCompositePmi::DrawContent(CLitDC* dc) {
    CLitActorCompositeColored::DrawContent(dc);
    if (!m_associatedGeometry || !CLitPreferences::GetInstance().GetCrossHighlighting()) return;
    const bool lit = dc->m_nPass == LIT_PASS_SELECTION || dc->m_nPass == LIT_PASS_HIGHLIGHT;
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    if (!lit && mode != GL_SELECT) return;

    // The pushed groups cover what is changed below: the current colour, the blending and clip
    // plane switches, and the lighting material. The early returns above come before the push, so
    // it is always matched by the pop.
    glPushAttrib(GL_CURRENT_BIT | GL_ENABLE_BIT | GL_LIGHTING_BIT);
    glEnable(GL_BLEND);
    if (lit)
        LitOverlayPainter::SetTintMaterial(
            GetCrossHighlightColor(CLitViewportPropSet::Of(m_pVornic), dc->m_nPass), false);
    // Cutting planes don't hide the faces.
    for (const GLenum plane : {GL_CLIP_PLANE0, GL_CLIP_PLANE1, GL_CLIP_PLANE2})
        glDisable(plane);
    for (std::size_t i = 0; i < m_associatedGeometry->getNumGeometries(); ++i)
        m_associatedGeometry->getGeometry(i)->draw({});
    glPopAttrib();
}

const LitPropertyTable<CLitActorCompositePmi>& CLitActorCompositePmi::GetProperties() {
    static const auto properties = [] {
        using Self = CLitActorCompositePmi;
        LitPropertyTable<Self> table;
        table.AddMaker(u"Assy.TreeOrder", &Self::MakeTreeOrderModifier);
        AddCompositeRows(table);
        // The choice is bound straight to the member without a setter, because nothing in the
        // drawing depends on it.
        table.AddField(
            MakeChoicePrototype(
                u"ActorComposite.PmiType",
                {.m_nLabel = 11449, .m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE},
                {11352, 11233, 11239, 11240, 11275, 11278, 11300, 11321, 11322, 11324, 11325, 11326,
                 11327, 11328}),
            [](Self& pmi) { return &pmi; }, &Self::m_ePmiType);
        LitActorRows<Self>::AddMetaProperties(table);
        return table;
    }();
    return properties;
}

void CLitActorCompositePmi::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetProperties().Append(*this, list, all);
}

void CLitActorCompositePmi::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteXml(parent, context);
    if (!element || !m_associatedGeometry) return;
    // Only the name of the faces is written here, not their geometry. A geode whose user data is
    // missing or of another class gives a null record, and the attribute is left out.
    if (const auto* const record = dynamic_cast<CLitUserData*>(m_associatedGeometry->getUserData()))
        XmlSetAttribute(element, "IdentGeom", QString::fromStdString(record->GetName()));
}
