#pragma once

#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <QTemporaryDir>

/// A user of its own for a test: folders and registries are empty and go with the object.
class UserFolder {
public:
    UserFolder() {
        qputenv("HOME", QFile::encodeName(m_folder.path()));
        qputenv("XDG_CONFIG_DIRS", QFile::encodeName(m_folder.filePath("machine")));
    }
    ~UserFolder() {
        qputenv("HOME", m_home);
        qunsetenv("XDG_CONFIG_DIRS");
    }

    QString path(const QString& name) const { return m_folder.filePath(name); }

    /// With the folders above it.
    void write(const QString& name, const QByteArray& text) const {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        if (file.open(QFile::WriteOnly)) file.write(text);
    }

private:
    const QByteArray m_home = qgetenv("HOME");
    QTemporaryDir m_folder;
};
