#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>

class CLitLoadContext;
class CLitView;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// Who makes the views that the view factory doesn't know itself.
struct LitViewMakers {
    using MakeCADView = LitRef<CLitView> (*)(CLitVornic& core, std::int32_t type,
                                             const platform::XmlElement& element,
                                             CLitLoadContext& context);
    /// Types 3 and 4. Without it such elements give no view.
    static inline MakeCADView s_pMakeCADView = nullptr;
};
