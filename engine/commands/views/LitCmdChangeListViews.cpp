/*
 * Changes the document's lists of views with two commands: one adds, removes, replaces and renames
 * views, the other reorders them. The first collects its wishes in lists of added and removed
 * views plus a map of replacements; its Apply notes by itself where removed views stood, so that
 * an undo can put them back. The second sets a whole order and depends on Capture having stored
 * the former one before Apply. In both, Swap exchanges the two sides and the same Apply then works
 * backwards. Both write their views to XML and have the document's object server create them again
 * on reading.
 */
#include "engine/commands/views/LitCmdChangeListViews.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/forms/LitXml.h"

#include <QSet>

#include <algorithm>
#include <limits>

namespace {

// Makes the command from its name, which is also the tag that SaveXml writes.
const LitCommandRegistrar s_list("CLitCmdChangeListViews", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeListViews(core.GetViewportManager()));
});
const LitCommandRegistrar s_order("CLitCmdChangeViewsOrder", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeViewsOrder(core.GetViewportManager()));
});

// The list takes over the order of the vector, as it is emptied first.
void FillList(CLitFList<CLitView>& list, const LitViewList& views) {
    list.Clear();
    for (const LitRef<CLitView>& view : views)
        list.AddUnique(view);
}

void WriteViews(const platform::XmlElement& parent, const LitViewList& views) {
    CLitFList<CLitView> list;
    FillList(list, views);
    list.SaveXml(parent, nullptr);
}

// Gives an empty list without an element, a document or an object server. The server may create
// other objects along with the views, so the result is filtered by type.
LitViewList ReadViews(const platform::XmlElement& element, const CLitViewportManager* manager) {
    LitViewList views;
    const CLitVornic* const core = manager ? manager->GetVornic() : nullptr;
    CLitAObjGlobalServer* const server = core ? core->GetObjGlobalServer() : nullptr;
    if (!element || !server) return views;
    CLitLoadContext context;
    context.m_bCurrentForm = true;
    LitCreatedObjects created;
    for (const platform::XmlElement& child : XmlSelectNodes(element, "CLitView"))
        server->CreateObject(child, created, false, context);
    for (const LitRef<CLitObject>& object : created)
        if (auto* const view = dynamic_cast<CLitView*>(object.get())) views.emplace_back(view);
    return views;
}

/// Names of those that came with the documents of sub-assemblies.
QStringList ListViewsOfInstances(const CLitKObjGlobalServer& server,
                                 const CLitFList<CLitView>& list) {
    QStringList names;
    for (const LitRef<CLitView>& view : list)
        if (server.IsNameOfInstance(view->GetName())) names << view->GetName();
    return names;
}

/// Those of `former` that aren't loaded stay behind what they stood behind.
QStringList AddMissing(QStringList order, const QStringList& former) {
    // When step i is reached, former[i - 1] is certain to be in the order, either from the start
    // or since the step before, so indexOf finds it. With the order C, A and the former A, B, C,
    // only B is missing and goes behind A: C, A, B.
    for (qsizetype i = 0; i < former.size(); ++i)
        if (!order.contains(former[i]))
            order.insert(i == 0 ? 0 : order.indexOf(former[i - 1]) + 1, former[i]);
    return order;
}

} // namespace

// Lists

CLitCmdChangeListViews::CLitCmdChangeListViews(CLitViewportManager* manager)
    : m_pManager(manager) {}

CLitCmdChangeListViews::~CLitCmdChangeListViews() = default;

void CLitCmdChangeListViews::AddView(CLitView* view) {
    if (!view || view->m_bBuiltIn) return;
    m_added.emplace_back(view);
    m_bViewsAdded = true;
}

void CLitCmdChangeListViews::RemoveView(CLitView* view) {
    if (view && !view->m_bBuiltIn) m_removed.emplace_back(view);
}

// Both views also go into the plain lists, so Apply adds and removes them like others and asks the
// map only for the place.
void CLitCmdChangeListViews::Replace(CLitView* former, CLitView* view) {
    if (!former || !view || former->m_bBuiltIn || view->m_bBuiltIn) return;
    m_removed.emplace_back(former);
    m_added.emplace_back(view);
    view->m_awaited = former->m_awaited;
    m_replaced[view] = former;
}

