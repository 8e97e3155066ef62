#include "gui/player/LitErrorsLater.h"

#include "engine/document/core/LitVornic.h"
#include "Fennix/services/LitErrorManager.h"

namespace {

/// Questions before the save may follow from other errors.
class WaitingErrors : public CLitErrorManager {
public:
    explicit WaitingErrors(const LitRef<CLitErrorManager>& usual) : m_usual(usual) {}

    void OnError(CLitObject* sender, CLitError* error) override {
        if (error && error->GetCode() == CLitError::LIT_SAVED_IN_PART)
            AddError(error);
        else if (m_usual)
            m_usual->OnError(sender, error);
    }

private:
    const LitRef<CLitErrorManager> m_usual;
};

} // namespace

LitErrorsLater::LitErrorsLater(CLitVornic& core) : m_core(&core), m_usual(core.GetErrorManager()) {
    m_core->SetErrorManager(LitMake<WaitingErrors>(m_usual));
}

LitErrorsLater::~LitErrorsLater() {
    const LitRef<CLitErrorManager> waiting = m_core->GetErrorManager();
    m_core->SetErrorManager(m_usual);
    if (!m_usual || !waiting) return;
    for (const LitRef<CLitError>& error : waiting->GetErrors())
        m_usual->OnError(m_core.get(), error.get());
}
