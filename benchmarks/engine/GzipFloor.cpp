/*
 * Inflates a gzip file in pieces of 1 MiB, or deflates a buffer with one write at level 9, and
 * reports failures as std::runtime_error.
 */
#include "benchmarks/engine/GzipFloor.h"

#include <QFile>

#include <stdexcept>

#include <zlib.h>

namespace bench {

std::size_t inflateFile(const QString& path, std::vector<char>* content) {
    std::vector<char> buffer(1 << 20);
    std::size_t size = 0;
    const gzFile file = gzopen(QFile::encodeName(path), "rb");
    require(file, "the file can't be opened");
    gzbuffer(file, 1 << 17);
    // gzread answers 0 at the end, which ends the loop, and -1 on an error, which enters it and is
    // caught by the check.
    while (const int count = gzread(file, buffer.data(), unsigned(buffer.size()))) {
        require(count > 0, "the file can't be inflated");
        if (content) content->insert(content->end(), buffer.data(), buffer.data() + count);
        size += std::size_t(count);
    }
    gzclose(file);
    return size;
}

void deflateToFile(const QString& path, const std::vector<char>& content) {
    const gzFile file = gzopen(QFile::encodeName(path), "wb9");
    require(file, "the file can't be written");
    gzbuffer(file, 1 << 17);
    const int written = gzwrite(file, content.data(), unsigned(content.size()));
    // gzclose writes out what zlib still buffers, so the file is complete only if closing succeeds
    // too.
    require(gzclose(file) == Z_OK && written == int(content.size()),
            "the stream can't be deflated");
}

void require(bool condition, const char* whatFailed) {
    if (!condition) throw std::runtime_error(whatFailed);
}

} // namespace bench
