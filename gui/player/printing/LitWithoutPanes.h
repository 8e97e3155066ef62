#pragma once

#include "Fennix/object/LitRef.h"

#include <QSize>

class CLitViewport;
class QWidget;

/// While it lives, the viewport has the sheet as large as without the panes around its window.
/// Texts keep their size on the screen, so that on a printed or saved sheet they would be larger
/// beside panes.
class LitWithoutPanes {
public:
    /// The window may be null.
    LitWithoutPanes(CLitViewport& viewport, const QWidget* window);
    ~LitWithoutPanes();
    LitWithoutPanes(const LitWithoutPanes&) = delete;
    LitWithoutPanes& operator=(const LitWithoutPanes&) = delete;

    /// Nothing that is shown lies beside the sheet.
    bool IsSheetAlone() const { return m_bSheetAlone; }

private:
    const LitRef<CLitViewport> m_viewport;
    const QSize m_size;
    bool m_bSheetAlone = false;
};
