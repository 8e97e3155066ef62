#pragma once

/// The linked-text dialog, as the Properties pane knows it.
class CLitIObsPropList {
public:
    virtual ~CLitIObsPropList() = default;

    /// The user has chosen a row of the pane.
    virtual void OnPropListSelectionChanged() = 0;
};
