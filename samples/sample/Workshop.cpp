/*
 * Fills a document with an assembly and the data its parts list needs. The constructor defines the
 * text properties and sets up the columns; only then can parts be added, as their texts are made
 * from those definitions. MakeShape joins a mesh, a surface and an article under one number, and
 * AddPart places a shape as often as needed, each part carrying that number. Groups, parts and
 * selections draw their identifiers from one shared table.
 */
#include "samples/sample/Workshop.h"

#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/geometryfile/LitGeometryFile.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Values.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/state/sglMaterial.h"

namespace {

// These keys tie the definitions, the column and the texts of the parts together. The labels of
// the views spell out the part number's key as well.
constexpr const char* NUMBER = "Meta.PartNumber";
constexpr const char* MATERIAL = "Meta.Material";

std::int32_t GetID(const QString& name) { return CLitPropIDServer::Instance().GetID(name); }

void Define(CLitKPropertyManager& manager, const char* name, const char* label) {
    const auto definition = LitMake<CLitMetaPropertyDef>(QString::fromLatin1(name));
    // SetText relies on this type: it casts the created property to a string property, and the
    // cast throws for another kind.
    definition->SetType(QStringLiteral("string"));
    definition->SetDefaultLabel(QString::fromLatin1(label));
    manager.AddDefinition(definition);
}

sglRef<sglMaterial> MakeMaterial(const Finish& finish) {
    const auto material = sglMake<sglMaterial>();
    const float shine = 0.15f + 0.6f * finish.m_fShine;
    material->setAmbient(0.25f * finish.m_fRed, 0.25f * finish.m_fGreen, 0.25f * finish.m_fBlue,
                         GL_FRONT_AND_BACK);
    material->setDiffuse(finish.m_fRed, finish.m_fGreen, finish.m_fBlue, GL_FRONT_AND_BACK);
    material->setSpecular(shine, shine, shine, GL_FRONT_AND_BACK);
    material->setShininess(10 + 70 * finish.m_fShine, GL_FRONT_AND_BACK);
    material->setAlpha(finish.m_fOpacity, GL_FRONT_AND_BACK);
    return material;
}

} // namespace

Workshop::Workshop(CLitVornic& core) : m_core(core) {
    Define(*core.GetPropertyManager(), NUMBER, "Part number");
    Define(*core.GetPropertyManager(), MATERIAL, "Material");

    CLitKBOMManager& bom = *core.GetBOMManager();
    // This list is a local one: the new column takes effect when the list is set again below.
    CLitColumnTreeList::List columns = bom.GetColumnList();
    columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
        LitMake<CLitColumnTreePropSet>(QString::fromLatin1(NUMBER), 130)));
    bom.SetColumnList(columns);
    // The names get the room in a pane of the usual width.
    bom.SetColumnWidth(LIT_BOM_ID, 46);
    bom.SetColumnWidth(LIT_BOM_QUANTITY, 34);
    bom.SetSort(LIT_BOM_ID.toString(), true);
}

// The finish and the article belong to the shape, so a part in another colour or with another
// number needs a shape of its own. Each call takes a new number, even for a name used before; call
// it once and reuse the result for equal parts.
Workshop::Shape Workshop::MakeShape(const char* name, const Mesh& mesh, const Finish& finish,
                                    const Article& article) {
    const sglRef<sglGeoSet> set = mesh.MakeGeoSet();
    set->setStatelets(0, {MakeMaterial(finish)});
    const auto geode = sglMake<sglGeode>();
    geode->setName(name);
    geode->addGeometry(set.get());
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = name;
    geode->setUserData(record);
    // Shapes are numbered as they are made: each is one line of the bill of materials.
    return {geode, article, QString::number(++m_nShapes)};
}

