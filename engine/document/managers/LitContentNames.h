#pragma once

#include "engine/scene/group/LitHandleT.h"

#include <QSet>
#include <QString>

#include <map>

class CLitAssyGroup;
class CLitAssyNode;
class CLitLoadContext;
class CLitObjGlobalServer;
namespace platform {
class XmlElement;
}

/// Views, selection groups and hot spots of linked documents join those of the document itself,
/// where others may have their names already. Its links and pictures know them by the names that
/// they get here. They keep these, whichever document is read first the next time, and wherever the
/// groups stand then.
class LitContentNames {
public:
    /// By which the document knows what the group's own document calls `own`; empty for nothing
    /// yet. Whoever asks is about to give it.
    QString Take(CLitAssyGroup& group, const QString& own);
    void Set(CLitAssyGroup& group, const QString& own, const QString& name);
    /// Something will have the name when its document is read.
    bool IsAwaited(const QString& name) const { return m_awaited.contains(name); }

    /// Of the groups below the root.
    void WriteXml(const platform::XmlElement& section, const CLitAssyNode& root) const;
    /// Before the groups are made.
    void ReadXml(const platform::XmlElement& section);
    /// A group of the document that has been read so, before its content comes.
    void OnGroupRead(CLitAssyGroup& group);
    /// What another document calls the content of those linked in it. It has been read into this
    /// one, with them, and the context gets the names that they have here.
    void AddNames(const platform::XmlElement& section, const CLitObjGlobalServer& server,
                  CLitLoadContext& context);

private:
    /// By the names in the linked document, behind those of the groups on the way to it.
    using Names = std::map<QString, QString>;
    struct Content {
        /// Without a target the group is gone, and another one may be in its place.
        LitRef<CLitHandle> m_group;
        Names m_names;
    };

    Names& GetNames(CLitAssyGroup& linked);

    /// Of the outermost groups that stand for other documents.
    std::map<const CLitAssyGroup*, Content> m_contents;
    /// By identifier, of groups that are still to be made.
    std::map<QString, Names> m_read;
    QSet<QString> m_awaited;
};
