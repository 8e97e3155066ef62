#pragma once

#include <QColor>
#include <QStatusBar>

#include <map>
#include <vector>

class QLabel;

/// Status bar of a frame: pane 0 holds the prompt; beside it stand indicators of the keyboard's
/// locks. A pane can have colours of its own.
class CLitStatusBar : public QStatusBar {
public:
    explicit CLitStatusBar(QWidget* parent = nullptr);
    ~CLitStatusBar() override;

    /// Empty for the text that stands there while there is nothing to say.
    void SetPrompt(const QString& text);
    QString GetPrompt() const;

    /// Shown at once only with `redraw`. An invalid colour is that of the bar.
    /// @{
    void SetPaneTextColour(int pane, const QColor& colour, bool redraw = true);
    void SetPaneFrameColour(int pane, const QColor& colour, bool redraw = true);
    void SetPaneBackColour(int pane, const QColor& colour, bool redraw = true);
    /// @}
    void RefreshPane(int pane);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    struct Colours {
        QColor m_text;
        QColor m_frame;
        QColor m_back;
    };
    void ShowLocks(bool caps, bool num);

    std::vector<QLabel*> m_panes;
    std::map<int, Colours> m_paneColours;
    bool m_bScrollLock = false;
};
