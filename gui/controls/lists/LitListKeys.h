#pragma once

#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QKeyEvent>

#include <optional>

/// Whether the user works in a list with the keyboard: he came there by keys, or walks from item to
/// item with them.
class LitListKeys {
public:
    void Begin() { m_pointer = QCursor::pos(); }
    void End() { m_pointer.reset(); }
    bool AreUsed() const { return m_pointer.has_value(); }
    /// Until the pointer moves, the keys of IsListKey() are for the list even if it lies over the
    /// model.
    bool ComeFirst() const { return m_pointer == QCursor::pos(); }

    /// Characters that follow each other at once look for a name. A blank belongs to it; one that
    /// follows none is a key of its own.
    /// @{
    void LookFor(const QString& typed) {
        // Escape is typed, too.
        const QChar character = typed.isEmpty() ? QChar() : typed.front();
        if (character.isPrint() && (character != u' ' || IsNameBegun())) m_sinceCharacter.start();
    }
    bool IsNameBegun() const {
        return m_sinceCharacter.isValid() &&
               m_sinceCharacter.elapsed() < QApplication::keyboardInputInterval();
    }
    /// @}

    /// A character, or Tab, which leaves the list.
    static bool IsListKey(const QKeyEvent& key) {
        return key.key() <= Qt::Key_Backtab && key.key() != Qt::Key_Escape &&
               !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    }

private:
    /// Where it lay at that moment.
    std::optional<QPoint> m_pointer;
    QElapsedTimer m_sinceCharacter;
};
