/*
 * Lets readers follow a file that another thread is still writing. Announce enters a weak
 * reference under the canonical path, Find turns it into a shared one, and readers block in
 * WaitFor until SetWritten or End brings the count they need.
 */
#include "engine/storage/geometryfile/LitGrowingFile.h"

#include <QFileInfo>

#include <limits>
#include <map>
#include <mutex>

namespace {

struct Announced {
    /// Guards the files: decoders look for theirs from their own threads.
    std::mutex mutex;
    std::map<QString, std::weak_ptr<LitGrowingFile>> files;
};

Announced& GetAnnounced() {
    static Announced announced;
    return announced;
}

} // namespace

std::shared_ptr<LitGrowingFile> LitGrowingFile::Announce(const QString& path, std::int64_t size) {
    const auto file = std::make_shared<LitGrowingFile>(size);
    Announced& announced = GetAnnounced();
    const std::lock_guard lock(announced.mutex);
    std::erase_if(announced.files, [](const auto& entry) { return entry.second.expired(); });
    // The canonical path of a file that doesn't exist is empty, so the file must be there before
    // it is announced.
    announced.files[QFileInfo(path).canonicalFilePath()] = file;
    return file;
}

std::shared_ptr<const LitGrowingFile> LitGrowingFile::Find(const QString& path) {
    Announced& announced = GetAnnounced();
    const std::lock_guard lock(announced.mutex);
    const auto found = announced.files.find(QFileInfo(path).canonicalFilePath());
    return found == announced.files.end() ? nullptr : found->second.lock();
}

void LitGrowingFile::SetWritten(std::int64_t count) {
    m_written = count;
    m_written.notify_all();
}

void LitGrowingFile::End() { SetWritten(std::numeric_limits<std::int64_t>::max()); }

void LitGrowingFile::WaitFor(std::int64_t count) const {
    // The wait returns at once if the count has changed since it was loaded, so no notification is
    // missed.
    for (std::int64_t written; (written = m_written) < count;)
        m_written.wait(written);
}
