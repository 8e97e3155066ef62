/*
 * Keeps a record for each host window, with its player, place and callbacks, and carries out the
 * host's requests on it. Find turns a window number into the record, and several numbers may share
 * one. The record outlives its players: it refers to the frame by a QPointer, which becomes null
 * when the frame is destroyed, and a frame that is being retired is taken out first. Nothing here
 * locks, so calls must come on the players' thread.
 */
#include "Products/trellaneControl/LitCtrlInterface.h"

#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "platform/Embedding.h"
#include "platform/Xml.h"
#include "Products/trellaneControl/LitCtrlFrame.h"

#include <algorithm>
#include <utility>

namespace {

// Stands in when the given rectangle is empty, that is, when its width or height isn't positive.
constexpr QRect DEFAULT_PLACE(0, 0, 800, 600);

/// The text is a selection already, or the name or identity of one object; empty for none.
platform::XmlDocument DescribeSelection(const QString& text, bool isGUID) {
    platform::XmlDocument document;
    if (text.startsWith(u"<CLitSelection Name=")) {
        document.parse(text);
        return document;
    }
    const platform::XmlElement selection = document.root().appendElement("CLitSelection");
    selection.setAttribute("Name", "");
    // A selection without content, which deselects everything when it is applied.
    if (text.isEmpty()) return document;
    // With identities, "A1" becomes the element's text "A1#"; with names, "Bolt" becomes a child
    // element whose Name is "Bolt".
    if (isGUID)
        selection.setText(text + u'#');
    else
        selection.appendElement("CLitModifiable").setAttribute("Name", text);
    return document;
}

} // namespace

// The host windows

CLitCtrlInstance* CLitCtrlInterface::Find(Host host) {
    const auto known = m_instances.find(host);
    if (known != m_instances.end()) return known->second.get();
    // Finds only widgets of this process, so it is null for a foreign window. Without the check
    // for null below, such a window would match any record whose m_window is null, and get another
    // host's player.
    const QWidget* const window = QWidget::find(WId(host));
    const auto same = std::ranges::find_if(m_instances, [window](const auto& entry) {
        return window && entry.second->m_window == window;
    });
    if (same == m_instances.end()) return nullptr;
    // The new number is added beside the old one. A window first named as 17 and shown again as 23
    // has two entries that share one record, so its callbacks and player are found by both.
    return m_instances.emplace(host, same->second).first->second.get();
}

CLitCtrlInstance& CLitCtrlInterface::FindOrAdd(Host host) {
    if (CLitCtrlInstance* const instance = Find(host)) return *instance;
    const auto instance = std::make_shared<CLitCtrlInstance>();
    instance->m_window = QWidget::find(WId(host));
    return *m_instances.emplace(host, instance).first->second;
}

CLitCtrlInterface::Host CLitCtrlInterface::GetPresentNumber(Host host) {
    const CLitCtrlInstance* const instance = Find(host);
    // For a window of another toolkit, or one not yet named, the given number is the only one
    // known.
    return instance && instance->m_window ? instance->m_window->winId() : host;
}

CLitCtrlFrame* CLitCtrlInterface::FindFrame(Host host) {
    const CLitCtrlInstance* const instance = Find(host);
    return instance ? instance->m_frame.data() : nullptr;
}

// Their players

bool CLitCtrlInterface::CreateInstanceInClient(Host host, const std::optional<QString>& settings) {
    if (FindFrame(host)) return true;
    const std::optional<QSize> size = platform::Embedding::sizeOf(GetPresentNumber(host));
    return size && CreateInstance(host, QRect(QPoint(), *size), settings);
}

bool CLitCtrlInterface::CreateInstance(Host host, const QRect& place,
                                       const std::optional<QString>& settings) {
    if (FindFrame(host)) return true;
    // The registry doesn't own the frame: Place retires it on failure, and later DeleteInstance or
    // DeleteAll ends it.
    auto* const frame = new CLitCtrlFrame(*this, host);
    if (settings) frame->LoadSettings(*settings);
    frame->Create();
    if (!Place(*frame, host, place)) return false;
    // The record may stem from an earlier player, whose choice must not pass to this one; the
    // callbacks stay.
    FindOrAdd(host).m_bUseGUID = false;
    return true;
}

bool CLitCtrlInterface::Place(CLitCtrlFrame& frame, Host host, const QRect& place) {
    // On failure the record keeps its frame and place. On success the place is stored as given, so
    // an empty one yields the default again for a successor.
    if (!frame.Embed(GetPresentNumber(host), place.isEmpty() ? DEFAULT_PLACE : place)) {
        frame.Retire();
        return false;
    }
    CLitCtrlInstance& instance = FindOrAdd(host);
    instance.m_frame = &frame;
    instance.m_place = place;
    return true;
}

