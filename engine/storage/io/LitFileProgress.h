#pragma once

#include "engine/viewport/LitGLProgressBar.h"
#include "Fennix/object/LitRef.h"

#include <QElapsedTimer>

class CLitProgressBar;
class CLitVornic;

/// Shows how far the reading or writing of a file is, once it has taken a moment. Nothing else
/// happens meanwhile: nobody may touch a document that is half read, or that threads are writing.
/// That of a file within another shows nothing.
class LitFileProgress {
public:
    enum Text { LIT_LOADING = 11106, LIT_WRITING_GEOMETRY = 71138 };

    LitFileProgress(const CLitVornic& core, Text text);
    ~LitFileProgress();
    LitFileProgress(const LitFileProgress&) = delete;
    LitFileProgress& operator=(const LitFileProgress&) = delete;

    /// False when nobody would see it.
    bool IsActive() const { return bool(m_bar); }
    /// From 0 to 1.
    void Set(double share);

private:
    static inline bool s_bOpen = false;

    const LitRef<CLitProgressBar> m_bar;
    const Text m_eText;
    /// Fills the view of a document that is being opened, when that takes long.
    CLitGLProgressBar m_screen;
    QElapsedTimer m_sinceBegun;
    QElapsedTimer m_sinceShown;
    bool m_bShown = false;
};
