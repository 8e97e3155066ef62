#pragma once

#include "engine/vectorize/LitVectorFontServer.h"
#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"
#include "platform/SafeFile.h"

#include <QTemporaryDir>

/// A folder for SVG files that a test writes and reads.
class SvgFolder {
public:
    QString GetPath(const QString& name = "drawing.svg") const { return m_folder.filePath(name); }
    QString Save(const QString& text, const QString& name = "drawing.svg") const {
        platform::saveFile(GetPath(name), text.toUtf8());
        return GetPath(name);
    }
    LitRef<CLitVectorGroup> Load(const QString& name = "drawing.svg") const {
        return CLitVectorImageLoaderSVG(m_fonts.get()).Load(GetPath(name));
    }
    /// Of a file with this inside of its document element.
    LitRef<CLitVectorGroup> Read(const QString& content) const {
        Save("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink'>" +
             content + "</svg>");
        return Load();
    }

private:
    QTemporaryDir m_folder;
    LitRef<CLitVectorFontServer> m_fonts = LitMake<CLitVectorFontServer>();
};
