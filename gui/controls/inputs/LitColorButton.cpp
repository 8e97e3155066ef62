/*
 * Shows a colour as a swatch on a button and opens a palette to pick another. The palette is built
 * anew whenever the menu is about to show, so it fits the current colour. The swatches, the
 * automatic entry and the colour dialog end in the virtual OnSelectionEnded, which stores the
 * colour and reports a change; SetColour alone reports nothing. The button with a state becomes
 * determinate before it takes over a choice.
 */
#include "gui/controls/inputs/LitColorButton.h"

#include "platform/Texts.h"
#include "platform/WindowHold.h"

#include <QColorDialog>
#include <QGridLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QStyleOptionButton>
#include <QToolButton>
#include <QWidgetAction>

namespace {

constexpr int TEXT_AUTOMATIC_COLOUR = 12023, TEXT_MORE_COLOURS = 12024;
constexpr int COLOUR_BUTTON_WIDTH = 72;
constexpr int SWATCH_SIZE = 16;
// The grid is laid out by this and the Up and Down keys step by it, so the two agree; the 40
// swatches make 5 full rows.
constexpr int SWATCH_COLUMNS = 8;

/// A row of greys, then rows of hues from dark to pale.
constexpr QRgb SWATCHES[] = {0x000000, 0x333333, 0x555555, 0x808080, 0xA0A0A0, 0xC0C0C0, 0xE0E0E0,
                             0xFFFFFF, 0x800000, 0x804000, 0x808000, 0x008000, 0x008080, 0x000080,
                             0x400080, 0x800080, 0xFF0000, 0xFF8000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                             0x0000FF, 0x8000FF, 0xFF00FF, 0xD9534F, 0xE8963C, 0xE6C84A, 0x5CB85C,
                             0x46B8B8, 0x3C82D2, 0x8A64C8, 0xD264AA, 0xFFCCCC, 0xFFE0C0, 0xFFFFC0,
                             0xCCFFCC, 0xCCFFFF, 0xCCE0FF, 0xE0CCFF, 0xFFCCEE};

void DrawSwatch(QPainter& painter, const QRect& place, const QColor& colour) {
    // Going through rgb() drops the alpha, so a translucent colour is drawn opaque.
    painter.fillRect(place, QColor(colour.rgb()));
    painter.setPen(QColor(0, 0, 0, 90));
    // An outline one pixel wide reaches a pixel further right and down than its rectangle, hence
    // the smaller one.
    painter.drawRect(place.adjusted(0, 0, -1, -1));
}

QIcon MakeSwatchIcon(const QColor& colour) {
    QPixmap picture(SWATCH_SIZE, SWATCH_SIZE);
    QPainter painter(&picture);
    DrawSwatch(painter, picture.rect(), colour);
    // The pixmap shouldn't be copied into the icon while a painter is still active on it.
    painter.end();
    return picture;
}

/// Arrow keys go to the next one in their direction, and from the last on in the menu. Return
/// chooses, as it does there.
class SwatchButton : public QToolButton {
protected:
    // Flat buttons show no focus by themselves.
    void paintEvent(QPaintEvent* event) override {
        QToolButton::paintEvent(event);
        if (!hasFocus()) return;
        constexpr int WIDTH = 2;
        QPainter painter(this);
        painter.setPen(QPen(palette().color(QPalette::Highlight), WIDTH, Qt::SolidLine,
                            Qt::SquareCap, Qt::MiterJoin));
        // The pen is 2 wide and centred on its line, so an inset of 1 keeps the frame within the
        // button.
        painter.drawRect(rect().adjusted(1, 1, -1, -1));
    }

    void keyPressEvent(QKeyEvent* event) override {
        // A right-to-left layout mirrors the grid, so there Left leads to the next index.
        const int ahead = isRightToLeft() ? -1 : 1;
        switch (event->key()) {
        case Qt::Key_Left:
            return Step(*event, -ahead);
        case Qt::Key_Right:
            return Step(*event, ahead);
        case Qt::Key_Up:
            return Step(*event, -SWATCH_COLUMNS);
        case Qt::Key_Down:
            return Step(*event, SWATCH_COLUMNS);
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return click();
        default:
            QToolButton::keyPressEvent(event);
        }
    }

private:
    // An index in the layout is a place in the grid, because the swatches were added in order:
    // from 10, Down gives 18 and Up gives 2. Left and Right run on over the ends of rows, so Right
    // goes from 7 to 8. Up from 3 gives -5, where there is no item, and the ignored key goes on to
    // the menu.
    void Step(QKeyEvent& event, int places) {
        const QLayout& grid = *parentWidget()->layout();
        QLayoutItem* const next = grid.itemAt(grid.indexOf(this) + places);
        if (next)
            next->widget()->setFocus(Qt::TabFocusReason);
        else
            event.ignore();
    }
};

} // namespace

