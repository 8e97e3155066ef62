/*
 * Edits four colours, for selected and highlighted parts and assemblies, which live in the
 * document's viewport settings. Each colour row is bound to a property key, so both directions are
 * a plain copy between those settings and the set.
 */
#include "gui/pages/document/LitPageSelection.h"

#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int SELECTION_DIALOG = 14231, SELECTION_ICON = 13619;

const CLitPageRegistrar s_selectionPage(
    LitPropertiesPlace::Selection, LitPageKey::Selection,
    CLitPageRegistrar::Make<CLitPageSelection, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

} // namespace

CLitPageSelection::CLitPageSelection() : CLitPagePropertiesBase(SELECTION_DIALOG) {
    SetPageIconId(SELECTION_ICON);
    AddRows({
        Row::Heading(ID_SELECTION_HEADING),
        Row::Colour(ID_SELECTION, "SelectionColor"),
        Row::Colour(ID_SELECTED_ASSEMBLY, "SelectionAssyColor"),
        Row::Heading(ID_HIGHLIGHT_HEADING),
        Row::Colour(ID_HIGHLIGHT, "HighLightColor"),
        Row::Colour(ID_HIGHLIGHTED_ASSEMBLY, "HighLightAssyColor"),
    });
}

void CLitPageSelection::ReadFromDocument(CLitVornicProperties& set) {
    CopyEditedProperties(*GetVornic()->GetViewportSettings(), set);
}

void CLitPageSelection::WriteToDocument(const CLitVornicProperties& set) {
    CopyEditedProperties(set, *GetVornic()->GetViewportSettings());
    // The colours are in the settings by now, so whoever is notified finds the new ones. The
    // redraw follows whether or not there is a selection manager.
    if (CLitKSelectionManager* const selection = GetVornic()->GetSelectionManager())
        selection->NotifyDisplayChanged();
    GetVornic()->RedrawAll();
}
