#pragma once

#include <QImage>
#include <QStringList>

/// The desktop's icons of file types. User-interface thread only.
class CLitFileIcons {
public:
    static CLitFileIcons& Instance();

    /// The same for all files with the same icon, which needn't exist. 0 when the desktop has none
    /// for the type; a missing "name.com" is taken for a web address.
    int GetIconIndex(const QString& path);
    /// The icon over white; null when there is none.
    QImage DrawIcon(const QString& path);

private:
    // Names in the icon theme, by index less 1.
    QStringList m_names;
};
