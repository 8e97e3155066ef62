#pragma once

#include "Fennix/object/LitRef.h"

class CLitITextEditing;
class CLitVornic;

/// While it lives, a text that is being typed into the view looks as it would at the end: for
/// pictures and commands. Nothing is taken over, and people type on afterwards.
class LitPicturePause {
public:
    explicit LitPicturePause(CLitVornic& core);
    LitPicturePause(const LitPicturePause&) = delete;
    LitPicturePause& operator=(const LitPicturePause&) = delete;
    ~LitPicturePause();

private:
    /// Null when no text is being edited in the view.
    CLitITextEditing* FindTextEditing() const;

    const LitRef<CLitVornic> m_core;
    /// False within another pause.
    bool m_bRests;
};
