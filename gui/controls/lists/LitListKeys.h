#pragma once

#include <QCursor>
#include <QKeyEvent>

#include <optional>

/// Whether the user works in a list with the keyboard: he came there by keys, or walks from item to
/// item with them.
class LitListKeys {
public:
    void Begin() { m_pointer = QCursor::pos(); }
    void End() { m_pointer.reset(); }
    bool AreUsed() const { return m_pointer.has_value(); }
    /// Until the pointer moves, characters are for the list even if it lies over the model.
    bool ComeFirst() const { return m_pointer == QCursor::pos(); }

    static bool IsCharacter(const QKeyEvent& key) {
        return key.key() < Qt::Key_Escape &&
               !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    }

private:
    /// Where it lay at that moment.
    std::optional<QPoint> m_pointer;
};