void CLitCtrlInterface::OpenInNewInstance(Host host, const QString& path) {
    CLitCtrlFrame* const former = FindFrame(host);
    if (!former) return;
    auto* const frame = new CLitCtrlFrame(*this, host);
    frame->Create();
    // Must come before DeleteInstance, so that the waiting handlers and the bars pass on while the
    // former frame is still there.
    frame->TakeOver(*former);
    frame->OpenDocument(path);
    // Has to precede Place: afterwards it would find and retire the new frame. The record and its
    // m_place remain, so the successor stands where the former one stood.
    DeleteInstance(host);
    Place(*frame, host, FindOrAdd(host).m_place);
}

bool CLitCtrlInterface::DeleteInstance(Host host) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    // Cleared before the user is asked: from now on the former frame's Fire returns false, and the
    // host window is free for another player.
    FindOrAdd(host).m_frame = nullptr;
    frame->RetireWithOffer();
    return true;
}

void CLitCtrlInterface::DeleteInstances() {
    // Numbers that share a record meet a null frame after the first. Each host is a key already,
    // so the lookup inside adds no entry while the map is walked.
    for (const auto& [host, instance] : m_instances)
        if (instance->m_frame) DeleteInstance(host);
}

bool CLitCtrlInterface::MoveInstance(Host host, const QRect& place) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    frame->SetPlace(place);
    FindOrAdd(host).m_place = place;
    return true;
}

bool CLitCtrlInterface::ResizeInstance(Host host, const QSize& size) {
    // Puts the player at the origin of the host window, as CreateInstanceInClient does.
    return MoveInstance(host, QRect(QPoint(), size));
}

bool CLitCtrlInterface::RefreshInstance(Host host, int mode) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    frame->repaint();
    CLitVornic* const core = frame->GetVornic();
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    if (!viewport) return false;
    switch (mode) {
    case 0:
        core->GetViewportManager()->RedrawAll(LIT_REDRAW_FULL);
        break;
    case 1:
        viewport->Redraw(LIT_REDRAW_FULL);
        break;
    case 2:
        viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
        break;
    // Another mode is no error: the repaint above was all, and the answer is true.
    default:
        break;
    }
    return true;
}

bool CLitCtrlInterface::OpenFile(Host host, const QString& path, Done done) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    // Added before the opening starts, so that it is there whenever that ends.
    if (done) frame->AddDoneHandler(std::move(done));
    frame->OpenDocument(CLitPWFrameWnd::FindFile(path));
    return true;
}

bool CLitCtrlInterface::SelectByName(Host host, const QString& text) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame || frame->IsOpening()) return false;
    // Holds the host's number, not the frame, because OpenInNewInstance may replace the frame
    // before this runs. Whether the text is an identity is settled now, so a later SetUseGUID
    // doesn't change it.
    const auto select = [this, host, text, isGUID = GetUseGUID(host)](bool isRead) {
        const CLitCtrlFrame* const present = isRead ? FindFrame(host) : nullptr;
        CLitVornic* const core = present ? present->GetVornic() : nullptr;
        if (!core || !core->GetSelectionManager()) return false;
        const platform::XmlDocument description = DescribeSelection(text, isGUID);
        const auto selection = LitMake<CLitSelection>();
        selection->LoadXml(description.documentElement(), core->GetObjGlobalServer(), true);
        const auto command = LitMake<CLitKCmdChangeSelection>(core->GetSelectionManager());
        command->IgnoreKeys();
        command->SetSelection(*selection);
        core->GetCommandManager()->PushCommand(command);
        return true;
    };
    if (!frame->IsDocumentAwaited()) return select(true);
    // The host means the document that it has named last.
    frame->AddDoneHandler(select);
    // Only says that the selection is pending; the handler's own result reaches nobody.
    return true;
}

bool CLitCtrlInterface::RegisterCallback(Host host, std::int32_t event,
                                         const CLitCtrlInstance::Callback& callback) {
    // Works before there is a player, as it adds the record. A second callback for the same event
    // replaces the first, and a null function silences it.
    FindOrAdd(host).m_callbacks[event] = callback;
    return true;
}

bool CLitCtrlInterface::SetUseGUID(Host host, bool use) {
    CLitCtrlInstance* const instance = Find(host);
    if (instance) instance->m_bUseGUID = use;
    return instance;
}

bool CLitCtrlInterface::GetUseGUID(Host host) {
    const CLitCtrlInstance* const instance = Find(host);
    return instance && instance->m_bUseGUID;
}

CLitCtrlInstance::Callback CLitCtrlInterface::FindCallback(Host host, std::int32_t event) {
    const CLitCtrlInstance* const instance = Find(host);
    if (!instance) return {};
    const auto callback = instance->m_callbacks.find(event);
    return callback == instance->m_callbacks.end() ? CLitCtrlInstance::Callback()
                                                   : callback->second;
}

void CLitCtrlInterface::DeleteAll() {
    // The pointer is cleared before the frame is destroyed, so its destructor can't reach the host
    // through Fire, and a second number for the same record deletes only null.
    for (const auto& [host, instance] : m_instances)
        delete std::exchange(instance->m_frame, nullptr).data();
}

bool CLitCtrlInterface::HasLiveInstance() const {
    return std::ranges::any_of(m_instances,
                               [](const auto& entry) { return bool(entry.second->m_frame); });
}
