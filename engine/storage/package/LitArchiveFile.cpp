/*
 * Gives libzip a place to write a new archive, through a callback that answers its commands.
 * Beginning opens the file, writing collects bytes in m_waiting until there are enough for a large
 * piece, and seeking or committing empties that buffer first. The real end of the output is thus
 * the file's position plus what waits. Errors are kept in m_error until the library asks for them.
 */
#include "engine/storage/package/LitArchiveFile.h"

#include "engine/storage/io/LitFileReplace.h"

#include <QFile>

#include <cerrno>
#include <memory>

namespace {

class ArchiveFile {
public:
    explicit ArchiveFile(const QString& path) : m_file(path) { zip_error_init(&m_error); }
    ~ArchiveFile() { zip_error_fini(&m_error); }

    static zip_int64_t Handle(void* source, void* data, zip_uint64_t length,
                              zip_source_cmd_t command) {
        auto& self = *static_cast<ArchiveFile*>(source);
        switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_WRITABLE;
        case ZIP_SOURCE_STAT:
            // So the library knows that there is nothing to read.
            return self.Fail(ZIP_ER_READ, ENOENT);
        case ZIP_SOURCE_BEGIN_WRITE:
            // NewOnly makes this fail when the file exists, so an existing one is never
            // overwritten.
            return self.Check(self.m_file.open(QIODevice::WriteOnly | QIODevice::NewOnly));
        case ZIP_SOURCE_WRITE:
            return self.Write(static_cast<const char*>(data), length);
        case ZIP_SOURCE_TELL_WRITE:
            // Bytes that wait count as written: with 65536 in the file and 100 waiting the answer
            // is 65636.
            return self.m_file.pos() + self.m_waiting.size();
        case ZIP_SOURCE_SEEK_WRITE:
            return self.Seek(data, length);
        case ZIP_SOURCE_COMMIT_WRITE:
            return self.Check(self.WriteWaiting());
        // Nothing is undone here; the partial file stays until the caller removes it.
        case ZIP_SOURCE_ROLLBACK_WRITE:
        case ZIP_SOURCE_REMOVE:
            return 0;
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&self.m_error, data, length);
        case ZIP_SOURCE_FREE:
            delete &self;
            return 0;
        default:
            return self.Fail(ZIP_ER_OPNOTSUPP, 0);
        }
    }

private:
    zip_int64_t Fail(int code, int systemCode) {
        zip_error_set(&m_error, code, systemCode);
        return -1;
    }
    zip_int64_t Check(bool isDone) { return isDone ? 0 : Fail(ZIP_ER_WRITE, errno); }

    // The flush hands over Qt's own buffer, too, so that the file's size is right for Seek. The
    // buffer is emptied even after a failure, and an empty one succeeds.
    bool WriteWaiting() {
        const bool isWritten = m_file.write(m_waiting) == m_waiting.size() && m_file.flush();
        m_waiting.resize(0);
        return isWritten;
    }

    zip_int64_t Write(const char* data, zip_uint64_t length) {
        // Larger ones make the system look for large pages, which takes longer than it saves.
        constexpr qsizetype pieceSize = 64 << 10;
        // Counted from where the last flush began. After seeking back the difference is negative,
        // and none begins until the position is this far past m_flushed again.
        constexpr qint64 flushSize = 2 << 20;
        // Pieces may exceed the limit: 40 KB wait, and 30 KB more make one piece of 70 KB. An
        // error may thus show only with a later command.
        m_waiting.append(data, qsizetype(length));
        if (m_waiting.size() >= pieceSize) {
            if (!WriteWaiting()) return Check(false);
            if (m_file.pos() - m_flushed >= flushSize) {
                m_flushed = m_file.pos();
                StartFlush(m_file);
            }
        }
        return zip_int64_t(length);
    }

    zip_int64_t Seek(void* data, zip_uint64_t length) {
        // What waits belongs at the old position, so it must go out before the file moves.
        if (!WriteWaiting()) return Check(false);
        const zip_int64_t place = zip_source_seek_compute_offset(
            zip_uint64_t(m_file.pos()), zip_uint64_t(m_file.size()), data, length, &m_error);
        // A negative place has already left its reason in m_error; Fail would replace it.
        return place < 0 ? -1 : Check(m_file.seek(place));
    }

    QFile m_file;
    QByteArray m_waiting;
    qint64 m_flushed = 0;
    zip_error_t m_error;
};

} // namespace

zip_source_t* MakeArchiveFile(const QString& path) {
    // Owned here until the library has made its source, and deleted on return if it couldn't.
    // Nothing is opened yet, so a bad path shows only when writing begins.
    auto file = std::make_unique<ArchiveFile>(path);
    zip_source_t* const made =
        zip_source_function_create(&ArchiveFile::Handle, file.get(), nullptr);
    // The archive gives it back with its last command.
    if (made) (void)file.release();
    return made;
}
