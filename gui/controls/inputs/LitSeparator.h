#pragma once

#include <QCheckBox>
#include <QLabel>

/// A thin line through the middle of its window, along the longer side.
class CSeparator : public QWidget {
public:
    explicit CSeparator(QWidget* parent = nullptr) : QWidget(parent) { setMinimumSize(3, 3); }

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// Heading of a section: a text, and a line from there to the right edge.
class CStaticSeparator : public QLabel {
public:
    explicit CStaticSeparator(const QString& text, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// Heading of a section that can be switched off.
class CCheckBoxSeparator : public QCheckBox {
public:
    explicit CCheckBoxSeparator(const QString& text, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};
