#pragma once

#include "engine/scene/group/LitKAssyGroup.h"

#include <QSet>
#include <QStringList>

#include <map>
#include <string>
#include <vector>

class CLitActor;

/// The geometry came with another document, which a save of this one no longer refers to for the
/// part: its next version may have other identifiers. So the saved document holds it.
bool LitIsTakenIn(const CLitActor& actor);

/// Sub-assemblies and geometry that a document has from files which go: when the program ends, such
/// as those of a web server, or now, when the document is saved in their place; and from files that
/// are gone since they were read; and geometry that is taken in. While this lives, they are the
/// document's own, so that what is saved holds them instead of naming these files.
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
    /// Files that are gone, whose content has been saved with the document.
    QStringList ListLost() const;

private:
    struct Instance {
        LitRef<CLitKAssyGroup> m_group;
        QString m_reference;
        QString m_path;
        bool m_bResolved;
        QSet<QString> m_content;
        bool m_bPassing;
        bool m_bLost;
    };
    /// What becomes of the file that a part's geometry comes from, or of the part's tie to it.
    enum class Way { STAYS, IS_TAKEN_IN, PASSES, IS_REPLACED, IS_LOST };
    struct Geometry {
        LitRef<CLitActor> m_actor;
        QString m_file;
        /// In that file; empty for geometry that isn't there.
        std::string m_identifier;
        QString m_reference;
        Way m_way;
    };

    bool IsReplaced(const QString& file) const;
    /// Nobody will find it, unless it is there again: a share may only be away for a while.
    bool IsLost(const QString& file);
    std::vector<CLitKAssyGroup*> ListInstances();
    void SetTakenIn(bool on);

    CLitVornic& m_core;
    /// In lower case: the name of a file beside the document may differ in that.
    QSet<QString> m_replaced;
    /// What is known of files so far: much may come from few of them.
    std::map<QString, bool> m_lost;
    std::vector<Instance> m_instances;
    std::vector<Geometry> m_geometry;
};
