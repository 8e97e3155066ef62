#pragma once

#include "engine/storage/geometryfile/LitGeodeData.h"
#include "engine/storage/io/LitDocumentRecord.h"

#include <QStringList>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

class CLitCrypto;
struct LitBlock;

/// Keeps the rights of a file from casual edits.
const CLitCrypto& LitGetRightsSeal();

/// Inflates, checks and decodes a geometry file on threads of its own, while its owner does
/// something else. It makes no object of the scene graph and writes nothing into the log.
class LitGeometryDecoder {
public:
    using IsWanted = std::function<bool(const QString&)>;

    /// Begins at once. `isWanted` is asked from any thread; null takes all geodes.
    LitGeometryDecoder(const QString& path, IsWanted isWanted);
    /// Gives up what is left.
    ~LitGeometryDecoder();

    /// Geodes that follow one another in the file.
    struct Batch {
        std::vector<LitGeodeData> geodes;
        /// Of the file, from 0 to 1.
        double shareDone = 0;
        /// Diagonal of the whole model's box.
        float modelSize = 0;
    };
    /// Waits for those that come next; nothing at the end.
    std::optional<Batch> Next();

    /// Contents of a file besides its geodes, and the result of reading it.
    struct Summary {
        /// Not so: it is none that this program can use, whatever geodes have come.
        bool isReadable = false;
        /// Because another version of the program has written it.
        bool hasUnknownVersion = false;
        bool isDamaged = false;
        int damagedSets = 0;
        double version = 0;
        QString fileIdent;
        /// In metres; 0 where the file doesn't tell.
        double lengthUnit = 0;
        LitDocumentRecord record;
        /// Empty without one.
        LitByteReader tree;
        std::shared_ptr<const LitBlock> treeBlock;
        /// For the log.
        QStringList messages;
    };
    /// Once Next has answered nothing.
    const Summary& GetSummary() const { return m_summary; }

private:
    class Pass;

    void Run(const QString& path, bool withThreads, const std::stop_token& stop);
    void Put(Batch batch);

    const IsWanted m_isWanted;
    /// The decoding thread's until the end.
    Summary m_summary;

    /// Guards the batches and the mark of the end.
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Batch> m_batches;
    bool m_bEnded = false;
    // Last, so that it doesn't work for what is gone.
    std::jthread m_thread;
};
