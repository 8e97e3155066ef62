/*
 * Lets the user choose the name for saving a document, with the document's saving options in a
 * panel beside the files. OnInitDialog builds that panel before the base class sets up the Qt
 * dialog. When a name is confirmed, OnFileNameOK first asks about the other files it affects and
 * then leaves the last word to the base class.
 */
#include "gui/pages/LitDlgSave.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "gui/pages/LitVornicTreePropSheetCtrl.h"
#include "platform/Texts.h"

namespace {

constexpr int LAST_TYPE_WITH_OPTIONS = 3;
constexpr int TEXT_REPLACE_FILE_BESIDE = 76004;
constexpr int TEXT_CUT_LINKS = 76005;

// Return answers No, so a hasty key press confirms nothing.
bool Confirm(const QString& text) {
    return platform::ask({.text = text,
                          .buttons = platform::PromptButtons::YesNo,
                          .onReturn = platform::PromptAnswer::No}) == platform::PromptAnswer::Yes;
}

} // namespace

CLitDlgSave::CLitDlgSave(platform::FilePrompt prompt) : CLitFileDialog(std::move(prompt)) {
    m_prompt.task = platform::FileTask::Save;
}

// Goes by position in the list of types, so reordering the prompt's filter changes which types
// have options.
bool CLitDlgSave::CanApplyOptions() const { return GetFilterIndex() <= LAST_TYPE_WITH_OPTIONS; }

void CLitDlgSave::OnInitDialog(QFileDialog& dialog) {
    auto panel = CLitVornicTreePropSheetCtrl::MakeOptionsPanel(LitPageContext::Document,
                                                               LIT_PAGES_SAVE, GetVornic());
    // A package has no project.
    panel->SetPagesShown(LitPageKey::Project, false);
    SetOptionsPanel(std::move(panel));
    CLitFileDialog::OnInitDialog(dialog);
}

void CLitDlgSave::OnTypeChange() { GetOptionsPanel()->GetPages().EnableAllPages(true); }

bool CLitDlgSave::OnFileNameOK() {
    const CLitIOManager* const io = GetVornic() ? GetVornic()->GetIOManager() : nullptr;
    const QStringList replaced = io ? io->ListReplacedFiles(GetPathName()) : QStringList();
    for (const QString& file : replaced)
        if (!Confirm(platform::text(TEXT_REPLACE_FILE_BESIDE, {CLitIO::GetFileName(file)})))
            return false;
    // The chosen path is checked here together with the files beside it. A file gets a question
    // when LitListCutLinks names products for it, and a single No keeps the dialog from accepting
    // the name.
    for (const QString& file : QStringList(GetPathName()) + replaced) {
        const QStringList products = io ? LitListCutLinks(*GetVornic(), file) : QStringList();
        if (!products.isEmpty() &&
            !Confirm(platform::text(TEXT_CUT_LINKS,
                                    {CLitIO::GetFileName(file), LitListFiles(products)})))
            return false;
    }
    return CLitFileDialog::OnFileNameOK();
}
