#include "gui/controls/sheets/LitPageLayout.h"

#include "gui/controls/dialogs/LitControlIds.h"
#include "gui/controls/inputs/LitStatic.h"
#include "gui/controls/sheets/LitPageField.h"

#include <QGridLayout>
#include <QToolButton>

namespace {

enum PageColumn { COLUMN_INDENT, COLUMN_LABEL, COLUMN_FIELD, PAGE_COLUMNS };
enum RowTextLine { LINE_LABEL, LINE_SUFFIX, LINE_FIRST_TICK };

constexpr int PAGE_GAP = 8, PAGE_INDENT = 10, GAP_ABOVE_HEADING = 8;
/// From the box of a check box to its text.
constexpr int DEPENDENT_INDENT = 20;
/// Puts a label level with the first line of a control that is higher than one.
constexpr int TOP_LABEL_MARGIN = 4;

bool IsHeading(LitPageRow::Kind kind) {
    return kind == LitPageRow::Kind::Heading || kind == LitPageRow::Kind::CheckHeading;
}

bool ShowsOwnCaption(LitPageRow::Kind kind) {
    using enum LitPageRow::Kind;
    return IsHeading(kind) || kind == Label || kind == Button || kind == Check;
}

/// Paler than other texts, and while it is disabled as pale as they are then.
void Mute(QWidget& label) {
    QPalette palette = label.palette();
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
        palette.setColor(group, QPalette::WindowText,
                         palette.color(group, QPalette::PlaceholderText));
    label.setPalette(palette);
}

} // namespace

void NameControl(QWidget& control, const QString& name) {
    auto* const label = new QLabel(name, control.parentWidget());
    label->hide();
    label->setBuddy(&control);
    // Trees and tables have no label.
    control.setAccessibleName(name);
}

CLitPageLayout::CLitPageLayout(QWidget& page)
    : m_page(page), m_pGrid(new QGridLayout(&page)), m_strHeading(page.windowTitle()) {
    m_pGrid->setContentsMargins({});
    m_pGrid->setSpacing(PAGE_GAP);
    m_pGrid->setColumnStretch(COLUMN_FIELD, 1);
}

void CLitPageLayout::BeginLine(QWidget* caption, bool heading) {
    EndLine();
    ++m_nLine;
    m_pLine = new QHBoxLayout;
    m_bLineFilled = false;
    if (heading) {
        m_pGrid->setColumnMinimumWidth(COLUMN_INDENT, PAGE_INDENT);
        if (m_nLine > 0) m_pLine->setContentsMargins(0, GAP_ABOVE_HEADING, 0, 0);
    }
    if (caption) m_pGrid->addWidget(caption, m_nLine, COLUMN_LABEL);
    const int first = caption ? COLUMN_FIELD : heading ? COLUMN_INDENT : COLUMN_LABEL;
    m_pGrid->addLayout(m_pLine, m_nLine, first, 1, PAGE_COLUMNS - first);
}

void CLitPageLayout::EndLine() {
    if (m_pLine && !m_bLineFilled) m_pLine->addStretch(1);
}

void CLitPageLayout::Finish() {
    EndLine();
    if (!m_bPageFilled) m_pGrid->setRowStretch(m_nLine + 1, 1);
}

QLabel* CLitPageLayout::CreateLabel(const QString& text, QWidget& control) const {
    if (text.isEmpty()) return nullptr;
    auto* const label = new CLitStatic(text, &m_page);
    FollowControl(*label, control);
    return label;
}

void CLitPageLayout::AddWithTicks(QWidget& slider, const QStringList& ticks) {
    auto* const grid = new QGridLayout;
    m_pLine->addLayout(grid);
    grid->setSpacing(0);
    grid->addWidget(&slider, 0, 0, 1, int(ticks.size()));
    for (int place = 0; place < ticks.size(); ++place) {
        QWidget* const tick = CreateLabel(ticks[place], slider);
        if (!tick) continue;
        Mute(*tick);
        const Qt::Alignment side = place == 0                  ? Qt::AlignLeft
                                   : place == ticks.size() - 1 ? Qt::AlignRight
                                                               : Qt::AlignHCenter;
        grid->addWidget(tick, 1, place, side);
        grid->setColumnMinimumWidth(place, slider.minimumWidth() / int(ticks.size()));
    }
}

