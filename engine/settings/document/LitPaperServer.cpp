/*
 * Keeps the table of paper formats and translates between a format's id, its name and its place in
 * the list. Instance() builds the table once and no method changes it afterwards, so pointers from
 * Find() stay valid while the server exists.
 */
#include "engine/settings/document/LitPaperServer.h"

#include <algorithm>

const CLitPaperServer& CLitPaperServer::Instance() {
    static const CLitPaperServer server;
    return server;
}

// Ids aren't places in the list: A2 has id 8 but index 4, so convert with GetIdAtIndex and
// GetIndexOfId.
CLitPaperServer::CLitPaperServer()
    : m_formats{{VIEWPORT, QStringLiteral("Viewport"), 72800, 297, 297},
                {CUSTOM, QStringLiteral("Custom"), 72801, 100, 100},
                {2, QStringLiteral("A4"), 72802, 210, 297},
                {3, QStringLiteral("A3"), 72803, 297, 420},
                {8, QStringLiteral("A2"), 72804, 420, 594},
                {7, QStringLiteral("A1"), 72805, 594, 841},
                {6, QStringLiteral("A0"), 72806, 841, 1189},
                {4, QStringLiteral("Legal"), 72807, 216, 356},
                {5, QStringLiteral("Letter"), 72808, 216, 279}} {
    constexpr char TABLET[] = "QM_Kavro_VORNIC_IPAD_PUBLICATION";
    // Read only once, while the server is built; a value of "0" counts as off.
    if (qEnvironmentVariableIsSet(TABLET) && qgetenv(TABLET) != "0")
        m_formats.push_back({9, QStringLiteral("iPad"), 72809, 147, 196});
}

const SPaperFormat* CLitPaperServer::Find(std::int32_t id) const {
    const auto found = std::ranges::find(m_formats, id, &SPaperFormat::id);
    return found == m_formats.end() ? nullptr : &*found;
}

std::int32_t CLitPaperServer::GetIdByName(const QString& name) const {
    const auto found = std::ranges::find(m_formats, name, &SPaperFormat::name);
    return found == m_formats.end() ? CUSTOM : found->id;
}

std::int32_t CLitPaperServer::GetIdAtIndex(std::int32_t index) const {
    return index >= 0 && std::size_t(index) < m_formats.size() ? m_formats[std::size_t(index)].id
                                                               : 0;
}

std::int32_t CLitPaperServer::GetIndexOfId(std::int32_t id) const {
    const SPaperFormat* const format = Find(id);
    // The distance from the first element is the index. An unknown id also gives 0, the place of
    // Viewport.
    return format ? std::int32_t(format - m_formats.data()) : 0;
}
