#pragma once

#include <QString>

/// Folders of the program and of the person who runs it: absolute, forward slashes, no slash at the
/// end; empty where the system knows none.
namespace platform {

/// Where the running program lies.
QString programFolder();

/// Texts, icons, shaders, menus: beside the program, else in its installation's share folder.
QString resourcesFolder();

/// What the program keeps for this person: settings, logs, profiles. Made when missing.
QString userFolder();

QString temporaryFolder();
QString documentsFolder();
QString picturesFolder();

/// Data that all users of this machine share.
QString commonDataFolder();

/// The folder that a person means by a name: "~" is their home, in which those lie that don't begin
/// at the root.
QString typedFolder(const QString& name);

} // namespace platform
