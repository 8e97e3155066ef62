#pragma once

#include "platform/Xml.h"

#include <QString>

#include <unordered_map>
#include <utility>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitIOManager;

/// The document that an export replaces. The new one is a later state of it, whose parts have the
/// same identifiers: what others have made of it finds them again.
class LitFormerExport {
public:
    /// Holds nothing when there is no document at the path, or one that can't be read.
    LitFormerExport(const QString& path, const QString& password);

    /// Gives the new document the identifier and the history of this one.
    void TakeHistory(CLitIOManager& io) const;
    /// The identifier of the view with this name; empty when there was none.
    QString FindView(const QString& name) const;

    struct Node {
        QString m_identifier;
        /// With those of the groups above it.
        QString m_path;
        /// Those that it had before, with "#" between them.
        QString m_formerPaths;
    };
    using Nodes = std::unordered_map<const CLitAssyNode*, Node>;
    struct Found {
        /// What those were that were there before, maybe in other groups.
        Nodes m_nodes;
        /// A note of each one that isn't there any more, since this export or an earlier one, with
        /// the group that it was in. Another node with its identifier would be taken for it.
        std::vector<std::pair<CLitAssyGroup*, platform::XmlElement>> m_removed;

        /// The notes, for the new document, in which the groups have their identifiers now: the
        /// next export knows by them what is there again.
        platform::XmlDocument NameGroups() const;

        platform::XmlDocument m_notes;
    };
    /// The nodes below the root still have names such as "Screw-2"; new ones may get another
    /// number, so that they aren't taken for one that has gone.
    Found FindNodes(CLitAssyGroup& root) const;

private:
    platform::XmlDocument m_document;
};
