/*
 * Turns the XML elements of a product document into its assembly tree and its selection groups; a
 * factory is registered for each kind of element. The root factory puts the content either beneath
 * a given parent group or into a root that the server knows by name. A group that refers to
 * another document gives that file to the scene manager with itself as the parent, so loads can
 * nest. The load context goes through all of this and carries renamed nodes, units and place,
 * which must be set before the children are read. Selections look their members up by name and
 * keep handles for those that are missing.
 */
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/services/LitXmlLog.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <QSet>

using platform::XmlElement;

namespace {

/// While it lives, objects are looked for in a root.
class CurrentRoot {
public:
    // Pushing here and popping in the destructor keeps the server's roots balanced on each return
    // path.
    CurrentRoot(CLitObjGlobalServer& server, CLitAssyRoot* root) : m_server(server) {
        m_server.PushRoot(root);
    }
    // Copying is deleted because a copy would pop a root that it never pushed.
    ~CurrentRoot() { m_server.PopRoot(); }
    CurrentRoot(const CurrentRoot&) = delete;

private:
    CLitObjGlobalServer& m_server;
};

/// A group without a name takes that of the root of the product that it receives.
void NameAfterProduct(CLitAssyGroup& group, const XmlElement& root) {
    // A name that the group already has wins over the product's own.
    if (group.GetDisplayName().isEmpty())
        group.SetDisplayName(root.child("Neutral").child("Actor.Name").attribute("Value"));
}

/// What the document says of its own nodes must not reach those that are there already. They may be
/// named before they are read, so the names are chosen first.
void NameBesideOthers(const CLitVornic& core, const XmlElement& root, const CLitAssyGroup& group,
                      CLitLoadContext& context) {
    // An empty group has no names to collide with, so the context stays as it is.
    if (!group.HasChildren()) return;
    // All documents have one, and share it.
    const CLitViewportManager* const viewports = core.GetViewportManager();
    // Null without a viewport manager; then no node is exempt from renaming.
    const CLitAssyNode* const camera = viewports ? viewports->GetCameraActor() : nullptr;
    QSet<QString> names;
    for (const XmlElement& child : root)
        names.insert(XmlGetAttribute(child, "Ident"));
    // An empty name, as from a child without an Ident, can't be looked up or renamed.
    names.remove(QString());
    for (const QString& name : names) {
        const CLitAssyNode* const other = group.FindChild(name);
        if (!other || other == camera) continue;
        QString chosen;
        // Counting starts after the number of children: in a group of 3, a taken "Bolt" is tried
        // with 4, then 5 and so on. A candidate must be free in the group and also in the
        // document, or it would collide with a node that is still to be read.
        int number = group.GetChildCount();
        do
            chosen = LitAppendNumber(name, ++number);
        while (group.FindChild(chosen) || names.contains(chosen));
        context.m_nodeNames.emplace(name, chosen);
    }
    // "4711.02" isn't in a "4711" that gets another name.
    if (!context.m_nodeNames.empty())
        for (const QString& name : names)
            if (name.contains(u'.')) context.m_nodeNames.emplace(name, name);
    // Set even if no name had to change, as long as the group had children.
    context.m_pNamedGroup = &group;
}

/// The diagonal of the largest part.
double FindLargest(const XmlElement& root) {
    // Stays 0 if no element has a readable box.
    double largest = 0;
    // A stack of its own instead of recursion, so a deep tree doesn't use up the call stack.
    std::vector<XmlElement> elements{root};
    while (!elements.empty()) {
        const XmlElement element = elements.back();
        elements.pop_back();
        for (const XmlElement& child : element)
            if (child.rawName().starts_with("CLit")) elements.push_back(child);
        // A box from (0, 0, 0) to (3, 4, 12) counts as 13. Boxes are taken as written: placements
        // and scales of the groups above aren't applied. An element that lacks either corner is
        // passed over.
        const XmlElement box = element.child("MeshAttributes").child("BBox");
        CLitPropVect min(u"Min"), max(u"Max");
        if (box && min.ReadXml(box, {}) && max.ReadXml(box, {}))
            largest = std::max(largest, double((max.GetValue() - min.GetValue()).length()));
    }
    return largest;
}

/// The group stands for the product, of which there may be a next version, in another unit. It is a
/// part or an assembly, as that is.
void FollowProduct(const CLitVornic& core, const XmlElement& root, CLitLoadContext& context) {
    // Applies only to a group that refers to a product and isn't loaded yet; any other keeps its
    // numbers, and the context keeps its units and place.
    CLitKAssyGroup* const group = context.m_pParentGroup->AsKGroup();
    if (!group || group->GetInstanceOfPath().isEmpty() || group->IsInstanceLoaded()) return;
    const XmlElement type = root.child("Neutral").child("Assy.NodeType");
    if (type) group->StoreNodeType(XmlGetIntAttribute(type, "Value"));
    // The product of both factors is the file's length unit in metres: with a document in
    // millimetres (0.001) and a length factor of 25.4 it is 0.0254.
    const double document = core.GetUnitManager()->GetLengthUnit().GetFactorToSI();
    LitFollowNumbers(*group, document * context.m_quantities.GetLengthFactor(), FindLargest(root));
    context.m_quantities.SetProduct(*group);
    context.m_place = LitGetContentPlace(*group);
}

// The root element makes no node of its own. Its children go into a group or root that exists
// already, and what it says of the whole product is either loaded into the root or read into a
// temporary group.
class CLitAssyRootFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        CLitAObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        if (context.m_pParentGroup) {
            // Comes first because it sets the quantities and the place in the context with which
            // the children are read.
            FollowProduct(*m_pVornic, element, context);
            CLitAssyGroup& group = *context.m_pParentGroup;
            // What joins others in a group isn't all of it.
            const LitRef<CLitKAssyGroup> product =
                group.HasChildren() ? nullptr : ReadWhole(element, context);
            // The group's own properties win, see TakeUserProperties.
            if (product) TakeUserProperties(*product, group);
            if (context.m_bLoadGeometry) NameAfterProduct(group, element);
            // Must run before LoadChildren: afterwards the document's own nodes would be in the
            // group and their names would seem taken.
            NameBesideOthers(*m_pVornic, element, group, context);
            LoadChildren(element, &group, created, attach, context);
            // Waits until the children exist, as they receive the look. Where the group had
            // children before, product is null and nothing is handed down.
            if (product && TakesLook(group)) HandDownLook(*product, group, context);
            return true;
        }
        CLitAssyRoot* const root = server.GetRoot(context.m_rootName);
        if (!root) return false;
        // Stays in force until the function returns, so the children are read with this root as
        // well.
        const CurrentRoot current(server, root);
        NameBesideOthers(*m_pVornic, element, *root, context);
        LitRef<CLitKAssyGroup> joining;
        if (context.m_bAsDocument || context.m_path.isEmpty()) {
            // The returned ids become neutral properties of the root only after LoadValues has
            // run.
            const std::vector<std::int32_t> outside = AddUserProperties(element, *root, context);
            LoadValues(element, *root, context);
            for (const std::int32_t id : outside)
                root->AddNeutralProperty(id);
        } else { // it joins the open document, which leaves the whole product what it is
            // Noted before anything is read, so that HandDownLook can tell the newcomers from the
            // nodes that were there.
            for (const CLitAssyNode& other : root->GetChildren())
                context.m_others.insert(&other);
            joining = ReadWhole(element, context);
        }
        LoadChildren(element, root, created, attach, context);
        // Null when the file was opened as the document, since the root then has the product's
        // values itself.
        if (joining) HandDownLook(*joining, *root, context);
        return true;
    }

