/*
 * Inflates the members of a gzip file on worker threads, hands out their bytes in file order, and
 * compresses data to such members. Next lets InflateAhead fill the queue, waits for the front
 * entry and decides from that member's state whether to inflate more of it, go on to the next one
 * or restart elsewhere. The queue and the positions have no lock and belong to the thread that
 * calls Next; workers use their own Member and read the file through ReadAt. DeflateMember stores
 * the length in the head, from which FindEnd learns where the following member begins.
 */
#include "engine/storage/geometryfile/LitInflater.h"

#include "engine/storage/geometryfile/LitGrowingFile.h"

#include <algorithm>
#include <cstring>

#include <unistd.h>
#include <zlib.h>

namespace {

/// So much is inflated at once; longer members come in several blocks.
constexpr std::size_t maxBlock = 16 << 20;
constexpr std::size_t inputSize = 128 << 10;
/// No byte of a deflated stream stands for more.
constexpr std::size_t maxRatio = 1032;

// Head of a member (RFC 1952) with our extra field: "VK", 8 bytes, the member's whole length.
constexpr std::uint8_t memberHead[] = {0x1F, 0x8B, 8, 4, 0, 0, 0, 0, 2, 255, 12, 0,
                                       'V',  'K',  8, 0, 0, 0, 0, 0, 0, 0,   0,  0};
constexpr std::size_t lengthOffset = 16;
constexpr std::uint8_t hasExtraField = 4;
/// Check value and inflated size, modulo 2^32.
constexpr std::size_t trailerSize = 8;

/// Inflated and not yet taken.
constexpr std::size_t maxAhead = 64 << 20;

} // namespace

// One member in the course of being inflated. It needs no lock: a single task at a time works on
// it, and Next looks at its state only after taking that task's result.
class LitInflater::Member {
public:
    Member(const LitInflater& file, std::int64_t position, std::int64_t sizeHint)
        : m_file(file), m_position(position), m_sizeHint(sizeHint) {
        // Adding 16 to the window bits makes zlib expect a gzip head and check the trailer, so a
        // wrong check value also marks the member as damaged.
        m_isDamaged = inflateInit2(&m_stream, 15 + 16) != Z_OK;
    }
    ~Member() { inflateEnd(&m_stream); }
    Member(const Member&) = delete;
    Member& operator=(const Member&) = delete;

    /// The next bytes; fewer than a whole block only at the end.
    LitBlock Inflate() {
        LitBlock block;
        // The hint only sets the first allocation. With 128 KiB the block doubles to 256 KiB, 512
        // KiB and so on up to 16 MiB as it fills.
        std::size_t room = std::clamp<std::size_t>(m_sizeHint, 1 << 12, maxBlock);
        block.data = std::make_unique_for_overwrite<std::uint8_t[]>(room);
        if (!m_input) m_input = std::make_unique_for_overwrite<std::uint8_t[]>(inputSize);
        while (!m_isDamaged && !m_isComplete) {
            if (block.size == room) {
                // The member isn't finished, so the input buffer stays: zlib may still have unread
                // bytes in it for the next call.
                if (room == maxBlock) return block;
                const std::size_t larger = std::min(2 * room, maxBlock);
                auto data = std::make_unique_for_overwrite<std::uint8_t[]>(larger);
                std::memcpy(data.get(), block.data.get(), block.size);
                block.data = std::move(data);
                room = larger;
            }
            if (m_stream.avail_in == 0) {
                m_stream.next_in = m_input.get();
                m_stream.avail_in = uInt(m_file.ReadAt(m_input.get(), inputSize, m_position));
                // A read may run past the end of the member, and GetEnd takes off what zlib left
                // over: at position 131072 with 31072 bytes unread, the member ends at 100000.
                m_position += m_stream.avail_in;
                if (m_stream.avail_in == 0) {
                    m_isDamaged = true;
                    break;
                }
            }
            m_stream.next_out = block.data.get() + block.size;
            m_stream.avail_out = uInt(room - block.size);
            const int result = inflate(&m_stream, Z_NO_FLUSH);
            block.size = room - m_stream.avail_out;
            m_isComplete = result == Z_STREAM_END;
            // Z_BUF_ERROR only means that there was no progress without more input or room, which
            // the next round provides.
            m_isDamaged = result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR;
        }
        m_input.reset();
        return block;
    }