void Workshop::Place(CLitKAssyGroup& node, CLitAssyGroup& parent, const QString& name,
                     CLitIO::IdentifierKind kind, const sglMatrixf& place) {
    // The identifier is built from the name and the shared table, while the name itself is kept as
    // the one displayed. The place counts in the axes of the parent.
    node.SetName(CLitIO::BuildNodeIdentifier(name, m_idents, kind));
    parent.AddChild(&node);
    node.SetDisplayName(name);
    CLitFrame frame;
    frame.SetMatrix(place);
    node.SetLocalFrame(frame);
    // The document holds values of rest.
    node.AddNeutralProperty(GetID(QStringLiteral("Actor.Name")));
    node.AddNeutralProperty(GetID(QStringLiteral("Actor.Location")));
}

// The property must be one that the constructor has defined, as the definition found is used
// without a check for null. Each object gets a property of its own, so a text can be changed on
// one part alone.
void Workshop::SetText(CLitKAssyGroup& node, const char* property, const QString& text) {
    const QString name = QString::fromLatin1(property);
    const CLitMetaPropertyDef* const definition = m_core.GetPropertyManager()->FindDefinition(name);
    const LitRef<CLitProperty> value = definition->CreateProperty();
    dynamic_cast<CLitPropString&>(*value).SetValue(text);
    node.AddMetaProperty(value);
    node.AddNeutralProperty(GetID(name));
}

LitRef<CLitKAssyGroup> Workshop::AddGroup(CLitAssyGroup& parent, const QString& name,
                                          const sglMatrixf& place) {
    // Groups get identifiers of the instance kind, parts those of the actor kind.
    const auto group = LitMake<CLitKAssyGroup>(&m_core);
    Place(*group, parent, name, CLitIO::LIT_IDENT_INSTANCE, place);
    return group;
}

LitRef<CLitActorMesh> Workshop::AddPart(CLitAssyGroup& parent, const QString& name,
                                        const Shape& shape, const sglMatrixf& place) {
    const auto part = LitMake<CLitActorMesh>(&m_core);
    // Each part gets a geode copied from the shape's. The copy is what the part holds and what is
    // registered, so it must be the same object in both calls.
    const sglRef<sglGeode> geometry = LitCopyGeode(*shape.m_geometry);
    part->SetGeode(geometry.get());
    m_core.GetObjGlobalServer()->RegisterGeode(geometry.get());
    Place(*part, parent, name, CLitIO::LIT_IDENT_ACTOR, place);
    // Only solids are closed where a plane cuts them.
    SetValue<CLitPropEnum>(*part, u"Actor.GeometryType", LIT_GEOMETRY_SOLID);
    SetText(*part, NUMBER, shape.m_article.m_number);
    SetText(*part, MATERIAL, shape.m_article.m_material);
    // Parts of one shape carry the same number and so fall on one line of the bill of materials,
    // whatever they are called.
    const auto bomId = LitMake<CLitPropString>(LIT_BOM_ID);
    bomId->SetValue(shape.m_bomId);
    part->SetBomId(bomId.get());
    part->AddNeutralProperty(bomId->GetID());
    // A line without a name of its own is called as its first part, also once that is renamed.
    if (const QString kind = QString::fromStdString(shape.m_geometry->getName()); kind != name) {
        // For a shape "Bolt" placed as "Bolt 1" and "Bolt 2", the line is called "Bolt"; the
        // second part just sets the same name again. A part called like its shape skips this. The
        // name is captured as a neutral value after it is set.
        CLitBOMInfo& lines = m_core.GetBOMManager()->GetBOMInfo();
        lines.SetGroupName(shape.m_bomId, kind);
        lines.CaptureNeutralSet();
    }
    return part;
}

void Workshop::AddSelection(const QString& name, const std::vector<CLitKAssyGroup*>& objects) {
    const auto selection = LitMake<CLitSelection>(true);
    // The identifier is of the same kind as that of a group and comes from the same table, while
    // the plain name is the one displayed. The objects are only referred to: they stay where they
    // are in the assembly.
    selection->SetIdent(CLitIO::BuildNodeIdentifier(name, m_idents, CLitIO::LIT_IDENT_INSTANCE));
    selection->SetDisplayName(name);
    for (CLitKAssyGroup* object : objects)
        selection->Add(object);
    m_core.GetSelectionManager()->GetGroups().AddUnique(selection);
}
