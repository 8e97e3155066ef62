#include "engine/storage/geometryfile/LitGeometryDecoder.h"

#include "engine/storage/geometryfile/LitGrowingFile.h"
#include "engine/storage/geometryfile/LitInflater.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitCrypto.h"
#include "platform/Memory.h"

#include <QFileInfo>

#include <algorithm>

namespace {

/// Read before threads have started.
constexpr std::int64_t SMALL_FILE = 100'000;

/// What the geometry of one file may take: more couldn't be shown, and only a file made to do harm
/// holds it.
std::size_t GetMemoryLimit() { return platform::physicalMemory() / 4 * 3; }

/// A record as it stands in the stream.
struct Record {
    std::uint32_t tag = 0;
    bool isKnownVersion = false;
    bool isNeeded = false;
    LitByteReader payload;
    /// Holds the payload.
    std::shared_ptr<const LitBlock> block;
};

/// Takes the records out of an inflated file.
class RecordReader {
public:
    RecordReader(const QString& path, LitWorkers& workers) : m_inflater(path, workers) {}

    bool IsOpen() const { return m_inflater.IsOpen(); }
    double GetShareDone() const { return m_inflater.GetShareDone(); }

    /// False at the end of the stream, and where it is damaged.
    bool Next(Record& record) {
        const LitByteReader bytes = Take(LIT_RECORD_HEAD_SIZE, record.block);
        LitByteReader head = bytes;
        record.tag = head.Get<std::uint32_t>();
        record.isKnownVersion = head.Get<std::uint16_t>() <= LIT_RECORD_VERSION;
        record.isNeeded = head.Get<std::uint16_t>() & LIT_FLAG_NEEDED;
        const auto length = head.Get<std::uint64_t>();
        if (!head.IsValid() || length % 4 != 0) return false;
        record.payload = Take(length, record.block);
        return record.payload.GetSize() == length;
    }

private:
    /// So many bytes, in the block where they are or, when they lie in several, in one of their
    /// own. Fewer when the stream ends or can't hold as many.
    LitByteReader Take(std::uint64_t size, std::shared_ptr<const LitBlock>& holder) {
        if (!m_block || (m_at == m_block->size && size > 0)) NextBlock();
        if (!m_block) return {};
        const std::size_t here = m_block->size - m_at;
        if (size <= here) {
            holder = m_block;
            m_at += size;
            return {m_block->data.get() + m_at - size, std::size_t(size)};
        }

        // No byte of the file stands for more than so many.
        constexpr std::uint64_t maxRatio = 1032, slack = 65536;
        if (size - here > maxRatio * m_inflater.GetBytesLeft() + slack ||
            size > GetMemoryLimit() / 4)
            return {};
        // Grows with what comes, whatever the record says of itself.
        auto joined = std::make_shared<LitBlock>();
        std::size_t room = 0;
        while (m_block && joined->size < size) {
            const std::size_t count =
                std::min<std::uint64_t>(size - joined->size, m_block->size - m_at);
            if (joined->size + count > room) {
                room = std::min<std::uint64_t>(size, 2 * (joined->size + count));
                auto larger = std::make_unique_for_overwrite<std::uint8_t[]>(room);
                std::copy_n(joined->data.get(), joined->size, larger.get());
                joined->data = std::move(larger);
            }
            std::copy_n(m_block->data.get() + m_at, count, joined->data.get() + joined->size);
            joined->size += count;
            m_at += count;
            if (m_at == m_block->size) NextBlock();
        }
        holder = joined;
        return {joined->data.get(), joined->size};
    }

    void NextBlock() {
        m_block = m_inflater.Next();
        m_at = 0;
    }

    LitInflater m_inflater;
    std::shared_ptr<const LitBlock> m_block;
    std::size_t m_at = 0;
};

} // namespace

