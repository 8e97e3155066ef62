/*
 * Keeps named numbers, texts and binary data in a tree of folders that other programs may share,
 * one text file for the values of each key. A `RegistryKey` names a place in the tree; its methods
 * turn that into folders and, for values, ask the one `Registry` while they hold its mutex. That
 * holds a `Key` for each folder it was asked for: `refresh` reads the file when its stamp has
 * changed, and `save` lays pending changes over what was read. To save, the order is lock,
 * refresh, write. While a `RegistryBatch` lives, changes gather in memory, and the end of the last
 * one saves them.
 */
#include "platform/Registry.h"

#include "platform/SafeFile.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QLoggingCategory>
#include <QStandardPaths>
#include <QUrl>

#include <algorithm>
#include <map>
#include <mutex>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

Q_LOGGING_CATEGORY(registryLog, "registry")

/// A key is a folder; its values stand in this file, one a line: name=kind:value.
constexpr QLatin1StringView valuesFile("/@values");

/// Nothing stands for a removed value.
using Changes = std::map<QString, std::optional<RegistryValue>>;
using Values = std::map<QString, RegistryValue>;

/// The first one is written to, and its values come before those of the others.
QStringList treeFolders(bool machine) {
    QStringList folders{QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)};
    if (machine) folders = qEnvironmentVariable("XDG_CONFIG_DIRS").split(':', Qt::SkipEmptyParts);
    // Reached when the variable is unset, empty or nothing but colons. The list must not stay
    // empty, as `treeFolder` and `keyFolder` take its first entry.
    if (folders.isEmpty()) folders << QStringLiteral("/etc/xdg");
    for (QString& folder : folders)
        folder += QStringLiteral("/KavroVornic");
    return folders;
}

QString treeFolder(bool machine) { return treeFolders(machine).first(); }

/// Names come from programs and documents: none may lead out of the tree.
QStringList keyFolders(bool machine, const QString& path) {
    QString place;
    for (const QString& name : path.split('\\', Qt::SkipEmptyParts)) {
        // A slash becomes %2F, so one name is one folder. "@" is encoded too, which keeps a subkey
        // from taking the name of "@values" or "@lock".
        QByteArray encoded = QUrl::toPercentEncoding(name, " ()+,'&");
        // Without this, ".." would climb out of the key: "a\..\b" gives "/a/%2E./b". It also keeps
        // the folder from being a hidden one, which `subkeyNames` would not list.
        if (encoded.startsWith('.')) encoded.replace(0, 1, "%2E");
        place += '/' + QString::fromLatin1(encoded);
    }
    QStringList folders = treeFolders(machine);
    for (QString& folder : folders)
        folder += place;
    return folders;
}

QString keyFolder(bool machine, const QString& path) { return keyFolders(machine, path).first(); }

// Keeps a name or text on one line and free of "=", so that the first "=" of a line always ends
// the name. Going byte by byte is enough, since no byte of a longer UTF-8 character equals one of
// these.
QByteArray escaped(const QString& text) {
    QByteArray result;
    for (const char c : text.toUtf8()) {
        switch (c) {
        case '\\':
            result += "\\\\";
            break;
        case '\n':
            result += "\\n";
            break;
        case '\r':
            result += "\\r";
            break;
        case '=':
            result += "\\e";
            break;
        default:
            result += c;
        }
    }
    return result;
}

QString unescaped(QByteArrayView text) {
    QByteArray result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        // A backslash at the very end has nothing to escape and stays as it is.
        if (text[i] != '\\' || i + 1 == text.size()) {
            result += text[i];
            continue;
        }
        const char c = text[++i];
        // Any other character stands for itself, which also turns a doubled backslash back into
        // one.
        result += c == 'n' ? '\n' : c == 'r' ? '\r' : c == 'e' ? '=' : c;
    }
    return QString::fromUtf8(result);
}

// The name "a=b" with the number 5 becomes "a\eb=number:5". Binary data is what remains when the
// value is neither number nor text, so a new kind needs its own branch here and in `parsedValue`.
QByteArray toLine(const QString& name, const RegistryValue& value) {
    QByteArray line = escaped(name);
    if (const auto number = value.number())
        line += "=number:" + QByteArray::number(*number);
    else if (const auto text = value.text())
        line += "=text:" + escaped(*text);
    else
        line += "=binary:" + value.bytes()->toHex();
    return line + '\n';
}

