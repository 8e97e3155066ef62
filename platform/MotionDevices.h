#pragma once

#include <QByteArray>
#include <QObject>
#include <QSet>

#include <cstdint>
#include <functional>
#include <vector>

namespace platform {

struct MotionReport {
    std::uint16_t vendor = 0;
    /// A HID input report, its id first.
    QByteArray bytes;
};

/// The multi-axis controllers ("3D mice") of the machine, also those that are plugged in later.
/// Their /dev/hidraw files must be readable for the user, which takes a udev rule.
class MotionDevices : public QObject {
public:
    /// Gets all that a device has sent since the last call, in order.
    using Receiver = std::function<void(const std::vector<MotionReport>&)>;

    explicit MotionDevices(Receiver receiver, QObject* parent = nullptr);

    /// Takes over a non-blocking file of which each read gives one report. When it ends, the
    /// receiver is called without reports.
    void addDevice(int file, std::uint16_t vendor, const QString& name = {});

    /// Whether a HID report descriptor declares usage 8 of page 1.
    static bool describesMultiAxisController(const QByteArray& descriptor);

private:
    void scan();

    Receiver m_receiver;
    QSet<QString> m_openNames;
};

} // namespace platform
