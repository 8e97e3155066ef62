#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/geometry/LitNewId.h"

#include <QString>

class CLitSelection;
class CLitViewport;
class QImage;
class QSizeF;

/// Carries annotations over the system's clipboard, within a document and between documents, and
/// turns pictures and plain text from there into new ones. Each operation returns true when it was
/// done; each change of the document is one step of the history.
class CLitCopyPasteManager : public CLitVornicHandler {
public:
    /// The clipboard format of objects: their XML.
    static QString GetFormatName() { return QStringLiteral("QMKavroVornicObjectTextFormat"); }

    /// The clipboard stays as it is when the selection holds no annotation.
    bool Copy(const CLitSelection& selection);
    /// Objects that the document's rights protect are only copied.
    bool Cut(CLitViewport* viewport, const CLitSelection& selection);
    bool Paste(CLitViewport* viewport);
    /// The names and user properties of the objects, as plain text.
    bool CopyMetas(const CLitSelection& selection) const;

private:
    bool MayAnnotate() const;
    bool PasteObjects(CLitViewport& viewport, const QString& xml);
    bool PastePicture(CLitViewport& viewport, const QImage& picture);
    /// One step; files that are no images are passed over.
    bool PasteImageFiles(CLitViewport& viewport, const QStringList& paths);
    bool PasteText(CLitViewport& viewport, const QString& text);

    /// Numbers what is pasted; a copy begins anew.
    int m_nPasted = 0;
    /// Tells the open document from its other versions, which have the same identity.
    QString m_openDocument = NewIdString();
};
