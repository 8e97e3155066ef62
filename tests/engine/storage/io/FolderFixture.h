#pragma once

#include "platform/SafeFile.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>

/// Documents and other files in a folder of their own, named by their paths in it.
class FolderFixture : public testing::Test {
protected:
    QString At(const QString& name) const { return m_folder.filePath(name); }
    void Write(const QString& name, const QByteArray& content) const {
        QDir().mkpath(QFileInfo(At(name)).path());
        ASSERT_TRUE(platform::saveFile(At(name), content));
    }
    /// As the player does: the document then belongs to this file.
    void Save(const CLitVornic& core, const QString& name) const {
        QDir().mkpath(QFileInfo(At(name)).path());
        ASSERT_TRUE(core.GetIOManager()->SaveByExtension(core.GetDocumentPath(), At(name), {}));
        core.GetIOManager()->SetSavedPath(At(name));
    }

    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};
