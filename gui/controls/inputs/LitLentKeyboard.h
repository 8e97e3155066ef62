#pragma once

#include <QObject>

class QWidget;

/// Lets a field go on being typed into after a menu, a dialog or another program has had the
/// keyboard: the field isn't told that it has lost it, for it would take what is half typed for the
/// whole. Who goes elsewhere from there has left the field.
class LitLentKeyboard : public QObject {
public:
    /// For a member of the field.
    explicit LitLentKeyboard(QWidget& field);

    /// A field loses the keyboard to somebody who will give it back.
    static bool IsLent(const QEvent& event);

    /// The field that waits for its keyboard; null for none.
    static QWidget* FindField();

    /// The field takes what is half typed for the whole, as if people had left it, and they type on
    /// there.
    static void HandOver(QWidget& field);

    /// The field has handed over only the beginning of what people are typing. Null when what they
    /// type next is something else.
    static void SetBegun(const QWidget* field);
    /// People have typed something there since they came to the field, and may type on.
    static bool IsTypedInto(const QWidget& field);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void OnFocusChanged(const QWidget* focus);

    QWidget& m_field;
    QMetaObject::Connection m_lent;
};
