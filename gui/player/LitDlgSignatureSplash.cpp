/*
 * Stacks a picture, a read-only text and a centred row of buttons in one column. Whether the
 * dialog asks decides between the default buttons and a single OK.
 */
#include "gui/player/LitDlgSignatureSplash.h"

#include "gui/controls/inputs/LitLinesEdit.h"
#include "gui/controls/inputs/LitPictureCtrl.h"

#include <QApplication>
#include <QBoxLayout>
#include <QPushButton>

namespace {

constexpr int SPLASH_DIALOG = 13614;
constexpr QSize SPLASH_SIZE(480, 380);

} // namespace

CLitDlgSignatureSplash::CLitDlgSignatureSplash(const QString& picturePath, const QString& agreement,
                                               bool asks, QWidget* parent)
    : CLitDialog(SPLASH_DIALOG, parent ? parent : QApplication::activeWindow()) {
    auto* const column = new QVBoxLayout(this);
    auto* const picture = NewControl<CLitPictureCtrl>(ID_PICTURE);
    // The stretch factors 1 and 3 share the height: of 340 pixels the picture gets about 85 and
    // the text 255, unless minimum sizes prevent it.
    column->addWidget(picture, 1);
    picture->SetPicturePath(picturePath);

    auto* const text = NewControl<CLitLinesEdit>(ID_AGREEMENT, agreement);
    text->setReadOnly(true);
    column->addWidget(text, 3);

    QDialogButtonBox* const buttons = asks ? CreateButtons() : CreateButtons(QDialogButtonBox::Ok);
    buttons->setCenterButtons(true);
    column->addWidget(buttons);
    // Both buttons exist only when the dialog asks, so only then can their captions be replaced.
    if (asks)
        for (const int id : {LIT_ID_OK, LIT_ID_CANCEL})
            FindControl<QPushButton>(*this, id)->setText(GetText(id));
    m_nInitialFocusId = LIT_ID_OK;
    resize(SPLASH_SIZE);
}
