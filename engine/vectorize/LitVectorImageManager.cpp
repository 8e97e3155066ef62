/*
 * Reads drawings from SVG and CGM files and keeps them by path, with the times at which each file
 * and its style sheets were written. LoadImage hands out the kept drawing while these times are
 * unchanged; otherwise it drops the entry, reads the file again and reports the drawing to the IO
 * manager. The pointers it returns belong to m_images.
 */
#include "engine/vectorize/LitVectorImageManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"
#include "platform/Texts.h"

#include <QFileInfo>

namespace {

const LitManagerRegistrar<CLitVectorImageManager> s_imageManagerRegistrar;

constexpr int TEXT_ALL_IMAGES = 10531, TEXT_SVG_FILES = 82704;

/// When the drawing was written, and each of its style sheets. Empty without a file.
std::vector<QDateTime> GetWriteTimes(const QString& path) {
    if (!QFileInfo::exists(path)) return {};
    // IsOutdated compares the whole list, so an added or removed sheet also counts as a change.
    std::vector<QDateTime> written{QFileInfo(path).lastModified()};
    for (const QString& sheet : LitListStyleSheets(path))
        written.push_back(QFileInfo(sheet).lastModified());
    return written;
}

} // namespace

CLitVectorImageManager::CLitVectorImageManager() = default;
CLitVectorImageManager::~CLitVectorImageManager() = default;

bool CLitVectorImageManager::IsVectorImageFile(const QString& path) {
    return path.endsWith(u".svg", Qt::CaseInsensitive);
}

void CLitVectorImageManager::AppendFileFilter(QString& filter) {
    for (const int text : {TEXT_ALL_IMAGES, TEXT_SVG_FILES})
        filter += platform::text(text) + "|*.svg|";
}

CLitVectorGroup* CLitVectorImageManager::LoadImage(const QString& path) {
    CLitVectorGroup* const cached = FindImage(path);
    // Asks for the key, not the pointer: a null result is kept too, and isn't read again until the
    // file changes.
    if (m_images.contains(path) && !IsOutdated(path, cached)) return cached;
    RemoveImage(path);
    // Taken before the reading, so that a change made meanwhile is noticed at the next call.
    m_times[path] = GetWriteTimes(path);
    CLitVectorFontServer* const fonts = m_pVornic ? m_pVornic->GetVectorFontServer() : nullptr;
    if (IsVectorImageFile(path))
        CacheImage(path, CLitVectorImageLoaderSVG(fonts).Load(path));
    else if (path.endsWith(u".cgm", Qt::CaseInsensitive))
        CacheImage(path, CLitVectorImageLoaderCGM().Load(path));
    CLitVectorGroup* const read = FindImage(path);
    if (read && m_pVornic) m_pVornic->GetIOManager()->KeepDrawing(path);
    return read;
}

CLitVectorGroup* CLitVectorImageManager::FindImage(const QString& path) const {
    const auto found = m_images.find(path);
    return found == m_images.end() ? nullptr : found->second.get();
}

// A group other than the kept one is outdated. A file that has vanished isn't, so its drawing
// stays in use.
bool CLitVectorImageManager::IsOutdated(const QString& path, const CLitVectorGroup* group) const {
    const CLitVectorGroup* const cached = FindImage(path);
    if (cached && cached != group) return true;
    const auto read = m_times.find(path);
    const std::vector<QDateTime> written = GetWriteTimes(path);
    return read != m_times.end() && !written.empty() && written != read->second;
}

// An existing entry would win, hence the RemoveImage before it in LoadImage.
void CLitVectorImageManager::CacheImage(const QString& path, const LitRef<CLitVectorGroup>& group) {
    m_images.emplace(path, group);
}

void CLitVectorImageManager::RemoveImage(const QString& path) {
    m_images.erase(path);
    if (m_pVornic) m_pVornic->GetIOManager()->ForgetDrawing(path);
}
