#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <optional>
#include <utility>
#include <variant>

namespace platform {

/// A stored value: a number (REG_DWORD), a text (REG_SZ) or bytes (REG_BINARY).
class RegistryValue {
public:
    RegistryValue(std::uint32_t number) : m_value(number) {}
    RegistryValue(const QString& text) : m_value(text) {}
    RegistryValue(const QByteArray& bytes) : m_value(bytes) {}

    bool operator==(const RegistryValue& other) const = default;

    /// These answer nothing for a value of another kind.
    std::optional<std::uint32_t> number() const;
    std::optional<QString> text() const;
    std::optional<QByteArray> bytes() const;
    /// The text, or what the bytes of another kind give when they are taken as UTF-16 text.
    QString asText() const;

private:
    std::variant<std::uint32_t, QString, QByteArray> m_value;
};

/// A key of the settings registry: a node of a tree, addressed by its path, that holds named
/// values. There is one tree for the user and one for the machine. A key is only an address: it
/// costs nothing and need not exist. Every change is on disk when the call returns (see
/// RegistryBatch), and a program sees what another one has written since.
class RegistryKey {
public:
    static RegistryKey currentUser();
    static RegistryKey localMachine();

    /// The key below this one; names are separated by backslashes. An empty path is this key.
    RegistryKey subkey(const QString& path) const;
    const QString& path() const { return m_path; }

    bool exists() const;
    /// Creates the key without a value; true when it exists afterwards.
    bool create() const;
    /// Removes the key with all values and keys below it.
    bool remove() const;

    /// Of the keys right below this one.
    QStringList subkeyNames() const;

    std::optional<RegistryValue> value(const QString& name) const;
    std::optional<std::uint32_t> number(const QString& name) const;
    std::optional<QString> text(const QString& name) const;
    QStringList valueNames() const;

    /// Creates the key when it is missing; false when the change can't be saved.
    bool setValue(const QString& name, const RegistryValue& value) const;
    /// False also when there is no such value.
    bool removeValue(const QString& name) const;
    /// False while values here wait that a batch couldn't save. They hold until the program ends.
    bool isSaved() const;

private:
    RegistryKey(bool machine, QString path) : m_machine(machine), m_path(std::move(path)) {}

    bool m_machine = false;
    QString m_path;
};

/// While one lives, changes of values are kept in memory, where this program already sees them; the
/// last to end saves each changed key once. For saving a whole set of properties.
class RegistryBatch {
public:
    RegistryBatch();
    ~RegistryBatch();
    RegistryBatch(const RegistryBatch&) = delete;
    RegistryBatch& operator=(const RegistryBatch&) = delete;
};

} // namespace platform
