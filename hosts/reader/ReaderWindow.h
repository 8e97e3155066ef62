#pragma once

#include "hosts/reader/Document.h"
#include "hosts/reader/PageView.h"

#include <QLabel>
#include <QMainWindow>
#include <QMenu>

#include <memory>
#include <vector>

namespace platform::pdf {
struct Menu : QMenu {
    using QMenu::QMenu;
};
} // namespace platform::pdf

/// The reader's window: one document at a time.
class ReaderWindow : public QMainWindow {
public:
    ReaderWindow();
    ~ReaderWindow() override;
    /// The only one.
    static ReaderWindow& instance();

    void open(const QString& path);
    void closeDocument();

    /// Null when there is no menu of that name.
    platform::pdf::Menu* findMenu(const QString& name);
    void addUndoStep(const platform::pdf::UndoHandler* handler, void* record);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    struct Step {
        const platform::pdf::UndoHandler* handler;
        void* record;
        /// Where the user was at work.
        platform::pdf::Page* page;
        platform::pdf::PageRect place;
    };

    platform::pdf::Menu* addMenu(const QString& title, const QString& name, QWidget* parent);
    void browse();
    bool save();
    /// False when the user wants to keep the document open.
    bool mayClose();
    void turnPage(int by);
    void zoom(double by);
    void undo();
    void redo();
    void clear(std::vector<Step>& steps);
    void updateActions();

    std::unique_ptr<platform::pdf::Document> m_document;
    platform::pdf::PageView* m_view;
    std::vector<Step> m_undo;
    std::vector<Step> m_redo;
    QAction* m_saveAction;
    QAction* m_undoAction;
    QAction* m_redoAction;
    QAction* m_deleteAction;
    /// Why the selected annotation can't be deleted.
    QLabel* m_reason;
};
