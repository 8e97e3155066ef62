#pragma once

#include <QVariantAnimation>
#include <QWidget>

/// A file that flies from a server into a folder, again and again.
class CLitCopyAnimation : public QWidget {
public:
    explicit CLitCopyAnimation(QWidget* parent = nullptr);

    /// Nothing is shown before.
    void Open();
    void Play() { m_flight.start(); }
    void Stop() { m_flight.stop(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool m_bOpen = false;
    // From 0 at the server to 1 at the folder.
    QVariantAnimation m_flight;
};
