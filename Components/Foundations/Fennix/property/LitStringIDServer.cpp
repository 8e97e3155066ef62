/*
 * Numbers strings by their place in a deque, and finds the number of a known text through a hash
 * map.
 */
#include "Fennix/property/LitStringIDServer.h"

// Place 0 is taken from the start, so the first string gets id 1 and GetString can answer invalid
// ids with place 0.
CLitStringIDServer::CLitStringIDServer() : m_strings(1) {}

CLitStringIDServer::~CLitStringIDServer() = default;

std::int32_t CLitStringIDServer::GetID(QStringView text) {
    if (const auto found = m_ids.find(text); found != m_ids.end()) return found->second;
    // Read before the string is appended, so it is the index the string will have.
    const std::int32_t id = GetCount();
    const QString& string = m_strings.emplace_back(text.toString());
    m_ids.emplace(string, id);
    return id;
}

const QString& CLitStringIDServer::GetString(std::int32_t id) const {
    return m_strings[IsValidID(id) ? std::size_t(id) : 0];
}