/// Goes through the records of the file and hands the geodes to workers.
class LitGeometryDecoder::Pass {
public:
    Pass(LitGeometryDecoder& decoder, const QString& path, bool withThreads)
        : m_decoder(decoder),
          m_summary(decoder.m_summary),
          m_path(path),
          m_workers(withThreads),
          m_records(ToSystemPath(path), m_workers) {}

    /// False when the file can't be read by this program.
    bool Run(const std::stop_token& stop) {
        Record record;
        if (!m_records.IsOpen() || !m_records.Next(record)) {
            m_summary.messages << "*** ERROR *** loading " + m_path;
            return false;
        }
        if (record.tag != LIT_RECORD_HEADER || !record.isKnownVersion ||
            !ReadHeader(record.payload))
            return Refuse();
        std::uint32_t count = 1;
        bool isComplete = false;
        while (!isComplete && m_size <= GetMemoryLimit() && !stop.stop_requested() &&
               m_records.Next(record)) {
            isComplete = record.tag == LIT_RECORD_END;
            if (isComplete)
                m_summary.isDamaged |= record.payload.Get<std::uint32_t>() != count;
            else if (!ReadRecord(record))
                return Refuse();
            ++count;
        }
        StartBatch();
        while (!m_decoded.empty())
            HandOn();
        m_summary.isDamaged |= !isComplete;
        return true;
    }

private:
    bool Refuse() {
        m_summary.hasUnknownVersion = true;
        m_summary.messages << "Unknown geometry file version: " + m_path;
        return false;
    }

    bool ReadHeader(LitByteReader header) {
        const auto version = header.Get<double>();
        if (!(version >= LIT_GEOMETRY_VERSION && version < 3)) return false;
        m_summary.version = version;
        header.Skip(4);
        const auto flags = header.Get<std::uint32_t>();
        const auto lengthUnit = header.Get<double>();
        if (flags & LIT_HEADER_UNIT) m_summary.lengthUnit = lengthUnit;
        const auto step = header.Get<float>();
        m_roundedTo = flags & LIT_HEADER_REDUCED ? step : 0;
        // Content.
        header.Skip(4);
        CLitCrypto::Block rights{header.Get<std::uint32_t>(), header.Get<std::uint32_t>()};
        LitGetRightsSeal().DecryptBlock(rights);
        // Number of geodes and triangles.
        header.Skip(16);
        const auto least = header.Get<sglVec3f>(), most = header.Get<sglVec3f>();
        m_modelSize = (most - least).length();
        m_summary.fileIdent = header.GetString();

        LitDocumentRecord& record = m_summary.record;
        record.m_bHasRights = true;
        record.m_nRights = rights[1] == ~rights[0] ? rights[0] : 0;
        record.m_bSignatureModified = flags & LIT_HEADER_SIGNATURE_MODIFIED;
        return header.IsValid();
    }

    /// False for one that is needed and unknown.
    bool ReadRecord(const Record& record) {
        if (!record.isKnownVersion) return !record.isNeeded;
        if (record.tag == LIT_RECORD_GEODE) {
            if (m_block != record.block) StartBatch();
            m_block = record.block;
            m_geodes.push_back(record.payload);
        } else if (record.tag == LIT_RECORD_TREE) {
            m_summary.tree = record.payload;
            m_summary.treeBlock = record.block;
        } else if (record.tag == LIT_RECORD_SIGNATURE) {
            ReadSignature(record.payload);
        } else {
            return !record.isNeeded;
        }
        return true;
    }

    void ReadSignature(LitByteReader payload) {
        LitSignature signature;
        signature.m_bOn = payload.Get<std::uint32_t>() != 0;
        signature.m_nMode = payload.Get<std::uint32_t>();
        signature.m_nCheck = payload.Get<std::uint32_t>();
        signature.m_picturePath = payload.GetString();
        signature.m_text = payload.GetString();
        if (!payload.IsValid()) {
            m_summary.isDamaged = true;
            return;
        }
        LitDocumentRecord& record = m_summary.record;
        record.m_signature = record.m_loadedSignature = signature;
        if (signature.m_nCheck != ComputeSignatureCheck(signature)) {
            record.m_bSignatureModified = true;
            m_summary.messages << "Signature check failed";
        }
    }

