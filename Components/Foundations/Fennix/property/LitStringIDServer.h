#pragma once

#include "Fennix/object/LitObject.h"

#include <QHashFunctions>
#include <QString>

#include <cstdint>
#include <deque>
#include <unordered_map>

/// Gives each distinct string a small number, in the order in which strings are first asked for,
/// and the string back for its number. Number 0 stands for no string.
class CLitStringIDServer : public CLitObject {
public:
    CLitStringIDServer();
    ~CLitStringIDServer() override;

    /// The string's id; a string not met before gets the next one.
    virtual std::int32_t GetID(QStringView text);
    /// The string of an id, empty for an id never given. It stays where it is.
    virtual const QString& GetString(std::int32_t id) const;
    bool IsValidID(std::int32_t id) const { return std::uint32_t(id) < m_strings.size(); }
    bool HasString(QStringView text) const { return m_ids.find(text) != m_ids.end(); }

protected:
    std::int32_t GetCount() const { return std::int32_t(m_strings.size()); }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(QStringView text) const { return qHash(text); }
    };
    struct Equal {
        using is_transparent = void;
        bool operator()(QStringView a, QStringView b) const { return a == b; }
    };

    std::unordered_map<QString, std::int32_t, Hash, Equal> m_ids;
    std::deque<QString> m_strings;
};
