#pragma once

#include "engine/settings/LitKProfileManager.h"
#include "engine/views/LitViewProperties.h"

/// Makes the document's views. Its profiles say what of the scene a view keeps.
class CLitViewManager : public CLitKProfileManager {
public:
    CLitViewManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitViewManager); }

    CLitViewProperties* GetCurrentProfile(bool registerDefault = true, bool load = true) override;
    CLitViewProperties* GetCurrentViewProperties() { return GetCurrentProfile(); }

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
