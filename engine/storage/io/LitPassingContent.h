#pragma once

#include "engine/scene/group/LitKAssyGroup.h"

#include <string>
#include <vector>

class CLitActor;

/// Sub-assemblies and geometry that a document has from files which go when the program ends, such
/// as those of a web server. While this lives, they are the document's own, so that what is saved
/// holds them instead of naming these files.
class LitPassingContent {
public:
    /// Loads what has waited.
    explicit LitPassingContent(CLitVornic& core);
    ~LitPassingContent();
    LitPassingContent(const LitPassingContent&) = delete;
    LitPassingContent& operator=(const LitPassingContent&) = delete;

private:
    struct Instance {
        LitRef<CLitKAssyGroup> m_group;
        QString m_reference;
        QString m_path;
        bool m_bResolved;
        QSet<QString> m_content;
    };
    struct Geometry {
        LitRef<CLitActor> m_actor;
        QString m_file;
        /// In that file.
        std::string m_identifier;
    };

    CLitVornic& m_core;
    std::vector<Instance> m_instances;
    std::vector<Geometry> m_geometry;
};
