#pragma once

#include "platform/ReaderInterface.h"

#include <QPointer>
#include <QRect>
#include <QTimer>
#include <QWidget>

#include <memory>
#include <vector>

/// The players over one page of a PDF document. Each fills a window of its own, which lies over its
/// annotation in the page view.
class CLitPDPage {
public:
    CLitPDPage();

    /// The page view owns the window. The folder holds the player's document.
    void AddPlayerWindow(platform::pdf::Annotation annotation, QWidget* window,
                         std::shared_ptr<const QString> folder);
    bool HasPlayerWindow(platform::pdf::Annotation annotation) const;
    /// Whether a player's document lies in a file of that name.
    bool HasDocument(const QString& fileName) const;

    /// Puts the players where their annotations are, and shows them.
    void UpdatePlayerWindows(platform::pdf::PageView* view);
    /// Until the page is drawn again. A page that is drawn at once, as when it scrolls, keeps its
    /// players on the screen.
    void HidePlayers() { m_hiding.start(); }
    void DeletePlayers();
    void DeletePlayer(platform::pdf::Annotation annotation);

private:
    struct Player {
        platform::pdf::Annotation annotation;
        QPointer<QWidget> window;
        std::shared_ptr<const QString> folder;
    };

    static void Delete(const Player& player);

    std::vector<Player> m_players;
    QTimer m_hiding;
};

/// Where the annotation is in the page view's window, in pixels.
QRect PlaceOfAnnotation(platform::pdf::PageView* view, platform::pdf::Annotation annotation);

/// The player's place in a window of that size: in the middle, and not much larger than 1280
/// pixels of a common display, of which a finer one has `ratio` for each.
QRect PlaceOfPlayer(QSize window, double ratio);
