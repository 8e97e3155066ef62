/*
 * Reads a geometry file as a stream of records: a header, then geodes, a tree and a signature, and
 * an end record with the number of records before it. The calling thread cuts the records out of
 * inflated blocks and hands the geodes of each block to workers as one batch. Decoded batches
 * reach the builder in file order, and the tree is built once all geodes are there. Damage after
 * the header mostly doesn't stop the load: what could be read is returned and the loader is marked
 * incomplete.
 */
#include "engine/storage/LitVRKLoader.h"

#include "engine/settings/LitPreferences.h"
#include "engine/storage/LitGeometryBuilder.h"
#include "engine/storage/LitGeometryRecords.h"
#include "engine/storage/LitInflater.h"
#include "Fennix/LitCrypto.h"
#include "Fennix/LitReadingState.h"
#include "Fennix/LitURI.h"
#include "Fennix/LitXmlLog.h"
#include "sgl/LitDBRoot.h"

#include <QFileInfo>

#include <algorithm>
#include <deque>

#include <unistd.h>

namespace {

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
        // The head is read to its end before the payload is taken, because the second Take puts
        // the payload's block in the place of the head's.
        const LitByteReader bytes = Take(LIT_RECORD_HEAD_SIZE, record.block);
        LitByteReader head = bytes;
        record.tag = head.Get<std::uint32_t>();
        record.isKnownVersion = head.Get<std::uint16_t>() <= LIT_RECORD_VERSION;
        record.isNeeded = head.Get<std::uint16_t>() & LIT_FLAG_NEEDED;
        const auto length = head.Get<std::uint64_t>();
        if (!head.IsValid() || length % 4 != 0) return false;
        record.payload = Take(length, record.block);
        // A shorter payload means that the stream ended inside the record.
        return record.payload.GetSize() == length;
    }

