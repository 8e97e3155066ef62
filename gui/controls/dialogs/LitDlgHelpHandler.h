#pragma once

#include <cstdint>
#include <functional>

/// A dialog or page that has a topic in the program's help.
class CLitDlgHelpHandler {
public:
    virtual ~CLitDlgHelpHandler() = default;

    /// 0 for none.
    virtual std::uint32_t GetHelpId() const = 0;
    /// Shows the topic; false when there is no topic or no help.
    bool OnCommandHelp() const;

    /// Opens a topic of the help file. A program that has no such file sets none.
    using Viewer = std::function<void(std::uint32_t context)>;
    static void SetHelpViewer(Viewer viewer);
    static bool HasHelp();
};
