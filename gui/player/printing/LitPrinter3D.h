#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/player/printing/LitPrinter.h"

#include <QImage>

/// Prints the 3D view, or each saved view of the document: a picture that fills the page without
/// being stretched, with the document's inlay text below it.
class CLitPrinter3D : public CLitPrinter, public CLitVornicHandler {
public:
    /// The core may be null. The owner is the window that shows the document.
    CLitPrinter3D(CLitVornic* core, const QString& documentName, QWidget* owner,
                  const QString& folder);

    void DrawPage(QPainter& painter, const QRectF& pageRect, bool preview, int page) override;
    /// A document without views has one page, too.
    int GetPageLimit() const override;
    /// That of the sheet.
    QPageLayout::Orientation GetOrientation() const override;
    /// Where the sheet is shown.
    QSizeF GetSheetSize() const override;
    void PrintPreview() override;

private:
    /// Null when the view can't be drawn.
    QImage Capture(int page, int width) const;

    const QWidget* m_pWindow;
    /// What every repaint of the preview shows.
    QImage m_preview;
};
