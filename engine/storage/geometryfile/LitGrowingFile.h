#pragma once

#include <QString>

#include <atomic>
#include <cstdint>
#include <memory>

/// A file that one thread is still unpacking while others read it from its start.
class LitGrowingFile {
public:
    /// Makes it known for as long as the answer is held.
    static std::shared_ptr<LitGrowingFile> Announce(const QString& path, std::int64_t size);
    /// Null for a file that is as it will stay.
    static std::shared_ptr<const LitGrowingFile> Find(const QString& path);

    explicit LitGrowingFile(std::int64_t size) : m_size(size) {}

    /// What it will have, unless it is damaged.
    std::int64_t GetSize() const { return m_size; }
    /// Sets the number of bytes written so far.
    void SetWritten(std::int64_t count);
    /// No more will come.
    void End();
    /// Until so many bytes are there, or no more will come.
    void WaitFor(std::int64_t count) const;

private:
    const std::int64_t m_size;
    std::atomic<std::int64_t> m_written = 0;
};
