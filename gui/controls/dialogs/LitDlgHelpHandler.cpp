/*
 * Turns a dialog's help id into a topic number and passes it to one viewer function shared by all
 * dialogs; until SetHelpViewer has stored one, OnCommandHelp returns false.
 */
#include "gui/controls/dialogs/LitDlgHelpHandler.h"

namespace {

/// In the help file the topics of dialogs begin here.
constexpr std::uint32_t FIRST_DIALOG_TOPIC = 0x20000;

CLitDlgHelpHandler::Viewer& GetHelpViewer() {
    static CLitDlgHelpHandler::Viewer viewer;
    return viewer;
}

} // namespace

bool CLitDlgHelpHandler::OnCommandHelp() const {
    const std::uint32_t id = GetHelpId();
    if (!id || !HasHelp()) return false;
    // Id 5 opens topic 0x20005.
    GetHelpViewer()(FIRST_DIALOG_TOPIC + id);
    return true;
}

void CLitDlgHelpHandler::SetHelpViewer(Viewer viewer) { GetHelpViewer() = std::move(viewer); }

bool CLitDlgHelpHandler::HasHelp() { return bool(GetHelpViewer()); }
