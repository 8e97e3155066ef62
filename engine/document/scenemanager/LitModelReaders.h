#pragma once

#include "engine/document/scenemanager/LitModelAttributes.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitProductUnit.h"
#include "sgl/io/LitDBRoot.h"

#include <QStringList>

#include <map>
#include <memory>

/// A model that is being loaded into a document, and what came of it.
struct LitModelLoad {
    LitModelAttributes m_model;
    /// The file becomes the document itself.
    bool m_bAsDocument = false;

    /// Receives the content of the model; null for the group that the model names.
    CLitKAssyGroup* m_pParent = nullptr;
    /// At once, whatever the settings of load on demand.
    bool m_bLoadGeometry = false;

    /// The topmost of the new nodes of the assembly tree.
    std::vector<CLitAssyNode*> m_branches;
    /// Those that have got another name beside others, by the names in the model's files.
    std::map<QString, QString, std::less<>> m_nodeNames;
    LitDocumentTerms m_terms;
    /// Extensions of the files beside it that hold a share of the document, as it says.
    QStringList m_filesBeside;
    /// The document got selection groups.
    bool m_bSelectionGroups = false;
    /// All that says what moves has been read, even if nothing does.
    bool m_bAnimationRead = false;
    /// The format is no format of ours.
    bool m_bForeignFormat = false;
};

/// Loads a model into the scene. Null, with the reason told to the user, when nothing was loaded.
using LitModelReader = std::unique_ptr<CLitDBRoot> (*)(CLitSceneManager& scene, LitModelLoad& load);

/// Gives the files of some extensions, in lower case, to a reader; it stands at namespace scope in
/// the reader's source. The reader without extensions gets all others.
struct LitModelReaderRegistrar {
    LitModelReaderRegistrar(const QStringList& extensions, LitModelReader reader);
};

/// Loads the geometry that actors name, when they have none, and appends those that have some now.
using LitGeometryLoader = void (*)(const LitActorList& actors, LitActorList& completed);

/// Takes the place of the former loader while it lives.
class LitGeometryLoaderRegistrar {
public:
    explicit LitGeometryLoaderRegistrar(LitGeometryLoader loader);
    ~LitGeometryLoaderRegistrar();
    LitGeometryLoaderRegistrar(const LitGeometryLoaderRegistrar&) = delete;

private:
    LitGeometryLoader m_pFormer;
};
void LitLoadGeometry(const LitActorList& actors, LitActorList& completed);