private:
    /// So many bytes, in the block where they are or, when they lie in several, in one of their
    /// own. Fewer when the stream ends or can't hold as many.
    LitByteReader Take(std::uint64_t size, std::shared_ptr<const LitBlock>& holder) {
        // Zero bytes don't fetch a new block, so an empty payload at the end of a block still has
        // that block as its holder.
        if (!m_block || (m_at == m_block->size && size > 0)) NextBlock();
        if (!m_block) return {};
        const std::size_t here = m_block->size - m_at;
        // The usual case copies nothing: the reader points into the block, and the holder keeps
        // the block alive.
        if (size <= here) {
            holder = m_block;
            m_at += size;
            return {m_block->data.get() + m_at - size, std::size_t(size)};
        }

        // No byte of the file stands for more than so many.
        constexpr std::uint64_t maxRatio = 1032, slack = 65536;
        // Refuses a length that the rest of the file can't yield, before memory is taken for it.
        // With 1000 bytes left, the limit is 1032 * 1000 + 65536 = 1,097,536 bytes beyond the
        // current block.
        if (size - here > maxRatio * m_inflater.GetBytesLeft() + slack) return {};
        // Grows with what comes, whatever the record says of itself.
        auto joined = std::make_shared<LitBlock>();
        std::size_t room = 0;
        while (m_block && joined->size < size) {
            const std::size_t count =
                std::min<std::uint64_t>(size - joined->size, m_block->size - m_at);
            if (joined->size + count > room) {
                // Doubling keeps the copying low, and the wanted size caps it. For 1,000,000 bytes
                // that come as 100,000 and then 300,000, the room is first 200,000, then 800,000.
                room = std::min<std::uint64_t>(size, 2 * (joined->size + count));
                auto larger = std::make_unique_for_overwrite<std::uint8_t[]>(room);
                std::copy_n(joined->data.get(), joined->size, larger.get());
                joined->data = std::move(larger);
            }
            std::copy_n(m_block->data.get() + m_at, count, joined->data.get() + joined->size);
            joined->size += count;
            m_at += count;
            // At the end of the stream m_block becomes null, which ends the loop with fewer bytes
            // than asked for; Next sees that by the size.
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

/// Sets the version of the file being read, and puts the former one back.
class VersionScope {
public:
    VersionScope() : m_dFormer(LoadingDocumentVersion()) {}
    ~VersionScope() { LoadingDocumentVersion() = m_dFormer; }

private:
    const double m_dFormer;
};

/// Read before threads have started.
constexpr std::int64_t SMALL_FILE = 100'000;

/// What the geometry of one file may take: more couldn't be shown, and only a file made to do harm
/// holds it.
std::size_t GetMemoryLimit() {
    // Three quarters of the physical memory: 4,194,304 pages of 4096 bytes give 3,145,728 pages,
    // which is 12 GiB.
    return std::size_t(sysconf(_SC_PHYS_PAGES)) / 4 * 3 * std::size_t(sysconf(_SC_PAGESIZE));
}

void Log(const QString& text) { CLitXmlLog::Instance().WriteMessage(text); }

} // namespace

class CLitVRKLoader::Reader {
public:
    Reader(CLitVRKLoader& loader, const QString& path, const Identifiers* wanted)
        : m_loader(loader),
          m_path(path),
          m_workers(QFileInfo(ToSystemPath(path)).size() > SMALL_FILE),
          m_records(ToSystemPath(path), m_workers) {
        // The set is captured by its address and asked from worker threads, so it must stay alive
        // and unchanged until the load is over.
        if (wanted) m_isWanted = [wanted](const QString& ident) { return wanted->contains(ident); };
    }

    std::unique_ptr<CLitDBRoot> Run() {
        Record record;
        // Without a readable first record there is nothing to show, so this ends the load instead
        // of marking damage.
        if (!m_records.IsOpen() || !m_records.Next(record)) {
            Log("*** ERROR *** loading " + m_path);
            return nullptr;
        }
        if (record.tag != LIT_RECORD_HEADER || !record.isKnownVersion ||
            !ReadHeader(record.payload)) {
            Log("Unknown geometry file version: " + m_path);
            return nullptr;
        }
        // The header is the first record counted. A header, two geodes and a tree make 4 by the
        // time the end record is compared.
        std::uint32_t count = 1;
        bool isComplete = false;
        while (!isComplete && m_records.Next(record)) {
            isComplete = record.tag == LIT_RECORD_END;
            if (isComplete)
                m_bIsDamaged |= record.payload.Get<std::uint32_t>() != count;
            else if (!ReadRecord(record))
                return nullptr;
            ++count;
            // The sum grows as batches are taken over, not as records are read. Stopping before
            // the end record leaves isComplete false, so the geodes read so far are kept and the
            // file counts as damaged.
            if (m_size > GetMemoryLimit()) break;
            if (m_loader.m_progress) m_loader.m_progress(m_records.GetShareDone());
        }
        // Batches may still be with the workers; the builder needs their geodes before it makes a
        // tree or a list.
        FinishGeodes();

        m_bIsDamaged |= !isComplete;
        // Without a usable tree the geodes are still worth having, so they go into a list.
        if (!m_tree.payload.GetSize() || !m_builder.BuildTree(m_tree.payload)) {
            m_bIsDamaged = true;
            m_builder.BuildList();
        }
        if (m_damagedSets)
            Log(QString::number(m_damagedSets) + " damaged meshes left out: " + m_path);
        if (m_bIsDamaged) Log("*** ERROR *** loading " + m_path + ": the file is damaged");
        m_loader.m_bIncomplete = m_bIsDamaged || m_damagedSets;

        auto root = std::make_unique<CLitDBRoot>();
        root->SetRoot(m_builder.GetRoot());
        return root;
    }

private:
    bool ReadHeader(LitByteReader header) {
        const auto version = header.Get<double>();
        // Written as a negated range so that a version that isn't a number is refused as well.
        if (!(version >= LIT_GEOMETRY_VERSION && version < 3)) return false;
        LoadingDocumentVersion() = version;
        header.Skip(4);
        const auto flags = header.Get<std::uint32_t>();
        // Unit, accuracy and content.
        header.Skip(16);
        // Braces fix the order of the two reads: the first word is the rights, the second their
        // check.
        CLitCrypto::Block rights{header.Get<std::uint32_t>(), header.Get<std::uint32_t>()};
        GetRightsSeal().DecryptBlock(rights);
        // Number of geodes and triangles, box.
        header.Skip(40);
        m_loader.m_fileIdent = header.GetString();

        LitDocumentRecord& record = m_loader.m_record;
        record = {};
        record.m_bHasRights = true;
        // The second word must be the complement of the first, as 0xFFFFFFFA is of 5. If it isn't,
        // the record still says that it has rights, but with no bit set.
        record.m_nRights = rights[1] == ~rights[0] ? rights[0] : 0;
        record.m_bSignatureModified = flags & LIT_HEADER_SIGNATURE_MODIFIED;
        // Asked once after all reads, so a header that is too short is refused here.
        return header.IsValid();
    }

    /// False when the file can't be read by this program.
    bool ReadRecord(Record& record) {
        const bool isKnown = record.isKnownVersion &&
                             (record.tag == LIT_RECORD_GEODE || record.tag == LIT_RECORD_TREE ||
                              record.tag == LIT_RECORD_SIGNATURE);
        // An unknown tag, or a known one in a newer version, is passed over unless the record is
        // flagged as needed; then the whole load fails.
        if (!isKnown) {
            if (!record.isNeeded) return true;
            Log("Unknown geometry file version: " + m_path);
            return false;
        }
        if (record.tag == LIT_RECORD_GEODE) {
            // The batch holds its block, so the address can't be reused and comparing pointers is
            // enough. A geode that was joined from several blocks has a block of its own and so
            // becomes a batch of its own.
            if (m_batch.block != record.block) StartBatch();
            m_batch.block = record.block;
            m_batch.geodes.push_back(record.payload);
        } else if (record.tag == LIT_RECORD_TREE) {
            // The copy also holds the block, which keeps the payload valid until Run builds the
            // tree. A later tree record replaces an earlier one.
            m_tree = record;
        } else {
            ReadSignature(record.payload);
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
            m_bIsDamaged = true;
            return;
        }
        LitDocumentRecord& record = m_loader.m_record;
        record.m_signature = record.m_loadedSignature = signature;
        // A signature that fails its check is kept and marked as modified; it doesn't make the
        // file damaged.
        if (signature.m_nCheck != ComputeSignatureCheck(signature)) {
            record.m_bSignatureModified = true;
            Log("Signature check failed");
        }
    }

    /// Geodes of one block are decoded together, while the next blocks are inflated.
    struct Batch {
        std::shared_ptr<const LitBlock> block;
        std::vector<LitByteReader> geodes;
    };

    void StartBatch() {
        if (m_batch.geodes.empty()) return;
        // The exchange moves block and payloads into the task and leaves an empty batch behind, so
        // this thread can go on filling m_batch while the worker reads.
        m_decoded.push_back(m_workers.Run([this, batch = std::exchange(m_batch, {})] {
            std::vector<LitGeodeData> geodes;
            geodes.reserve(batch.geodes.size());
            for (const LitByteReader& payload : batch.geodes)
                geodes.push_back(DecodeGeode(payload, m_isWanted));
            return geodes;
        }));
        // Limits the decoded geometry that waits here. With a count of 4, up to 8 batches may be
        // pending; beyond that this thread waits for the oldest. Only the front is taken, even if
        // later ones are ready, which keeps the file's order.
        const std::size_t mostAhead = 2 * std::size_t(m_workers.GetCount());
        while (!m_decoded.empty() && (m_decoded.size() > mostAhead || IsReady(m_decoded.front())))
            TakeGeodes();
    }

    void TakeGeodes() {
        // Getting the result waits for it and rethrows what the worker threw, so a lack of memory
        // there reaches the handler in Load.
        for (LitGeodeData& geode : m_decoded.front().get()) {
            m_damagedSets += geode.damagedSets;
            m_size += geode.GetSize();
            m_builder.AddGeode(std::move(geode));
        }
        m_decoded.pop_front();
    }

    void FinishGeodes() {
        StartBatch();
        while (!m_decoded.empty())
            TakeGeodes();
    }

    CLitVRKLoader& m_loader;
    const QString m_path;
    std::function<bool(const QString&)> m_isWanted;
    LitGeometryBuilder m_builder{CLitPreferences::GetInstance().GetVertexWelding()};
    // Has an empty payload until a tree record comes, which is how Run knows that there was none.
    Record m_tree;
    Batch m_batch;
    std::deque<std::future<std::vector<LitGeodeData>>> m_decoded;
    /// Bytes of all arrays.
    std::size_t m_size = 0;
    int m_damagedSets = 0;
    bool m_bIsDamaged = false;
    // Last, so that no thread works for what is gone.
    LitWorkers m_workers;
    // Stands after m_workers because its constructor takes them, and members are made in the order
    // of their declaration.
    RecordReader m_records;
};

const CLitCrypto& CLitVRKLoader::GetRightsSeal() {
    // Made at the first call and only read afterwards.
    static const CLitCrypto seal = [] {
        CLitCrypto crypto;
        crypto.SetKey(0x56524B31, 0x56524B32, 0x56524B33, 0x56524B34);
        return crypto;
    }();
    return seal;
}

std::unique_ptr<CLitDBRoot> CLitVRKLoader::Load(const QString& path, const Identifiers* wanted) {
    // A load that returns null may leave this false, so callers must look at both, as
    // LitReadGeometryFile does.
    m_bIncomplete = false;
    // Declared outside the try block: the reader and its threads are gone before the former
    // version is put back, also after an exception.
    const VersionScope version;
    try {
        return Reader(*this, path, wanted).Run();
    } catch (const std::bad_alloc&) {
        Log("*** ERROR *** loading " + path + ": not enough memory");
        return nullptr;
    }
}
