#include "gui/controls/inputs/LitLinesEdit.h"

#include <QMimeData>
#include <QMouseEvent>

static QString WithLineBreaks(QString text) {
    return text.replace(QChar::ParagraphSeparator, u'\n').replace(QChar::LineSeparator, u'\n');
}

QString CLitLinesEdit::GetText() const { return WithLineBreaks(document()->toRawText()); }

QMimeData* CLitLinesEdit::createMimeDataFromSelection() const {
    auto* const data = new QMimeData;
    data->setText(WithLineBreaks(textCursor().selectedText()));
    return data;
}

void CLitLinesEdit::mousePressEvent(QMouseEvent* event) {
    m_selected = textCursor();
    QPlainTextEdit::mousePressEvent(event);
}

// While the pointer is outside, the field scrolls and repeats the move, until it gets the release.
// After a drag it never does: each repeated move would begin the drag anew.
void CLitLinesEdit::mouseMoveEvent(QMouseEvent* event) {
    const QTextCursor selected = textCursor();
    // A press beside the selection would have ended it.
    const bool isDrag = selected.hasSelection() && selected.anchor() == m_selected.anchor() &&
                        selected.position() == m_selected.position();
    if (!isDrag) return QPlainTextEdit::mouseMoveEvent(event);
    if (!event->spontaneous()) return; // repeated
    // Only moves of a real mouse make the field scroll.
    QMouseEvent move(event->type(), event->position(), event->scenePosition(),
                     event->globalPosition(), event->button(), event->buttons(), event->modifiers(),
                     Qt::MouseEventSynthesizedByApplication, event->pointingDevice());
    QPlainTextEdit::mouseMoveEvent(&move);
}