void CLitCmdChangeListViews::ReplaceView(CLitView* former, CLitView* view) {
    Replace(former, view);
    m_bViewsAdded = true;
    if (view) view->m_pictureState = CLitIO::NewIdString(8);
    CLitViewport* const viewport = m_pManager ? m_pManager->GetCurrentViewport() : nullptr;
    // A view that has a picture keeps it. The others share one picture of the current viewport,
    // taken the first time it is needed.
    if (!viewport || !view || view->GetThumbnail()) return;
    if (!m_picture)
        m_picture = m_pManager->GetVornic()->GetViewManager()->CaptureThumbnail(*viewport);
    view->SetThumbnail(m_picture.get(), true);
}

// The view itself isn't touched. A copy with the same identifying name and the new display name
// takes its place, so an undo only has to put the untouched original back.
void CLitCmdChangeListViews::RenameView(CLitView* view, const QString& name) {
    if (!view) return;
    const LitRef<CLitView> renamed = LitClone(*view);
    renamed->SetName(view->GetName());
    renamed->SetDisplayName(name);
    renamed->TakeThumbnail(*view);
    renamed->m_leftChanges = view->m_leftChanges;
    if (m_pManager)
        m_pManager->GetVornic()->GetViewManager()->m_shownForLook.Share(*view, *renamed);
    Replace(view, renamed.get());
}

bool CLitCmdChangeListViews::Apply() {
    using Replacement = decltype(m_replaced)::value_type;
    if (!m_pManager || (m_added.empty() && m_removed.empty())) return false;
    CLitVornic* const core = m_pManager->GetVornic();
    bool layersChanged = false, viewsChanged = false;
    for (std::int32_t type = CLitView::LIT_VIEW; type <= CLitView::LIT_CAD_PMI_VIEW; ++type) {
        CLitFList<CLitView>& list = m_pManager->GetViews(type);
        // Places are worked out in this copy. The list itself stays as it was until FillList, so
        // that membership and old positions can still be looked up in it.
        LitViewList views(list.begin(), list.end());
        bool changed = false;
        QSet<QString> names;
        // Views that are about to go don't block their names. Otherwise a renamed copy, which has
        // the name of its original, would be given a new one.
        for (const LitRef<CLitView>& view : list)
            if (std::ranges::find(m_removed, view) == m_removed.end())
                names.insert(view->GetName());
        LitViewList others;
        for (const LitRef<CLitView>& view : m_added) {
            if (view->GetType() != type || list.Contains(view.get())) continue;
            // While it was away, a file that was merged may have brought one of that name.
            if (names.contains(view->GetName())) view->SetName(CLitIO::NewIdString());
            names.insert(view->GetName());
            const auto former = m_replaced.find(view);
            // A replacement goes in directly before its predecessor, which is erased further down.
            // For A, B, C with D in place of B this gives A, D, B, C and then A, D, C. If the
            // predecessor isn't in this list, the view is treated like any other added one.
            const auto place =
                former == m_replaced.end() ? views.end() : std::ranges::find(views, former->second);
            if (place == views.end())
                others.push_back(view);
            else
                views.insert(place, view);
            changed = true;
            // The view that was current when it was removed becomes current again, unless another
            // one has taken that role meanwhile.
            if (core && view == m_shown && !core->GetCurrentView()) core->SetCurrentView(view);
        }
        for (const LitRef<CLitView>& view : m_removed) {
            const auto place = std::ranges::find(list, view);
            if (place == list.end()) continue;
            LitNoteEdited(core, view->GetName());
            // The index counts in the list before this Apply, with all the views removed together
            // still in it.
            m_places[view] = std::size_t(place - list.begin());
            std::erase(views, view);
            changed = true;
            if (!core || core->GetCurrentView() != view) continue;
            m_shown = view;
            // What takes its place is shown now.
            const auto next = std::ranges::find(m_replaced, view, &Replacement::second);
            // Looks for the pair whose former view is the removed one. Without a replacement there
            // is no current view afterwards.
            core->SetCurrentView(next == m_replaced.end() ? nullptr : next->first);
        }
        // Those that were here before return to where they were.
        const auto getPlace = [this](const LitRef<CLitView>& view) {
            const auto place = m_places.find(view);
            // Views that never stood in the list sort last, and the insertion below limits their
            // place to the end of the list.
            return place == m_places.end() ? std::numeric_limits<std::size_t>::max()
                                           : place->second;
        };
        // Ascending places make the old indices right again. If A and C were taken out of A, B, C,
        // they have the places 0 and 2: A goes in first and gives A, B, then C goes in at 2. The
        // sort is stable, so new views keep the order in which they were added.
        std::ranges::stable_sort(others, std::less(), getPlace);
        for (const LitRef<CLitView>& view : others)
            views.insert(views.begin() + std::ptrdiff_t(std::min(getPlace(view), views.size())),
                         view);
        if (!changed) continue;
        FillList(list, views);
        (type == CLitView::LIT_LAYER ? layersChanged : viewsChanged) = true;
    }
    if (layersChanged)
        m_pManager->Send(&CLitIObsViewportManager::OnConfigurationsChanged, m_pManager,
                         m_pManager->GetViews(CLitView::LIT_LAYER));
    // Changes to layers alone need neither thumbnails nor the messages about views.
    if (layersChanged && !viewsChanged) return true;
    if (m_bMakeThumbnails) m_pManager->MakeViewThumbnails(false, true);
    if (std::ranges::any_of(m_added, [](const LitRef<CLitView>& view) {
            return view->GetType() == CLitView::LIT_VIEW && !view->GetThumbnail();
        })) {
        // They are made when the viewport rests after its next picture.
        m_pManager->m_bThumbnailsValid = false;
        if (core) core->RedrawAll();
    }
    m_pManager->Send(&CLitIObsViewportManager::OnViewsChanged, m_pManager, m_pManager->GetViews(),
                     m_bViewsAdded);
    const auto updated = LitMake<CLitFList<CLitView>>();
    // Observers of updates hear only of views that have taken the place of another, not of all
    // that were added.
    for (const LitRef<CLitView>& view : m_added)
        if (m_replaced.contains(view)) updated->AddUnique(view);
    m_pManager->Send(&CLitIObsViewportManager::OnViewsUpdated, m_pManager, *updated);
    return true;
}