    bool IsComplete() const { return m_isComplete; }
    bool IsDamaged() const { return m_isDamaged; }
    /// Of a complete member: the place behind it.
    std::int64_t GetEnd() const { return m_position - m_stream.avail_in; }

private:
    const LitInflater& m_file;
    std::int64_t m_position;
    const std::int64_t m_sizeHint;
    z_stream m_stream{};
    std::unique_ptr<std::uint8_t[]> m_input;
    bool m_isComplete = false;
    bool m_isDamaged = false;
};

struct LitInflater::Entry {
    /// Shared with the thread that inflates it.
    std::shared_ptr<Member> member;
    std::future<LitBlock> block;
    /// Where the next one should begin; 0 when that isn't known.
    std::int64_t end;
    // Counts against maxAhead: the inflated size to expect, at most one block.
    std::size_t size;
};

LitInflater::LitInflater(const QString& path, LitWorkers& workers)
    : m_file(path), m_growing(LitGrowingFile::Find(path)), m_workers(workers) {
    if (!m_file.open(QIODevice::ReadOnly)) return;
    m_handle = m_file.handle();
    // A growing file is still shorter than it will be, so its announced size counts.
    m_size = m_growing ? m_growing->GetSize() : m_file.size();
}

std::size_t LitInflater::ReadAt(void* buffer, std::size_t size, std::int64_t position) const {
    // A read that reaches past the end of a growing file waits for End, even when the last byte
    // has been written.
    if (m_growing) m_growing->WaitFor(position + std::int64_t(size));
    // pread leaves the file offset alone, so the threads can share one handle.
    const ssize_t count = pread(m_handle, buffer, size, position);
    return count > 0 ? std::size_t(count) : 0;
}

LitInflater::~LitInflater() {
    // Nobody may read the file any more when it is closed.
    for (const Entry& entry : m_queue)
        entry.block.wait();
}

std::shared_ptr<LitBlock> LitInflater::Next() {
    while (true) {
        InflateAhead();
        if (m_queue.empty()) return nullptr;

        Entry& entry = m_queue.front();
        const std::shared_ptr<Member> member = entry.member;
        auto block = std::make_shared<LitBlock>(entry.block.get());
        if (member->IsDamaged()) {
            // Going to the end of the file stops the reading; bytes inflated before the damage are
            // still handed out below.
            Restart(m_size);
        } else if (!member->IsComplete()) {
            entry.block = m_workers.Run([member] { return member->Inflate(); });
        } else if (member->GetEnd() == entry.end) {
            m_position = entry.end;
            m_queue.pop_front();
        } else {
            // The length was unknown or wrong, so whatever was inflated ahead may have begun at
            // the wrong place.
            Restart(member->GetEnd());
        }
        // A member may be empty, or its last call may yield no more bytes; neither is the end of
        // the file.
        if (block->size) return block;
    }
}

void LitInflater::Restart(std::int64_t position) {
    // The result of the first entry has been taken, so its future can't be waited for like the
    // others.
    m_queue.pop_front();
    for (const Entry& entry : m_queue)
        entry.block.wait();
    m_queue.clear();
    m_position = m_ahead = position;
}

