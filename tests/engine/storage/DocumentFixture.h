/*
 * Builds and opens document cores for the storage tests. A core gets its error manager and object
 * server before anything is loaded, so that a test can open a file and then read the outcome from
 * the collected errors. Parts are added to the tree first and taken into the scene together
 * afterwards.
 */
#pragma once

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitErrorManager.h"

#include "sgl/base/LitUserData.h"
#include "tests/engine/geometry/GeoSets.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// A document core as the programs make it, which keeps the errors that it is told of.
inline LitRef<CLitVornic> MakeDocument() {
    const auto core = LitMake<CLitVornic>();
    core->SetErrorManager(LitMake<CLitErrorManager>());
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    return core;
}

// The result of opening isn't passed on: a core comes back even when the file was refused, and
// callers learn of it through ErrorsOf.
inline LitRef<CLitVornic> OpenDocument(const QString& path) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetIOManager()->OpenModel(path);
    core->GetSceneManager()->UpdateScene();
    return core;
}

/// What the user would be told, a line each.
inline std::string ErrorsOf(const CLitVornic& core) {
    // A line break inside an error becomes a space, so each line is one error: "a\nb" and "c" give
    // "a b\nc". No errors give an empty string, which tests compare with.
    QStringList texts;
    for (const LitRef<CLitError>& error : core.GetErrorManager()->GetErrors())
        texts << QString(error->GetText()).replace(u'\n', u' ');
    return texts.join(u'\n').toStdString();
}

inline std::int32_t IdOf(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

/// A part of one triangle at a height.
inline LitRef<CLitActorMesh> AddPart(CLitVornic& core, CLitAssyGroup& parent, const QString& ident,
                                     const QString& name, float height) {
    const auto geode = sglMake<sglGeode>();
    geode->addGeometry(test::MakeTriangles({{0, 0, height}, {1, 0, height}, {0, 1, height}}).get());
    geode->setUserData(sglMake<CLitUserData>().get());
    const auto part = LitMake<CLitActorMesh>(&core);
    part->SetName(ident);
    part->SetDisplayName(name);
    part->SetGeode(geode.get());
    // The parent keeps the part, so callers may drop the returned reference.
    parent.AddChild(part.get());
    part->AddNeutralProperty(IdOf(u"Actor.Name"));
    return part;
}

inline void TakeInEverything(CLitVornic& core) {
    // The children are gathered in a list first, so TakeIn doesn't work on the collection being
    // walked.
    LitActorList actors;
    std::vector<CLitAssyNode*> branches;
    for (CLitAssyNode& child : core.GetSceneManager()->GetAssyRoot()->GetChildren())
        branches.push_back(&child);
    core.GetSceneManager()->TakeIn(branches, actors);
    core.GetSceneManager()->GetSceneRoot();
}
