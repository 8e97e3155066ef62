#pragma once

#include "platform/ReaderInterface.h"

#include <poppler-qt6.h>

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

#include <QByteArray>
#include <QImage>
#include <QPainter>
#include <QRect>
#include <QSizeF>
#include <QString>
#include <QTransform>

#include <deque>
#include <memory>
#include <vector>

namespace platform::pdf {

/// A page of a PDF file, and the annotations on it.
struct Page {
    Document* document;
    QPDFPageObjectHelper object;
    std::unique_ptr<Poppler::Page> picture;
    /// Only what lies on annotations that plug-ins draw, on two grounds; null when nothing does.
    std::unique_ptr<Poppler::Page> upperOnBlack;
    std::unique_ptr<Poppler::Page> upperOnWhite;

    /// In points, as it is seen.
    QSizeF size() const { return picture->pageSizeF(); }
    /// By which it is turned clockwise for the reader, in degrees.
    int turn() const;
    /// From the file's coordinates to points from the upper left corner of what is seen.
    QTransform toView() const;
    /// That part of the page without the annotations that plug-ins draw and what lies on them. The
    /// scale is in pixels a point.
    QImage draw(double scale, const QRect& part) const;
    /// What lies on the annotations that plug-ins draw, onto the picture of that part.
    void drawUpperAnnotations(QPainter& painter, double scale, const QRect& part) const;

    std::vector<Annotation> annotations() const;
    /// -1 when the annotation isn't on the page.
    int indexOf(Annotation annotation) const;
    Annotation add(const std::string& subtype, const PageRect& rect);
    bool remove(Annotation annotation);
    /// A removed one. An index beyond the end is the end.
    bool putBack(Annotation annotation, int index);
};

/// An open PDF file: one library holds and saves its objects, another draws its pages.
struct Document {
    /// Null, with the reason, when the file can't be read.
    static std::unique_ptr<Document> open(const QString& path, QString& reason);
    /// Whether somebody else has written the file since it was opened or saved here.
    bool isFileChanged() const;
    /// False, with the reason, when the file can't be written; the old one stays then.
    bool save(QString& reason);

    /// Null when there is no such annotation.
    QPDFObjectHandle dictionaryOf(Annotation annotation);
    PageRect rectOf(Annotation annotation);
    /// Why the author doesn't let others remove it; empty when it may be removed.
    QString reasonToKeep(Annotation annotation);

    QString path;
    /// Of the file as it was opened or last saved.
    QByteArray checksum;
    /// The file as it was opened. The libraries go on reading it, whatever becomes of the file.
    QByteArray content;
    QPDF objects;
    std::unique_ptr<Poppler::Document> pictures;
    std::deque<Page> pages;
    bool isChanged = false;
};

/// A form of a PDF file, turned clockwise by a multiple of 90 degrees, so that it fills that size
/// on a transparent ground. Returns a part of that.
QImage drawForm(QPDFObjectHandle form, int turn, const QSize& size, const QRect& part);

} // namespace platform::pdf
