/*
 * Stores a short list of texts as numbered registry values, and keeps in memory a list that could
 * not be written. save() tries the first value alone and goes on to the others, in one batch, only
 * when that worked.
 */
#include "platform/RegistryList.h"

#include <map>

namespace platform {

QStringList RegistryList::load() const {
    QStringList entries = unsaved();
    for (int place = 0; place < m_limit; ++place)
        entries << m_key.text(name(place)).value_or(QString());
    entries.removeAll(QString());
    entries.removeDuplicates();
    return entries.mid(0, m_limit);
}

QString RegistryList::entry(int place) const {
    return unsaved().isEmpty() ? m_key.text(name(place)).value_or(QString()) : load().value(place);
}

void RegistryList::save(const QStringList& entries) const {
    const bool isSaved = entries.isEmpty() || m_key.setValue(name(0), entries[0]);
    // After a refused write the whole list waits here, and load() puts it before the stored
    // entries; a later save that works empties it.
    unsaved() = isSaved ? QStringList() : entries;
    if (!isSaved) return;
    const RegistryBatch batch;
    for (int place = 0; place < m_limit; ++place)
        place < entries.size() ? m_key.setValue(name(place), entries[place])
                               : m_key.removeValue(name(place));
}

QStringList& RegistryList::unsaved() const {
    static std::map<QString, QStringList> lists;
    return lists[m_key.path() + u'\\' + m_prefix];
}

} // namespace platform