    /// Geodes of one block are decoded together, while the next blocks are inflated.
    void StartBatch() {
        if (m_geodes.empty()) return;
        m_decoded.push_back(
            m_workers.Run([&isWanted = m_decoder.m_isWanted, block = std::exchange(m_block, {}),
                           payloads = std::exchange(m_geodes, {}), share = m_records.GetShareDone(),
                           modelSize = m_modelSize, roundedTo = m_roundedTo]() mutable {
                // Its memory is free for the next block as soon as this one is done.
                const std::shared_ptr<const LitBlock> held = std::move(block);
                Batch batch{.geodes = {}, .shareDone = share, .modelSize = modelSize};
                batch.geodes.reserve(payloads.size());
                // Earlier versions told the rounding only of the whole file.
                for (const LitByteReader& payload : payloads)
                    batch.geodes.push_back(DecodeGeode(payload, isWanted, roundedTo));
                return batch;
            }));
        const std::size_t mostAhead = std::size_t(m_workers.GetCount());
        while (!m_decoded.empty() && (m_decoded.size() > mostAhead || IsReady(m_decoded.front())))
            HandOn();
    }

    void HandOn() {
        Batch batch = m_decoded.front().get();
        m_decoded.pop_front();
        for (const LitGeodeData& geode : batch.geodes) {
            m_summary.damagedSets += geode.damagedSets;
            m_size += geode.GetSize();
        }
        m_decoder.Put(std::move(batch));
    }

    LitGeometryDecoder& m_decoder;
    Summary& m_summary;
    const QString m_path;
    /// The records of the next batch, and where they stand.
    std::vector<LitByteReader> m_geodes;
    std::shared_ptr<const LitBlock> m_block;
    std::deque<std::future<Batch>> m_decoded;
    /// Bytes of all geodes.
    std::size_t m_size = 0;
    float m_modelSize = 0;
    float m_roundedTo = 0;
    // Last, so that no thread works for what is gone.
    LitWorkers m_workers;
    RecordReader m_records;
};

const CLitCrypto& LitGetRightsSeal() {
    static const CLitCrypto seal = [] {
        CLitCrypto crypto;
        crypto.SetKey(0x56524B31, 0x56524B32, 0x56524B33, 0x56524B34);
        return crypto;
    }();
    return seal;
}

LitGeometryDecoder::LitGeometryDecoder(const QString& path, IsWanted isWanted)
    : m_isWanted(std::move(isWanted)) {
    const QString file = ToSystemPath(path);
    if (LitGrowingFile::Find(file) || QFileInfo(file).size() > SMALL_FILE)
        m_thread = std::jthread([this, path](std::stop_token stop) { Run(path, true, stop); });
    else
        Run(path, false, {});
}

LitGeometryDecoder::~LitGeometryDecoder() = default;

void LitGeometryDecoder::Run(const QString& path, bool withThreads, const std::stop_token& stop) {
    try {
        m_summary.isReadable = Pass(*this, path, withThreads).Run(stop);
    } catch (const std::bad_alloc&) {
        m_summary.messages << "*** ERROR *** loading " + path + ": not enough memory";
    }
    const std::lock_guard lock(m_mutex);
    m_bEnded = true;
    m_changed.notify_one();
}

void LitGeometryDecoder::Put(Batch batch) {
    const std::lock_guard lock(m_mutex);
    m_batches.push_back(std::move(batch));
    m_changed.notify_one();
}

std::optional<LitGeometryDecoder::Batch> LitGeometryDecoder::Next() {
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_bEnded || !m_batches.empty(); });
    if (m_batches.empty()) return {};
    Batch batch = std::move(m_batches.front());
    m_batches.pop_front();
    return batch;
}
