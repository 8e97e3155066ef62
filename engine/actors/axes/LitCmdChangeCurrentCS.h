#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"

class CLitCS;
class CLitViewportManager;

/// Makes a coordinate system the document's active one, through the property by which the current
/// viewport names it. Without a viewport it changes nothing.
class CLitCmdChangeCurrentCS : public CLitCmdChangePropertyMap {
public:
    explicit CLitCmdChangeCurrentCS(CLitViewportManager& viewports);
    ~CLitCmdChangeCurrentCS() override;

    /// Null leaves the document without one.
    void SetCurrentCS(const CLitCS* system);

private:
    const LitRef<CLitViewportManager> m_viewportManager;
};
