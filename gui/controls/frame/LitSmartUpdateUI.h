#pragma once

#include <cstdint>
#include <vector>

class QWidget;

/// A node in a tree of windows that are refreshed only while they can be seen. Whoever shows or
/// hides such a window calls OnWindowShown.
class CLitSmartUpdateUI {
public:
    virtual ~CLitSmartUpdateUI() = default;

    /// The node at which the window's tree begins.
    virtual CLitSmartUpdateUI* GetUpdateRoot() { return this; }
    /// Refreshes the window; by default the children that want it. Hint 0 asks for what is pending.
    virtual void Update(std::uint32_t hint);
    void UpdateIfActive(std::uint32_t hint = 0);

    /// Not owned: a child lives as long as this node is used, or is removed before.
    /// @{
    void AddUpdateChild(CLitSmartUpdateUI& child);
    void RemoveUpdateChild(CLitSmartUpdateUI& child);
    /// @}

    /// The kinds of refresh that the node wants; asking with 0 means any kind.
    /// @{
    bool IsUpdateWanted(std::uint32_t mask = 0) const;
    std::uint32_t GetUpdateMask() const { return m_nUpdateMask; }
    void SetUpdateMask(std::uint32_t mask) { m_nUpdateMask = mask; }
    void ModifyUpdateMask(std::uint32_t add, std::uint32_t remove);
    /// @}

    bool IsSuspended() const { return m_bSuspended; }
    void SetSuspendedRecursive(bool suspended);

    /// Resumes and refreshes the window's tree, or suspends it. Ignores windows that have none.
    static void OnWindowShown(QWidget* window, bool shown);

private:
    bool m_bSuspended = true;
    std::uint32_t m_nUpdateMask = 1;
    std::vector<CLitSmartUpdateUI*> m_children;
};
