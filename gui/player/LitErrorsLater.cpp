#include "gui/player/LitErrorsLater.h"

#include "engine/document/core/LitVornic.h"
#include "Fennix/services/LitErrorManager.h"

#include <algorithm>

/// Questions before the save may follow from other errors.
class LitErrorsLater::Waiting : public CLitIObsError {
public:
    explicit Waiting(const LitRef<CLitIObsError>& usual) : m_usual(usual) {}

    void OnError(CLitObject* sender, CLitError* error) override {
        if (error && error->GetCode() == CLitError::LIT_SAVED_IN_PART)
            m_errors.emplace_back(error);
        else
            m_usual->OnError(sender, error);
    }

    std::vector<LitRef<CLitError>> m_errors;

private:
    const LitRef<CLitIObsError> m_usual;
};

// The document keeps its error manager: it writes a section for each manager.
LitErrorsLater::LitErrorsLater(CLitVornic& core) : m_core(&core), m_usual(core.GetErrorManager()) {
    // Within another one they wait already.
    if (!std::ranges::count(core.CLitDispatcher<CLitIObsError>::GetObservers(), m_usual.get()))
        return;
    m_waiting = LitMake<Waiting>(m_usual);
    core.RemoveObserver(m_usual.get());
    core.AddObserver(m_waiting.get());
}

LitErrorsLater::~LitErrorsLater() {
    if (!m_waiting) return;
    m_core->RemoveObserver(m_waiting.get());
    m_core->AddObserver(m_usual.get());
    for (const LitRef<CLitError>& error : m_waiting->m_errors)
        m_usual->OnError(m_core.get(), error.get());
}
