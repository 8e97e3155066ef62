#pragma once

/// A control that can show that the selected objects have no common value.
class CLitStateCtrlEx {
public:
    virtual ~CLitStateCtrlEx() = default;

    bool IsDeterminate() const { return m_bDeterminate; }
    virtual void SetDeterminate(bool determinate) { m_bDeterminate = determinate; }

private:
    bool m_bDeterminate = false;
};
