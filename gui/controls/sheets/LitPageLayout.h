#pragma once

#include <QStringList>

class CLitPageField;
class QGridLayout;
class QHBoxLayout;
class QLabel;
class QWidget;

/// For screen readers, where no label stands before the control. Lists tell them their choice as
/// their name, so this makes a label that isn't seen, beside the control.
void NameControl(QWidget& control, const QString& name);

/// Places the controls of a page from top to bottom: labels in one column, fields in the next, and
/// both indented below headings.
class CLitPageLayout {
public:
    explicit CLitPageLayout(QWidget& page);

    /// The field has its control. `texts` are the lines of its row's text; `continued` says that
    /// the next field stands beside it.
    void Add(CLitPageField& field, const QStringList& texts, bool continued);
    void Finish();

private:
    /// `caption` goes into the column of labels; without one the line takes both columns.
    void BeginLine(QWidget* caption, bool heading);
    void EndLine();
    QLabel* CreateLabel(const QString& text, QWidget& control) const;
    void AddWithHint(QWidget& box, const QString& hint);
    void AddWithTicks(QWidget& slider, const QStringList& ticks);

    QWidget& m_page;
    // The page's.
    QGridLayout* m_pGrid;
    QHBoxLayout* m_pLine = nullptr;
    int m_nLine = -1;
    /// The last one; at first the page's.
    QString m_strHeading;
    /// The last label or caption on the line, or the heading.
    QString m_strName;
    /// A control on this line, or on the page, takes the spare room.
    bool m_bLineFilled = false;
    bool m_bPageFilled = false;
};