// Nothing for an unknown kind or a number that doesn't fit 32 bits, such as "number:4294967296";
// `refresh` then counts the line as damaged.
std::optional<RegistryValue> parsedValue(QByteArrayView text) {
    const auto after = [&](const char* kind) { return text.sliced(qsizetype(qstrlen(kind))); };
    if (text.startsWith("number:")) {
        bool isNumber = false;
        const std::uint32_t number = after("number:").toByteArray().toUInt(&isNumber);
        if (isNumber) return number;
    } else if (text.startsWith("text:")) {
        return unescaped(after("text:"));
    } else if (text.startsWith("binary:")) {
        return QByteArray::fromHex(after("binary:").toByteArray());
    }
    return {};
}

/// The values of one key as this program last saw them.
struct Key {
    Values values;
    /// Of a batch. What it can't save, as on a full disk, stays here for the next time.
    Changes unsaved;

    /// Reads the file again when it is another one than the last time. False when it can't be read
    /// for now, as on a share that is away: the values stay, and what the file holds is unknown.
    bool refresh(const QString& folder) {
        // Taken before the file is read: if the file changes in between, the stamp kept is the
        // older one, and the next call reads again.
        const std::optional<Stamp> stamp = Stamp::of(folder + valuesFile);
        if (!stamp) return false;
        if (*stamp == m_stamp) return true;
        QByteArray content;
        QFile file(folder + valuesFile);
        // Without a file there is nothing to read, but the values of one that has gone must still
        // be cleared below.
        if (*stamp != Stamp()) {
            if (!file.open(QIODevice::ReadOnly)) return false;
            content = file.readAll();
            if (file.error() != QFile::NoError) return false;
        }
        // Set only once the reading has succeeded, so that a failure leaves stamp and values as
        // they were and the next call tries again.
        m_stamp = *stamp;
        values.clear();
        int broken = 0;
        for (const QByteArray& line : content.split('\n')) {
            if (line.isEmpty()) continue;
            const qsizetype end = line.indexOf('=');
            const auto value =
                end < 0 ? std::nullopt : parsedValue(QByteArrayView(line).sliced(end + 1));
            if (value)
                values.insert_or_assign(unescaped(QByteArrayView(line).first(end)), *value);
            else
                ++broken;
        }
        if (broken)
            qCWarning(registryLog, "%s: damaged settings left out: %d", qPrintable(file.fileName()),
                      broken);
        return true;
    }

    // Call it right after a successful `refresh` and under the tree's lock: the whole file is
    // written from `values` and `unsaved`. On failure both stay untouched, so that the changes can
    // be tried again.
    bool save(const QString& folder) {
        Values changed = values;
        for (const auto& [name, value] : unsaved) {
            changed.erase(name);
            if (value) changed.emplace(name, *value);
        }
        // Setting a value to what it already is costs no writing. A missing file is written even
        // when nothing differs.
        if (changed == values && QFileInfo::exists(folder + valuesFile)) {
            unsaved.clear();
            return true;
        }

        QByteArray content;
        for (const auto& [name, value] : changed)
            content += toLine(name, value);
        QString reason;
        if (!saveFile(folder + valuesFile, content, &reason)) {
            qCWarning(registryLog, "%s can't be saved: %s", qPrintable(folder + valuesFile),
                      qPrintable(reason));
            return false;
        }
        unsaved.clear();
        values = std::move(changed);
        // Spares the next `refresh` from reading back what was just written. If the stamp can't be
        // had, the empty one differs from that of any file and makes it read.
        m_stamp = Stamp::of(folder + valuesFile).value_or(Stamp());
        return true;
    }

private:
    // Tells one state of the file from another by inode, size and time of change. The size of -1
    // fits no real file, so the default value can stand for a missing one, and a new `Key` without
    // a file needs no reading.
    struct Stamp {
        std::uint64_t file = 0;
        std::int64_t size = -1;
        std::int64_t seconds = 0;
        std::int64_t nanoseconds = 0;

        bool operator==(const Stamp&) const = default;

        /// The first value where there is no file; nothing when that is unknown.
        static std::optional<Stamp> of(const QString& path) {
            struct stat info = {};
            if (::stat(QFile::encodeName(path).constData(), &info) == 0)
                return Stamp{info.st_ino, info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
            // Only these two errors prove that there is no file. Others, such as a refused access,
            // must not pass for an empty key, or `save` would replace values it never saw.
            return errno == ENOENT || errno == ENOTDIR ? std::optional(Stamp()) : std::nullopt;
        }
    };