private:
    /// What the product says of itself as a whole.
    LitRef<CLitKAssyGroup> ReadWhole(const XmlElement& root, CLitLoadContext& context) const {
        // This group never enters the tree. It only holds the product's values until the caller
        // has used them.
        auto product = LitMake<CLitKAssyGroup>(m_pVornic);
        AddUserProperties(root, *product, context);
        // User properties are added before this, so they are known when the values are read.
        product->LoadNeutral(root, {m_pVornic->GetObjGlobalServer(), product.get(), &context});
        // HandDownLook asks this object for its own colour, so the neutral values just read are
        // applied first.
        LitApplyNeutralValues(*product);
        return product;
    }

    /// Such as its number. The group keeps its own; none of the others becomes one, since the next
    /// version of the product may have others.
    static void TakeUserProperties(const CLitKAssyGroup& product, CLitAssyGroup& group) {
        for (const auto& [id, value] : product.GetMetaProperties())
            if (!group.HasNeutralProperty(id)) group.AddMetaProperty(value);
    }

    /// Products that older documents link go on looking as they do there.
    bool TakesLook(CLitAssyGroup& group) const {
        // The mark is given while the group is the one being inserted. It stays among the neutral
        // values, so a later call finds it when m_pInserted is no longer this group.
        const auto mark = LitMake<CLitPropNumerical<std::uint32_t>>(u"Assy.TakesLook");
        const CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
        if (demand && demand->m_pInserted == &group) {
            mark->SetValue(1);
            group.SetNeutralValue(mark.get());
        }
        // A group that refers to no document takes the look without a mark.
        return group.GetInstanceOfPath().isEmpty() || group.HasNeutralProperty(mark->GetID());
    }

    /// The look of a group around the product would also cover what its parts have been given.
    static void HandDownLook(const CLitKAssyGroup& product, CLitAssyGroup& group,
                             const CLitLoadContext& context) {
        const CLitColor& whole = product.GetOwnColor();
        // Sets the value at rest and then returns the child to it, so that both agree.
        const auto give = [](CLitAssyGroup& child, const auto& value) {
            child.SetNeutralValue(value.get());
            child.ResetToNeutral(value->GetID());
        };
        // Passes over nodes that aren't groups, groups that don't take a look, and those that were
        // there before the load.
        for (CLitAssyNode& node : group.GetChildren()) {
            CLitAssyGroup* const child = node.AsGroup();
            if (!child || !LitTakesLook(*child) || context.m_others.contains(child)) continue;
            // A child that has been given a colour keeps it; opacity is decided separately below.
            if (whole.m_bDefined && child->GetGiven(LitLook::COLOR) == 0) {
                const auto color = LitMake<CLitPropColor>(u"Actor.Color");
                color->SetValue(whole);
                give(*child, color);
            }
            if (whole.m_nAlpha < 255 && child->GetGiven(LitLook::OPACITY) == 0) {
                const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
                // Both opacities are multiplied, and 127 is added to round to the nearest: 100 and
                // 150 give 15127 / 255 = 59, where plain division would give 58. A child at 255
                // simply gets the value of the whole.
                opacity->SetValue(std::uint8_t((child->GetAlpha() * whole.m_nAlpha + 127) / 255));
                give(*child, opacity);
            }
        }
    }
};

