#pragma once

#include "engine/settings/profiles/LitKProfileManager.h"

/// The settings of publications.
class CLitPublicationManager : public CLitKProfileManager {
public:
    CLitPublicationManager();

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
