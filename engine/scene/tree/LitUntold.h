#pragma once

#include <cstddef>
#include <memory>
#include <vector>

/// Something of an object that no property tells, though setting properties changes it, as it was
/// when this was made. Doesn't hold the object.
class LitUntold {
public:
    LitUntold() = default;
    LitUntold(const LitUntold&) = delete;
    LitUntold& operator=(const LitUntold&) = delete;
    virtual ~LitUntold() = default;

    /// It still is that way.
    virtual bool IsPresent() const = 0;
    /// After the properties have their former values again.
    virtual void Restore() = 0;
    virtual std::size_t GetMemoryUsage() const = 0;
};

using LitUntoldList = std::vector<std::unique_ptr<LitUntold>>;
