#pragma once

#include <cstdint>

class QWidget;

/// A window that is refreshed only while it can be seen. Whoever shows or hides such a window calls
/// OnWindowShown.
class CLitSmartUpdateUI {
public:
    virtual ~CLitSmartUpdateUI() = default;

    /// The window that is refreshed when this one is shown.
    virtual CLitSmartUpdateUI* GetUpdateRoot() { return this; }
    /// Hint 0 asks for what is pending.
    virtual void Update(std::uint32_t /*hint*/) {}
    void UpdateIfActive(std::uint32_t hint = 0);

    /// The kinds of refresh that the window wants; asking with 0 means any kind.
    /// @{
    bool IsUpdateWanted(std::uint32_t mask = 0) const;
    std::uint32_t GetUpdateMask() const { return m_nUpdateMask; }
    void SetUpdateMask(std::uint32_t mask) { m_nUpdateMask = mask; }
    void ModifyUpdateMask(std::uint32_t add, std::uint32_t remove);
    /// @}

    bool IsSuspended() const { return m_bSuspended; }
    void SetSuspendedRecursive(bool suspended) { m_bSuspended = suspended; }

    /// Resumes and refreshes the window, or suspends it. Ignores those of other classes.
    static void OnWindowShown(QWidget* window, bool shown);

private:
    bool m_bSuspended = true;
    std::uint32_t m_nUpdateMask = 1;
};
