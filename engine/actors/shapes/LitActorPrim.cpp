/*
 * Builds simple solids and other domains from a type and a few dimensions, and rebuilds the mesh
 * whenever one that matters changes. Dimensions that nobody has set are derived from the type and
 * remembered in a list, so the next type can derive its own. SetDomainType chooses between plain
 * rebuilding, recorded changes and silent deriving, depending on undo, redo and editing. All these
 * ways end in RebuildGeometry, which swaps the mesh but carries look and outline over. Before
 * saving, suitable derived values are made neutral ones.
 */
#include "engine/actors/shapes/LitActorPrim.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <utility>

#include <GL/gl.h>

namespace {

struct DimensionKey {
    QStringView m_key;
    std::int32_t m_nLabel;
    CLitDomain::Dimension m_dimension;

    // Identifiers are given out by the server at run time, so the constant table holds the key
    // text and asks for the number when it is needed.
    std::int32_t GetId() const { return CLitPropIDServer::Instance().GetID(m_key); }
};

constexpr QStringView DOMAIN_TYPE_KEY = u"Domain1.DomainType";
// The property rows, the deriving, the reset and the saving all walk this table. A dimension that
// is absent from it would have no property and would be passed over by each of them.
constexpr DimensionKey DIMENSION_KEYS[] = {{u"Domain1.Height", 14212, &CLitDomain::m_fHeight},
                                           {u"Domain1.OuterRadius", 14208, &CLitDomain::m_fRadius},
                                           {u"Domain1.TopRadius", 14209, &CLitDomain::m_fTopRadius},
                                           {u"Cube.Depth", 13604, &CLitDomain::m_fDepth},
                                           {u"Cube.Width", 14368, &CLitDomain::m_fWidth}};

LitRef<CLitPropEnum> MakeDomainTypePrototype() {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(DOMAIN_TYPE_KEY, {14207});
    prototype->AddItemById(LIT_DOMAIN_LINE, 14222);
    prototype->AddItemById(LIT_DOMAIN_DISC, 14214);
    prototype->AddItemById(LIT_DOMAIN_SQUARE, 13606);
    prototype->AddItemById(LIT_DOMAIN_CUBE, 14373);
    prototype->AddItemById(LIT_DOMAIN_SPHERE, 14215);
    prototype->AddItemById(LIT_DOMAIN_CYLINDER, 14221);
    return prototype;
}

class CLitDomainFactory : public CLitAnnotationFactoryOf<CLitActorPrim, CLitDrawDomainPoint> {
public:
    bool HasSecondPass() const override { return false; }

protected:
    void Complete(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        // Runs for an actor that the factory has made, so the static cast holds. It lets the
        // stored values take effect over those derived from the type.
        static_cast<CLitActorPrim&>(actor).ResetDimensions();
    }
};

const LitFactoryRegistrar<CLitDomainFactory> s_primitiveFactory{"CLitActorPrim"};

} // namespace

CLitDrawDomainPoint::CLitDrawDomainPoint() {
    const auto material = sglMake<sglMaterial>();
    CLitMaterial(CLitColor(0, 0, 255, 255)).ApplyTo(*material);
    setDisplayListEnabled(false);
    setStatelets(0, {NoCullingStatelet(), SmoothLinesStatelet(), material});
}

void CLitDrawDomainPoint::computeBound() {
    // A point has no extent, so a fixed box of side 2 stands in for it and gives the actor a bound
    // that is not empty.
    m_bound = CLitBBox({-1, -1, -1}, {1, 1, 1});
    clearBoundDirty();
}

void CLitDrawDomainPoint::drawImpl(const sglTexCoordList&) {
    glPushAttrib(GL_POINT_BIT);
    glEnable(GL_POINT_SMOOTH);
    // The size is in device pixels: a pixel ratio of 1.5 gives a point 3 pixels wide. GL_POINT_BIT
    // covers both the size and the smoothing flag, so the pop restores both.
    glPointSize(2 * CLitDC::GetCurrent().GetPixelRatio());
    glBegin(GL_POINTS);
    glVertex3f(0, 0, 0);
    glEnd();
    glPopAttrib();
}

