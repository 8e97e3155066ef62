/*
 * Connects a document core with scripts. Events of the core's managers become texts for the host's
 * Notify methods, and texts from scripts become selections, views or property changes that are
 * pushed as commands. ObserveCore registers this object with the managers, and SetVornic and the
 * destructor take it off the old core first. Some handlers depend on each other: between
 * OnUpdateBegin and OnUpdateEnd, m_bLoading silences property events, and OnActorsLeaving stores
 * the text that OnActorsRemoved sends.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitList.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/values/LitLink.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/Input.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"
#include "Products/activex/scripting/LitScriptValues.h"

#include <utility>

namespace {

// Callers name the interface, and the manager's type is deduced. Converting to the dispatcher of
// that interface picks the right base of a manager that may have several. A manager that is null
// is passed over.
template <class Interface, class Manager>
void Observe(Manager* manager, Interface* observer, bool on) {
    if (!manager) return;
    CLitDispatcher<Interface>& dispatcher = *manager;
    if (on)
        dispatcher.AddObserver(observer);
    else
        dispatcher.RemoveObserver(observer);
}

QString LabelOf(const CLitMarker* marker) { return marker ? marker->GetLabel() : QString(); }

} // namespace

CLitVornicAPI::CLitVornicAPI(CLitVornic* core) {
    // Virtual calls in a constructor don't reach derived classes; the qualified name makes that
    // plain.
    CLitVornicAPI::SetVornic(core);
    platform::getHandledAction(); // also of the first click that scripts answer
}

// The managers would otherwise keep a pointer to a destroyed observer. The core, if one is set,
// must still be alive here.
CLitVornicAPI::~CLitVornicAPI() { ObserveCore(false); }

void CLitVornicAPI::SetVornic(CLitVornic* core) {
    if (core != m_pVornic) {
        // This must run while m_pVornic is still the old core, which the base class replaces
        // below. The new core isn't observed until ObserveCore(true) is called, whereas setting
        // the same core again leaves the observation as it is.
        ObserveCore(false);
        m_bLoading = false;
        m_sortedFiles.clear();
    }
    CLitVornicHandler::SetVornic(core);
}

void CLitVornicAPI::ObserveCore(bool on) {
    // The test of the flag keeps a repeated call from registering twice. Without a core the flag
    // stays as it is, so that a later call with a core still registers.
    if (on == m_bObserving || !m_pVornic) return;
    m_bObserving = on;
    Observe<CLitIObsSelection>(m_pVornic->GetSelectionManager(), this, on);
    Observe<CLitIObsLinkManager>(m_pVornic->GetLinkManager(), this, on);
    Observe<CLitIObsProperties>(m_pVornic->GetPropertyManager(), this, on);
    Observe<CLitIObsViewportManager>(m_pVornic->GetViewportManager(), this, on);
    Observe<CLitIObsKeyframer>(m_pVornic->GetKeyframer(), this, on);
    Observe<CLitIObsSceneManager>(m_pVornic->GetSceneManager(), this, on);
}

CLitPWFrameWnd* CLitVornicAPI::GetFrame() const {
    return m_pVornic ? dynamic_cast<CLitPWFrameWnd*>(m_pVornic->GetUIManager()) : nullptr;
}

CLitOGLWnd* CLitVornicAPI::GetViewWindow() const {
    const CLitPWFrameWnd* const frame = GetFrame();
    return frame ? frame->GetView() : nullptr;
}

// Needs a core, which is used without a test. Both the command manager and the host's container
// learn of the change.
void CLitVornicAPI::OnDocumentChanged() {
    m_pVornic->GetCommandManager()->SetModified();
    SetModified(true);
}

// Texts

QString CLitVornicAPI::SelectionText(const CLitSelection& selection) const {
    return selection.ToXmlText(GetUseGUID());
}

QString CLitVornicAPI::ActorText(CLitActor* actor) const {
    return actor ? ActorsText({actor}) : QString();
}

QString CLitVornicAPI::ActorsText(const std::vector<CLitActor*>& actors) const {
    const auto selection = LitMake<CLitSelection>(true);
    *selection += CLitSelection::ObjectList(actors.begin(), actors.end());
    return SelectionText(*selection);
}

QString CLitVornicAPI::ListText(const std::vector<CLitObject*>& objects) const {
    if (!m_pVornic) return {};
    const auto selection = LitMake<CLitSelection>(true);
    // An object goes into the selection itself if it is a view and modifiable. Any other is
    // replaced by a dummy with its name, and with an empty display name if it is neither.
    for (CLitObject* const object : objects) {
        const auto* const view = dynamic_cast<CLitView*>(object);
        auto* const modifiable = dynamic_cast<CLitModifiable*>(object);
        if (view && modifiable)
            selection->Add(modifiable);
        else
            AddStandIn(*selection, *m_pVornic, object->GetName(),
                       view         ? view->GetDisplayName()
                       : modifiable ? modifiable->GetDisplayName()
                                    : QString());
    }
    return SelectionText(*selection);
}

LitRef<CLitSelection> CLitVornicAPI::SelectionFromText(const QString& text, bool allMatches) const {
    const auto selection = LitMake<CLitSelection>(true);
    // The temporary document lives until LoadXml has returned. Without a core the selection stays
    // empty but isn't null, so callers needn't test the pointer.
    if (m_pVornic)
        selection->LoadXml(ReadScriptText(*this, text).documentElement(),
                           m_pVornic->GetObjGlobalServer(), allMatches);
    return selection;
}

QString CLitVornicAPI::PropertyText(CLitModifiable* object) const {
    return object ? WritePropertyText(*object->CreatePropertySet()) : QString();
}

bool CLitVornicAPI::ApplyPropertyText(CLitModifiable* object, const QString& text) {
    if (!m_pVornic || !object) return false;
    const platform::XmlDocument document = ReadScriptText(*this, text);
    const platform::XmlElement element = document.documentElement();
    // A text that can't be read ends here, before a command is made, and so leaves no step to
    // undo. After this point the result is true, even if the text names no property of the object.
    if (!element) return false;
    // The object's full set provides the types for reading. What the text doesn't name is pruned,
    // so that the command holds only what the script wants changed.
    const LitRef<CLitPropertySet> values = object->CreatePropertySet();
    values->ReadXmlAndPrune(element,
                            {.m_pServer = m_pVornic->GetObjGlobalServer(), .m_pOwner = object});
    std::vector<CLitProperty*> named;
    values->GetProperties(named);
    for (CLitProperty* const value : named)
        value->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().SetObjectSet(object, values);
    TakeNamedFiles(command->GetMap());
    PushChange(*m_pVornic, command);
    return true;
}

CLitView* CLitVornicAPI::FindView(const QString& reference) const {
    const CLitViewportManager* const viewports =
        m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    return viewports ? viewports->FindViewByReference(reference) : nullptr;
}

// Events

void CLitVornicAPI::OnSelectionChanged(CLitObject*, CLitSelection* selection) {
    // & binds more tightly than &&, so the bit is tested by itself. The initial mask is 2: 2 & 2
    // lets selections through, while 2 & 1 is 0 and holds back visibility until a script's host
    // sets that bit.
    if (selection && m_nEventsMask & LIT_EVENT_SELECTION && !IsDeaf())
        NotifyChangeSelection(SelectionText(*selection));
}

void CLitVornicAPI::OnHighlightGained(CLitObject*, CLitModifiable* object) {
    auto* const actor = dynamic_cast<CLitActor*>(object);
    // Scripts aren't told of highlights while a query is active, nor of objects that aren't
    // actors. OnHighlightLost tests the same, so an actor highlighted before a query began may
    // lose its highlight without an event.
    if (actor && !m_pVornic->GetQueryManager()->HasActiveQuery())
        NotifyGetHighlight(ActorText(actor));
}

void CLitVornicAPI::OnHighlightLost(CLitObject*, CLitModifiable* object) {
    auto* const actor = dynamic_cast<CLitActor*>(object);
    if (actor && !m_pVornic->GetQueryManager()->HasActiveQuery())
        NotifyLooseHighlight(ActorText(actor));
}

void CLitVornicAPI::OnClick(CLitObject*, CLitModifiable* object) {
    if (auto* const actor = dynamic_cast<CLitActor*>(object)) NotifyClick(ActorText(actor));
}

void CLitVornicAPI::OnDoubleClick(CLitObject*, CLitModifiable* object) {
    if (auto* const actor = dynamic_cast<CLitActor*>(object)) NotifyDblClick(ActorText(actor));
}

void CLitVornicAPI::OnLinkActivated(CLitObject*, const CLitLink& link) {
    // Only automatic links that lead to a document open one here. Scripts hear of the others too,
    // and the flag tells them which kind it was.
    if (link.m_bAutoLink)
        if (const QString path = CLitLinkManager::GetDocument(link); !path.isEmpty())
            OpenDocument(path);
    NotifyLink(link.m_strValue, link.m_bAutoLink);
}

void CLitVornicAPI::OnPropertiesChanged(CLitObject*, CLitPropertyMap* changes) {
    // What is put in order while a document is read was never seen otherwise.
    if (!changes || !(m_nEventsMask & LIT_EVENT_PROPERTIES) || m_bLoading || IsDeaf()) return;
    // Scripts get a map of their own, since the values in the given one are what the objects keep
    // and other observers may read it as well.
    const auto told = LitMake<CLitPropertyMap>();
    for (const auto& [object, values] : changes->GetObjectSets()) {
        // An object without values still gets an empty set, so that the text names it.
        const auto seen = LitMake<CLitPropertySet>();
        if (values) AddSeenValues(*object, *values, *seen);
        told->SetObjectSet(object.get(), seen);
    }
    // Named sets have no object by which values could be converted, so they are passed on as they
    // are.
    for (const auto& [handle, values] : changes->GetNamedSets())
        told->SetNamedObjectSet(handle.get(), values);
    NotifyChangeProperties(told->ToXmlText(GetUseGUID()));
}

void CLitVornicAPI::OnTimeChanged(CLitObject*, float time) { NotifyChangePos(time); }

void CLitVornicAPI::OnPlayTimeChanged(CLitObject*, float time) { NotifyPlayChangePos(time); }

void CLitVornicAPI::OnPlayBegin(CLitObject*, float time) { NotifyPlayBegin(time); }

void CLitVornicAPI::OnPlayEnd(CLitObject*, float time) { NotifyPlayEnd(time); }

void CLitVornicAPI::OnMarkerChanged(CLitObject*, const CLitMarker* marker) {
    NotifyChangeMarker(LabelOf(marker));
}

void CLitVornicAPI::OnPlayMarkerChanged(CLitObject*, const CLitMarker* marker) {
    NotifyPlayChangeMarker(LabelOf(marker));
}

void CLitVornicAPI::OnVisibilityChanged(CLitObject*, const std::vector<CLitActor*>& actors) {
    if (m_nEventsMask & LIT_EVENT_VISIBILITY && !IsDeaf())
        NotifyChangeVisibility(ActorsText(actors));
}

void CLitVornicAPI::OnViewsChanged(CLitObject*, const CLitFList<CLitView>& views, bool) {
    std::vector<QString> names;
    for (const LitRef<CLitView>& view : views)
        names.push_back(view->GetName());
    // A handler may change the list.
    for (const QString& name : names)
        NotifyChangeViews(name);
}

void CLitVornicAPI::OnViewApplied(CLitObject*, const CLitView& view) {
    // With GetUseGUID on, scripts get the identifier, which they can tell apart even if views
    // share a display name. OnConfigurationApplied sends the display name in either case.
    NotifyChangeConfiguration(GetUseGUID() ? view.GetName() : view.GetDisplayName());
}

void CLitVornicAPI::OnConfigurationApplied(CLitObject*, const CLitView& view) {
    NotifyChangeLayer(view.GetDisplayName());
}

void CLitVornicAPI::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    // No bit of the events mask holds this back; IsDeaf alone saves building the text.
    if (!IsDeaf()) NotifyAddActors(ActorsText(actors));
}

void CLitVornicAPI::OnActorsLeaving(CLitObject*, const std::vector<CLitActor*>& actors) {
    // The text is built while the actors still have their place in the tree, which they have lost
    // by the time of OnActorsRemoved.
    if (!IsDeaf()) m_leavingText = ActorsText(actors);
}

void CLitVornicAPI::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                    const std::set<CLitKAssyGroup*>&) {
    // The member is emptied before scripts are told, and also when nobody listens, so a later
    // removal can't send an old text. If none was stored, the text is built from the actors as
    // they are now.
    const QString leaving = std::exchange(m_leavingText, {});
    if (!IsDeaf()) NotifyRemoveActors(leaving.isEmpty() ? ActorsText(actors) : leaving);
}

void CLitVornicAPI::OnUpdateBegin(CLitObject*) {
    // Set before scripts are told, so that property changes made by their handlers count as part
    // of loading and stay silent.
    m_bLoading = true;
    NotifyBeginLoadModel();
}

void CLitVornicAPI::OnUpdateEnd(CLitObject*, const std::vector<CLitActor*>& loaded) {
    // Cleared before scripts are told, and also when nobody listens: changes that a handler makes
    // at the end of loading are reported again.
    m_bLoading = false;
    if (!IsDeaf()) NotifyEndLoadModel(ActorsText(loaded));
}
