/*
 * Draws flat tool buttons, menu bars, menu items and slim progress bars, and replaces standard
 * pictures by command icons. Each override picks out the cases it changes and hands the rest to
 * QProxyStyle, and so to the style beneath. Where only colours or states differ, it passes on a
 * changed copy of the option. Tool buttons and ticked menu pictures share DrawButtonPanel; menus
 * and progress bars share GetTint. The style is installed for the application or, through one
 * shared object, for single widgets.
 */
#include "gui/controls/frame/LitStyle.h"

#include "engine/commands/LitCommandIds.h"
#include "gui/controls/frame/LitCommandIcon.h"

#include <QApplication>
#include <QMenu>
#include <QPainter>
#include <QStyleOption>

namespace {

// Pairs a standard picture with the number given to GetCommandIcon. Two standard pictures may
// share a number; a picture that isn't listed comes from the style beneath.
constexpr std::pair<QStyle::StandardPixmap, int> PICTURES[] = {
    {QStyle::SP_MessageBoxInformation, 75200},
    {QStyle::SP_MessageBoxWarning, 75201},
    {QStyle::SP_MessageBoxCritical, 75202},
    {QStyle::SP_MessageBoxQuestion, 75203},
    {QStyle::SP_TitleBarCloseButton, 75204},
    {QStyle::SP_DockWidgetCloseButton, 75204},
    {QStyle::SP_TitleBarNormalButton, 75205},
    {QStyle::SP_ArrowBack, 75206},
    {QStyle::SP_ArrowForward, 75207},
    {QStyle::SP_FileDialogToParent, 75208},
    {QStyle::SP_FileDialogNewFolder, 75209},
    {QStyle::SP_FileDialogListView, COMMAND_VIEWS_PANE},
    {QStyle::SP_FileDialogDetailedView, COMMAND_PROPERTIES_PANE},
    {QStyle::SP_DirIcon, 75210},
    {QStyle::SP_DirHomeIcon, 75210},
    {QStyle::SP_FileIcon, COMMAND_DOCUMENT_PROPERTIES},
    {QStyle::SP_ComputerIcon, 75211},
    {QStyle::SP_DriveHDIcon, 75211}};

constexpr qreal CORNER_RADIUS = 3;

/// Behind the item under the pointer. Pictures would vanish in the full accent colour.
QColor GetTint(const QStyleOption& option) {
    QColor tint = option.palette.color(QPalette::Highlight);
    tint.setAlphaF(0.22f);
    return tint;
}

/// Behind a button's picture: nothing while it rests.
void DrawButtonPanel(const QStyleOption& option, QPainter& painter) {
    const bool on = option.state & QStyle::State_On;
    const bool down = option.state & QStyle::State_Sunken;
    // A disabled button doesn't react to the pointer, but still shows that it is switched on.
    const bool hot = option.state & QStyle::State_MouseOver && option.state & QStyle::State_Enabled;
    if (!on && !down && !hot) return;
    QColor colour = option.palette.color(on ? QPalette::Highlight : QPalette::WindowText);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // Only a button that is switched on gets a visible outline; for others the pen is fully
    // transparent.
    colour.setAlphaF(on ? 0.6f : 0.0f);
    painter.setPen(colour);
    // The parts add up: switched on and pressed gives 0.16 + 0.18 = 0.34, while merely under the
    // pointer gives 0.09. Pressed takes precedence over hot.
    colour.setAlphaF((on ? 0.16f : 0.0f) + (down ? 0.18f : hot ? 0.09f : 0.0f));
    painter.setBrush(colour);
    // Moving the edges in by half a pixel puts the outline of one pixel on pixel centres, where
    // antialiasing doesn't blur it, and keeps it inside the rectangle.
    painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5), CORNER_RADIUS,
                            CORNER_RADIUS);
    painter.restore();
}

/// A slim line, on a ground that hides what lies below it in the status bar.
void DrawProgress(const QStyleOptionProgressBar& option, QPainter& painter) {
    constexpr int THICKNESS = 6, MARGIN = 8;
    painter.fillRect(option.rect, option.palette.window());
    QRect line(0, 0, option.rect.width() - 2 * MARGIN, THICKNESS);
    line.moveCenter(option.rect.center());
    painter.fillRect(line, GetTint(option));
    // Scales the progress to the width of the line: in a bar 216 wide the line has 216 - 2 * 8 =
    // 200 pixels, so 25 of 0 to 100 fills 50.
    line.setWidth(QStyle::sliderPositionFromValue(option.minimum, option.maximum, option.progress,
                                                  line.width()));
    painter.fillRect(line, option.palette.highlight());
}

} // namespace

