/*
 * Registers a page with a single check box, which reads and writes a switch of the document
 * directly instead of going through a property key.
 */
#include "gui/pages/output/LitPageBrava2D.h"

#include "engine/document/core/LitVornic.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int VIEWER_DIALOG = 14021, VIEWER_CAPTION = 14146, VIEWER_ICON = 14023;

CLitPageRegistrar::Page MakeViewerPage(const LitPageRequest& request) {
    // A request for all pages gets none from here.
    if (request.IsAll()) return nullptr;
    return CLitPageRegistrar::Make<CLitPageBrava2D, LIT_PAGES_DRAWING_VIEWER>(request);
}

const CLitPageRegistrar s_viewerPage(LitPropertiesPlace::DrawingViewer, LitPageKey::None,
                                     MakeViewerPage);

} // namespace

CLitPageBrava2D::CLitPageBrava2D() : CLitPageVornic(VIEWER_DIALOG, VIEWER_CAPTION) {
    SetPageIconId(VIEWER_ICON);
    AddRows({Row::Check(ID_BURN_IN)});
}

void CLitPageBrava2D::LoadValues() {
    // Without a document the box shows as checked, and SaveValues then stores nothing.
    SetValue(ID_BURN_IN, !GetVornic() || GetVornic()->m_switches.m_bBurnInMarkup);
}

void CLitPageBrava2D::SaveValues() {
    if (GetVornic()) GetVornic()->m_switches.m_bBurnInMarkup = GetValue(ID_BURN_IN).toBool();
}
