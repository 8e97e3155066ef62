/*
 * Builds the whole dialog in its constructor: a title with the program's picture and texts, then
 * grids that mark each right as granted or denied, then the trademarks and a button. The rights
 * come from the record of the document's IO manager as bit masks, and the tables below give each
 * bit its text. They are read once, so an open dialog doesn't follow later changes.
 */
#include "gui/player/LitPWDlgAbout.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "platform/Texts.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

#include <span>

namespace {

constexpr int PICTURE_PROGRAM = 128, PICTURE_GRANTED = 13024, PICTURE_DENIED = 13025;
constexpr int TEXT_TRADEMARKS = 14256, TEXT_RIGHTS = 75020, TEXT_INTEGRATION = 75021;
// Each of these takes two grid columns, one for the picture and one for the name, so a heading
// spans six.
constexpr int COLUMNS = 3;
constexpr int GAP = 16;

struct Right {
    LitDocumentRights m_nBit;
    int m_nText;
};

// The order here is the order on screen, down each column first.
constexpr Right RIGHTS[] = {{LIT_RIGHT_ANNOTATIONS, 75022},
                            {LIT_RIGHT_CUTTING_PLANES, 75023},
                            {LIT_RIGHT_SAVE, 75024},
                            {LIT_RIGHT_CLASHES, 75025},
                            {LIT_RIGHT_TREES, 75026},
                            {LIT_RIGHT_SIMULATION, 75027},
                            {LIT_RIGHT_LOAD_ON_DEMAND, 75028},
                            {LIT_RIGHT_BOM, 75029},
                            {LIT_RIGHT_FREEZE_PUBLICATION, 75030},
                            {LIT_RIGHT_KEEP_PARTS, 75031},
                            {LIT_RIGHT_KEEP_ACTORS, 75032}};
// A table of its own, so that the constructor can leave out the whole section.
constexpr Right INTEGRATION_RIGHTS[] = {{LIT_RIGHT_INTEGRATION, 75033}};

QLabel* MakePicture(int picture, int size, qreal ratio) {
    auto* const label = new QLabel;
    // The size is in logical pixels. At a ratio of 2, a picture of 16 is asked for with 32 device
    // pixels.
    label->setPixmap(GetCommandIcon(picture).pixmap(QSize(size, size), ratio));
    return label;
}

QLabel* MakeHeading(const QString& text, qreal scale) {
    auto* const label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    font.setPointSizeF(font.pointSizeF() * scale);
    label->setFont(font);
    return label;
}

// The labels have no parent yet. They get the dialog as their owner when this layout is added to
// the dialog's own.
QLayout* MakeTitle(qreal ratio) {
    const CLitAppInfo& info = CLitAppInfo::Instance();
    auto* const lines = new QVBoxLayout;
    lines->setSpacing(2);
    lines->addWidget(MakeHeading(info.GetFullProductName(), 1.4));
    auto* const build = new QLabel(info.GetBuildText());
    build->setTextInteractionFlags(Qt::TextSelectableByMouse);
    lines->addWidget(build);
    lines->addWidget(new QLabel(CLitAppInfo::GetNoticeText()));
    auto* const title = new QHBoxLayout;
    title->addWidget(MakePicture(PICTURE_PROGRAM, 64, ratio));
    title->addLayout(lines, 1);
    return title;
}

/// A heading, and a tick or a cross for each right.
QLayout* MakeSection(int heading, std::span<const Right> rights, std::uint32_t granted,
                     qreal ratio) {
    auto* const grid = new QGridLayout;
    grid->setSpacing(6);
    grid->addWidget(MakeHeading(platform::text(heading), 1), 0, 0, 1, 2 * COLUMNS);
    // Rounded up: 11 rights in 3 columns need (11 + 2) / 3 = 4 rows. An empty list gives 0, but
    // then the loop that divides by it doesn't run.
    const int rows = (int(rights.size()) + COLUMNS - 1) / COLUMNS;
    int place = 0;
    for (const auto& [bit, text] : rights) {
        // Row 0 holds the heading. With 4 rows, place 5 lands in row 2, column 2, and place 10 in
        // row 3, column 4.
        const int row = 1 + place % rows, column = 2 * (place / rows);
        grid->addWidget(MakePicture(granted & bit ? PICTURE_GRANTED : PICTURE_DENIED, 16, ratio),
                        row, column);
        auto* const name = new QLabel(platform::text(text));
        name->setContentsMargins(0, 0, GAP, 0);
        grid->addWidget(name, row, column + 1);
        grid->setColumnStretch(column + 1, 1);
        ++place;
    }
    return grid;
}

} // namespace

CLitPWDlgAbout::CLitPWDlgAbout(const CLitVornic* core, QWidget* parent) : QDialog(parent) {
    setWindowTitle(CLitAppInfo::Instance().GetProductName());
    const CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    // Without a document both masks are 0, so each right gets a cross and the integration section
    // is left out.
    const std::uint32_t rights = io ? GetLoadSaveFlags(io->m_record, 2) : 0;
    const std::uint32_t ownRights = io ? GetLoadSaveFlags(io->m_record, 0, false) : 0;
    const qreal ratio = devicePixelRatio();

    auto* const layout = new QVBoxLayout(this);
    // Keeps the dialog at the size its contents ask for, so the user can't resize it.
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setContentsMargins(GAP, GAP, GAP, GAP);
    layout->setSpacing(GAP);
    layout->addLayout(MakeTitle(ratio));
    layout->addLayout(MakeSection(TEXT_RIGHTS, RIGHTS, rights, ratio));
    // The same mask decides here and in the section, so its one right appears only with a tick.
    if (ownRights & LIT_RIGHT_INTEGRATION)
        layout->addLayout(MakeSection(TEXT_INTEGRATION, INTEGRATION_RIGHTS, ownRights, ratio));
    layout->addWidget(new QLabel(platform::text(TEXT_TRADEMARKS)));
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    layout->addWidget(buttons);
}
