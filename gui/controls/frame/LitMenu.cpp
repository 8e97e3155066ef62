/*
 * Builds menus from resource items, with the actions that CLitCommands shares among all menus and
 * toolbars. Each menu refreshes the states before it shows and reports when it hides, so that
 * CLitCommands can put off the chosen command until the window is repainted. Submenus are made by
 * recursion and belong to their parent menu. The commands are held by reference and have to
 * outlive the menus. Key presses get additions of their own: finding items by their first letter,
 * and Escape below a menu bar.
 */
#include "gui/controls/frame/LitMenu.h"

#include "gui/controls/frame/LitCommands.h"
#include "platform/Texts.h"
#include "platform/WindowHold.h"

#include <QKeyEvent>
#include <QMenuBar>

#include <algorithm>

CLitMenu::CLitMenu(CLitCommands& commands, QWidget* parent) : QMenu(parent), m_commands(commands) {
    setToolTipsVisible(false);
    connect(this, &QMenu::aboutToShow, this, [this] { m_commands.UpdateStates(); });
    connect(this, &QMenu::aboutToHide, this, [this] { m_commands.OnMenuClosed(); });
}

bool CLitMenu::LoadMenu(int number, const std::set<int>* filter) {
    // A copy, because the resource stays cached for others while this one is filtered.
    LitMenuItems items = GetMenuResource(number);
    if (filter)
        std::erase_if(items, [filter](const LitMenuItem& item) {
            // Separators pass whatever the filter holds; those left without neighbours are taken
            // out afterwards.
            return item.m_nId != 0 && !filter->count(item.m_nId);
        });
    CleanSeparators(items);
    AddItems(items);
    return !items.empty();
}

void CLitMenu::AddItems(const LitMenuItems& items) {
    for (const LitMenuItem& item : items) {
        // Having items of its own makes an item a submenu, and its number is then that of a text,
        // not of a command. This has to be asked first.
        if (!item.m_items.empty()) {
            auto* const menu = new CLitMenu(m_commands, this);
            menu->setTitle(platform::text(item.m_nId));
            menu->AddItems(item.m_items);
            addMenu(menu);
        } else if (item.m_nId == 0) {
            addSeparator();
        } else {
            addAction(m_commands.GetAction(item.m_nId));
        }
    }
}

void CLitMenu::ShowAt(const QPoint& globalPosition) {
    const platform::WindowHold hold(parentWidget());
    exec(globalPosition);
}

/// The next item that begins with the text; null for none. Where all of them are disabled, one of
/// these: Return would do something else if another item stayed active.
static QAction* FindNextItem(const QMenu& menu, const QString& text) {
    const QList<QAction*> items = menu.actions();
    // Is -1 when no item is active, so the search begins with item 0. With item 3 of 5 active it
    // visits 4, 0, 1, 2 and at last 3 itself, so pressing a letter again moves on to the next
    // match.
    const qsizetype current = items.indexOf(menu.activeAction());
    QAction* disabled = nullptr;
    // Keys without text, such as the arrows, are left out here, as every item begins with an empty
    // string.
    for (qsizetype step = 1; step <= items.size() && !text.isEmpty(); ++step) {
        QAction* const item = items[(current + step) % items.size()];
        if (!item->isVisible() || !item->text().remove(u'&').startsWith(text, Qt::CaseInsensitive))
            continue;
        if (item->isEnabled()) return item;
        // Only a fallback: the search goes on, and an enabled match further on is preferred.
        disabled = item;
    }
    return disabled;
}

void CLitMenu::keyPressEvent(QKeyEvent* event) {
    auto* const bar = qobject_cast<QMenuBar*>(parentWidget());
    // Only menus directly below a menu bar treat Escape differently; submenus and context menus
    // have another parent and leave it to QMenu.
    if (event->key() != Qt::Key_Escape || !bar) {
        QMenu::keyPressEvent(event);
        // A letter that no item has underlined.
        QAction* const item = event->isAccepted() ? nullptr : FindNextItem(*this, event->text());
        if (!item) return;
        setActiveAction(item);
        return event->accept();
    }
    // The toolkit would leave the keyboard with the menu bar, or take it there from where people
    // type.
    close();
    // Passes Escape on only if the bar really has the keyboard, so that the bar can give it up.
    if (bar->hasFocus()) QCoreApplication::sendEvent(bar, event);
}

void LoadMenuBar(QMenuBar& bar, int number, CLitCommands& commands) {
    for (const LitMenuItem& item : GetMenuResource(number)) {
        // The bar has to be the parent: keyPressEvent recognizes by it that the menu hangs from a
        // bar.
        auto* const menu = new CLitMenu(commands, &bar);
        menu->setTitle(platform::text(item.m_nId));
        menu->AddItems(item.m_items);
        bar.addMenu(menu);
    }
}
