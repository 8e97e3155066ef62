#pragma once

#include "Fennix/property/LitStringIDServer.h"

#include <memory>
#include <optional>
#include <vector>

namespace platform {
class XmlName;
}

/// The dotted names of all properties ("Actor.Color") and their ids, with one display label an id.
/// Ids hold within one run: files and the registry carry the names. Code that uses a name again and
/// again asks for its id once:
///
///   static const std::int32_t s_nColor = CLitPropIDServer::Instance().GetID(u"Actor.Color");
class CLitPropIDServer : public CLitStringIDServer {
public:
    static CLitPropIDServer& Instance();

    CLitPropIDServer();
    ~CLitPropIDServer() override;

    std::int32_t GetID(QStringView name) override;
    /// "Unknown" for id 0.
    const QString& GetString(std::int32_t id) const override;
    /// The name prepared for look-ups in XML documents; it stays where it is. Every property that
    /// is read or written asks for it.
    static const platform::XmlName& GetXmlName(std::int32_t id) {
        if (s_pXmlNames && std::uint32_t(id) < s_pXmlNames->size()) return *(*s_pXmlNames)[id];
        return GetUnknownXmlName();
    }

    /// Empty when the id has none.
    const QString& GetLabel(std::int32_t id) const;
    /// Relabels every property of the id.
    void SetLabel(std::int32_t id, const QString& text);
    bool HasLabel(std::int32_t id) const;

    /// The number n of a name "Anchor.n".
    std::optional<std::int32_t> GetAnchorIndex(std::int32_t id) const;

    /// Prints the table of names and labels.
    void Dump() const override;

private:
    struct Entry;

    void AddEntry(std::int32_t id);
    static const platform::XmlName& GetUnknownXmlName();

    std::vector<std::unique_ptr<Entry>> m_entries;
    std::vector<const platform::XmlName*> m_xmlNames;
    // Those of Instance.
    static inline const std::vector<const platform::XmlName*>* s_pXmlNames = nullptr;
};
