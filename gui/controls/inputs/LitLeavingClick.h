#pragma once

#include <QObject>

class QWidget;

/// Takes the keyboard from a field as soon as the left button is pressed elsewhere, but for menus
/// and toolbars. Some clicks move no focus; one into the 3D view moves it only after the click has
/// been handled, when what was typed would reach the newly selected objects, or none. The same for
/// a field that waits for the keyboard while another program has it.
class LitLeavingClick : public QObject {
public:
    /// For a member of the field.
    explicit LitLeavingClick(QWidget& field);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void Leave();

    QWidget& m_field;
};
