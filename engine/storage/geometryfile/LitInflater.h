#pragma once

#include "engine/storage/geometryfile/LitWorkers.h"

#include <QFile>

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

class LitGrowingFile;

/// Bytes of an inflated file.
struct LitBlock {
    std::unique_ptr<std::uint8_t[]> data;
    std::size_t size = 0;
};

/// Inflates a gzip file. Its members follow one another; those that say where the next one begins
/// are inflated ahead, several at once. A file that is still being unpacked is read as it comes.
class LitInflater {
public:
    LitInflater(const QString& path, LitWorkers& workers);
    ~LitInflater();

    bool IsOpen() const { return m_file.isOpen(); }
    /// The bytes that come next; null at the end, and where the file is damaged.
    std::shared_ptr<LitBlock> Next();
    /// More compressed bytes can't stand behind those that come next.
    std::uint64_t GetBytesLeft() const { return m_size - m_position; }
    /// From 0 to 1.
    double GetShareDone() const { return m_size ? double(m_position) / double(m_size) : 1; }

private:
    class Member;
    struct Entry;

    /// From any thread; fewer bytes only at the end.
    std::size_t ReadAt(void* buffer, std::size_t size, std::int64_t position) const;
    /// Where the member that begins there says it ends; 0 when it doesn't or can't be right.
    std::int64_t FindEnd(std::int64_t position) const;
    bool IsMember(std::int64_t position) const;
    void InflateAhead();
    /// Gives up what was inflated ahead and goes on there.
    void Restart(std::int64_t position);

    QFile m_file;
    int m_handle = -1;
    const std::shared_ptr<const LitGrowingFile> m_growing;
    LitWorkers& m_workers;
    std::int64_t m_size = 0;
    /// Of the member that is being taken.
    std::int64_t m_position = 0;
    /// Where the first member begins that isn't in the queue.
    std::int64_t m_ahead = 0;
    /// The first is being taken.
    std::deque<Entry> m_queue;
};

/// Compresses bytes to one member of a gzip file, which says how long it is.
std::vector<std::uint8_t> DeflateMember(const std::uint8_t* data, std::size_t size, int level);
