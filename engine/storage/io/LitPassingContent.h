#pragma once

#include "engine/scene/group/LitKAssyGroup.h"

#include <QSet>
#include <QStringList>

#include <string>
#include <vector>

class CLitActor;

/// Sub-assemblies and geometry that a document has from files which go: when the program ends, such
/// as those of a web server, or now, when the document is saved in their place. While this lives,
/// they are the document's own, so that what is saved holds them instead of naming these files.
class LitPassingContent {
public:
    /// With the files that the save replaces. Loads what has waited.
    LitPassingContent(CLitVornic& core, const QStringList& replaced);
    ~LitPassingContent();
    LitPassingContent(const LitPassingContent&) = delete;
    LitPassingContent& operator=(const LitPassingContent&) = delete;

    /// The files are replaced now: what came from them stays the document's own. False when there
    /// is nothing of the kind.
    bool KeepReplaced();

private:
    struct Instance {
        LitRef<CLitKAssyGroup> m_group;
        QString m_reference;
        QString m_path;
        bool m_bResolved;
        QSet<QString> m_content;
        bool m_bPassing;
    };
    struct Geometry {
        LitRef<CLitActor> m_actor;
        QString m_file;
        /// In that file.
        std::string m_identifier;
        bool m_bPassing;
    };

    bool IsReplaced(const QString& file) const;
    std::vector<CLitKAssyGroup*> ListInstances() const;

    CLitVornic& m_core;
    /// In lower case: the name of a file beside the document may differ in that.
    QSet<QString> m_replaced;
    std::vector<Instance> m_instances;
    std::vector<Geometry> m_geometry;
};
