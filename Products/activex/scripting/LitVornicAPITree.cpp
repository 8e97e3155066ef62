/*
 * Lets scripts walk the assembly tree and list actors by visibility, class or kind. Members that
 * take a selection turn its text into objects, pick those of the class they need and tell the
 * result as selection text, a class name or a yes or no. Those that list the scene ask its
 * managers directly and give an empty text without a document. None of them pushes a command.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

#include <algorithm>

static const platform::MemberRegistrar<CLitVornicAPI> s_treeMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(158, "GetAllActors", &Api::GetAllActors, "Visibility");
    table.method(160, "GetAllTexts", &Api::GetAllTexts);
    table.method(161, "GetAllCollaborations", &Api::GetAllCollaborations);
    table.method(183, "GetAssyRoot", &Api::GetAssyRoot);
    table.method(184, "GetAssyChild", &Api::GetAssyChild, "strSelection");
    table.method(185, "GetAssyParents", &Api::GetAssyParents, "strSelection");
    table.method(186, "IsPureAssy", &Api::IsPureAssy, "strSelection");
    table.method(187, "HasChilds", &Api::HasChilds, "strSelection");
    table.method(223, "GetAllActorsByType", &Api::GetAllActorsByType, "strClassName");
    table.method(243, "IsCollaboration", &Api::IsCollaboration, "Selection");
    table.method(247, "GetChildren", &Api::GetChildren, "Selection", "mask");
    table.method(274, "GetActorsClassName", &Api::GetActorsClassName, "strSelection");
});

namespace {

/// CrObjectType
enum ChildKind : std::int32_t { ASSEMBLIES = 1, CAD_VIEWS = 2, CAD_CAPTURES = 4 };

// Holds plain pointers in the order of the group, which stay good only as long as the tree keeps
// these nodes.
std::vector<CLitAssyNode*> ListChildren(CLitAssyGroup& group) {
    std::vector<CLitAssyNode*> children;
    for (CLitAssyNode& child : group.GetChildren())
        children.push_back(&child);
    return children;
}

/// Of the last named object; null when nothing was named.
LitRef<CLitSelection> SelectLastsChildren(const CLitSelection& selection) {
    // Null and empty differ: null means that nothing was named, while an object without children,
    // or one that is no group, gives an empty selection.
    const CLitSelection::ObjectList objects = selection.GetList();
    if (objects.empty()) return nullptr;
    auto* const group = dynamic_cast<CLitAssyGroup*>(objects.back());
    return MakeSelection(group ? ListChildren(*group) : std::vector<CLitAssyNode*>());
}

/// Whether an identifier that fits several objects names them all. Pages whose identifiers are
/// unique as they stand ask for the exact one, which is found faster.
bool AreSimilarNamesWanted() { return qgetenv("QM_KVNC_GETASSYCHILD_USING_NETGUID_ONLY") != "1"; }

void AppendShownObjects(CLitKAssyGroup& group, CLitView::Type kind, CLitSelection& result) {
    // Adds nothing for a group that is no view or is a view of another type, so callers can pass
    // in any group.
    auto* const view = dynamic_cast<CLitView*>(&group);
    if (!view || view->GetType() != kind) return;
    for (const auto& object : view->GetActorState(LIT_MODE_SHOWN, true).m_objects.GetAll())
        result.Add(object.get());
}

} // namespace

QString CLitVornicAPI::GetAssyRoot() const {
    // The root itself isn't told, only what stands directly below it.
    CLitKAssyRoot* const root = m_pVornic ? m_pVornic->GetSceneManager()->GetAssyRoot() : nullptr;
    return root ? SelectionText(*MakeSelection(ListChildren(*root))) : QString();
}

QString CLitVornicAPI::GetAssyChild(const QString& selection) const {
    // The variable is read anew on each call. Any value other than exactly 1, or none at all, lets
    // similar names count. If several objects are named then, the last one's children are told.
    const LitRef<CLitSelection> children =
        SelectLastsChildren(*SelectionFromText(selection, AreSimilarNamesWanted()));
    return children ? SelectionText(*children) : QString();
}

// Finds the children just as GetAssyChild does, so the two agree on the same text. Nothing named
// and no children both give false.
bool CLitVornicAPI::HasChilds(const QString& selection) const {
    const LitRef<CLitSelection> children =
        SelectLastsChildren(*SelectionFromText(selection, AreSimilarNamesWanted()));
    return children && !children->IsEmpty();
}

QString CLitVornicAPI::GetAssyParents(const QString& selection) const {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    if (named->IsEmpty()) return {};
    const auto parents = LitMake<CLitSelection>(true);
    // Objects that are no group, and groups without a parent such as a root, add nothing.
    for (const CLitAssyGroup* const group : MembersOf<CLitAssyGroup>(*named))
        if (group->GetParent()) parents->Add(group->GetParent());
    return SelectionText(*parents);
}

bool CLitVornicAPI::IsPureAssy(const QString& selection) const {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    // Looks only at the named objects themselves, not at what lies below them. Without the first
    // check, a text that names nothing would count as pure.
    return !named->IsEmpty() && MembersOf<CLitActor>(*named).empty();
}

QString CLitVornicAPI::GetChildren(const QString& selection, std::int32_t mask) const {
    if (mask == 0) return {};
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    if (named->IsEmpty()) return {};
    const auto groups = MembersOf<CLitKAssyGroup>(*named);
    const LitRef<CLitSelection> result =
        MakeSelection(mask & ASSEMBLIES ? groups : std::vector<CLitKAssyGroup*>());
    // The kinds are bits that can be combined. A mask of 6 is 2 and 4, so the groups are gone
    // through twice: first for what CAD views show, then for what captures show. A mask of 2
    // leaves the second round without effect.
    for (const auto& [kind, type] : {std::pair(CAD_VIEWS, CLitView::LIT_CAD_VIEW),
                                     std::pair(CAD_CAPTURES, CLitView::LIT_CAD_PMI_VIEW)})
        for (CLitKAssyGroup* const group : groups)
            if (mask & kind) AppendShownObjects(*group, type, *result);
    return SelectionText(*result);
}

QString CLitVornicAPI::GetAllActors(std::int16_t visibility) const {
    if (!m_pVornic) return {};
    LitActorList actors;
    // Zero asks for all actors, and any other number for the mode one below it, so 1 means mode 0.
    // A negative number, or one past the ghosted mode, leaves the list empty instead of reaching
    // the viewport manager.
    if (visibility == 0)
        m_pVornic->GetSceneManager()->GetAllActors(actors);
    else if (visibility > 0 && visibility - 1 <= LIT_MODE_GHOSTED)
        actors = m_pVornic->GetViewportManager()->GetVisibilitySet(visibility - 1);
    return SelectionText(*MakeSelection(actors));
}

QString CLitVornicAPI::GetAllActorsByType(const QString& className) const {
    if (!m_pVornic) return {};
    LitActorList actors;
    m_pVornic->GetSceneManager()->GetActorsByClassName(className, actors);
    return SelectionText(*MakeSelection(actors));
}

QString CLitVornicAPI::GetActorsClassName(const QString& selection) const {
    // Where several are named, only the first group counts. An empty text means that there was
    // none.
    const auto* const group = FirstMemberOf<CLitAssyGroup>(*SelectionFromText(selection, true));
    return group ? group->GetClassName() : QString();
}

bool CLitVornicAPI::IsCollaboration(const QString& selection) const {
    const LitRef<CLitSelection> named = SelectionFromText(selection, true);
    // A single ordinary group among the named ones makes this false. The check for an empty
    // selection is needed because all_of is true for an empty list.
    return !named->IsEmpty() &&
           std::ranges::all_of(MembersOf<CLitAssyGroup>(*named), &CLitAssyGroup::IsSpecialActor);
}

// A document without texts still gives the text of an empty selection; only a missing document
// gives an empty string. GetAllCollaborations does the same.
QString CLitVornicAPI::GetAllTexts() const {
    if (!m_pVornic) return {};
    LitActorList actors;
    m_pVornic->GetSceneManager()->GetTextActors(actors);
    return SelectionText(*MakeSelection(actors));
}

QString CLitVornicAPI::GetAllCollaborations() const {
    if (!m_pVornic) return {};
    LitActorList actors;
    m_pVornic->GetSceneManager()->GetCollaborationActors(actors);
    return SelectionText(*MakeSelection(actors));
}