const LitFactoryRegistrar<CLitAssyRootFactory> s_root{"CLitAssyRoot"};

class CLitAssyGroupFactory : public CLitKObjFactory {
public:
    LitRef<CLitModifiable> CreateSample() override { return LitMake<CLitKAssyGroup>(m_pVornic); }
    // Create finishes the group, including a document that it stands for, so nothing is left to
    // resolve.
    bool HasSecondPass() const override { return false; }

    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        const auto group = LitMake<CLitKAssyGroup>(m_pVornic);
        // What the product said is loaded before the group's own values, so that LoadObject can
        // replace it with them.
        if (const XmlElement said = element.child("Neutral").child(LIT_OF_PRODUCT)) {
            AddUserProperties(said, *group, context);
            LoadValues(said, *group, context);
            // Without this, the product's values would stay in the group's neutral set as if they
            // were its own.
            group->SetNeutralSet(nullptr);
        }
        group->SetName(XmlGetAttribute(element, "Ident"));
        group->StoreNodeType(XmlGetIntAttribute(element, "NodeType"));
        group->SetUpdateEnabled(context.m_bModifiable);
        // Empty for a group that holds its content itself. Otherwise the instance set here is
        // provisional, without a path; LoadInstance sets it again once the path is resolved.
        QString reference = XmlGetAttribute(element, "IsInstanceOf");
        // Its place is read as that of another product.
        if (!reference.isEmpty()) group->SetInstance(reference, {}, false, false);
        LoadObject(element, *group, created, attach, context);
        CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
        // One that holds a copy may stand for its document again.
        if (demand && context.m_bAsDocument) demand->GetContentNames().OnGroupRead(*group);
        if (reference.isEmpty()) return true;
        LitKeepOwnNumbers(*group, context.m_quantities.GetNumberScale());
        // The file may have moved since the reference was written, so the reference is looked up
        // anew from the document being read.
        reference = LitFindMovedProduct(context.m_path, reference, XmlGetAttribute(element, "Way"));
        // Edits are read before the other document is loaded but applied after it, when the parts
        // they concern are there.
        if (demand) demand->GetEditedProducts().ReadXml(*group, element, context);
        LoadInstance(*group, reference, context);
        if (demand) demand->GetEditedProducts().ApplyTo(*group);
        return true;
    }

