/*
 * Frames a page control as a dialog, with a row of buttons below it. The page control can be
 * exchanged until OnInitDialog() puts it into the layout and creates its contents. OK and Apply
 * both go through Apply(), so an override of it serves both buttons.
 */
#include "gui/controls/sheets/LitTreePropSheet.h"

#include "gui/controls/sheets/LitPageData.h"
#include "platform/Texts.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QScreen>

#include <cassert>

namespace {

constexpr int SHEET_DIALOG = 12024;
/// Room for the largest page. On a screen that lacks it, pages scroll.
constexpr QSize SHEET_SIZE(800, 660);
constexpr double SHEET_SCREEN_SHARE = 0.9;
constexpr int SHEET_BUTTON_MARGIN = 11;

} // namespace

CLitTreePropSheet::CLitTreePropSheet(int titleId, QWidget* parent)
    : CLitDialog(SHEET_DIALOG, parent), m_pPageCtrl(new CLitTreePropSheetCtrl(this)) {
    setWindowTitle(platform::text(titleId));
    // Takes the smaller value for width and height separately. Where 1280 x 720 is available, 90%
    // is 1152 x 648, and the minimum becomes 800 x 648.
    setMinimumSize(SHEET_SIZE.boundedTo(screen()->availableSize() * SHEET_SCREEN_SHARE));
}

void CLitTreePropSheet::SetPageCtrl(std::unique_ptr<CLitTreePropSheetCtrl> control) {
    assert(control && !HasControls());
    delete m_pPageCtrl;
    m_pPageCtrl = control.release();
    // From here on the sheet owns the control as its child.
    m_pPageCtrl->setParent(this);
}

std::uint32_t CLitTreePropSheet::GetHelpId() const {
    // Null when no data page is active; the dialog's own topic then has to do.
    const CLitPageData* const page = m_pPageCtrl->GetPages().GetActivePage();
    return page ? page->GetHelpId() : CLitDialog::GetHelpId();
}

void CLitTreePropSheet::OnInitDialog() {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_pPageCtrl, 1);
    m_pPageCtrl->Create();

    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    row->setContentsMargins(SHEET_BUTTON_MARGIN, SHEET_BUTTON_MARGIN, SHEET_BUTTON_MARGIN,
                            SHEET_BUTTON_MARGIN);
    row->setSpacing(SHEET_BUTTON_MARGIN / 2);
    CreateExtraControls(*row);
    using Buttons = QDialogButtonBox;
    Buttons* const buttons =
        CreateButtons(Buttons::Ok | Buttons::Cancel | Buttons::Apply | Buttons::Help);
    row->addWidget(buttons, 1);
    SetControlId(*buttons->button(Buttons::Apply), ID_APPLY);
    connect(buttons->button(Buttons::Apply), &QPushButton::clicked, this, [this] { Apply(); });
    buttons->button(Buttons::Ok)->setDefault(true);
    m_nInitialFocusId = CLitTreePropSheetCtrl::ID_TREE;
    resize(minimumSize());
}

void CLitTreePropSheet::OnOK() {
    // When a page refuses, the base class isn't told of the OK.
    if (Apply()) CLitDialog::OnOK();
}