CLitColorButton::CLitColorButton(QWidget* parent)
    : QPushButton(parent), m_default(palette().color(QPalette::Mid)) {
    // An auto-default button would take over the Return key of a dialog while it has the focus.
    setAutoDefault(false);
    setMenu(new QMenu(this));
    connect(menu(), &QMenu::aboutToShow, this, [this] { FillPalette(); });
}

void CLitColorButton::SetColour(const QColor& colour) {
    m_colour = colour;
    setAccessibleDescription(colour.isValid() ? colour.name()
                                              : platform::text(TEXT_AUTOMATIC_COLOUR));
    update();
}

void CLitColorButton::SetDefaultColour(const QColor& colour) {
    m_default = colour;
    update();
}

QSize CLitColorButton::sizeHint() const {
    return {COLOUR_BUTTON_WIDTH, QPushButton::sizeHint().height()};
}

QWidget* CLitColorButton::CreateSwatches() {
    auto* const swatches = new QWidget;
    auto* const grid = new QGridLayout(swatches);
    grid->setContentsMargins(4, 4, 4, 4);
    grid->setSpacing(0);
    swatches->setFocusPolicy(Qt::TabFocus);
    for (int place = 0; const QColor colour : SWATCHES) {
        auto* const swatch = new SwatchButton;
        swatch->setAutoRaise(true);
        swatch->setIcon(MakeSwatchIcon(colour));
        swatch->setToolTip(colour.name());
        swatch->setCheckable(true);
        // An invalid colour reads as black in rgb(), so without the first test the automatic
        // colour would check the black swatch.
        swatch->setChecked(m_colour.isValid() && m_colour.rgb() == colour.rgb());
        connect(swatch, &QToolButton::clicked, this, [this, colour] {
            // A button inside a widget action doesn't close the menu by itself.
            menu()->hide();
            OnSelectionEnded(colour);
        });
        // The first swatch gets the focus of the group unless a later one, showing the current
        // colour, replaces it.
        if (place == 0 || swatch->isChecked()) swatches->setFocusProxy(swatch);
        grid->addWidget(swatch, place / SWATCH_COLUMNS, place % SWATCH_COLUMNS);
        ++place;
    }
    return swatches;
}

void CLitColorButton::FillPalette() {
    menu()->clear();
    if (m_bOffersAutomatic)
        menu()->addAction(MakeSwatchIcon(m_default), platform::text(TEXT_AUTOMATIC_COLOUR), this,
                          [this] { OnSelectionEnded({}); });
    // The menu owns the action and the action its default widget, so the next clear() deletes the
    // old swatches too.
    auto* const swatches = new QWidgetAction(menu());
    swatches->setDefaultWidget(CreateSwatches());
    menu()->addAction(swatches);
    menu()->addAction(platform::text(TEXT_MORE_COLOURS), this, [this] { AskForOthers(); });
}

void CLitColorButton::AskForOthers() {
    const platform::WindowHold hold(this);
    const QColor chosen = QColorDialog::getColor(m_colour.isValid() ? m_colour : m_default, this);
    // A cancelled dialog returns an invalid colour, which must not pass for the automatic one.
    if (chosen.isValid()) OnSelectionEnded(chosen);
}

void CLitColorButton::OnSelectionEnded(const QColor& colour) {
    // Compared before SetColour overwrites the old colour.
    const bool changed = colour != m_colour;
    SetColour(colour);
    if (changed && m_onChanged) m_onChanged(colour);
}

void CLitColorButton::paintEvent(QPaintEvent* event) {
    QPushButton::paintEvent(event);
    if (!ShowsColour()) return;
    QStyleOptionButton option;
    initStyleOption(&option);
    const int arrow = style()->pixelMetric(QStyle::PM_MenuButtonIndicator, &option, this);
    QPainter painter(this);
    // At a width of 72 with an arrow of 12 the swatch starts at 5 and is 72 - 5 - 20 = 47 wide;
    // visualRect mirrors it for right-to-left layouts.
    const QRect place = rect().adjusted(5, 5, -arrow - 8, -5);
    DrawSwatch(painter, QStyle::visualRect(layoutDirection(), rect(), place),
               m_colour.isValid() ? m_colour : m_default);
}

void CLitColorButtonState::SetDeterminate(bool determinate) {
    CLitStateCtrlEx::SetDeterminate(determinate);
    // Otherwise the description would go on naming a colour that isn't shown. SetColour writes it
    // again.
    if (!determinate) setAccessibleDescription({});
    update();
}

void CLitColorButtonState::SetColourDeterminate(const QColor& colour) {
    SetDeterminate(true);
    SetColour(colour);
}

void CLitColorButtonState::OnSelectionEnded(const QColor& colour) {
    // Comes first, so that m_onChanged, called by the base class, finds the button determinate
    // already.
    SetDeterminate(true);
    CLitColorButton::OnSelectionEnded(colour);
    // Called even for the colour already stored, when m_onChanged stays silent.
    OnColourChosen();
}