    Stamp m_stamp;
};

/// Keeps other programs from changing a tree; the system frees it when a program dies.
class TreeLock {
public:
    // Waits while another holds the lock. Locks of `flock` belong to each opening of the file, so
    // a second `TreeLock` on the same tree in this program would wait for the first: don't call
    // `create`, `remove` or `save` of `Registry` while holding one.
    explicit TreeLock(const QString& folder) {
        QDir().mkpath(folder);
        // With O_CLOEXEC a program started meanwhile doesn't inherit the descriptor, which would
        // keep the lock held after it is closed here.
        m_file = ::open(QFile::encodeName(folder + QStringLiteral("/@lock")).constData(),
                        O_RDWR | O_CREAT | O_CLOEXEC, 0666);
        if (m_file >= 0) ::flock(m_file, LOCK_EX);
    }
    ~TreeLock() {
        if (m_file >= 0) ::close(m_file);
    }
    TreeLock(const TreeLock&) = delete;
    TreeLock& operator=(const TreeLock&) = delete;

private:
    int m_file = -1;
};

/// What this program has read of the registry and not saved to it.
class Registry {
public:
    static Registry& instance() {
        // Never destroyed: settings objects write their last values while the program ends.
        static Registry* const registry = new Registry;
        return *registry;
    }

    /// Guards everything below.
    std::mutex mutex;
    // How many `RegistryBatch` objects live, in all threads together; above 0, `change` doesn't
    // write.
    int batches = 0;

    // The key with its values brought up to date, or as last seen when the file can't be read now.
    // The reference holds while other keys are added, as a map doesn't move its entries, but not
    // past `remove` or the release of the mutex.
    Key& at(bool machine, const QString& folder) {
        Entry& entry = m_keys[folder];
        entry.machine = machine;
        entry.key.refresh(folder);
        return entry.key;
    }

    bool change(bool machine, const QString& folder, const QString& name,
                const std::optional<RegistryValue>& value) {
        Entry& entry = m_keys[folder];
        entry.machine = machine;
        Changes& unsaved = entry.key.unsaved;
        // In a batch, true means noted, not saved. The last change to a name replaces earlier
        // ones.
        if (batches > 0) {
            unsaved.insert_or_assign(name, value);
            return true;
        }
        // A change that fails is taken back, but what an earlier batch left stays pending: with A
        // waiting, a failed change of B leaves just A. A success saves both.
        Changes former = unsaved;
        unsaved.insert_or_assign(name, value);
        if (save(folder, entry)) return true;
        unsaved = std::move(former);
        return false;
    }

    void saveAll() {
        // What fails stays in its entry, and is tried again with the next change to that key or at
        // the end of the next batch.
        for (auto& [folder, entry] : m_keys)
            if (!entry.key.unsaved.empty()) save(folder, entry);
    }

    bool create(bool machine, const QString& folder) {
        const TreeLock lock(treeFolder(machine));
        return QDir().mkpath(folder);
    }

    bool remove(bool machine, const QString& folder) {
        const TreeLock lock(treeFolder(machine));
        // Pending changes go as well, or the end of a batch would bring the key back. The slash
        // keeps the removal of "a" from taking "ab" along.
        std::erase_if(m_keys, [&](const auto& entry) {
            return entry.first == folder || entry.first.startsWith(folder + '/');
        });
        return QFileInfo::exists(folder) && QDir(folder).removeRecursively();
    }

private:
    struct Entry {
        Key key;
        bool machine = false;
    };

    // Refreshes only once the lock is held: a value that another program stored just before is
    // then part of what gets written, not overwritten by an older state.
    static bool save(const QString& folder, Entry& entry) {
        const TreeLock lock(treeFolder(entry.machine));
        QDir().mkpath(folder);
        if (entry.key.refresh(folder)) return entry.key.save(folder);
        qCWarning(registryLog, "%s can't be read, and isn't replaced", qPrintable(folder));
        return false;
    }

    std::map<QString, Entry> m_keys;
};

} // namespace

std::optional<std::uint32_t> RegistryValue::number() const {
    const auto* number = std::get_if<std::uint32_t>(&m_value);
    return number ? std::optional(*number) : std::nullopt;
}

std::optional<QString> RegistryValue::text() const {
    const auto* text = std::get_if<QString>(&m_value);
    return text ? std::optional(*text) : std::nullopt;
}

std::optional<QByteArray> RegistryValue::bytes() const {
    const auto* bytes = std::get_if<QByteArray>(&m_value);
    return bytes ? std::optional(*bytes) : std::nullopt;
}

