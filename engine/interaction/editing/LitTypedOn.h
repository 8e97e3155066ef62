#pragma once

#include <QObject>
#include <QTimer>

#include <set>

class CLitVornic;
class QKeyEvent;
class QWindow;

/// Whether a letter that is pressed with these keys is typed.
bool LitIsTypedWith(Qt::KeyboardModifiers keys);
/// Whether the key types a letter, a digit, a sign or a space.
bool LitIsTyped(const QKeyEvent& event);

/// Some expect a second line after Return, which ends the text. What they type on is no command,
/// and they are told how to get the line.
class LitTypedOn final : public QObject {
public:
    /// The core outlives it. The window is the one where the text was typed.
    LitTypedOn(const CLitVornic& core, QWindow& window);

    /// Keys are commands again. That happens by itself when nobody types for a while, or does
    /// something else.
    void End();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool OnKeyPress(const QKeyEvent& event);

    const CLitVornic& m_core;
    QTimer m_pause;
    std::set<int> m_pressed;
    bool m_bTold = false;
};
