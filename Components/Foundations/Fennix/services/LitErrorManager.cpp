#include "Fennix/services/LitErrorManager.h"

#include "platform/Prompts.h"
#include "platform/Texts.h"

namespace {

constexpr int kLoadingError = 70000;
constexpr int kXmlFailed = 70001;
constexpr int kSavingError = 70002;

} // namespace

void CLitErrorManager::OnError(CLitObject*, CLitError* error) { AddError(error); }

void CLitErrorManager::AddError(CLitError* error) {
    if (error) m_Errors.emplace_back(error);
}

void CLitSErrorManager::OnError(CLitObject*, CLitError* error) {
    if (!error) return;
    const bool isXmlFailure = error->GetCode() == CLitError::LIT_XML_FAILED;
    if (!isXmlFailure && error->GetText().isEmpty()) return;
    if (error->GetCode() == CLitError::LIT_SAVED_IN_PART ||
        error->GetCode() == CLitError::LIT_OUTDATED)
        return platform::tell(error->GetText(), platform::PromptIcon::Warning);
    platform::ask(
        {.text = isXmlFailure ? platform::text(kXmlFailed) : error->GetText(),
         .icon = platform::PromptIcon::Error,
         .title = platform::text(error->GetCode() == CLitError::LIT_SAVE_FAILED ? kSavingError
                                                                                : kLoadingError)});
}