CLitActorPrim* CLitActorPrim::Clone() const {
    auto* const copy = new CLitActorPrim(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorPrim::CopyFrom(const CLitModifiable& source) {
    // First, so that the copied type finds nothing to derive.
    if (const auto* const other = dynamic_cast<const CLitActorPrim*>(&source)) {
        m_domain = other->m_domain;
        m_fOffsetLevel = other->m_fOffsetLevel;
    }
    CLitActorMesh::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitActorPrim*>(&source))
        m_derivedDimensions = other->m_derivedDimensions;
    RebuildGeometry();
}

void CLitActorPrim::SetDomainType(std::uint32_t type) {
    if (std::int32_t(type) == m_domain.m_eType) return;
    m_domain.m_eType = std::int32_t(type);
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    const CLitKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    const bool isEditedAgain = history && history->IsRedoing() && keyframer &&
                               !keyframer->IsPlaying() && !keyframer->IsChangingTime();
    // Undo takes back the dimensions as changes of their own, so only the mesh is renewed here. An
    // edit, or a redo while no animation plays or moves the time, chooses dimensions as changes.
    // Otherwise they are derived without a record.
    if (history && history->IsUndoing())
        RebuildGeometry();
    else if (isEditedAgain || (m_pVornic && LitIsEditing(*m_pVornic)))
        ChooseDimensions();
    else
        DeriveDimensions();
}

// As changes, so that they are kept where the type is: at rest, in keys or in a view.
void CLitActorPrim::ChooseDimensions() {
    // The defaults are applied to a copy, which stays fixed while the changes below alter the
    // actor's own domain.
    CLitDomain chosen = m_domain;
    chosen.ApplyTypeDefaults();
    // Needed even though changes follow: if no dimension differs, nothing else would show the new
    // type.
    RebuildGeometry();
    for (const DimensionKey& key : DIMENSION_KEYS) {
        const float value = chosen.*key.m_dimension;
        // An equal value is skipped unless the new type uses it and it was only derived. A derived
        // height of 5 that the new type also wants as 5 is still sent as a change, which makes it
        // a chosen value.
        if (value == m_domain.*key.m_dimension &&
            !(chosen.Uses(key.m_dimension) &&
              std::ranges::count(m_derivedDimensions, key.m_dimension)))
            continue;
        const auto property = LitMake<CLitPropNumerical<float>>(key.m_key);
        property->SetValue(value);
        ChangeProperty(property, false);
    }
}

void CLitActorPrim::DeriveDimensions() {
    // Values derived for the former type go back to 0 so that they can be derived again; the
    // exchange empties the list at the same time.
    for (const CLitDomain::Dimension dimension : std::exchange(m_derivedDimensions, {}))
        m_domain.*dimension = 0;
    CLitDomain derived = m_domain;
    derived.ApplyTypeDefaults();
    for (const DimensionKey& key : DIMENSION_KEYS) {
        float& value = m_domain.*key.m_dimension;
        // Anything above 0 was set on purpose and stays. With a height of 5 and a radius of 0, and
        // a type whose default radius is 3, the height remains 5 while the radius becomes 3 and is
        // listed. At the next derivation that radius starts from 0 again.
        if (value > 0 || derived.*key.m_dimension == value) continue;
        value = derived.*key.m_dimension;
        m_derivedDimensions.push_back(key.m_dimension);
    }
    RebuildGeometry();
}

void CLitActorPrim::SetDimension(CLitDomain::Dimension dimension, float value) {
    // Comes before the comparison, because setting a value, even the same one, makes it a
    // deliberate one that a later type must not replace.
    std::erase(m_derivedDimensions, dimension);
    if (value == m_domain.*dimension) return;
    m_domain.*dimension = value;
    // A dimension that the present type does not use is only kept, and takes effect if the type
    // changes to one that uses it.
    if (m_domain.Uses(dimension)) RebuildGeometry();
}

void CLitActorPrim::ResetDimensions() {
    // Resets every member of the domain but the type to its default, so nothing from before
    // loading survives. Neutral values are applied last and so prevail over derived ones.
    m_domain = {.m_eType = m_domain.m_eType};
    m_derivedDimensions.clear();
    DeriveDimensions();
    for (const DimensionKey& key : DIMENSION_KEYS)
        if (HasNeutralProperty(key.GetId())) ResetToNeutral(key.GetId());
}

// The outline worker is given no primitives, so it may go on meanwhile.
void CLitActorPrim::RebuildGeometry() {
    sglGeode* const geode = GetGeometryGeode();
    // Without a geode the values are merely kept, and nothing is built.
    if (!geode) return;
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    const float offset = viewports ? float(viewports->GetPrimitiveOffset()) * m_fOffsetLevel : 0;
    // A domain that yields no mesh is shown as a single point, so the geode is not left empty.
    sglRef<sglDrawable> mesh = m_domain.MakeMesh(offset);
    if (!mesh) mesh = sglMake<CLitDrawDomainPoint>();

    const bool hadLook = !GetDrawables().empty();
    CLitMaterial look;
    // Look and outline state are read while the old mesh is still in place, since the steps below
    // clear the representation and remove the mesh.
    GetMaterial(look);
    if (hadLook) mesh->setStatelets(0, GetStatelets(*GetDrawables().front()));
    const bool outlined = IsOutlineAttached();
    ClearRepresentation();

    geode->removeGeometries([](const sglDrawable&) { return true; });
    geode->addGeometry(mesh.get());
    // Outlines are shared by identifier, and this is another shape.
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    record->m_bPersistent = false;
    geode->setUserData(record);
    // Has to follow the adding of the mesh: the look, front face, textures and outline below work
    // on the drawables collected here.
    CollectDrawables();

    if (hadLook) UpdateRenderStates(look);
    UpdateFrontFace();
    RefreshTextures();
    if (outlined) AttachDrawables(true, GetOutlineMode());
    if (CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr) {
        // The new shape may have another extent and another section, so the scene's bounds and
        // cutting planes have to be worked out again.
        scene->InvalidateBounds();
        scene->MarkCuttingPlanesDirty();
    }
}

const LitPropertyTable<CLitActorPrim>& CLitActorPrim::GetProperties() {
    static const auto properties = [] {
        using Real = CLitPropNumerical<float>;
        LitPropertyTable<CLitActorPrim> table;
        table.Add(
            MakeDomainTypePrototype(),
            [](CLitActorPrim& actor) { return std::uint32_t(actor.m_domain.m_eType); },
            &CLitActorPrim::SetDomainType);
        table.AddField(
            MakePropertyPrototype<Real>(u"Primitive.Offset.Level", {.m_nOff = LIT_PROP_VISIBLE}),
            [](CLitActorPrim& actor) { return &actor; }, &CLitActorPrim::m_fOffsetLevel);
        for (const DimensionKey& key : DIMENSION_KEYS) {
            const CLitDomain::Dimension dimension = key.m_dimension;
            table
                .Add(
                    MakeLengthPrototype(key.m_key, {key.m_nLabel}),
                    [=](CLitActorPrim& actor) { return actor.m_domain.*dimension; },
                    [=](CLitActorPrim& actor, float value) {
                        actor.SetDimension(dimension, value);
                    })
                .When([=](CLitActorPrim& actor) { return actor.m_domain.Uses(dimension); });
        }
        return table;
    }();
    return properties;
}

void CLitActorPrim::GetModifiers(CLitModifierList& list, bool all) {
    GetProperties().Append(*this, list, all);
    CLitActorMesh::GetModifiers(list, all);
}

LitRef<CLitIModifier> CLitActorPrim::MakeModifierForId(std::int32_t id, bool all) {
    // The actor's own rows are asked first, and the base class answers only for identifiers that
    // they do not know.
    const LitRef<CLitIModifier> own = GetProperties().Find(*this, id, all);
    return own ? own : CLitActorMesh::MakeModifierForId(id, all);
}

void CLitActorPrim::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // Documents hold the values of rest. What was derived belongs to them unless it would reshape
    // another type of rest.
    if (const auto* const rest = dynamic_cast<CLitPropEnum*>(
            GetNeutralProperty(CLitPropIDServer::Instance().GetID(DOMAIN_TYPE_KEY)))) {
        const CLitDomain atRest{.m_eType = std::int32_t(rest->GetValue())};
        for (const DimensionKey& key : DIMENSION_KEYS)
            if (std::ranges::count(m_derivedDimensions, key.m_dimension) &&
                (atRest.m_eType == m_domain.m_eType || !atRest.Uses(key.m_dimension)))
                SetNeutralValue(GetProperties().Make(*this, key.m_key)->GetProperty());
    }
    // Comes last, so that the neutral values set above are in place when the base class writes the
    // actor.
    CLitActorMesh::SaveXML(parent, context);
}