private:
    /// The group stands for another document.
    void LoadInstance(CLitKAssyGroup& group, const QString& reference,
                      const CLitLoadContext& context) {
        // Without a manager the reference counts as unresolved.
        const CLitIOManager* const io = m_pVornic->GetIOManager();
        CLitURI resolved;
        bool isInDataPath = false;
        const bool isResolved =
            io && io->ResolvePath(CLitURI(reference), LIT_PATH_PRODUCT, resolved, isInDataPath);
        const QString path = isResolved ? resolved.ToString() : QString();
        const bool isLoop = isResolved && IsInside(group, path, context);
        const CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager();
        // Wanted if the project loads products in any case. Otherwise geometry must be asked for,
        // and a load on demand that is under way must include nested products.
        const bool isWanted =
            m_pVornic->GetProjectOptions().GetLoadProduct() ||
            (context.m_bLoadGeometry && (!demand || !demand->IsLoading() || demand->LoadsNested()));
        // Messages name the open document, or the file being read while there is none.
        const QString document = m_pVornic->GetDocumentPath();
        const QString shown = document.isEmpty() ? context.m_path : document;
        // A loop is reported even if the product isn't wanted; a file that can't be found only if
        // it is.
        if (isLoop) {
            CLitXmlLog::Instance().WriteMessage(
                QStringLiteral("Product loop detected in %1").arg(path));
            LitReportFileError(m_pVornic, LIT_FILE_ENDLESS, {shown, reference});
        } else if (!isResolved && isWanted) {
            LitReportFileError(m_pVornic, LIT_FILE_LACKS_OTHER, {shown, reference});
        }

        // The reference is kept as written even if it led nowhere; the last argument marks that
        // case.
        group.SetInstance(reference, path, isInDataPath, !isResolved || isLoop);
        if (!isResolved || isLoop) return;
        // The group knows its path but stays without content.
        if (!isWanted) {
            group.SetInstanceLoaded(false);
            return;
        }
        LitModelLoad load;
        load.m_model.m_path = path;
        load.m_pParent = &group;
        load.m_bLoadGeometry = context.m_bLoadGeometry;
        // Only the outermost load notes the count, so the limit in IsInside covers everything
        // nested beneath it together.
        if (m_nNested == 0) m_nReadBefore = m_pVornic->GetObjGlobalServer()->GetNumElementsRead();
        // Counts this level while the file is open and restores the number on leaving, even by an
        // exception.
        const QScopedValueRollback nested(m_nNested, m_nNested + 1);
        const CLitIOManager::OtherFilesScope others(m_pVornic->GetIOManager(), path);
        group.SetInstanceLoaded(m_pVornic->GetSceneManager()->OpenFileByType(load) != nullptr);
    }

    /// The document is being read already: it would have no end.
    bool IsInside(CLitAssyGroup& group, const QString& path, const CLitLoadContext& context) {
        // Few documents that name each other many times make more objects than there is memory for.
        constexpr int MAX_NESTED = 32;
        // Counted from the start of the outermost load: if 10,000 elements had been read by then,
        // nested documents are refused from 510,000 on. The outermost itself isn't held to this,
        // as m_nReadBefore may stem from an earlier load.
        constexpr std::uint64_t MAX_ELEMENTS = 500'000;
        const std::uint64_t read = m_pVornic->GetObjGlobalServer()->GetNumElementsRead();
        // Reaching a limit is treated like a loop: the caller reports it and leaves the group
        // without content.
        if (m_nNested >= MAX_NESTED || (m_nNested > 0 && read - m_nReadBefore >= MAX_ELEMENTS))
            return true;
        const QFileInfo file(path);
        // Only groups above count, so the same product may stand several times side by side. Files
        // are compared by location, not as text, so different spellings of one path can match.
        for (const CLitAssyGroup* above = group.GetParent(); above; above = above->GetParent())
            if (const QString other = above->GetAbsoluteInstanceOfPath();
                !other.isEmpty() && file == QFileInfo(other))
                return true;
        // The file being read and the open document need not be the instance of any group above,
        // so they are compared separately.
        return file == QFileInfo(context.m_path) || file == QFileInfo(m_pVornic->GetDocumentPath());
    }

    // Documents in documents that are being read, and the elements read before the outermost.
    int m_nNested = 0;
    std::uint64_t m_nReadBefore = 0;
};

const LitFactoryRegistrar<CLitAssyGroupFactory> s_groups{"CLitAssyGroup"};

// A dummy needs only its name before LoadObject reads the rest.
class CLitDummyFactory : public CLitKObjFactory {
public:
    LitRef<CLitModifiable> CreateSample() override { return LitMake<CLitDummy>(m_pVornic); }

    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        const auto dummy = LitMake<CLitDummy>(m_pVornic);
        dummy->SetName(XmlGetAttribute(element, "Ident"));
        LoadObject(element, *dummy, created, attach, context);
        return true;
    }
};

const LitFactoryRegistrar<CLitDummyFactory> s_dummies{"CLitDummy"};

