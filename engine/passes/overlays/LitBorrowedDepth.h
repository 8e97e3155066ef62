#pragma once

#include <QSize>

#include <cstdint>
#include <vector>

class CLitRC;

/// Without frame buffers the depth of the window is the scene's, by which objects are picked. While
/// this lives, it may be used for something else. False where the target has a depth of its own.
class LitBorrowedDepth {
public:
    /// The context is current.
    explicit LitBorrowedDepth(const CLitRC& rc);
    ~LitBorrowedDepth();
    LitBorrowedDepth(const LitBorrowedDepth&) = delete;
    LitBorrowedDepth& operator=(const LitBorrowedDepth&) = delete;
    explicit operator bool() const { return !m_depth.empty(); }

private:
    QSize m_size;
    std::vector<std::uint32_t> m_depth;
};
