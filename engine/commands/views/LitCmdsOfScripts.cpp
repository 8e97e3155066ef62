/*
 * Implements four commands that scripts name in XML: raising another document's window, setting
 * the pane arrangement, showing a message and setting up a navigator. A registrar makes each
 * command with what it needs from the document, LoadXml fills in its values, and Apply carries it
 * out. SaveXml appends an element with the same name that the registrar uses, so the two strings
 * have to change together.
 */
#include "engine/commands/views/LitCmdsOfScripts.h"

#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "platform/Prompts.h"

#include <QWindow>

namespace {

// The registrars are static objects, so the names are registered during static initialisation; the
// lambdas run later, when there is a document to take the manager from.
const LitCommandRegistrar s_documentRegistrar("CLitCmdChangeDocument", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeDocument(core.GetUIManager()));
});
const LitCommandRegistrar s_layoutRegistrar("CLitCmdChangeLayoutDisplay", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeLayoutDisplay(core.GetViewportManager()));
});
const LitCommandRegistrar s_messageRegistrar("CLitCmdDisplayMessage", [](CLitVornic&) {
    return LitRef<CLitCommand>(new CLitCmdDisplayMessage);
});
const LitCommandRegistrar s_cameraRegistrar("CLitCmdChangeCamera", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeCamera(core.GetViewportManager()));
});

/// Of the oldest viewport that shows the document; null when it isn't open.
QWindow* FindDocumentWindow(const QString& fileIdent) {
    // The order of the live viewports doesn't matter: the lowest serial number wins. With matching
    // viewports 7, 3 and 5, the result is the window of 3.
    const CLitViewport* oldest = nullptr;
    for (const CLitViewport* const viewport : CLitDC::GetLiveViewports()) {
        // A viewport without a window can't be raised, so it is left out before its document is
        // looked at.
        const CLitVornic* const core = viewport->GetWindow() ? viewport->GetVornic() : nullptr;
        if (core && core->GetIOManager() && core->GetIOManager()->GetFileIdent() == fileIdent &&
            (!oldest || viewport->GetSerialNumber() < oldest->GetSerialNumber()))
            oldest = viewport;
    }
    return oldest ? oldest->GetWindow() : nullptr;
}

} // namespace

// Document

bool CLitCmdChangeDocument::Apply() {
    if (!m_bHasFrame) return false;
    if (QWindow* window = FindDocumentWindow(m_fileIdent)) {
        // The viewport's window may be embedded in others; the outermost one is what has to be
        // raised and activated.
        while (window->parent())
            window = window->parent();
        window->raise();
        window->requestActivate();
    }
    // An unknown document isn't a failure, so only a missing frame makes the command return false.
    return true;
}

void CLitCmdChangeDocument::SaveXml(const platform::XmlElement& parent) const {
    XmlSetAttribute(XmlAppendElement(parent, "CLitCmdChangeDocument"), "FileIdent", m_fileIdent);
}

void CLitCmdChangeDocument::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    m_fileIdent = XmlGetAttribute(element, "FileIdent");
}

// Layout

CLitCmdChangeLayoutDisplay::CLitCmdChangeLayoutDisplay(CLitViewportManager* manager)
    : m_pManager(manager), m_target(GetPresent()), m_before(m_target) {}

// The constructor calls this while it initialises the two layouts, so m_pManager has to stay
// declared before them. Without a manager the result is layout 0, not shown.
CLitCmdChangeLayoutDisplay::Layout CLitCmdChangeLayoutDisplay::GetPresent() const {
    return m_pManager ? Layout{m_pManager->m_nLayout, m_pManager->m_bLayoutShown} : Layout{};
}

bool CLitCmdChangeLayoutDisplay::Apply() {
    // Without a manager there is nothing to arrange, and that counts as success, unlike the
    // missing frame of CLitCmdChangeDocument.
    if (!m_pManager) return true;
    m_pManager->m_nLayout = m_target.m_nLayout;
    m_pManager->m_bLayoutShown = m_target.m_bShown;
    // The observers are told after both fields are set, so one that reads the manager finds the
    // new arrangement there.
    m_pManager->Send(&CLitIObsViewportManager::OnLayoutDisplayChanged, this, m_target.m_nLayout,
                     m_target.m_bShown);
    return true;
}

bool CLitCmdChangeLayoutDisplay::Swap() {
    // The former arrangement becomes the target, so the same Apply serves undoing and redoing; a
    // second swap brings the first target back.
    std::swap(m_target, m_before);
    return true;
}

void CLitCmdChangeLayoutDisplay::SaveXml(const platform::XmlElement& parent) const {
    XmlSetAttribute(XmlAppendElement(parent, "CLitCmdChangeLayoutDisplay"), "LayoutDisplay",
                    QString::number(m_target.m_nLayout));
}

void CLitCmdChangeLayoutDisplay::LoadXml(const platform::XmlElement& element,
                                         CLitObjGlobalServer*) {
    // Only the number is in the XML. The shown flag stays as the constructor took it from the
    // manager.
    m_target.m_nLayout = XmlGetIntAttribute(element, "LayoutDisplay");
}

// Message

bool CLitCmdDisplayMessage::Apply() {
    platform::tell(m_message, platform::PromptIcon::Information);
    return true;
}

void CLitCmdDisplayMessage::SaveXml(const platform::XmlElement& parent) const {
    XmlSetNodeText(XmlAppendElement(parent, "CLitCmdDisplayMessage"), m_message);
}

void CLitCmdDisplayMessage::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    m_message = XmlGetNodeText(element);
}

// Camera

CLitCmdChangeCamera::CLitCmdChangeCamera(CLitViewportManager* manager)
    : CLitCmdChangePropertyMap(
          manager && manager->GetVornic() ? manager->GetVornic()->GetPropertyManager() : nullptr) {}

bool CLitCmdChangeCamera::Apply() {
    const auto& objects = GetMap().GetObjectSets();
    // An empty map, or a first object that isn't a navigator, gives null here and makes the
    // command fail below, before anything has been changed.
    auto* const navigator =
        objects.empty() ? nullptr : dynamic_cast<CLitNavigator*>(objects.begin()->first.get());
    CLitViewportManager* const viewports =
        navigator && navigator->GetViewport() ? navigator->GetViewport()->GetManager() : nullptr;
    if (!viewports) return false;
    if (m_camera) navigator->SetCamera(m_camera);
    // The selection command is applied on the spot and dropped; this method keeps nothing with
    // which to select the objects again.
    if (const CLitVornic* const core = viewports->GetVornic())
        LitMake<CLitKCmdChangeSelection>(core->GetSelectionManager())->Apply();
    viewports->PushRedrawLockAll(true);
    // The result is kept until the lock is released, so that a failure, too, leaves push and pop
    // balanced and the views redrawn. The lock spares them a redraw for each property.
    const bool applied = CLitCmdChangePropertyMap::Apply();
    viewports->PopRedrawLockAll();
    viewports->RedrawAll(LIT_REDRAW_FULL);
    return applied;
}

void CLitCmdChangeCamera::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangePropertyMap::SaveXml(XmlAppendElement(parent, "CLitCmdChangeCamera"));
}

void CLitCmdChangeCamera::LoadXml(const platform::XmlElement& element,
                                  CLitObjGlobalServer* server) {
    // SaveXml wraps what the base class writes in an element of its own, so the base class has to
    // be given the child and not the element itself.
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
