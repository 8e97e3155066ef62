/*
 * Hands libzip a file that is already deflated, with the work spread over several threads. The
 * file is cut into pieces, which workers read and deflate independently; the queue m_ahead keeps
 * them in file order, and Read joins their bytes into one stream. Check values of the pieces are
 * combined on the way, so that Stat can give the final ones after reading. Only the workers' tasks
 * run elsewhere: they get copies of what they need and touch no member.
 */
#include "engine/storage/package/LitDeflateSource.h"

#include <QFile>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <deque>
#include <memory>
#include <vector>

#include <unistd.h>
#include <zlib.h>

namespace {

/// Deflated by itself, so that others can be deflated meanwhile.
constexpr std::int64_t pieceSize = 1 << 20;

// The check value and size are those of the bytes before deflating. A failure is noted here, and
// Read reports it when the piece's turn comes.
struct Piece {
    std::vector<std::uint8_t> bytes;
    std::uint32_t check = 0;
    std::int64_t size = 0;
    bool isDamaged = false;
};

Piece deflatePiece(int file, std::int64_t position, std::int64_t size, bool isLast, int level) {
    Piece piece;
    piece.size = size;
    const auto input = std::make_unique_for_overwrite<std::uint8_t[]>(std::size_t(size));
    // Takes its own position instead of moving a shared one, so several workers can read through
    // one handle. Fewer bytes than expected, as when the file has shrunk, count as damage.
    piece.isDamaged = pread(file, input.get(), std::size_t(size), position) != size;
    piece.check = std::uint32_t(crc32_z(0, input.get(), std::size_t(size)));

    z_stream stream{};
    // The negative window size means raw deflate data without zlib's header and trailer, as
    // archives need it.
    if (deflateInit2(&stream, level, Z_DEFLATED, -15, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    // The marker that ends a piece on a whole byte takes a few more.
    piece.bytes.resize(deflateBound(&stream, uLong(size)) + 16);
    stream.next_in = input.get();
    stream.avail_in = uInt(size);
    stream.next_out = piece.bytes.data();
    stream.avail_out = uInt(piece.bytes.size());
    // A sync flush ends on a whole byte without marking the end of the stream, so the next piece
    // can follow directly. Only the last piece may finish it: readers would stop at an earlier
    // end.
    deflate(&stream, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    // Input that is left over means that the output didn't fit, and the piece would lack data.
    piece.isDamaged |= stream.avail_in != 0;
    piece.bytes.resize(piece.bytes.size() - stream.avail_out);
    deflateEnd(&stream);
    return piece;
}

class DeflateSource {
public:
    DeflateSource(const QString& path, int level, LitWorkers& workers)
        : m_file(path), m_level(level), m_workers(workers) {
        zip_error_init(&m_error);
    }
    ~DeflateSource() {
        Close();
        zip_error_fini(&m_error);
    }

    bool Exists() const { return m_file.exists(); }

    static zip_int64_t Handle(void* source, void* data, zip_uint64_t length,
                              zip_source_cmd_t command) {
        auto& self = *static_cast<DeflateSource*>(source);
        switch (command) {
        case ZIP_SOURCE_OPEN:
            return self.Open();
        case ZIP_SOURCE_READ:
            return self.Read(static_cast<std::uint8_t*>(data), length);
        case ZIP_SOURCE_CLOSE:
            self.Close();
            return 0;
        case ZIP_SOURCE_STAT:
            return self.Stat(*static_cast<zip_stat_t*>(data));
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&self.m_error, data, length);
        case ZIP_SOURCE_FREE:
            delete &self;
            return 0;
        case ZIP_SOURCE_SUPPORTS:
            // Seeking isn't among them, so the library reads from start to end. The -1 ends the
            // list.
            return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ,
                                                  ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                                                  ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, -1);
        default:
            return self.Fail(ZIP_ER_OPNOTSUPP);
        }
    }

private:
    zip_int64_t Fail(int code) {
        zip_error_set(&m_error, code, errno);
        return -1;
    }

    zip_int64_t Open() {
        // Waits for tasks of an earlier reading and drops their pieces, so a source that is opened
        // again starts from the beginning.
        Close();
        if (!m_file.open(QIODevice::ReadOnly)) return Fail(ZIP_ER_OPEN);
        m_size = m_file.size();
        m_next = m_taken = m_written = 0;
        m_isQueued = false;
        m_check = 0;
        return 0;
    }

    void Close() {
        // Nobody may read the file any more when it is closed.
        for (const auto& piece : m_ahead)
            piece.wait();
        m_ahead.clear();
        // An empty piece with m_at at 0 looks used up, so the next Read fetches a new one. The
        // totals stay, because Stat may need them after closing; Open resets them.
        m_piece = {};
        m_at = 0;
        m_file.close();
    }

    // Keeps at most two pieces per worker in the queue, which limits memory: four workers have up
    // to eight. A file of 2.5 MiB gives pieces of 1, 1 and 0.5 MiB, the third being the last. An
    // empty file still gives one piece of size 0, since its stream needs an end, too.
    void DeflateAhead() {
        while (!m_isQueued && m_ahead.size() < 2 * std::size_t(m_workers.GetCount())) {
            const std::int64_t size = std::min(pieceSize, m_size - m_next);
            m_isQueued = m_next + size == m_size;
            m_ahead.push_back(m_workers.Run(
                [=, file = m_file.handle(), at = m_next, isLast = m_isQueued, level = m_level] {
                    return deflatePiece(file, at, size, isLast, level);
                }));
            m_next += size;
        }
    }

    // Fills the buffer across the borders of pieces. It returns less than was asked for only at
    // the end, and 0 once nothing is left.
    zip_int64_t Read(std::uint8_t* data, zip_uint64_t length) {
        zip_uint64_t count = 0;
        while (count < length) {
            if (m_at == m_piece.bytes.size() && !NextPiece()) break;
            if (m_piece.isDamaged) return Fail(ZIP_ER_READ);
            const std::size_t part =
                std::min<std::size_t>(length - count, m_piece.bytes.size() - m_at);
            std::memcpy(data + count, m_piece.bytes.data() + m_at, part);
            m_at += part;
            count += part;
        }
        m_written += std::int64_t(count);
        return zip_int64_t(count);
    }

    bool NextPiece() {
        DeflateAhead();
        if (m_ahead.empty()) return false;
        // Waits for the oldest piece even if later ones are ready, which keeps the bytes in order.
        m_piece = m_ahead.front().get();
        m_ahead.pop_front();
        m_at = 0;
        // Needs the size before deflating, as the check value is that of the original file. Pieces
        // must be added in their order.
        m_check = std::uint32_t(crc32_combine(m_check, m_piece.check, m_piece.size));
        m_taken += m_piece.size;
        return true;
    }

    // Asked before reading, it leaves the check value and deflated size out as unknown. In an
    // empty file m_taken equals m_size from the start; m_written above 0 tells that it was really
    // read, as even its stream has some bytes.
    zip_int64_t Stat(zip_stat_t& stat) const {
        zip_stat_init(&stat);
        stat.comp_method = ZIP_CM_DEFLATE;
        // The entry gets the time of packing, not that of the file.
        stat.mtime = std::time(nullptr);
        stat.size = zip_uint64_t(m_file.size());
        stat.valid = ZIP_STAT_COMP_METHOD | ZIP_STAT_MTIME | ZIP_STAT_SIZE;
        // The rest is known when everything was read; the archive then asks again.
        if (m_written > 0 && m_taken == m_size) {
            stat.crc = m_check;
            stat.comp_size = zip_uint64_t(m_written);
            stat.valid |= ZIP_STAT_CRC | ZIP_STAT_COMP_SIZE;
        }
        return sizeof stat;
    }

    QFile m_file;
    const int m_level;
    LitWorkers& m_workers;
    zip_error_t m_error;
    std::int64_t m_size = 0;
    /// Where the first piece begins that isn't in the queue.
    std::int64_t m_next = 0;
    // The last piece is in the queue. Comparing m_next with m_size wouldn't do, because for an
    // empty file they are equal before its only piece was queued.
    bool m_isQueued = false;
    std::deque<std::future<Piece>> m_ahead;
    /// The one that is being read, and how much of it was.
    Piece m_piece;
    std::size_t m_at = 0;
    /// Of all pieces so far.
    std::int64_t m_taken = 0;
    // Deflated bytes handed out so far, whereas m_taken counts those before deflating.
    std::int64_t m_written = 0;
    std::uint32_t m_check = 0;
};

} // namespace

zip_source_t* MakeDeflateSource(const QString& path, bool isCompressed, LitWorkers& workers) {
    // Level 0 stores the bytes in deflate's own format, so compressed files take the same path
    // through pieces and check values, and the entry's method stays the same.
    auto source =
        std::make_unique<DeflateSource>(path, isCompressed ? 0 : Z_DEFAULT_COMPRESSION, workers);
    if (!source->Exists()) return nullptr;
    zip_source_t* const made =
        zip_source_function_create(&DeflateSource::Handle, source.get(), nullptr);
    // The archive gives it back with its last command.
    if (made) (void)source.release();
    return made;
}
