#pragma once

#include <QPlainTextEdit>
#include <QTextCursor>

/// A field of several lines. Text that is dragged out of it comes along once, and only while the
/// button is held.
class CLitLinesEdit : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

    /// With non-breaking spaces, which toPlainText replaces by ordinary ones.
    QString GetText() const;

protected:
    QMimeData* createMimeDataFromSelection() const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    /// What was selected when the button went down.
    QTextCursor m_selected;
};