/// The objects that the text of the element names; those that aren't there join when they come.
void AddMembers(CLitSelection& selection, const XmlElement& element, CLitObjGlobalServer& server,
                const CLitLoadContext& context) {
    // Names are separated by '#', and reading ends at the first empty piece: "a#b##c" gives a and
    // b, and an empty text gives nothing.
    const QString text = XmlGetNodeText(element);
    // Kept for the whole loop, so that a name listed repeatedly can stand for different objects of
    // that name.
    LitNamesakes namesakes;
    for (const QString& ident : text.split(u'#')) {
        if (ident.isEmpty()) break;
        if (CLitModifiable* const object = server.FindNamed(ident, &context))
            selection.Add(namesakes.GetNext(object));
        else
            selection.AddHandle(server.GetNamedHandle(ident, &context));
    }
}

/// Named groups of objects that the user has made.
class CLitSelectionFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool,
                CLitLoadContext& context) override {
        CLitAObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        CLitKSelectionManager* const manager = m_pVornic->GetSelectionManager();
        CLitAssyRoot* root = nullptr;
        // ContainsName also fills in the root, which is needed below.
        if (!context.m_bSelections || !manager || !server.ContainsName(context.m_rootName, &root))
            return false;
        // AddMembers looks names up in this root.
        const CurrentRoot current(server, root);

        const auto selection = LitMake<CLitSelection>();
        const QString ident = XmlGetAttribute(element, "Ident");
        const auto& groups = manager->GetGroups();
        // Only other selection groups make the name taken here, whereas a hot spot asks for any
        // object with its name.
        const bool isTaken = std::ranges::any_of(
            groups, [&ident](const auto& group) { return group->GetIdent() == ident; });
        // Without a prefix the name stays as the file has it, even if a group has it already.
        selection->SetIdent(context.m_identifierPrefix.isEmpty()
                                ? ident
                                : server.ChooseName(ident, isTaken, context));
        selection->SetDisplayName(XmlGetAttribute(element, "Name"));
        selection->SetPersistent(context.m_bPersistentSelections);
        AddMembers(*selection, element, server, context);
        manager->GetGroups().AddUnique(selection);
        created.emplace_back(selection);
        return true;
    }
};

const LitFactoryRegistrar<CLitSelectionFactory> s_selections{"CLitSelection"};

// Works in two passes: Create makes and registers the hot spot under its name, and Resolve adds
// its members and values later.
class CLitSelectionHotSpotFactory : public CLitKObjFactory {
public:
    LitRef<CLitModifiable> CreateSample() override {
        return LitMake<CLitSelectionHotSpot>(m_pVornic);
    }
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool,
                CLitLoadContext& context) override {
        CLitKSelectionManager* const manager = m_pVornic->GetSelectionManager();
        if (!manager) return false;
        CLitAObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_pVornic);
        const QString ident = XmlGetAttribute(element, "Ident");
        // The file's name and the chosen one may differ from here on, so both are kept.
        const QString name = server.ChooseName(ident, server.FindModifiable(ident), context);
        // What the file's views record for it isn't for the one that has had the name before.
        if (context.m_identifierPrefix.isEmpty() && !ident.isEmpty() && name != ident)
            context.m_nodeNames.emplace(ident, name);
        hotSpot->SetIdent(name);
        hotSpot->SetDisplayName(XmlGetAttribute(element, "Name"));
        manager->OnSelectionGroupAdded(hotSpot.get());
        // Handles were made with the name that the file uses, so they are bound by that and not by
        // the chosen one.
        server.BindNamedHandles(hotSpot.get(), ident, context);
        manager->GetGroups().AddUnique(hotSpot);
        created.emplace_back(hotSpot);
        return true;
    }
    bool Resolve(const XmlElement& element, CLitLoadContext& context) override {
        // Null if nothing is found for the element or if it is an object of another kind.
        auto* const hotSpot = dynamic_cast<CLitSelectionHotSpot*>(FindObject(element, context));
        if (!hotSpot) return false;
        AddMembers(*hotSpot, XmlSelectNode(element, "Actors"), *m_pVornic->GetObjGlobalServer(),
                   context);
        LoadValues(element, *hotSpot, context);
        return true;
    }
    // A scenario fills a hot spot that exists already in the same way as the second pass; it makes
    // no new one.
    bool LoadScenario(const XmlElement& element, CLitLoadContext& context) override {
        return Resolve(element, context);
    }
};

const LitFactoryRegistrar<CLitSelectionHotSpotFactory> s_hotSpots{"CLitSelectionHotSpot"};

} // namespace