void CLitStyle::Install() {
    // The application takes ownership of the style. A second call finds it in place and does
    // nothing.
    if (!dynamic_cast<CLitStyle*>(QApplication::style())) QApplication::setStyle(new CLitStyle);
}

void CLitStyle::Install(QWidget& widget) {
    // A widget without a style of its own reports that of the application, so this also returns
    // when the style is installed for the whole program.
    if (dynamic_cast<CLitStyle*>(widget.style())) return;
    // QWidget::setStyle takes no ownership, so one object serves these widgets and belongs to the
    // application, which deletes it.
    static CLitStyle* const style = [] {
        auto* const own = new CLitStyle;
        own->setParent(qApp);
        return own;
    }();
    widget.setStyle(style);
}

int CLitStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* result) const {
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons) return false;
    // Long lists of views don't cover the screen in columns.
    if (hint == SH_Menu_Scrollable) return true;
    return QProxyStyle::styleHint(hint, option, widget, result);
}

QIcon CLitStyle::standardIcon(StandardPixmap picture, const QStyleOption* option,
                              const QWidget* widget) const {
    for (const auto& [standard, own] : PICTURES)
        if (standard == picture) return GetCommandIcon(own);
    return QProxyStyle::standardIcon(picture, option, widget);
}

void CLitStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option,
                              QPainter* painter, const QWidget* widget) const {
    // Only buttons with auto-raise, as toolbars have them, are drawn flat; others keep the look of
    // the style beneath.
    const bool flat = element == PE_PanelButtonTool && option->state & State_AutoRaise;
    // The frame around the picture of an item that is switched on.
    const bool inMenu = element == PE_PanelButtonCommand && qobject_cast<const QMenu*>(widget);
    if (!flat && !inMenu) return QProxyStyle::drawPrimitive(element, option, painter, widget);
    QStyleOption panel = *option;
    // Replaces the other states too, so that the frame looks the same whether or not the pointer
    // is on the item.
    if (inMenu) panel.state = State_On;
    DrawButtonPanel(panel, *painter);
}

void CLitStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                            const QWidget* widget) const {
    if (element == CE_ToolBar || element == CE_MenuBarEmptyArea || element == CE_MenuBarItem) {
        painter->fillRect(option->rect, option->palette.window());
        if (element != CE_MenuBarItem) return;
        if (option->state & State_Selected) painter->fillRect(option->rect, GetTint(*option));
        // QCommonStyle is called directly to draw just the label; the style beneath could paint
        // its own ground over the tint.
        return QCommonStyle::drawControl(element, option, painter, widget);
    }
    // Bars with text, and busy ones whose minimum equals their maximum, are left to the style
    // beneath. The range must not be empty for the progress to be scaled.
    if (const auto* const bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option);
        bar && element == CE_ProgressBar && !bar->textVisible && bar->maximum > bar->minimum)
        return DrawProgress(*bar, *painter);
    const auto* const item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    if (element != CE_MenuItem || !item)
        return QProxyStyle::drawControl(element, option, painter, widget);
    QStyleOptionMenuItem tinted = *item;
    // A tick or nothing: of a list of views only one is on.
    if (!item->checked) tinted.checkType = QStyleOptionMenuItem::NotCheckable;
    // The style beneath paints the selected item with these palette colours. On the pale tint the
    // text must keep its normal colour to stay legible.
    tinted.palette.setColor(QPalette::Highlight, GetTint(*item));
    tinted.palette.setColor(QPalette::HighlightedText, item->palette.color(QPalette::Text));
    QProxyStyle::drawControl(element, &tinted, painter, widget);
}

void CLitStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                   QPainter* painter, const QWidget* widget) const {
    const auto* const button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
    // Buttons without a menu arrow take the normal way, on which drawPrimitive paints their panel.
    if (!button || !(button->state & State_AutoRaise) || !(button->subControls & SC_ToolButtonMenu))
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    // A button and the arrow of its menu share one panel.
    DrawButtonPanel(*button, *painter);
    QStyleOptionToolButton face = *button;
    // Without these states the style beneath draws the picture and the arrow but no panels of
    // their own over the shared one.
    face.state &= ~(State_On | State_Sunken | State_MouseOver | State_Raised);
    QProxyStyle::drawComplexControl(control, &face, painter, widget);
}
