#pragma once

#include <QByteArray>
#include <QString>

#include <cstddef>
#include <cstdint>
#include <functional>

class QProgressBar;

/// The CRC-32 of zip, gzip and Ethernet. 0 for no bytes.
std::uint32_t Crc32Compute(const void* data, std::size_t length);

/// 0 also for a file that can't be read.
std::uint32_t Crc32ComputeFile(const QString& path);

using LitCrc32Done = std::function<void(std::uint32_t crc)>;

/// These compute on a thread of their own. The bar shows the progress, then `done` gets the
/// checksum on the user-interface thread; neither when the bar is gone by then. False, and nothing
/// starts, when there is nothing to compute.
bool Crc32ComputeLater(const QByteArray& data, QProgressBar* bar, LitCrc32Done done);
bool Crc32ComputeFileLater(const QString& path, QProgressBar* bar, LitCrc32Done done);
