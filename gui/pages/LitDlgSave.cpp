#include "gui/pages/LitDlgSave.h"

#include "gui/pages/LitVornicTreePropSheetCtrl.h"

namespace {

constexpr int LAST_TYPE_WITH_OPTIONS = 3;
constexpr int SAVE_TREE_WIDTH = 160;

} // namespace

CLitDlgSave::CLitDlgSave(platform::FilePrompt prompt) : CLitFileDialog(std::move(prompt)) {
    m_prompt.task = platform::FileTask::Save;
}

bool CLitDlgSave::CanApplyOptions() const { return GetFilterIndex() <= LAST_TYPE_WITH_OPTIONS; }

std::uint32_t CLitDlgSave::GetPageSet() const {
    if (m_bHtml) return LIT_PAGES_HTML | LIT_PAGES_SAVE;
    if (!m_bDrawing) return LIT_PAGES_SAVE;
    return LIT_PAGES_DRAWING |
           (m_bDrawingViewer ? LIT_PAGES_DRAWING_VIEWER | LIT_PAGES_SECURITY : LIT_PAGES_SAVE);
}

void CLitDlgSave::OnInitDialog(QFileDialog& dialog) {
    auto panel = std::make_unique<CLitVornicTreePropSheetCtrl>(LitPageContext::Document);
    panel->SetPageSet(GetPageSet());
    panel->SetVornic(GetVornic());
    panel->SetTreeWidth(SAVE_TREE_WIDTH);
    panel->m_bShowHeader = false;
    panel->m_bShowPageCaption = false;
    panel->m_bShowFrame = true;
    // A package has no project.
    panel->SetPagesShown(LitPageKey::Project, false);
    SetOptionsPanel(std::move(panel));
    CLitFileDialog::OnInitDialog(dialog);
}

void CLitDlgSave::OnTypeChange() { GetOptionsPanel()->GetPages().EnableAllPages(true); }
