#pragma once

#include <QIcon>
#include <QLabel>

/// A plain text with colours of its own. An invalid colour is that of the window around it.
class CLitStatic : public QLabel {
public:
    explicit CLitStatic(const QString& text = {}, QWidget* parent = nullptr);
};

/// A band with a picture and a title, above a page or a pane.
class CLitGradientStatic : public QWidget {
public:
    explicit CLitGradientStatic(int iconSize = 16, QWidget* parent = nullptr);

    void SetText(const QString& text);
    QString GetText() const { return m_pText->text(); }
    /// A null icon leaves no gap.
    void SetIcon(const QIcon& icon);
    /// Without the gradient it shows the background of the window around it.
    void SetGradient(bool on) { m_bGradient = on; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    // Children.
    QLabel* m_pIcon;
    QLabel* m_pText;
    int m_nIconSize;
    bool m_bGradient = true;
};