void CLitPageLayout::AddWithHint(QWidget& box, const QString& hint) {
    QLabel* const label = CreateLabel(hint, box);
    Mute(*label);
    label->setWordWrap(true);
    label->setIndent(DEPENDENT_INDENT);
    auto* const column = new QVBoxLayout;
    m_pLine->addLayout(column, 1);
    m_bLineFilled = true;
    column->setSpacing(0);
    column->addWidget(&box, 0, Qt::AlignLeft);
    column->addWidget(label);
}

void CLitPageLayout::Add(CLitPageField& field, const QStringList& texts, bool continued) {
    const LitPageRow& row = field.GetRow();
    QWidget& control = *field.GetControl();
    const bool ownCaption = ShowsOwnCaption(row.m_kind);
    QLabel* const label = ownCaption ? nullptr : CreateLabel(texts.value(LINE_LABEL), control);
    const QStringList ticks = texts.mid(LINE_FIRST_TICK);
    // Screen readers call the control by it, else by what stands before it or above.
    if (label) label->setBuddy(&control);
    if (!row.m_bBeside) m_strName = m_strHeading;
    if (!texts.value(LINE_LABEL).isEmpty())
        m_strName = texts[LINE_LABEL];
    else if (!ownCaption)
        NameControl(control, m_strName);
    if (IsHeading(row.m_kind)) m_strHeading = m_strName;

    if (row.m_bBeside && m_pLine) {
        if (label) m_pLine->addWidget(label);
    } else if (continued &&
               (row.m_kind == LitPageRow::Kind::Check || row.m_kind == LitPageRow::Kind::Label)) {
        return BeginLine(&control, false);
    } else {
        BeginLine(label, IsHeading(row.m_kind));
        if (row.m_nIndent && label)
            label->setContentsMargins(row.m_nIndent * DEPENDENT_INDENT, 0, 0, 0);
        if (row.m_nIndent && !label) m_pLine->addSpacing(row.m_nIndent * DEPENDENT_INDENT);
    }
    if (row.m_kind == LitPageRow::Kind::Check && !texts.value(LINE_SUFFIX).isEmpty())
        return AddWithHint(control, texts[LINE_SUFFIX]);

    const bool fills = control.sizePolicy().expandingDirections() & Qt::Horizontal &&
                       control.maximumWidth() == QWIDGETSIZE_MAX;
    m_bLineFilled |= fills;
    // A button beside a high control stands at its foot.
    const bool atFoot = row.m_kind == LitPageRow::Kind::Button && m_pGrid->rowStretch(m_nLine);
    if (ticks.isEmpty())
        m_pLine->addWidget(&control, fills, atFoot ? Qt::AlignBottom : Qt::Alignment());
    else
        AddWithTicks(control, ticks);
    if (row.m_nButtonId) {
        auto* const button = NewControl<QToolButton>(row.m_nButtonId);
        button->setText(QStringLiteral("..."));
        button->setAccessibleName(m_strName);
        QObject::connect(button, &QToolButton::clicked, [&field] { field.Browse(); });
        FollowControl(*button, control);
        m_pLine->addWidget(button);
    }
    if (QWidget* const suffix = CreateLabel(texts.value(LINE_SUFFIX), control))
        m_pLine->addWidget(suffix);

    if (row.m_nStretch) {
        m_pGrid->setRowStretch(m_nLine, row.m_nStretch);
        m_bPageFilled = true;
    }
    if (label && (row.m_nStretch || !ticks.isEmpty())) {
        m_pGrid->setAlignment(label, Qt::AlignTop);
        if (row.m_nStretch) label->setContentsMargins(0, TOP_LABEL_MARGIN, 0, 0);
    }
}
