/*
 * Reads the XML of the document that an export is about to replace and answers questions about it.
 * The constructor loads it once; the other methods look things up in that copy in memory, so the
 * file itself isn't needed after that.
 */
#include "Products/cadhost/conversion/LitFormerExport.h"

#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitVersionHistory.h"
#include "engine/storage/package/LitVRKPackage.h"

#include <QTemporaryDir>

using platform::XmlElement;

LitFormerExport::LitFormerExport(const QString& path, const QString& password) {
    // The folder and its contents are deleted when the constructor ends, so the document has to be
    // loaded before that.
    const QTemporaryDir folder;
    QString file = path;
    // A plain XML file is read in place. From others the XML entry is unpacked first; if that
    // fails, the document stays empty.
    if (CLitIO::GetExtension(path).toLower() != u"vrkxml" &&
        CLitVRKReader::UnpackEntry(path, QString::fromUtf16(LIT_ENTRY_XML), folder.path(), password,
                                   file) != CLitVRKReader::LIT_UNPACKED)
        return;
    m_document.load(file);
}

void LitFormerExport::TakeHistory(CLitIOManager& io) const {
    const XmlElement root = m_document.documentElement();
    io.SetFileIdent(root.attribute("FileIdent"));
    for (const XmlElement& section : root.children("Server"))
        if (section.attribute("Type") == u"CLitIOManager") io.GetVersionHistory()->ReadXml(section);
}

QString LitFormerExport::FindView(const QString& name) const {
    // Views are looked for directly below the sections of the root, and the first with the name
    // wins.
    for (const XmlElement& section : m_document.documentElement())
        for (const XmlElement& view : section.children("CLitView"))
            if (view.attribute("Name") == name) return view.attribute("Ident");
    return {};
}

LitFoundNodes LitFormerExport::FindNodes(CLitAssyGroup& root) const {
    return FindFormerNodes(m_document.documentElement(), root);
}