// Reads numbers and binary data as UTF-16 with the low byte first, up to the first NUL. An odd
// last byte is dropped.
QString RegistryValue::asText() const {
    if (const auto known = text()) return *known;
    std::u16string units;
    if (const auto value = number()) {
        // The low half comes first: 0x00420041 gives "AB", and 0x41 gives "A", since its high half
        // is the NUL that ends the text.
        units = {char16_t(*value & 0xFFFF), char16_t(*value >> 16)};
    } else {
        const QByteArray data = *bytes();
        for (qsizetype i = 0; i + 1 < data.size(); i += 2)
            units += char16_t(std::uint8_t(data[i]) | std::uint8_t(data[i + 1]) << 8);
    }
    return QString::fromStdU16String(units.substr(0, units.find(u'\0')));
}

RegistryKey RegistryKey::currentUser() { return {false, {}}; }
RegistryKey RegistryKey::localMachine() { return {true, {}}; }

RegistryKey RegistryKey::subkey(const QString& path) const {
    if (path.isEmpty()) return *this;
    return {m_machine, m_path.isEmpty() ? path : m_path + '\\' + path};
}

// A key also exists when it has no folder yet but changes that wait for the end of a batch.
bool RegistryKey::exists() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return std::ranges::any_of(keyFolders(m_machine, m_path), [&](const QString& folder) {
        return QFileInfo::exists(folder) || !registry.at(m_machine, folder).unsaved.empty();
    });
}

bool RegistryKey::create() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.create(m_machine, keyFolder(m_machine, m_path));
}

bool RegistryKey::remove() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.remove(m_machine, keyFolder(m_machine, m_path));
}

// Needs no mutex, as it looks at folders only and not at the shared `Registry`. A key whose values
// still wait in a batch therefore appears once its folder has been made.
QStringList RegistryKey::subkeyNames() const {
    QStringList names;
    for (const QString& folder : keyFolders(m_machine, m_path))
        for (const QString& name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            names.append(QUrl::fromPercentEncoding(name.toLatin1()));
    names.removeDuplicates();
    return names;
}

std::optional<RegistryValue> RegistryKey::value(const QString& name) const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    for (const QString& folder : keyFolders(m_machine, m_path)) {
        const Key& key = registry.at(m_machine, folder);
        // Pending changes come before the file, so that a program reads back what it has set in a
        // batch; a pending removal gives nothing.
        if (const auto change = key.unsaved.find(name); change != key.unsaved.end())
            return change->second;
        if (const auto found = key.values.find(name); found != key.values.end())
            return found->second;
    }
    return {};
}

std::optional<std::uint32_t> RegistryKey::number(const QString& name) const {
    const auto found = value(name);
    return found ? found->number() : std::nullopt;
}

std::optional<QString> RegistryKey::text(const QString& name) const {
    const auto found = value(name);
    return found ? found->text() : std::nullopt;
}

QStringList RegistryKey::valueNames() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    QStringList names;
    for (const QString& folder : keyFolders(m_machine, m_path)) {
        const Key& key = registry.at(m_machine, folder);
        for (const auto& [name, value] : key.values)
            if (!key.unsaved.contains(name)) names << name;
        for (const auto& [name, value] : key.unsaved)
            if (value) names << name;
    }
    names.removeDuplicates();
    return names;
}

bool RegistryKey::setValue(const QString& name, const RegistryValue& value) const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.change(m_machine, keyFolder(m_machine, m_path), name, value);
}

bool RegistryKey::removeValue(const QString& name) const {
    // Asked before locking: `value` takes the same mutex, which a thread can't lock twice.
    if (!value(name)) return false;
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.change(m_machine, keyFolder(m_machine, m_path), name, std::nullopt);
}

// Tells after a batch whether the changes to this key have reached the disk, since neither
// `setValue` within the batch nor its end reports that. The first folder suffices, as changes are
// noted for no other.
bool RegistryKey::isSaved() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.at(m_machine, keyFolder(m_machine, m_path)).unsaved.empty();
}

RegistryBatch::RegistryBatch() {
    const std::lock_guard lock(Registry::instance().mutex);
    ++Registry::instance().batches;
}

RegistryBatch::~RegistryBatch() {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    // Batches may nest or overlap across threads; only the end of the last one saves, with the
    // mutex held throughout.
    if (--registry.batches == 0) registry.saveAll();
}

} // namespace platform