// The map is turned round as well, because it has to be keyed by the views that are now to be
// added. Stored places and m_shown stay, since the way back needs them.
bool CLitCmdChangeListViews::Swap() {
    m_added.swap(m_removed);
    std::map<LitRef<CLitView>, LitRef<CLitView>> inverted;
    for (const auto& [view, former] : m_replaced)
        inverted[former] = view;
    m_replaced.swap(inverted);
    return true;
}

void CLitCmdChangeListViews::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdChangeListViews");
    XmlSetAttribute(element, "Save", QString::number(int(m_bViewsAdded)));
    // Has to be written before the other children, because LoadXml takes the first child for the
    // added views.
    WriteViews(element, m_added);
    const platform::XmlElement removed = XmlAppendElement(element, "LitList");
    for (const LitRef<CLitView>& view : m_removed)
        XmlSetAttribute(XmlAppendElement(removed, "CLitView"), "Ident", view->GetName());
    const platform::XmlElement replaced = XmlAppendElement(element, "ReplaceMap");
    for (const auto& [view, former] : m_replaced)
        for (CLitView* const written : {view.get(), former.get()})
            written->SaveXml(replaced, nullptr);
}

void CLitCmdChangeListViews::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    const platform::XmlElement added = element.firstChild();
    m_bMakeThumbnails = bool(added);
    for (const LitRef<CLitView>& view : ReadViews(added, m_pManager))
        AddView(view.get());
    // After the loop, since AddView sets the flag for each view it takes, and the saved value has
    // to win.
    m_bViewsAdded = XmlGetAttribute(element, "Save") == u"1";
    if (!m_pManager) return;
    for (const platform::XmlElement& removed : XmlSelectNode(element, "LitList")) {
        const QString ident = XmlGetAttribute(removed, "Ident");
        // Removed views are saved by name only and looked up among those present. A name that
        // isn't found is passed over.
        for (const LitRef<CLitView>& view : m_pManager->GetViews())
            if (view->GetName() == ident) {
                RemoveView(view.get());
                break;
            }
    }
}

