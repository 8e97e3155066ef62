/*
 * Builds a dialog of a prompt, one edit control and buttons, and moves the text between m_strValue
 * and that control. The members must be set before OnInitDialog runs, as it reads them to choose
 * the control and its modes. DoDataExchange later tells from the control it finds which kind was
 * made.
 */
#include "gui/controls/dialogs/LitDlgInput.h"

#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/inputs/LitLinesEdit.h"
#include "platform/Texts.h"

#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

namespace {

constexpr int INPUT_DIALOG = 12020;
constexpr int INPUT_PROMPT_TEXT = 12020;
constexpr int INPUT_WIDTH = 340;

} // namespace

CLitDlgInput::CLitDlgInput(QWidget* parent)
    : CLitDialog(INPUT_DIALOG, parent), m_strPrompt(platform::text(INPUT_PROMPT_TEXT)) {}

QWidget* CLitDlgInput::CreateEdit() {
    if (m_bMultiLine) {
        auto* const lines = NewControl<CLitLinesEdit>(ID_EDIT);
        lines->setReadOnly(m_bReadOnly);
        // Tab moves on to the buttons instead of being typed into the text.
        lines->setTabChangesFocus(true);
        return lines;
    }
    auto* const line = NewControl<QLineEdit>(ID_EDIT);
    line->setReadOnly(m_bReadOnly);
    if (m_bPassword) line->setEchoMode(QLineEdit::Password);
    return line;
}

void CLitDlgInput::OnInitDialog() {
    if (!m_strTitle.isEmpty()) setWindowTitle(m_strTitle);
    SetStateName(m_bMultiLine ? QStringLiteral("MultiInput") : QStringLiteral("Input"));
    m_nInitialFocusId = ID_EDIT;
    m_bBlockOK = m_bReadOnly;

    auto* const prompt = NewControl<QLabel>(ID_PROMPT, m_strPrompt);
    // With QLabel's automatic format a prompt that looks like HTML would be rendered as markup.
    prompt->setTextFormat(Qt::PlainText);
    prompt->setMinimumWidth(INPUT_WIDTH);
    prompt->setWordWrap(true);
    auto* const column = new QVBoxLayout(this);
    column->addWidget(prompt);
    QWidget* const edit = CreateEdit();
    edit->setAccessibleName(m_strPrompt);
    column->addWidget(edit);
    if (!m_bMultiLine) column->addStretch();
    column->addWidget(CreateButtons());
    FindControl(*this, LIT_ID_OK)->setEnabled(!m_bReadOnly);
}

bool CLitDlgInput::DoDataExchange(bool save) {
    if (auto* const line = FindControl<QLineEdit>(*this, ID_EDIT)) {
        if (save) {
            m_strValue = GetTypedLine(*line);
        } else {
            line->setText(m_strValue);
            line->selectAll();
        }
        return true;
    }
    auto* const lines = FindControl<CLitLinesEdit>(*this, ID_EDIT);
    const QString crlf = QStringLiteral("\r\n");
    // While saving, m_strValue still holds the old text, and its line ends decide: if it was
    // "a\r\nb", an edited "a\nc" goes back as "a\r\nc"; without a CR LF in the old text, GetText's
    // line ends stay.
    if (!save)
        lines->setPlainText(m_strValue);
    else if (m_strValue.contains(crlf))
        m_strValue = lines->GetText().replace(u'\n', crlf);
    else
        m_strValue = lines->GetText();
    return true;
}
