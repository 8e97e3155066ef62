#pragma once

#include <QListWidget>

#include <functional>

class QLineEdit;

/// A list of texts whose selected entry can be edited in place: by F2, Insert or a right click.
/// Return, a click elsewhere, scrolling and resizing keep what was typed; Escape doesn't.
class CLitListBox : public QListWidget {
public:
    explicit CLitListBox(QWidget* parent = nullptr);
    ~CLitListBox() override;

    void SetEditable(bool editable) { m_bEditable = editable; }
    void BeginEdit();
    void EndEdit(bool commit);
    bool IsEditing() const { return m_pEdit; }

    /// An entry has got another text; in a sorted list it may have moved to `index`.
    std::function<void(int index, const QString& oldText)> m_onEntryChanged;

protected:
    /// Initial text of the editor.
    virtual QString GetItemText(int index) const { return item(index)->text(); }
    /// What the entry shows for an edited text.
    virtual QString MakeItemText(int /*index*/, const QString& edited) const { return edited; }

    void keyPressEvent(QKeyEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool m_bEditable = false;
    QLineEdit* m_pEdit = nullptr; // a child
    QPersistentModelIndex m_edited;
};
