#pragma once

#include "engine/geometry/math/LitFrame.h"

#include <QString>

#include <map>
#include <unordered_map>

class CLitAssyGroup;

namespace platform {
class XmlElement;
}

/// The document that an export replaces. Some programs count the instances of a part anew each
/// time: here those that stand where they stood keep their numbers, and with them their
/// identifiers.
class LitFormerExport {
public:
    /// Holds nothing when there is no document at the path, or one that can't be read.
    explicit LitFormerExport(const QString& path);

    /// The group has its identifier; its children still have names such as "Screw-2".
    void KeepNumbers(CLitAssyGroup& group) const;

private:
    /// The places of the instances of one part, by their numbers.
    using Places = std::map<int, CLitFrame>;

    void Read(const platform::XmlElement& group, const QString& identifier);

    /// By the identifier of the group, empty for the root, and the beginning of theirs.
    std::unordered_map<QString, std::map<QString, Places>> m_instances;
};
