#pragma once

#include "engine/storage/io/LitIO.h"
#include "platform/Xml.h"

#include <QString>

#include <unordered_map>
#include <utility>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;

/// A node as an earlier state or another version of its document has it.
struct LitFormerNode {
    QString m_identifier;
    /// With those of the groups above it.
    QString m_path;
    /// Those that it had before, with "#" between them.
    QString m_formerPaths;
    /// It was the only body of its part, which has several now: this one and others, all of them
    /// under new identifiers.
    bool m_bDivided = false;
};
/// By the nodes that are there now.
using LitFormerNodes = std::unordered_map<const CLitAssyNode*, LitFormerNode>;

struct LitFoundNodes {
    /// What those were that were there before, maybe in other groups.
    LitFormerNodes m_nodes;
    /// A note of each one that isn't there any more, since this export or an earlier one, with
    /// the group that it was in. Another node with its identifier would be taken for it.
    std::vector<std::pair<CLitAssyGroup*, platform::XmlElement>> m_removed;

    /// The notes, for the new document, in which the groups have their identifiers now: the
    /// next export knows by them what is there again.
    platform::XmlDocument NameGroups() const;
    /// Of all of them. What is new gets others.
    CLitIO::IdentifierTable ListIdentifiers() const;

    platform::XmlDocument m_notes;
};
/// Compares the nodes below the root with the document that their export replaces. They still have
/// names such as "Screw-2"; new ones may get another number, so that they aren't taken for one that
/// has gone.
LitFoundNodes FindFormerNodes(const platform::XmlElement& document, CLitAssyGroup& root);

/// The same for two open documents, in which CAD programs may have counted equal parts differently
/// @{
/// Writes down what tells which nodes lie below the root.
void WriteNodes(CLitAssyGroup& root, const platform::XmlElement& tree);
/// Finds those of another document, which wrote them.
LitFormerNodes FindWrittenNodes(const platform::XmlElement& tree, CLitAssyGroup& root);
/// @}
