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

constexpr QRect DEFAULT_PLACE(0, 0, 800, 600);

/// The text is a selection already, or the name or identity of one object.
platform::XmlDocument DescribeSelection(const QString& text, bool isGUID) {
    platform::XmlDocument document;
    if (text.startsWith(u"<CLitSelection Name=")) {
        document.parse(text);
        return document;
    }
    const platform::XmlElement selection = document.root().appendElement("CLitSelection");
    selection.setAttribute("Name", "");
    if (isGUID)
        selection.setText(text + u'#');
    else
        selection.appendElement("CLitModifiable").setAttribute("Name", text);
    return document;
}

} // namespace

bool CLitCtrlInterface::CreateInstanceInClient(Host host, const std::optional<QString>& settings) {
    if (FindFrame(host)) return true;
    const std::optional<QSize> size = platform::Embedding::sizeOf(host);
    return size && CreateInstance(host, QRect(QPoint(), *size), settings);
}

bool CLitCtrlInterface::CreateInstance(Host host, const QRect& place,
                                       const std::optional<QString>& settings) {
    if (FindFrame(host)) return true;
    auto* const frame = new CLitCtrlFrame(*this, host);
    if (settings) frame->LoadSettings(*settings);
    frame->Create();
    if (!frame->Embed(host, place.isEmpty() ? DEFAULT_PLACE : place)) {
        frame->Retire();
        return false;
    }
    CLitCtrlInstance& instance = m_instances[host];
    instance.m_frame = frame;
    instance.m_settings = settings;
    instance.m_place = place;
    instance.m_bUseGUID = false;
    return true;
}

bool CLitCtrlInterface::RenewInstance(Host host) {
    const CLitCtrlInstance former = m_instances[host];
    DeleteInstance(host);
    if (!CreateInstance(host, former.m_place, former.m_settings)) return false;
    m_instances[host].m_bUseGUID = former.m_bUseGUID;
    return true;
}

bool CLitCtrlInterface::DeleteInstance(Host host) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    for (auto& [number, instance] : m_instances)
        if (instance.m_frame == frame) instance.m_frame = nullptr;
    frame->RetireWithOffer();
    return true;
}

void CLitCtrlInterface::DeleteInstances() {
    for (const auto& [host, instance] : m_instances)
        if (instance.m_frame) DeleteInstance(host);
}

bool CLitCtrlInterface::MoveInstance(Host host, const QRect& place) {
    CLitCtrlFrame* const frame = FindFrame(host);
    if (!frame) return false;
    frame->SetPlace(place);
    m_instances[host].m_place = place;
    return true;
}

bool CLitCtrlInterface::ResizeInstance(Host host, const QSize& size) {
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
    default:
        break;
    }
    return true;
}

bool CLitCtrlInterface::OpenFile(Host host, const QString& path, Done done) {
    CLitCtrlFrame* frame = FindFrame(host);
    if (!frame) return false;
    const QString file = CLitPWEmbedFrameWnd::FindFile(path);
    if (frame->WouldLoseWork(file)) {
        if (!RenewInstance(host)) return false;
        frame = FindFrame(host);
    }
    if (done) frame->AddDoneHandler(std::move(done));
    frame->OpenDocument(file);
    return true;
}

bool CLitCtrlInterface::SelectByName(Host host, const QString& text) {
    CLitCtrlFrame* const frame = FindFrame(host);
    CLitVornic* const core = frame && !frame->IsOpening() ? frame->GetVornic() : nullptr;
    if (!core || !core->GetSelectionManager()) return false;
    const platform::XmlDocument description = DescribeSelection(text, GetUseGUID(host));
    const auto selection = LitMake<CLitSelection>();
    selection->LoadXml(description.documentElement(), core->GetObjGlobalServer(), true);
    const auto command = LitMake<CLitKCmdChangeSelection>(core->GetSelectionManager());
    command->SetSelection(*selection);
    core->GetCommandManager()->PushCommand(command);
    return true;
}

bool CLitCtrlInterface::RegisterCallback(Host host, std::int32_t event,
                                         const CLitCtrlInstance::Callback& callback) {
    m_instances[host].m_callbacks[event] = callback;
    return true;
}

bool CLitCtrlInterface::SetUseGUID(Host host, bool use) {
    const auto place = m_instances.find(host);
    if (place == m_instances.end()) return false;
    place->second.m_bUseGUID = use;
    return true;
}

bool CLitCtrlInterface::GetUseGUID(Host host) const {
    const auto place = m_instances.find(host);
    return place != m_instances.end() && place->second.m_bUseGUID;
}

CLitCtrlFrame* CLitCtrlInterface::FindFrame(Host host) const {
    const auto place = m_instances.find(host);
    if (place != m_instances.end() && place->second.m_frame) return place->second.m_frame;
    // A host of the same toolkit: what it has closed gets another number when it is asked for it.
    const QWidget* const widget = QWidget::find(WId(host));
    const auto moved = std::ranges::find_if(m_instances, [widget](const auto& entry) {
        return widget && entry.second.m_frame && entry.second.m_frame->parentWidget() == widget;
    });
    return moved == m_instances.end() ? nullptr : moved->second.m_frame.data();
}

CLitCtrlInstance::Callback CLitCtrlInterface::FindCallback(Host host, std::int32_t event) const {
    const auto place = m_instances.find(host);
    if (place == m_instances.end()) return {};
    const auto callback = place->second.m_callbacks.find(event);
    return callback == place->second.m_callbacks.end() ? CLitCtrlInstance::Callback()
                                                       : callback->second;
}

void CLitCtrlInterface::DeleteAll() {
    for (auto& [host, instance] : m_instances)
        delete std::exchange(instance.m_frame, nullptr).data();
}

bool CLitCtrlInterface::HasLiveInstance() const {
    return std::ranges::any_of(m_instances,
                               [](const auto& entry) { return bool(entry.second.m_frame); });
}
