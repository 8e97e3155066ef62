#pragma once

#include "Fennix/object/LitManager.h"
#include "Fennix/services/LitError.h"
#include "Fennix/services/LitIObsError.h"

/// Keeps the errors that it is told of.
class CLitErrorManager : public CLitIObsError, public CLitManager {
public:
    void OnError(CLitObject* sender, CLitError* error) override;

    void AddError(CLitError* error);
    void RemoveAllErrors() { m_Errors.clear(); }
    const std::vector<LitRef<CLitError>>& GetErrors() const { return m_Errors; }

private:
    std::vector<LitRef<CLitError>> m_Errors;
};

/// The player's error manager, which shows errors to the user.
class CLitSErrorManager : public CLitErrorManager {
public:
    void OnError(CLitObject* sender, CLitError* error) override;
};
