#pragma once

#include <QPixmap>
#include <QWidget>

/// Shows a picture file as large as fits, centred, and greyed while it is disabled. Without a
/// picture it hides itself.
class CLitPictureCtrl : public QWidget {
public:
    explicit CLitPictureCtrl(QWidget* parent = nullptr);

    /// What a web address leads to is shown when it is here.
    void SetPicturePath(const QString& path);

    QSize sizeHint() const override { return {160, 60}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QPixmap m_picture;
};