void LitInflater::InflateAhead() {
    std::size_t ahead = 0;
    for (const Entry& entry : m_queue)
        ahead += entry.size;
    // An empty queue takes a member of whatever size. With 8 threads up to 10 are queued, but four
    // of 16 MiB already reach maxAhead.
    while (m_queue.empty() ||
           (m_queue.size() < std::size_t(m_workers.GetCount()) + 2 && ahead < maxAhead)) {
        if (!IsMember(m_ahead)) return;
        const std::int64_t end = FindEnd(m_ahead);
        // Without it the member must be the only one: the next is found where it ends.
        if (end == 0 && !m_queue.empty()) return;

        std::size_t size = maxBlock;
        if (end != 0) {
            std::uint32_t stored = 0;
            ReadAt(&stored, sizeof stored, end - std::int64_t(sizeof stored));
            // The stored size is only a claim, limited by what the compressed bytes can yield:
            // 1000 bytes that claim 1 GiB get 1032000.
            size = std::min({std::size_t(stored), maxRatio * std::size_t(end - m_ahead), maxBlock});
        }
        auto member = std::make_shared<Member>(*this, m_ahead, end ? size : inputSize);
        auto block = m_workers.Run([member] { return member->Inflate(); });
        m_queue.push_back({std::move(member), std::move(block), end, size});
        ahead += size;
        // With the end unknown, nothing more is queued until Next restarts behind this member.
        m_ahead = end ? end : m_size;
    }
}

bool LitInflater::IsMember(std::int64_t position) const {
    std::uint8_t magic[2];
    return ReadAt(magic, sizeof magic, position) == sizeof magic &&
           std::memcmp(magic, memberHead, sizeof magic) == 0;
}

std::int64_t LitInflater::FindEnd(std::int64_t position) const {
    std::uint8_t bytes[256];
    const std::size_t count = ReadAt(bytes, sizeof bytes, position);
    if (count < sizeof memberHead || !(bytes[3] & hasExtraField)) return 0;

    // Other fields may stand before ours.
    const std::size_t last = std::min<std::size_t>(count, 12 + bytes[10] + 256 * bytes[11]);
    // Each field has a two-byte name and a two-byte length before its data, so one with 6 bytes at
    // 12 puts the next at 22. Ours needs 12 bytes in all.
    for (std::size_t at = 12; at + 12 <= last; at += 4 + bytes[at + 2] + 256 * bytes[at + 3]) {
        if (std::memcmp(bytes + at, memberHead + 12, 4) != 0) continue;
        std::uint64_t length;
        std::memcpy(&length, bytes + at + 4, sizeof length);
        if (length < sizeof memberHead + trailerSize || length > std::uint64_t(m_size - position))
            return 0;
        const std::int64_t end = position + std::int64_t(length);
        // The length is believed only if the file ends there or another member begins.
        return end == m_size || IsMember(end) ? end : 0;
    }
    return 0;
}

std::vector<std::uint8_t> DeflateMember(const std::uint8_t* data, std::size_t size, int level) {
    z_stream stream{};
    // The largest table: coordinates are nearly noise, and each collision in it costs a search.
    if (deflateInit2(&stream, level, Z_DEFLATED, -15, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();

    // The negative window bits give a bare deflate stream, so head and trailer are added here by
    // hand.
    std::vector<std::uint8_t> member(sizeof memberHead + deflateBound(&stream, size) + trailerSize);
    std::memcpy(member.data(), memberHead, sizeof memberHead);
    // The library counts in 32 bits.
    constexpr std::size_t most = 1 << 30;
    std::size_t taken = 0, written = sizeof memberHead;
    int result = Z_OK;
    while (result == Z_OK) {
        // 2.5 GiB go in as pieces of 1, 1 and 0.5 GiB, and only the call offered the last bytes
        // asks zlib to finish.
        const std::size_t in = std::min(size - taken, most);
        const std::size_t out = std::min(member.size() - trailerSize - written, most);
        stream.next_in = const_cast<std::uint8_t*>(data + taken);
        stream.avail_in = uInt(in);
        stream.next_out = member.data() + written;
        stream.avail_out = uInt(out);
        result = deflate(&stream, taken + in == size ? Z_FINISH : Z_NO_FLUSH);
        taken += in - stream.avail_in;
        written += out - stream.avail_out;
    }
    deflateEnd(&stream);

    const std::uint32_t trailer[] = {std::uint32_t(crc32_z(0, data, size)), std::uint32_t(size)};
    std::memcpy(member.data() + written, trailer, trailerSize);
    const std::uint64_t length = written + trailerSize;
    // The length is known only now and fills the zeros left for it in the head.
    std::memcpy(member.data() + lengthOffset, &length, sizeof length);
    member.resize(length);
    return member;
}
