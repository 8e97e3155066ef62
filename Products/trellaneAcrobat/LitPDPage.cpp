/*
 * Keeps the player windows of one page in step with the page view. UpdatePlayerWindows places and
 * shows them each time it is called, while hiding goes through a timer that such an update
 * cancels. The reader's places are in pixels and Qt's window geometry is not, so the free
 * functions at the end work in pixels and the update converts. Windows are held by QPointer,
 * because their owner, the page view, may delete them first.
 */
#include "Products/trellaneAcrobat/LitPDPage.h"

#include "Products/trellaneAcrobat/LitHostTables.h"
#include "Products/trellaneControl/KavroPlayerControl.h"

#include <QFileInfo>

#include <algorithm>
#include <utility>

namespace pdf = platform::pdf;

CLitPDPage::CLitPDPage() {
    // The interval stays at zero, so the timer fires once control is back in the event loop. An
    // update that comes before that stops it, and the windows don't flicker.
    m_hiding.setSingleShot(true);
    QObject::connect(&m_hiding, &QTimer::timeout, [this] {
        for (const Player& player : m_players)
            if (player.window) player.window->hide();
    });
}

void CLitPDPage::AddPlayerWindow(pdf::Annotation annotation, QWidget* window,
                                 std::shared_ptr<const QString> folder) {
    // One whose document couldn't be opened may have been there.
    DeletePlayer(annotation);
    // DeletePlayer has removed any older entry, which keeps it to one entry for an annotation.
    m_players.push_back({annotation, window, std::move(folder)});
}

bool CLitPDPage::HasPlayerWindow(pdf::Annotation annotation) const {
    return std::ranges::any_of(m_players, [annotation](const Player& player) {
        return player.window && player.annotation == annotation;
    });
}

bool CLitPDPage::HasDocument(const QString& fileName) const {
    return std::ranges::any_of(m_players, [&fileName](const Player& player) {
        // A player whose window is gone doesn't count, even if its file is still on the disk.
        return player.window && QFileInfo::exists(*player.folder + u'/' + fileName);
    });
}

void CLitPDPage::UpdatePlayerWindows(pdf::PageView* view) {
    m_hiding.stop();
    for (const Player& player : m_players) {
        if (!player.window) continue;
        const QRect place = PlaceOfAnnotation(view, player.annotation);
        // At a ratio of 1.5, pixels 10 to 110 become 6.67 to 73.33, and the aligned rectangle
        // covers 6 to 74.
        const double ratio = player.window->devicePixelRatio();
        // Covers the annotation's picture also where its edges lie between two of these units.
        player.window->setGeometry(
            QRectF(QPointF(place.topLeft()) / ratio, QSizeF(place.size()) / ratio).toAlignedRect());
        player.window->show();
        // The player inside is placed in pixels again, so it takes the size from before the
        // division.
        const QRect inside = PlaceOfPlayer(place.size(), ratio);
        vrkMoveWindow(player.window->winId(), inside.left(), inside.top(),
                      inside.left() + inside.width(), inside.top() + inside.height());
    }
}

void CLitPDPage::DeletePlayers() {
    // The list is emptied before the first window goes, so code that runs during the deletion
    // finds no half-deleted players here.
    for (const Player& player : std::exchange(m_players, {}))
        Delete(player);
}

void CLitPDPage::DeletePlayer(pdf::Annotation annotation) {
    const auto player = std::ranges::find(m_players, annotation, &Player::annotation);
    if (player == m_players.end()) return;
    Delete(*player);
    m_players.erase(player);
}

void CLitPDPage::Delete(const Player& player) {
    if (!player.window) return;
    // The player is named by the window's id, so it has to go while the window still exists.
    vrkDeleteGUI(player.window->winId());
    delete player.window;
}

QRect PlaceOfAnnotation(pdf::PageView* view, pdf::Annotation annotation) {
    const CLitHostTables& host = Host();
    pdf::Document* document = host.model->documentOf(host.view->pageOf(view));
    const pdf::ViewRect rect = host.view->toView(view, host.model->rectOf(document, annotation));
    const pdf::ViewRect aperture = host.view->apertureOf(view);
    // Subtracting the aperture's corner turns view coordinates into those of the window. QRect
    // takes a width and height here, not the right and bottom edges.
    return {rect.left - aperture.left, rect.top - aperture.top, rect.right - rect.left,
            rect.bottom - rect.top};
}

QRect PlaceOfPlayer(QSize window, double ratio) {
    // For a window of 1600 by 900 at ratio 1, x is 160 and y is 0: the player gets 1280 by 900.
    // Halving rounds down, so a width of 1281 leaves x at 0 and is used in full.
    const int maxSide = qRound(1280 * ratio);
    const int x = std::max(0, (window.width() - maxSide) / 2);
    const int y = std::max(0, (window.height() - maxSide) / 2);
    return {x, y, window.width() - 2 * x, window.height() - 2 * y};
}
