/*
 * Stacks the problem, an optional link and a last text above a centred OK button, all in the
 * constructor.
 */
#include "gui/controls/dialogs/LitDlgMSXMLError.h"

#include <QBoxLayout>
#include <QLabel>

namespace {

constexpr int PARSER_ERROR_DIALOG = 13501;

} // namespace

CLitDlgMSXMLError::CLitDlgMSXMLError(const QUrl& installer, QWidget* parent)
    : CLitDialog(PARSER_ERROR_DIALOG, parent) {
    auto* const column = new QVBoxLayout(this);
    // The dialog keeps to its size hint, so the user can't resize it.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(NewControl<QLabel>(ID_PROBLEM, GetText(ID_PROBLEM)), 0, Qt::AlignHCenter);
    if (!installer.isEmpty()) {
        const QString address = installer.toString(QUrl::FullyEncoded);
        // One arg call fills both places at once; with two calls, a "%20" in the encoded address
        // could be taken for a place marker.
        auto* const link = NewControl<QLabel>(
            ID_LINK, QStringLiteral("<a href=\"%1\">%2</a>")
                         .arg(address.toHtmlEscaped(), GetText(ID_LINK).toHtmlEscaped()));
        link->setOpenExternalLinks(true);
        link->setToolTip(address);
        column->addWidget(link, 0, Qt::AlignHCenter);
    }
    column->addWidget(NewControl<QLabel>(ID_RESTART, GetText(ID_RESTART)), 0, Qt::AlignHCenter);
    QDialogButtonBox* const buttons = CreateButtons(QDialogButtonBox::Ok);
    buttons->setCenterButtons(true);
    column->addWidget(buttons);
}
