/*
 * Replaces the selection of the manager by a prepared one, and brings the former back.
 * SetSelection keeps a filtered copy as the target, Capture notes what is selected at the moment,
 * and Swap exchanges the two, so that the same Apply serves for doing, undoing and redoing. The
 * registrar below makes such a command with the manager and the server of a core.
 */
#include "engine/commands/edit/LitCmdChangeSelection.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/forms/LitXml.h"

#include <utility>

static const LitCommandRegistrar
    s_cmdChangeSelectionRegistrar("CLitCmdChangeSelection", [](CLitVornic& core) {
        return LitRef<CLitCommand>(
            new CLitCmdChangeSelection(core.GetSelectionManager(), core.GetObjGlobalServer()));
    });

CLitCmdChangeSelection::CLitCmdChangeSelection(CLitSelectionManager* manager,
                                               CLitObjGlobalServer* server)
    : m_manager(manager), m_server(server) {}

CLitCmdChangeSelection::~CLitCmdChangeSelection() = default;

std::size_t CLitCmdChangeSelection::GetMemoryUsage() const {
    return m_target->GetMemoryUsage() + m_before->GetMemoryUsage();
}

void CLitCmdChangeSelection::SetSelectionManager(CLitSelectionManager* manager) {
    m_manager = manager;
}

void CLitCmdChangeSelection::SetObjectServer(CLitObjGlobalServer* server) { m_server = server; }

void CLitCmdChangeSelection::SetSelection(const CLitSelection& selection) {
    *m_target = selection;
    // Filters the copy, so the caller's selection stays whole. Without a manager it is kept
    // unfiltered, and setting one later doesn't make up for that.
    if (m_manager) m_manager->FilterSelection(*m_target);
}

bool CLitCmdChangeSelection::Apply() {
    if (m_manager) m_manager->SetSelection(*m_target);
    return true;
}

bool CLitCmdChangeSelection::Swap() {
    std::swap(m_target, m_before);
    return true;
}

void CLitCmdChangeSelection::Capture() {
    if (m_manager) *m_before = *m_manager->GetSelection();
}

void CLitCmdChangeSelection::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdChangeSelection");
    // A single viewport is written as a name in an attribute, anything else as child elements.
    // LoadXml tells the two forms apart by whether that attribute is empty.
    if (const CLitModifiable* const viewport = m_target->GetSingleViewport())
        XmlSetAttribute(element, "SelectedViewport", viewport->GetName());
    else
        m_target->SaveXml(element, nullptr);
}

void CLitCmdChangeSelection::LoadXml(const platform::XmlElement& element,
                                     CLitObjGlobalServer* server) {
    if (!server) server = m_server.get();
    const QString viewport = XmlGetAttribute(element, "SelectedViewport");
    // A viewport that isn't found, or can't be looked up for want of a server, leaves the target
    // unchanged.
    if (viewport.isEmpty())
        m_target->LoadXml(element.firstChild(), server, false);
    else if (CLitModifiable* const object = server ? server->FindObject(viewport) : nullptr)
        m_target->Add(object);
}
