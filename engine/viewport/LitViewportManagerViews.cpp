/*
 * Keeps the lists of views by kind and does the work around them: filtering, naming, saving,
 * importing, thumbnails and finding views by reference. GetViews picks the list that the other
 * methods walk. Changes that the user should be able to undo, such as an import, go through
 * commands. The identifier of a view ties much of this together: it names the thumbnail file,
 * marks filtered views and is what stored links hold, so IdentifyViews has to replace placeholders
 * before these rely on it.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitPublications.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewLinkNames.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManagerData.h"
#include "engine/viewport/LitViewTour.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/LitViewPicture.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/services/LitProgressBar.h"
#include "Fennix/values/LitLink.h"
#include "platform/Input.h"
#include "platform/Texts.h"

#include <QImage>
#include <QScopeGuard>

#include <algorithm>
#include <optional>
#include <set>

static constexpr int TEXT_CREATE_VIEW = 11135;
static constexpr int THUMBNAIL_WIDTH = 128, THUMBNAIL_HEIGHT = 100;

static QString GetThumbnailName(const CLitView& view) {
    // The identifier comes from the document: it names no folder.
    QString name = view.GetName();
    // Each separator becomes an underscore, so the identifier "a/b:c" gives "Viewa_b_c.jpg" and
    // stays within the folder it is joined to.
    for (const QChar separator : {u'/', u'\\', u':'})
        name.replace(separator, u'_');
    return QStringLiteral("View%1.jpg").arg(name);
}

// Any kind without a case of its own gets the general list. The list can be changed even through a
// const manager, because constness does not reach through m_views.
CLitFList<CLitView>& CLitViewportManager::GetViews(std::int32_t kind) const {
    switch (kind) {
    case CLitView::LIT_LAYER:
        return *m_views->m_configurations;
    case CLitView::LIT_CAD_VIEW:
        return *m_views->m_cadViews;
    case CLitView::LIT_CAD_PMI_VIEW:
        return *m_views->m_cadPmiViews;
    default:
        return *m_views->m_views;
    }
}

// Sets which views are on offer; an empty argument lifts the filter. The lists themselves stay
// whole: observers get a reduced list in the order of the general one, and the identifiers of the
// rest are kept for IsFilteredOut.
void CLitViewportManager::FilterViews(const std::vector<CLitView*>& views) {
    m_filteredOut.clear();
    const auto listed = LitMake<CLitFList<CLitView>>();
    for (const LitRef<CLitView>& view : GetViews())
        if (views.empty() || std::ranges::find(views, view.get()) != views.end())
            listed->AddUnique(view);
        else
            m_filteredOut.insert(view->GetName());
    Send(&CLitIObsViewportManager::OnViewsChanged, this, std::cref(*listed), false);
}

bool CLitViewportManager::IsFilteredOut(const CLitView& view) const {
    return m_filteredOut.contains(view.GetName());
}

// Heeds IsListed but not the filter, so the answer stays the same while the user filters.
CLitView* CLitViewportManager::GetFirstUserView() const {
    for (const LitRef<CLitView>& view : GetViews())
        if (view->IsListed()) return view.get();
    return nullptr;
}

// Adds the listed views that pass the filter and skips those already in the list, so it can be
// called on a list that is partly filled.
void CLitViewportManager::CollectUserViews(std::vector<CLitView*>& list) const {
    for (const LitRef<CLitView>& view : GetViews())
        if (view->IsListed() && !IsFilteredOut(*view) &&
            std::ranges::find(list, view.get()) == list.end())
            list.push_back(view.get());
}

CLitView* CLitViewportManager::FindConfigurationByName(const QString& name) const {
    for (const LitRef<CLitView>& view : *m_views->m_configurations)
        if (view->GetDisplayName() == name) return view.get();
    return nullptr;
}

CLitView* CLitViewportManager::GetDefaultConfiguration() const {
    for (const LitRef<CLitView>& view : *m_views->m_configurations)
        if (view->m_bBuiltIn) return view.get();
    return nullptr;
}

static QString GetWord(CLitViewportManager::NameWord word) {
    // Indexed by the value of NameWord, as m_nameNumbers is: a new word needs its entry at the
    // same position.
    constexpr std::array TEXTS{11139, 11125, 11120, 11256};
    return platform::text(TEXTS[std::size_t(word)]);
}

// Remembers the highest number in use after a word, so that MakeName goes on from there. If the
// largest is 3 and a name ends in 12, it becomes 12 and the next name made gets 13. A lower number
// changes nothing.
void CLitViewportManager::NoteName(NameWord word, const QString& name) {
    // The space belongs to the start, so a longer word that merely begins alike does not count.
    const QString start = GetWord(word) + u' ';
    std::int32_t& largest = m_nameNumbers[std::size_t(word)];
    if (!name.startsWith(start)) return;
    // Leaves room for the names to come.
    largest = std::max(largest, std::min(ParseInteger(name.mid(start.size())), 1'000'000'000));
}

QString CLitViewportManager::MakeName(NameWord word) {
    return GetWord(word) + u' ' + QString::number(++m_nameNumbers[std::size_t(word)]);
}

void CLitViewportManager::ReleaseViewsAndPlanes() {
    // The neutral configuration and the filter go too, as both refer to views that are about to
    // leave the lists.
    m_neutralConfiguration = nullptr;
    m_filteredOut.clear();
    // Relies on the kinds lying next to each other between these two. A kind added outside the
    // range would be missed here as well as in SaveViews and ImportViews.
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        GetViews(kind).Clear();
    ReleaseCuttingPlanes();
}

// Null without a document or a current viewport.
LitForwardRef<CLitView> CLitViewportManager::CaptureView() {
    const CLitViewManager* const views = m_pVornic ? m_pVornic->GetViewManager() : nullptr;
    return views && m_pCurrent ? views->CaptureView(*m_pCurrent, QString(), false) : nullptr;
}

void CLitViewportManager::ApplyView(const LitForwardRef<CLitView>& view) {
    if (!m_pCurrent) return;
    // Applied directly and not pushed, so going to the view leaves no step in the history.
    const auto command = LitMake<CLitCmdChangeView>(m_pCurrent);
    command->SetView(view);
    command->SetSmooth(false);
    command->Apply();
}

// What a command takes away comes back to the views when it is undone.
void CLitViewportManager::ForgetInViews(const std::set<CLitKAssyGroup*>& objects) {
    // The document is used unchecked; OnActorsRemoved returns early when there is none.
    CLitCommandManager* const commands = m_pVornic->GetCommandManager();
    if (commands && (commands->IsUndoing() || commands->IsRedoing())) return;
    const auto command = LitMake<CLitCmdChangeActorView>(this);
    command->RemoveObjectsFromViews(objects);
    // Whether any view knew the objects shows only after the command has looked, so it is built
    // first and dropped if there is nothing to do.
    if (command->IsEmpty()) return;
    if (commands && commands->IsExecuting())
        commands->PushCommand(command);
    else
        command->Apply();
}

// Documents

void CLitViewportManager::SaveViews(const platform::XmlElement& document, CLitSaveContext* context,
                                    const std::vector<CLitView*>* views) const {
    // Writes one list as a "Server" element and takes the element out again if no view was written
    // into it.
    const auto save = [&](const auto& list) {
        const platform::XmlElement element = XmlAppendElement(document, "Server");
        XmlSetAttribute(element, "Type", QStringLiteral("CLitList"));
        // One that awaits the views of a linked document takes those behind it along.
        QString former, awaited;
        for (const auto& view : list) {
            const platform::XmlElement own = view->SaveXML(element, context);
            if (!own) continue;
            if (!view->m_pictureState.isEmpty())
                XmlSetAttribute(own, "PictureState", view->m_pictureState);
            // A view joins the chain when it awaits nothing itself or awaits the same as the view
            // that began it. Otherwise it starts anew and its own m_awaited becomes the measure.
            if (!former.isEmpty() && (view->m_awaited.isEmpty() || view->m_awaited == awaited))
                XmlSetAttribute(own, "Follows", former);
            else
                awaited = view->m_awaited;
            // The chain begins with a view whose SaveXML wrote "Follows" itself. If A did so and
            // awaits X, then B, which awaits nothing, follows A, and C behind it follows B.
            if (own.hasAttribute("Follows")) former = view->GetName();
        }
        if (!element.firstChild()) element.remove();
    };
    // A given selection is written as a single list, whatever kinds it holds. Without one, each
    // kind gets an element of its own.
    if (views) return save(*views);
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        save(GetViews(kind));
}

void CLitViewportManager::SaveAnimationView(const CLitViewport& viewport,
                                            const platform::XmlElement& element,
                                            CLitSaveContext* context) const {
    if (&viewport != m_pAnimation) return;
    // A copy, so that setting m_bViews does not reach the caller's context.
    CLitSaveContext own = context ? *context : CLitSaveContext();
    own.m_bViews = true;
    for (const LitRef<CLitView>& view : GetViews()) {
        if (view->GetDisplayName() != u"VRK layer animation") continue;
        // It is nobody's but the viewport's.
        const bool builtIn = std::exchange(view->m_bBuiltIn, false);
        // The built-in flag is off just for this write, as SaveXML can look at it, and is put back
        // straight after.
        view->SaveXML(element, &own);
        view->m_bBuiltIn = builtIn;
    }
}

bool CLitViewportManager::ExportViewPublications(CLitView& view, const QString& path) const {
    if (!m_pVornic) return false;
    // Takes the special actors that the view holds as shown or ghosted; what it hides is not
    // exported.
    std::vector<CLitActor*> actors;
    for (CLitActor* const actor :
         m_pVornic->GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL))
        if (view.StateContains(LIT_MODE_SHOWN, actor) ||
            view.StateContains(LIT_MODE_GHOSTED, actor))
            actors.push_back(actor);
    return LitWritePublications(*m_pVornic, path, actors, {&view});
}

bool CLitViewportManager::ImportPublications(const QString& path) {
    return m_pVornic && LitReadPublications(*m_pVornic, path);
}

// Loads views from a file and hands them over as commands, so that the import can be undone. New
// views of the general list go behind the given one, or to the front without one. Returns true
// also when the file brought nothing new; false means that there was no server or that loading
// failed.
bool CLitViewportManager::ImportViews(const QString& path, const CLitView* after,
                                      bool forceResolution, bool allInstances) {
    CLitAObjGlobalServer* const server = m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
    if (!server) return false;
    // What the file adds is told apart by identity: a view that was in no list before loading is
    // new. The references also keep the former views alive meanwhile.
    std::set<LitRef<CLitView>> before;
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
        before.insert(GetViews(kind).begin(), GetViews(kind).end());
    // A copy that grows into the wanted order while the real list gets back to its former state.
    LitViewList order(GetViews().begin(), GetViews().end());
    CLitLoadContext context;
    if (allInstances) context.m_nMatches |= LIT_MATCH_SUFFIX;
    if (forceResolution) context.m_nMatches |= LIT_MATCH_UNIQUE_SUFFIX;
    std::vector<std::pair<LitForwardRef<CLitView>, LitForwardRef<CLitView>>> changed;
    context.m_pChangedViews = &changed;
    if (server->LoadViews(path, context) < 0) return false;

    // What came is taken out again: the history brings it back.
    const auto added = LitMake<CLitCmdChangeListViews>(this);
    auto place = order.begin();
    // The given view has to be in the general list, since the step goes one past where it was
    // found.
    if (after) place = std::next(std::ranges::find(order, after, &LitRef<CLitView>::get));
    const std::size_t count = order.size();
    bool hasCome = false;
    for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind) {
        CLitFList<CLitView>& list = GetViews(kind);
        // Walks a copy, because views are removed from the list inside the loop.
        for (const LitRef<CLitView>& view : LitViewList(list.begin(), list.end())) {
            if (before.contains(view) || view->m_bBuiltIn) continue;
            hasCome = true;
            added->AddView(view.get());
            // Inserting makes the old iterator invalid, so the place is renewed from the result.
            // With A and B in the list and X and Y coming behind A, the order becomes A, X, Y, B.
            if (kind == CLitView::LIT_VIEW) place = std::next(order.insert(place, view));
            list.Remove(view.get());
        }
    }
    // Nobody knows whose state is the better one: that of the file comes beside the other.
    const auto isTaken = [&](const QString& name) {
        const auto hasName = [&name](const auto& view) { return view->GetDisplayName() == name; };
        return std::ranges::any_of(order, hasName) ||
               std::ranges::any_of(GetViews(CLitView::LIT_LAYER), hasName);
    };
    for (const auto& [former, view] : changed) {
        const QString name = view->GetDisplayName();
        // Counts up from the original name: if "Front" is taken, "Front 2" is tried and then
        // "Front 3", not "Front 2 3". Views placed in the order earlier in this loop count as
        // taken too.
        for (int number = 2; isTaken(view->GetDisplayName()); ++number)
            view->SetDisplayName(name + u' ' + QString::number(number));
        hasCome = true;
        added->AddView(view.get());
        // The view from the file stands right behind the one it differs from. If that one is not
        // in the general list, its counterpart is added without a place in the order.
        const auto known = std::ranges::find(order, former.get(), &LitRef<CLitView>::get);
        if (known != order.end()) order.insert(std::next(known), view.get());
    }
    if (!hasCome) return true;
    m_pVornic->GetCommandManager()->PushCommand(added);
    // An equal count means that nothing entered the general list, as when only configurations
    // came. Its order then needs no command.
    if (order.size() == count) return true;
    const auto sorted = LitMake<CLitCmdChangeViewsOrder>(this);
    sorted->SetOrder(order);
    // Ties the sorting to the command pushed before it, so that both count as one step.
    sorted->SetChained(true);
    m_pVornic->GetCommandManager()->PushCommand(sorted);
    return true;
}

// Pictures

QString CLitViewportManager::GetViewThumbnailPath(const CLitView& view) const {
    // A picture that is not there is an ordinary case, hence the flag to ignore it.
    const CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    return io ? io->FindResourceFile(GetThumbnailName(view), LIT_MISSING_IGNORED) : QString();
}

void CLitViewportManager::IdentifyViews() {
    // "-1" stands for a view without an identifier. Several of these would share the file
    // "View-1.jpg" and could not be told apart in links or references.
    for (const LitRef<CLitView>& view : GetViews())
        if (view->GetName() == u"-1") view->SetName(NewIdString());
}

// Returns the names of the files that were really written. A view without a thumbnail in memory
// gets the picture stored earlier, if there is one.
std::vector<QString> CLitViewportManager::SaveViewThumbnails(const QString& folder) const {
    std::vector<QString> names;
    for (const LitRef<CLitView>& view : GetViews()) {
        const QString name = GetThumbnailName(*view);
        // The document may be saved before anybody has seen its views.
        const LitRef<CLitBufferColor> picture =
            view->GetThumbnail() ? LitRef<CLitBufferColor>(view->GetThumbnail())
                                 : LitReadViewPicture(*view, GetViewThumbnailPath(*view));
        if (picture && LitWriteViewPicture(*view, *picture, folder + u'/' + name))
            names.push_back(name);
    }
    return names;
}

// Uses the thumbnail of the first user view if it already lies in the target folder, so
// SaveViewThumbnails should run first. If the file is missing or unreadable, the image is null and
// the current display is captured instead.
bool CLitViewportManager::SaveDocumentPicture(const QString& path) {
    const CLitView* const first = GetFirstUserView();
    const QImage saved =
        first ? QImage(CLitIO::GetFolder(path) + u'/' + GetThumbnailName(*first)) : QImage();
    if (!saved.isNull()) return CLitBufferColor(saved).SaveImage(path);
    const LitForwardRef<CLitBufferColor> picture =
        CapturePicture(THUMBNAIL_WIDTH, THUMBNAIL_HEIGHT);
    return picture && picture->ScaledToFit({THUMBNAIL_WIDTH, THUMBNAIL_HEIGHT})->SaveImage(path);
}

// Built-in views are left out here as in MakeViewThumbnails, which sets the flag again.
void CLitViewportManager::DropViewThumbnails() {
    for (const LitRef<CLitView>& view : GetViews())
        if (!view->m_bBuiltIn) view->SetThumbnail(nullptr, false);
    m_bThumbnailsValid = false;
}

// Works in two ways. With missingOnly it fills gaps quietly, shows no progress and stops as soon
// as the user acts. Otherwise it goes through all views with a progress bar and stops on Escape.
// Stored pictures are taken first, and the rest are made by showing the views.
void CLitViewportManager::MakeViewThumbnails(bool useCache, bool missingOnly) {
    if (!m_pCurrent || !m_pCurrent->GetWindow() || !m_pVornic) return;
    // Both the caller and the preferences must allow stored pictures; otherwise all are made anew.
    const bool fromFiles = useCache && CLitPreferences::GetInstance().GetCacheViewsImages();
    std::vector<LitRef<CLitView>> missing;
    for (const LitRef<CLitView>& view : GetViews()) {
        if (view->m_bBuiltIn || (missingOnly && view->GetThumbnail())) continue;
        const LitRef<CLitBufferColor> stored =
            fromFiles ? LitReadViewPicture(*view, GetViewThumbnailPath(*view)) : nullptr;
        if (!stored) {
            missing.push_back(view);
            continue;
        }
        view->SetThumbnail(stored, false);
        Send(&CLitIObsViewportManager::OnViewThumbnailChanged, this, std::cref(*view));
    }
    // Set before the pictures are made, so that breaking off below can take it back and the rest
    // is made later.
    m_bThumbnailsValid = true;
    if (missing.empty()) return;

    // The pictures show what is there: nobody has asked for the rest.
    CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    // The guard that follows restores the mode on every way out. It is declared before the tour
    // and so destroyed after it: the tour ends while this mode still holds.
    if (loader) loader->PushMode(1);
    const auto loadAgain = qScopeGuard([loader] {
        if (loader) loader->PopMode();
    });
    // Empty until the first view has to be shown, so breaking off before that leaves the document
    // untouched.
    std::optional<LitViewTour> tour;
    CLitGLProgressBar screen(missingOnly ? nullptr : m_pCurrent);
    const LitRef<CLitProgressBar> bar = missingOnly ? nullptr : m_pVornic->GetProgressBar();
    if (bar) {
        // Nobody may touch the document while it shows its views.
        bar->SetHandlesEvents(false);
        bar->BeginStep(double(missing.size()), platform::text(TEXT_CREATE_VIEW));
    }
    // Runs also when the loop is broken off, so the bar cannot stay open or go on refusing events.
    const auto end = qScopeGuard([&bar] {
        if (!bar) return;
        bar->EndStep();
        bar->SetHandlesEvents(true);
    });
    float done = 0;
    for (const LitRef<CLitView>& view : missing) {
        // What is missing then comes when the user rests again.
        if (missingOnly ? platform::actionWaiting() : platform::escapeWaiting()) {
            m_bThumbnailsValid = false;
            break;
        }
        // Counts the view before it is made: with four views the first draws 0.25 and the last 1.
        screen.Draw(++done / float(missing.size()), view->GetDisplayName());
        if (bar) bar->Advance(1);
        // In a full run one tour serves all views. With missingOnly it ends after each view, so
        // the next one starts a new tour.
        if (!tour) tour.emplace(*m_pVornic);
        tour->Show(view);
        const bool isMade = m_pVornic->GetViewManager()->MakeThumbnail(*m_pCurrent, *view);
        // Nothing that is painted now tells of the view.
        if (missingOnly) tour.reset();
        if (!isMade) continue;
        // A full run marks the picture with a new state, which SaveViews writes as "PictureState".
        // Filling gaps leaves the state as it was.
        if (!missingOnly) view->m_pictureState = NewIdString();
        Send(&CLitIObsViewportManager::OnViewThumbnailChanged, this, std::cref(*view));
        if (!missingOnly) continue;
        // The viewports keep what the user sees.
        PaintOtherWindows();
    }
}

// References

CLitView* CLitViewportManager::FindViewByReference(const QString& reference) const {
    return ResolveViewReference(reference, GetViews());
}

// Finds a view by a reference such as "ref:name:Front", "ref:next" or a bare name. A reference
// without a known key is compared with identifiers and names and, if it is a number, with places.
// Null if nothing fits.
CLitView* CLitViewportManager::ResolveViewReference(const QString& reference,
                                                    const CLitFList<CLitView>& list) const {
    QString key, value = reference;
    if (reference.left(4).toLower() == u"ref:") {
        value = reference.mid(4);
        const qsizetype colon = value.indexOf(u':');
        // "ref:name:Front" gives the key "name:" and the value "Front". Without a second colon the
        // rest is both key and value, so "ref:first" gives a key and "ref:Front" can still be
        // found as a name.
        key = colon < 0 ? value : value.left(colon + 1).toLower();
        if (colon >= 0) value = value.mid(colon + 1);
    }
    const int count = int(list.GetCount());
    const auto isListed = [&](int place) {
        const CLitView& view = *list[std::size_t(place)];
        return view.IsListed() && !IsFilteredOut(view);
    };
    // Searches from the front or the back for the first view that is listed and not filtered out.
    if (key == u"first" || key == u"last") {
        const int step = key == u"first" ? 1 : -1;
        for (int place = step > 0 ? 0 : count - 1; place >= 0 && place < count; place += step)
            if (isListed(place)) return list[std::size_t(place)];
        return nullptr;
    }
    if (key == u"previous" || key == u"next") {
        int place = count - 1;
        // The starting point is the current view, found by its identifier. If it is not in this
        // list there is no neighbour, and the result is null.
        while (place >= 0 && list[std::size_t(place)]->GetName() != m_currentViewName)
            --place;
        if (place < 0) return nullptr;
        for (int gone = 0; gone < count; ++gone) {
            // Going back adds count - 1 instead of taking 1 away, which keeps the remainder from
            // turning negative: from place 0 of 5 it gives 4. After count steps the search is back
            // at the start, so a lone listed view is its own neighbour.
            place = (place + (key == u"next" ? 1 : count - 1)) % count;
            if (isListed(place)) return list[std::size_t(place)];
        }
        return nullptr;
    }

    // True without a key and also for an unknown one; the value is then tried in all four ways.
    const bool any = key != u"guid:" && key != u"netguid:" && key != u"name:" && key != u"index:";
    // Names may begin with digits.
    bool isNumber = false;
    // Succeeds only if the whole text is a number, so "3D" is not taken for place 3.
    const int number = value.toInt(&isNumber);
    // In the order in which they count; of several the last one, where any will do.
    CLitView *byIdent = nullptr, *byNetwork = nullptr, *byName = nullptr, *byPlace = nullptr;
    int place = 0;
    for (const LitRef<CLitView>& view : list) {
        // Places count from 1 and pass over built-in views, but include those that are filtered
        // out.
        if (!view->m_bBuiltIn) ++place;
        const auto* const object = dynamic_cast<const CLitModifiable*>(view.get());
        // With a known key the first match stays; without one, later matches replace it.
        const auto note = [&](CLitView*& candidate, bool matches) {
            if (matches && (any || !candidate)) candidate = view.get();
        };
        if (any || key == u"guid:" || key == u"netguid:") note(byIdent, view->GetName() == value);
        if (any || key == u"netguid:") note(byNetwork, object && object->GetIdent() == value);
        if (any || key == u"name:") note(byName, view->GetDisplayName() == value);
        if (any || key == u"index:")
            note(byPlace, isNumber && place == number && !view->m_bBuiltIn);
    }
    // This key prefers the network identifier, although the view's own one comes first in the
    // general order below and serves as the fallback.
    if (key == u"netguid:" && byNetwork) return byNetwork;
    for (CLitView* const view : {byIdent, byNetwork, byName, byPlace})
        if (view) return view;
    // "ref:" may be left out, unless a view is called so. What else stands before a colon is part
    // of a name, as in "Section A-A 1:2".
    static constexpr QStringView KEYS[] = {u"guid:", u"netguid:", u"name:",    u"index:",
                                           u"first", u"last",     u"previous", u"next"};
    // "name:Front" is first sought as a whole and then tried again as "ref:name:Front". The second
    // round starts with "ref:", which is not among the keys, so there is no third.
    const qsizetype colon = reference.indexOf(u':');
    const QString start = colon < 0 ? reference : reference.left(colon + 1).toLower();
    return std::ranges::find(KEYS, start) == std::end(KEYS)
               ? nullptr
               : ResolveViewReference(QStringLiteral("ref:") + reference, list);
}

// Turns the shown name in a link to a view into the view's identifier, which stays the same when
// the view is renamed. Other links, and names that fit no view, come back unchanged.
CLitLink CLitViewportManager::LinkToViewIdent(const CLitLink& link) const {
    CLitLink stored = link;
    const QString name = LitGetLinkedView(link.m_strValue);
    if (name.isNull()) return stored;
    for (const auto& [view, shown] : LitListViewLinkNames(*this))
        if (shown == name) stored.m_strValue = QStringLiteral("view://") + view->GetName();
    return stored;
}

// The way back, for showing a stored link: the identifier gives way to the present link name. An
// identifier that no view has is left in the link.
CLitLink CLitViewportManager::LinkToViewName(const CLitLink& link) const {
    CLitLink shown = link;
    const QString ident = LitGetLinkedView(link.m_strValue);
    if (ident.isNull()) return shown;
    for (const auto& [view, name] : LitListViewLinkNames(*this))
        if (view->GetName() == ident) shown.m_strValue = QStringLiteral("view://") + name;
    return shown;
}
