#pragma once

#include "engine/document/LitSceneManager.h"
#include "engine/document/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/LitKAssyRoot.h"
#include "engine/storage/LitIOManager.h"
#include "Fennix/LitErrorManager.h"
#include "Fennix/LitPropIDServer.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

/// A document core as the programs make it, which keeps the errors that it is told of.
inline LitRef<CLitVornic> MakeDocument() {
    const auto core = LitMake<CLitVornic>();
    core->SetErrorManager(LitMake<CLitErrorManager>());
    core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    return core;
}

inline LitRef<CLitVornic> OpenDocument(const QString& path) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetIOManager()->OpenModel(path);
    core->GetSceneManager()->UpdateScene();
    return core;
}

/// What the user would be told, a line each.
inline std::string ErrorsOf(const CLitVornic& core) {
    QStringList texts;
    for (const LitRef<CLitError>& error : core.GetErrorManager()->GetErrors())
        texts << QString(error->GetText()).replace(u'\n', u' ');
    return texts.join(u'\n').toStdString();
}

inline std::int32_t IdOf(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }
