/*
 * Asks for a file to open, beside a panel of load options that follows the selected file. The
 * options lie in CLitProjectSet::Pending(), which is shared beyond this dialog: it is null for a
 * file without such options and stays set after a successful DoModal. On each change of the file
 * the pages are saved, what was chosen is kept in m_chosen, and a new pending set is filled from
 * it before the pages load again.
 */
#include "gui/pages/LitDlgOpenPreview.h"

#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "gui/pages/document/LitPageProject.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"

namespace {

constexpr int OPEN_OPTIONS_HEIGHT = 290;

bool IsProjectPath(const QString& path) {
    return CLitIO::GetExtension(path).toLower() == GetProjectExtension();
}

bool HasLoadOptions(const QString& path) {
    const QStringList extensions = {GetProjectExtension(), GetDocumentXmlExtension(),
                                    GetPackageExtension(), GetGeometryExtension()};
    // Goes by the extension alone; the file needn't exist.
    return extensions.contains(CLitIO::GetExtension(path).toLower());
}

/// Those that can be chosen for the file. A project has its own.
void CopyOptionsOf(const QString& path, const CLitProjectSet& from, CLitProjectSet& to) {
    if (CLitIO::GetExtension(path).toLower() == GetDocumentXmlExtension())
        to.CopyProjectOptions(from);
    else if (!IsProjectPath(path))
        to.SetLevelOfDetail(from.GetLevelOfDetail());
}

} // namespace

CLitDlgOpenPreview::CLitDlgOpenPreview(platform::FilePrompt prompt)
    : CLitFileDialogPreview(std::move(prompt)) {
    m_prompt.task = platform::FileTask::Open;
    m_nOptionsHeight = OPEN_OPTIONS_HEIGHT;
}

bool CLitDlgOpenPreview::DoModal() {
    const bool chosen = CLitFileDialogPreview::DoModal();
    // The options are those of the selected file, which a quick hand may have left behind.
    if (!chosen || GetPathName() != GetSelectedPath()) CLitProjectSet::Pending() = nullptr;
    return chosen;
}

bool CLitDlgOpenPreview::CanApplyOptions() const { return HasLoadOptions(GetSelectedPath()); }

void CLitDlgOpenPreview::OnInitDialog(QFileDialog& dialog) {
    // Cleared before the panel is made, so that its pages don't meet options left by an earlier
    // dialog.
    CLitProjectSet::Pending() = nullptr;
    SetOptionsPanel(CLitVornicTreePropSheetCtrl::MakeOptionsPanel(LitPageContext::OpenDialog,
                                                                  LIT_PAGES_OPEN, nullptr));
    CLitFileDialogPreview::OnInitDialog(dialog);
}

void CLitDlgOpenPreview::OnFileNameChange() {
    if (!GetOptionsPanel()) return; // the dialog has closed
    CLitFileDialogPreview::OnFileNameChange();
    LitRef<CLitProjectSet>& pending = CLitProjectSet::Pending();
    // What was ticked stays while another name is typed.
    if (pending) {
        for (auto* const page : GetOptionsPanel()->GetPages().GetPagesOf<CLitPageProject>())
            page->SaveValues();
        // Goes by the file shown until now, so it must run before m_strShownFile changes. After a
        // geometry file, a project and another geometry file, the first level of detail is back,
        // because a project copies nothing into m_chosen.
        CopyOptionsOf(m_strShownFile, *pending, *m_chosen);
    }
    pending = nullptr;
    m_strShownFile = GetSelectedPath();
    if (CanApplyOptions()) {
        pending = LitMake<CLitProjectSet>();
        CopyOptionsOf(m_strShownFile, *m_chosen, *pending);
    }
    // Pending is set here, since a project is among the files with load options. Its values come
    // from the file itself.
    if (IsProjectPath(m_strShownFile)) pending->LoadFile(m_strShownFile);
    // Only now, as the pending set has been replaced.
    GetOptionsPanel()->GetPages().LoadAllValues();
    // The pages must learn of the new file too, not only of a new filter.
    OnTypeChange();
}

void CLitDlgOpenPreview::OnTypeChange() {
    for (auto* const page : GetOptionsPanel()->GetPages().GetPagesOf<CLitPageProject>())
        page->SetChosenFile(GetSelectedPath(), GetFilterIndex());
}
