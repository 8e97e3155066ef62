/*
 * Lets scripts edit the assembly tree: remove nodes, create groups and dummies, move nodes, insert
 * products and exchange the geometry of one mesh. Removing, creating and moving resolve the given
 * text to nodes, fill a command and hand it to PushChange. ReplaceGeometry and AddProductIn2 work
 * on the scene directly and push no command here. ReplaceGeometry loads a second document in the
 * background, then adapts the pictures and units of the mesh found there while it still belongs to
 * that document, and swaps last.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/actors/shapes/LitActorPrim.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitRemoval.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglMaterial.h"

#include <QFileInfo>

// The trailing strings name the parameters in the order of the method's signature, so a change to
// one needs the same change in the other.
static const platform::MemberRegistrar<CLitVornicAPI> s_treeEditMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(152, "Remove", &Api::Remove, "strSelection");
    table.method(196, "AddProductIn", &Api::AddProductIn, "strFilename", "strNetGuid");
    table.method(232, "AddProductIn2", &Api::AddProductIn2, "strFilename", "strNetGuidToAttach",
                 "strInstanceGuid");
    table.method(233, "RemoveProductNodes", &Api::RemoveProductNodes, "strSelection");
    table.method(252, "CreateAssyGroup", &Api::CreateAssyGroup, "strSelection");
    table.method(253, "CreateDummyObject", &Api::CreateDummyObject, "strSelection");
    table.method(254, "ChangeParent", &Api::ChangeParent, "strSelection", "strSelectionNewParent");
    table.method(255, "ReplaceGeometry", &Api::ReplaceGeometry, "strFilename", "strNetGUIDSource",
                 "strSelectionDest");
});

namespace {

// Stands for the assembly root wherever FindParentOfNew or AddProductIn2 takes a parent.
constexpr QStringView ROOT = u"-1";

/// Null when nothing is named that can hold nodes.
CLitKAssyGroup* FindParentOfNew(const CLitVornicAPI& api, const QString& selection) {
    if (!api.GetVornic()) return nullptr;
    if (selection == ROOT) return api.GetVornic()->GetSceneManager()->GetAssyRoot();
    // One candidate is tested: if the group that GetFirst gives cannot hold parts, the result is
    // null and no other group of the selection is tried.
    auto* const parent =
        GetFirst<CLitKAssyGroup>(api.SelectionFromText(selection, true)->GetList());
    return parent && CLitKCmdChangeAssy::CanHoldParts(*parent) ? parent : nullptr;
}

/// The actor at that path in another document, which is loaded without being shown.
LitRef<CLitActorMesh> LoadMesh(CLitVornic& other, const QString& file, const QString& path,
                               const QStringList& passwords) {
    other.SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    // The passwords that the caller's document knows have to be in place before OpenModel reads
    // the file.
    for (const QString& password : passwords)
        other.GetIOManager()->AddKnownPassword(password);
    other.GetIOManager()->OpenModel(file);
    CLitSceneManager& scene = *other.GetSceneManager();
    scene.UpdateScene();
    // The outcome of OpenModel is not looked at; a load that left no root, or a root without
    // children, ends here with null.
    if (!scene.GetAssyRoot() || !scene.GetAssyRoot()->HasChildren()) return nullptr;
    // The cast also gives null when the path leads to a node that is not a mesh.
    return dynamic_cast<CLitActorMesh*>(scene.FindNodeByPath(path));
}

// Runs the change on the property that the named modifier holds, then applies that same object. A
// part without the modifier, or with a property of another type, is left as it is, so callers need
// not ask first.
template <class Property>
void ChangeStored(CLitActor& part, QStringView name, auto change) {
    const LitRef<CLitIModifier> modifier =
        part.FindModifier(CLitPropIDServer::Instance().GetID(name), true);
    auto* const property = modifier ? dynamic_cast<Property*>(modifier->GetProperty()) : nullptr;
    if (!property) return;
    change(*property);
    modifier->Apply(property);
}

/// The other document's folders may hold other pictures of the same names, and go with it.
void TakePictures(const CLitVornic& core, CLitIOManager& other, CLitActor& source) {
    CLitIOManager& io = *core.GetIOManager();
    // The names this document refers to already, gathered once before the first picture is taken.
    std::vector<QString> own;
    core.GetSceneManager()->CollectFileReferences(own);
    // Returns the name under which the picture is known from now on. A name that leads to no file
    // comes back unchanged.
    const auto take = [&](const QString& name) {
        const QString file = other.FindResourceFile(name);
        if (!QFileInfo(file).isFile()) return name;
        // What one of the documents names so already stays what it is.
        QString free = name;
        const auto isNamed = [&] { return std::ranges::count(own, free) > 0; };
        const auto isOther = [&](const CLitIOManager& files) {
            return !LitHaveSameContent(files.FindResourceFile(free), file);
        };
        // A name is kept if it is free or already means the same content. If this document names
        // another wood.png, the loop tries wood_1.png, then wood_2.png; the number is put on the
        // original name each time, so suffixes do not pile up. Both lambdas read the current value
        // of free.
        for (int i = 1; (isNamed() && isOther(io)) || (other.HasResource(free) && isOther(other));
             ++i)
            free = CLitIO::RemoveExtension(name) + u'_' + QString::number(i) + u'.' +
                   CLitIO::GetExtension(name);
        // If this document names it already, the loop has ended because the content is the same,
        // so there is nothing to register.
        if (!isNamed()) {
            io.KeepWorkFolder(file);
            io.SetResource(free, file);
        }
        // The new name has to resolve in the other document too. When two drawables share a
        // material, the second pass brings wood_1.png here, which then proves to be the same file
        // and stays.
        other.SetResource(free, file);
        return free;
    };
    ChangeStored<CLitPropPath>(source, u"Texture.Map.Path",
                               [&](auto& path) { path.SetValue(take(path.GetValue())); });
    // Texture layers carry names of their own besides the property above, so both places are
    // renamed by the same rules.
    for (const sglRef<sglDrawable>& drawable : source.GetDrawables()) {
        sglMaterial* const material = FindMaterial(*drawable);
        for (int i = 0; material && i < material->getTextureCount(); ++i) {
            // A reference, so that the new name is written into the material itself.
            std::string& name = material->textureLayers[i].name;
            name = take(QString::fromStdString(name)).toStdString();
        }
    }
}

/// Between the units of two documents, with what is known of the shape.
void ScaleGeometry(CLitActor& part, double scale, const LitQuantityConversion& quantities) {
    // Stands before the early return, so area and volume are converted even when the length scale
    // is 1 or there is no geode.
    for (const QStringView name : {u"Actor.Prop.Area", u"Actor.Prop.Volume"})
        ChangeStored<CLitProperty>(
            part, name, [&](CLitProperty& value) { quantities.ConvertStored(value, scale); });
    auto* const geode = dynamic_cast<sglGeode*>(part.GetGeode());
    if (!geode || scale == 1) return;
    sglMatrixf matrix;
    // Elements 0, 5 and 10 are the x, y and z places on the diagonal of a 4x4 matrix, which makes
    // this a uniform scaling about the origin.
    matrix[0] = matrix[5] = matrix[10] = float(scale);
    CLitOptimizer::TransformGeode(geode, matrix, true);
    ChangeStored<CLitPropNumerical<float>>(part, u"Actor.ChordalError", [&](auto& error) {
        // The error is a length and grows with the shape; zero and negative values are not scaled.
        if (error.GetValue() > 0) error.SetValue(error.GetValue() * float(scale));
    });
    ChangeStored<CLitPropFrame>(part, u"Actor.InertiaAxes", [&](CLitPropFrame& axes) {
        CLitFrame frame = axes.GetValue();
        // Uniform scaling moves the origin of the axes but does not turn them, so their directions
        // stay.
        frame.SetOrigin(frame.GetOrigin() * float(scale));
        axes.SetValue(frame);
    });
}

} // namespace

bool CLitVornicAPI::Remove(const QString& selection) {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    if (!m_pVornic || named->IsEmpty()) return false;
    const auto command = LitMake<CLitCmdComposite>();
    // Members of the selection that are not assembly nodes are passed over.
    LitAddRemoval(*command, *m_pVornic, MembersOf<CLitAssyNode>(*named));
    // If no removal came about, no empty step is pushed; the result is still true, because the
    // selection did name something.
    if (!command->GetCommands().empty()) PushChange(*m_pVornic, command);
    return true;
}

bool CLitVornicAPI::RemoveProductNodes(const QString& selection) { return Remove(selection); }

// Gives the new group as selection text, or an empty string when there is no fitting parent or the
// command refuses the group.
QString CLitVornicAPI::CreateAssyGroup(const QString& selection) {
    CLitAssyGroup* const parent = FindParentOfNew(*this, selection);
    if (!parent) return {};
    const auto group = LitMake<CLitKAssyGroup>(m_pVornic);
    const auto command = LitMake<CLitCmdChangeActors>(m_pVornic);
    if (command->AddActor(group.get(), parent) != CLitCmdChangeActors::LIT_DONE) return {};
    PushChange(*m_pVornic, command);
    group->CaptureNeutralSet();
    return SelectionText(*MakeSelection(std::vector{group.get()}));
}

QString CLitVornicAPI::CreateDummyObject(const QString& selection) {
    // Counts for the whole process, not per document: the first dummy is "_Dummy 0". A number is
    // used up even if AddActor then refuses the dummy.
    static int s_nNext = 0;
    CLitAssyGroup* const parent = FindParentOfNew(*this, selection);
    if (!parent) return {};
    const auto dummy = LitMake<CLitDummy>(m_pVornic);
    dummy->SetDisplayName(QStringLiteral("_Dummy %1").arg(s_nNext++));
    dummy->CaptureNeutralSet();
    const auto command = LitMake<CLitCmdChangeActors>(m_pVornic);
    if (command->AddActor(dummy.get(), parent) != CLitCmdChangeActors::LIT_DONE) return {};
    PushChange(*m_pVornic, command);
    return ActorText(dummy.get());
}

bool CLitVornicAPI::ChangeParent(const QString& selection, const QString& newParent) {
    const LitRef<CLitSelection> moved = SelectionFromText(selection, true);
    // The parent is taken straight from the text, without the ROOT case and the CanHoldParts test
    // of FindParentOfNew.
    CLitAssyGroup* const parent =
        GetFirst<CLitAssyGroup>(SelectionFromText(newParent, true)->GetList());
    if (!m_pVornic || !parent || moved->IsEmpty()) return false;
    // It stays in its part.
    for (CLitModifiable* const object : moved->GetList())
        if (CLitActor* const solid = FindSolidOf(object)) moved->Remove(solid);
    PublishMoves(*m_pVornic);
    const auto command = LitMake<CLitKCmdChangeAssy>(m_pVornic);
    command->MoveActors(*moved, parent);
    PushChange(*m_pVornic, command);
    return true;
}

bool CLitVornicAPI::ReplaceGeometry(const QString& name, const QString& sourceNetGuid,
                                    const QString& destination) {
    const QString path = FetchFile(name);
    auto* const replaced = GetFirst<CLitActorMesh>(SelectionFromText(destination, true)->GetList());
    // The shape of a primitive follows from its dimensions.
    if (!m_pVornic || !replaced || dynamic_cast<CLitActorPrim*>(replaced) ||
        !QFileInfo(path).isFile())
        return false;
    // Declared before source, so it is destroyed after it and the mesh never outlives its document
    // here.
    const auto other = LitMake<CLitVornic>();
    const LitRef<CLitActorMesh> source =
        LoadMesh(*other, path, sourceNetGuid, m_pVornic->GetIOManager()->GetKnownPasswords());
    // Pictures and scale are settled on the source mesh before the swap, so the replaced part
    // receives geometry that already fits this document.
    if (source) TakePictures(*m_pVornic, *other->GetIOManager(), *source);
    // With a source unit of 1 and a target unit of 1000 the scale is 0.001, and a length of 500
    // becomes 0.5.
    if (source)
        ScaleGeometry(*source, LitGetLengthUnit(*source) / LitGetLengthUnit(*replaced),
                      {*other->GetUnitManager(), *m_pVornic->GetUnitManager()});
    // If no source was found, both steps above were skipped and the result of the swap decides.
    if (!CLitSceneManager::SwapMeshGeometry(replaced, source.get())) return false;
    m_pVornic->GetIOManager()->GetFileOrigins().AddOpened(path);
    // No command was pushed for the swap, so the change is reported here.
    OnDocumentChanged();
    // The part's outline went with its former shape, and the worker that makes outlines has
    // stopped.
    if (m_pVornic->GetCurrentViewport()) m_pVornic->GetViewportManager()->RefreshOutlines();
    RefreshPropertyViews(*m_pVornic);
    return true;
}

bool CLitVornicAPI::AddProductIn(const QString& name, const QString& netGuid) {
    return AddProductIn2(name, netGuid, QString());
}

bool CLitVornicAPI::AddProductIn2(const QString& name, const QString& parentNetGuid,
                                  const QString& instanceGuid) {
    const QString path = FetchFile(name);
    if (!m_pVornic || !QFileInfo(path).isFile()) return false;
    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    // The parent is given as a path in the tree, not as selection text like in the methods above.
    CLitAssyNode* const node =
        parentNetGuid == ROOT ? scene.GetAssyRoot() : scene.FindNodeByPath(parentNetGuid);
    // Null for a missing node as well as for one that is not a group; both end in false on the
    // next line.
    CLitAssyGroup* const parent = node ? node->AsGroup() : nullptr;
    if (!parent || !scene.InsertProduct(path, parent, instanceGuid, true)) return false;
    // Recorded after the insertion has succeeded, so a failed attempt leaves no trace among the
    // file origins.
    m_pVornic->GetIOManager()->GetFileOrigins().AddOpened(path);
    return true;
}
