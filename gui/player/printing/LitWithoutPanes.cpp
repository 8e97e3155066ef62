#include "gui/player/printing/LitWithoutPanes.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/render/gl/LitRC.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/viewport/LitViewport.h"
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/player/printing/LitSeenSheets.h"

#include <QDockWidget>

#include <algorithm>
#include <cmath>

static QSize MeasureWithoutPanes(const CLitViewport& viewport, const QWidget* window,
                                 std::optional<double> seenSheets) {
    const QSize size = viewport.GetSize();
    const CLitRC* const rc = viewport.GetRenderContext();
    const CLitFrameWnd* const frame = window ? CLitFrameWnd::FindAbove(window) : nullptr;
    const CLitPaperOutputManager* const paper = viewport.GetVornic()->GetPaperOutputManager();
    const bool followsWindow = paper && paper->GetPaperFormatId() == CLitPaperServer::VIEWPORT;
    // Without frame buffers, nothing is drawn beyond the window.
    if (!frame || !frame->centralWidget() || followsWindow || !rc || !rc->UsesFrameBuffers())
        return size;
    QRect room = frame->centralWidget()->geometry();
    // Panes behind others lie outside of the frame.
    for (const QDockWidget* const pane : frame->findChildren<QDockWidget*>())
        if (pane->isVisible() && !pane->isFloating()) room |= pane->geometry() & frame->rect();
    const QSize client =
        window->contentsRect().size() + room.size() - frame->centralWidget()->size();
    const QSizeF whole =
        QSizeF(viewport.GetLetterboxRect({{}, client}).size()) * window->devicePixelRatio();

    const double aspect = viewport.GetPaperAspect();
    if (seenSheets == 1) {
        // The sheet and what is behind it are the same as there. What has its place in a window
        // that is wider than the sheet stays where it is seen.
        const auto getSheet = [aspect](const QSizeF& area) {
            return QSizeF(aspect, 1).scaled(area, Qt::KeepAspectRatio).height();
        };
        // A strip above panes would get too wide to be drawn.
        const QSizeF most(4 * whole.width(), whole.height());
        const QSizeF seen = (QSizeF(size) * (getSheet(whole) / getSheet(size))).boundedTo(most);
        return {int(std::ceil(float(seen.width()))), qRound(seen.height())};
    }

    // What is seen around the sheet is printed, too: there must be as many sheets' room for it.
    const auto countSheets = [aspect](const QSizeF& area) {
        const double sheets = area.width() / area.height() / aspect;
        return std::max(sheets, 1 / sheets);
    };
    const double sheets = seenSheets.value_or(std::max(countSheets(size), countSheets(whole)));
    return (whole.width() / whole.height() > aspect
                ? QSizeF(whole.height() * aspect * sheets, whole.height())
                : QSizeF(whole.width(), whole.width() / aspect * sheets))
        .toSize();
}

LitWithoutPanes::LitWithoutPanes(CLitViewport& viewport, const QWidget* window)
    : m_viewport(&viewport), m_size(viewport.GetSize()) {
    const std::optional<double> seenSheets = LitCountSeenSheets(viewport);
    m_bSheetAlone = seenSheets == 1;
    const QSize whole = MeasureWithoutPanes(viewport, window, seenSheets);
    viewport.OnSize(whole.width(), whole.height());
}

LitWithoutPanes::~LitWithoutPanes() {
    m_viewport->OnSize(m_size.width(), m_size.height());
    m_viewport->Redraw();
}
