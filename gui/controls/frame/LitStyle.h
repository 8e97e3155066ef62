#pragma once

#include <QProxyStyle>

/// The desktop's look with the program's own pictures in dialogs and panes, flat toolbars, and
/// buttons that show in the accent colour that they are switched on.
class CLitStyle : public QProxyStyle {
public:
    /// For the whole program, before its first window.
    static void Install();
    /// For one widget in a program that has a style of its own.
    static void Install(QWidget& widget);

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override;
    QIcon standardIcon(StandardPixmap picture, const QStyleOption* option,
                       const QWidget* widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget) const override;
};
