#pragma once

#include "Fennix/object/LitRef.h"

#include <QPointer>
#include <QWidget>

class CLitITextEditing;
class CLitOGLWnd;
class CLitVornic;

/// While it lives, the document has what is being typed in its view or in a pane: before a save, or
/// before anybody asks whether there is something to save. Then people type on where they were.
class LitTypingPause {
public:
    explicit LitTypingPause(const CLitOGLWnd& view);
    LitTypingPause(const LitTypingPause&) = delete;
    LitTypingPause& operator=(const LitTypingPause&) = delete;
    ~LitTypingPause();

private:
    /// Null when no text is being edited in the view.
    CLitITextEditing* FindTextEditing() const;
    void TakeOverField();

    const LitRef<CLitVornic> m_core;
    QPointer<QWidget> m_field;
    /// Of a field of one line.
    int m_nCaret = 0, m_nSelected = 0;
    /// A date reads otherwise once the document has it. Null for other fields.
    QString m_typedDate;
};
