#pragma once

#include "engine/settings/profiles/LitKProfileManager.h"

/// The kinds of web pages in which a document can be published.
class CLitPublishHtmlManager : public CLitKProfileManager {
public:
    CLitPublishHtmlManager();

    /// There are only those that come as files.
    bool HasDefaultProfile() const override { return false; }

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
