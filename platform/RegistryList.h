#pragma once

#include "platform/Registry.h"

namespace platform {

/// A short list of texts that a program remembers, such as the files used last: an entry a value,
/// named by a prefix and its number. For the user-interface thread.
class RegistryList {
public:
    RegistryList(const RegistryKey& key, const QString& prefix, int firstNumber, int limit)
        : m_key(key), m_prefix(prefix), m_firstNumber(firstNumber), m_limit(limit) {}

    /// Without empty entries. What this program couldn't save stands before the others.
    QStringList load() const;
    /// Empty behind the end. Menus ask for it often.
    QString entry(int place) const;
    void save(const QStringList& entries) const;

private:
    /// While the settings can't be written, as on a share that is away. Single values would take
    /// the places of others in the list that comes back.
    QStringList& unsaved() const;
    QString name(int place) const { return m_prefix + QString::number(m_firstNumber + place); }

    RegistryKey m_key;
    QString m_prefix;
    int m_firstNumber;
    int m_limit;
};

} // namespace platform
