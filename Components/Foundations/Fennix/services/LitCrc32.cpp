#include "Fennix/services/LitCrc32.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QPointer>
#include <QProgressBar>
#include <QThreadPool>

#include <algorithm>

#include <zlib.h>

namespace {

constexpr qint64 kChunk = 102400;

std::uint32_t update(std::uint32_t crc, const void* data, std::size_t length) {
    return std::uint32_t(crc32_z(crc, static_cast<const Bytef*>(data), length));
}

template <class OnRead>
std::uint32_t readFile(const QString& path, OnRead onRead) {
    std::uint32_t crc = 0;
    QFile file(path);
    if (QFileInfo(path).isDir() || !file.open(QIODevice::ReadOnly)) return crc;
    QByteArray chunk(kChunk, Qt::Uninitialized);
    qint64 done = 0;
    for (qint64 read; (read = file.read(chunk.data(), kChunk)) > 0;) {
        crc = update(crc, chunk.constData(), std::size_t(read));
        done += read;
        onRead(done, file.size());
    }
    return crc;
}

// The bar is only touched on the thread that it lives on.
void onBar(const QPointer<QProgressBar>& bar, std::function<void(QProgressBar&)> then) {
    QMetaObject::invokeMethod(
        qApp,
        [bar, then = std::move(then)] {
            if (bar) then(*bar);
        },
        Qt::QueuedConnection);
}

void showPercent(const QPointer<QProgressBar>& bar, qint64 part, qint64 whole) {
    onBar(bar, [percent = int(part * 100 / std::max<qint64>(whole, 1))](QProgressBar& bar) {
        bar.setValue(percent);
    });
}

template <class Work>
void start(QProgressBar* bar, LitCrc32Done done, Work work) {
    bar->setRange(0, 100);
    bar->setValue(0);
    QThreadPool::globalInstance()->start([bar = QPointer(bar), done = std::move(done), work] {
        const std::uint32_t crc = work(bar);
        onBar(bar, [done, crc](QProgressBar&) { done(crc); });
    });
}

} // namespace

std::uint32_t Crc32Compute(const void* data, std::size_t length) {
    return data ? update(0, data, length) : 0;
}

std::uint32_t Crc32ComputeFile(const QString& path) {
    return readFile(path, [](qint64, qint64) {});
}

bool Crc32ComputeLater(const QByteArray& data, QProgressBar* bar, LitCrc32Done done) {
    if (data.isEmpty() || !bar) return false;
    start(bar, std::move(done), [data](const QPointer<QProgressBar>& bar) {
        std::uint32_t crc = 0;
        for (qint64 at = 0; at < data.size(); at += kChunk) {
            crc =
                update(crc, data.constData() + at, std::size_t(std::min(kChunk, data.size() - at)));
            showPercent(bar, at, data.size());
        }
        return crc;
    });
    return true;
}

bool Crc32ComputeFileLater(const QString& path, QProgressBar* bar, LitCrc32Done done) {
    if (!QFileInfo(path).isFile() || !bar) return false;
    start(bar, std::move(done), [path](const QPointer<QProgressBar>& bar) {
        return readFile(path, [&](qint64 read, qint64 size) { showPercent(bar, read, size); });
    });
    return true;
}
