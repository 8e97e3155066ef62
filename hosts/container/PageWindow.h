#pragma once

#include "ControlHolder.h"
#include "Scripts.h"

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QJSValue>
#include <QMainWindow>

#include <memory>
#include <vector>

/// Shows a page. Scripts know it as `page`.
class PageWindow : public QMainWindow {
    Q_OBJECT

public:
    explicit PageWindow(const QString& path);
    ~PageWindow() override;

    /// Empty, or why the page can't be shown.
    QString open();

    /// A control without a window is drawn.
    Q_INVOKABLE void setActive(const QString& id, bool active);
    /// Returns whether it is active now.
    Q_INVOKABLE bool switchActive(const QString& id);
    Q_INVOKABLE void freezeEvents(const QString& id, bool frozen);
    Q_INVOKABLE void setBackColor(const QString& color);
    Q_INVOKABLE void showProperties(const QString& id);
    /// With the present settings of the controls.
    Q_INVOKABLE bool save(const QString& path) { return write(path).isEmpty(); }
    Q_INVOKABLE void remove(const QString& id);
    /// Calls the function once, so many milliseconds from now.
    Q_INVOKABLE void after(int milliseconds, const QJSValue& function);
    /// The one that waits for the user, if there is one; a menu first.
    Q_INVOKABLE void closeDialog();
    Q_INVOKABLE void print(const QString& text);
    /// Without a question, which a user who closes the page may get.
    Q_INVOKABLE void quit();

protected:
    void closeEvent(QCloseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    struct FileState {
        QDateTime time;
        QByteArray hash;
    };

    /// Empty, or why the page can't be saved there.
    QString write(const QString& path);
    /// Where the page can't be saved, the user learns why, and may choose another place. False when
    /// he doesn't.
    bool saveForUser(QString path);
    /// In another window or program, since this one has read or written the file.
    bool wasSavedElsewhere(const QString& path) const;
    void rememberFile(const QString& path);
    /// What was saved in a control is lost unless the page is saved.
    bool hasWorkOfControls() const;
    /// Before and after the controls ask their users. True when something was saved that lies in
    /// the page alone. Who has saved a copy elsewhere is asked: others may open the page, too.
    /// @{
    void expectSaving() { m_wasModifiedMeanwhile = false; }
    bool wasSavedMeanwhile() const;
    /// @}
    /// False when the user wants to stay, or hasn't saved it after all.
    /// @{
    bool mayLeave(bool isDue);
    bool offerToSave();
    /// @}
    /// For when nobody can be asked. Where the page can't be written, or somebody else has saved
    /// it, it is kept as "NAME (not saved)".
    void keepWorkOfControls();
    ControlHolder* find(const QString& id) const;
    void addMenus();

    QString m_path;
    /// As this window has read or written them.
    QHash<QString, FileState> m_files;
    /// What the controls see relative names from.
    QUrl m_base;
    Page m_page;
    std::unique_ptr<Scripts> m_scripts;
    std::vector<std::unique_ptr<ControlHolder>> m_holders;
    bool m_quits = false;
    bool m_wasModifiedMeanwhile = false;
    bool m_hasUnwrittenWork = false;
};
