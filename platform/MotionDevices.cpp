/*
 * Reads multi-axis controllers from their hidraw files. A change in /dev starts a timer, whose end
 * leads to scan(); this opens the devices that aren't open yet and whose descriptor fits, and
 * addDevice() ties each file to a notifier. When data arrives, the notifier's handler reads until
 * nothing is left and passes the batch on. A file is closed with its notifier, and the set of open
 * names keeps scan() from opening a device twice.
 */
#include "platform/MotionDevices.h"

#include <QDir>
#include <QFileSystemWatcher>
#include <QSocketNotifier>
#include <QTimer>

#include <fcntl.h>
#include <unistd.h>

namespace platform {
namespace {

QByteArray readDeviceFile(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

/// From the line "HID_ID=bus:vendor:product".
std::uint16_t vendorOf(const QByteArray& properties) {
    const QByteArray id = properties.mid(properties.indexOf("HID_ID="));
    return std::uint16_t(id.split(':').value(1).toUInt(nullptr, 16));
}

} // namespace

MotionDevices::MotionDevices(Receiver receiver, QObject* parent)
    : QObject(parent), m_receiver(std::move(receiver)) {
    // A new device gets its permissions a moment after its file.
    constexpr int kSettleMs = 1000;
    auto* const settled = new QTimer(this);
    settled->setSingleShot(true);
    settled->setInterval(kSettleMs);
    connect(settled, &QTimer::timeout, this, &MotionDevices::scan);
    if (!QFileInfo::exists(QStringLiteral("/sys/class/hidraw"))) return;
    auto* const watcher = new QFileSystemWatcher({QStringLiteral("/dev")}, this);
    // Each further change starts the time anew, so a burst of changes ends in one scan.
    connect(watcher, &QFileSystemWatcher::directoryChanged, settled, qOverload<>(&QTimer::start));
    settled->start();
}

void MotionDevices::scan() {
    const QDir devices(QStringLiteral("/sys/class/hidraw"));
    for (const QString& name : devices.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString folder = devices.filePath(name) + QStringLiteral("/device/");
        // A device that fails to open isn't entered in m_openNames, so the next scan tries it
        // again.
        if (m_openNames.contains(name) ||
            !describesMultiAxisController(readDeviceFile(folder + "report_descriptor")))
            continue;
        const int file = open("/dev/" + name.toLatin1(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
        if (file >= 0) addDevice(file, vendorOf(readDeviceFile(folder + "uevent")), name);
    }
}

void MotionDevices::addDevice(int file, std::uint16_t vendor, const QString& name) {
    m_openNames.insert(name);
    auto* const notifier = new QSocketNotifier(file, QSocketNotifier::Read, this);
    // The signal comes from the QObject part of the destructor, when the notifier has already let
    // go of the descriptor.
    connect(notifier, &QObject::destroyed, [file] { close(file); });
    connect(notifier, &QSocketNotifier::activated, this, [=, this] {
        std::vector<MotionReport> reports;
        char buffer[1024];
        ssize_t count = 0;
        while ((count = read(file, buffer, sizeof buffer)) > 0)
            reports.push_back({vendor, QByteArray(buffer, count)});
        // An empty list means the end to the receiver, so a wake-up without data returns before
        // the call.
        if (count == 0 || (errno != EAGAIN && errno != EINTR)) {
            notifier->setEnabled(false);
            notifier->deleteLater();
            m_openNames.remove(name);
            reports.clear();
        } else if (reports.empty()) {
            return;
        }
        m_receiver(reports);
    });
}

bool MotionDevices::describesMultiAxisController(const QByteArray& descriptor) {
    constexpr std::uint8_t kUsagePage = 0x04, kUsage = 0x08, kSizeBits = 0x03;
    constexpr std::uint32_t kMultiAxisController = 0x10008;
    std::uint32_t page = 0;
    for (qsizetype at = 0; at < descriptor.size();) {
        const auto head = std::uint8_t(descriptor[at++]);
        // The low two bits give the size, with 3 for four bytes. The bytes 05 01 09 08 read as
        // page 1, then usage 8; 1 << 16 | 8 is 0x10008, a match.
        const int size = (head & kSizeBits) == kSizeBits ? 4 : head & kSizeBits;
        std::uint32_t value = 0;
        for (int i = 0; i < size && at < descriptor.size(); ++i)
            value |= std::uint32_t(std::uint8_t(descriptor[at++])) << 8 * i;
        if ((head & ~kSizeBits) == kUsagePage) page = value;
        // A usage of four bytes names its page itself.
        if ((head & ~kSizeBits) == kUsage &&
            (size == 4 ? value : page << 16 | value) == kMultiAxisController)
            return true;
    }
    return false;
}

} // namespace platform