// Order

CLitCmdChangeViewsOrder::CLitCmdChangeViewsOrder(CLitViewportManager* manager)
    : m_pManager(manager) {
    if (manager) m_order.assign(manager->GetViews().begin(), manager->GetViews().end());
}

CLitCmdChangeViewsOrder::~CLitCmdChangeViewsOrder() = default;

void CLitCmdChangeViewsOrder::SetOrder(const LitViewList& views) { m_order = views; }

void CLitCmdChangeViewsOrder::MoveViewBefore(CLitView* view, const CLitView* other) {
    const LitRef<CLitView> held(view);
    // Does nothing for a view that the order doesn't contain, or that would go before itself.
    if (view == other || std::erase(m_order, held) == 0) return;
    // Creates an empty entry, which the next Apply exchanges for what the view awaits.
    m_awaited[held];
    // A null or unlisted other view isn't found, so the search ends at the end of the list and the
    // view is appended there.
    m_order.insert(std::ranges::find(m_order, other, &LitRef<CLitView>::get), held);
}

bool CLitCmdChangeViewsOrder::Apply() {
    if (!m_pManager) return false;
    // Each Apply exchanges the values: the first leaves the moved views awaiting nothing, and the
    // one after Swap gives them back what they had.
    for (auto& [view, awaited] : m_awaited)
        view->m_awaited.swap(awaited);
    CLitFList<CLitView>& list = m_pManager->GetViews();
    LitViewList views = m_order;
    // Views that a loaded part of the document has brought since stay behind all those that they
    // stand behind now.
    std::size_t place = 0;
    for (const LitRef<CLitView>& view : list) {
        // The place is one behind the furthest known view met so far. With the order B, A and the
        // list A, X, B, the known A moves it to 2, and X goes in there: B, A, X. Views that are in
        // m_before but not in the order are no newcomers and are left out.
        const auto known = std::ranges::find(views, view);
        if (known != views.end())
            place = std::max(place, std::size_t(known - views.begin()) + 1);
        else if (std::ranges::find(m_before, view) == m_before.end())
            views.insert(views.begin() + std::ptrdiff_t(place++), view);
    }
    CLitKObjGlobalServer* const server =
        m_pManager->GetVornic() ? m_pManager->GetVornic()->GetObjGlobalServer() : nullptr;
    // Has to be read before FillList, as it is compared with the order that results.
    const QStringList former = server ? ListViewsOfInstances(*server, list) : QStringList();
    FillList(list, views);
    // An undo sets the remembered order just as Capture found it. Going forward, it is only
    // touched if views of sub-assemblies have changed places among themselves, and names that
    // aren't loaded are kept in it.
    if (m_bSwapped && server)
        server->SetOrderOfViews(m_rememberedBefore);
    else if (server)
        if (const QStringList order = ListViewsOfInstances(*server, list); order != former)
            server->SetOrderOfViews(AddMissing(order, server->GetOrderOfViews()));
    m_pManager->Send(&CLitIObsViewportManager::OnViewsReordered, m_pManager,
                     m_pManager->GetViews());
    return true;
}

bool CLitCmdChangeViewsOrder::Swap() {
    // The flag changes with every Swap, so it is set while the command is undone and cleared again
    // by a redo.
    m_order.swap(m_before);
    m_bSwapped = !m_bSwapped;
    return true;
}

void CLitCmdChangeViewsOrder::Capture() {
    if (!m_pManager) return;
    // Needed before the first Apply: both the undo and the recognition of views that came later
    // rely on this list.
    m_before.assign(m_pManager->GetViews().begin(), m_pManager->GetViews().end());
    const CLitVornic* const core = m_pManager->GetVornic();
    if (core && core->GetObjGlobalServer())
        m_rememberedBefore = core->GetObjGlobalServer()->GetOrderOfViews();
}

void CLitCmdChangeViewsOrder::SaveXml(const platform::XmlElement& parent) const {
    WriteViews(XmlAppendElement(parent, "CLitCmdChangeViewsOrder"), m_order);
}

void CLitCmdChangeViewsOrder::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    // Replaces the order taken from the manager in the constructor.
    m_order = ReadViews(element.firstChild(), m_pManager);
}
