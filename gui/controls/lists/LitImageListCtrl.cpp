/*
 * Fills a thumbnail list from picture files: each is loaded, scaled to a fixed box and stored in
 * its item beside a path that is read back by row. The scale comes from the GUI settings at
 * construction and SaveScale() returns it there.
 */
#include "gui/controls/lists/LitImageListCtrl.h"

#include "gui/controls/frame/LitGUISettings.h"

namespace {

constexpr QSize KEPT_IMAGE_SIZE(256, 256);
constexpr int DATA_PATH_ROLE = Qt::UserRole + 1;

} // namespace

CLitImageListCtrl::CLitImageListCtrl(QWidget* parent) : CLitThumbnailListCtrl(parent) {
    setSelectionMode(SingleSelection);
    setFrameShape(QFrame::StyledPanel);
    SetScale(float(CLitGUISettings::Instance().GetPublishHTMLProfileScale()));
}

bool CLitImageListCtrl::AddImageFile(const QString& caption, const QString& imagePath,
                                     const QString& dataPath) {
    const QPixmap picture(imagePath);
    if (picture.isNull()) return false;
    // count() is read before the item is added, so the item's value equals its row.
    AddThumbnail(caption, nullptr, count());
    QListWidgetItem* const added = item(count() - 1);
    // The box is filled in one direction: 1024 by 512 becomes 256 by 128, and a 64 by 64 picture
    // grows to 256 by 256.
    added->setData(Qt::DecorationRole,
                   picture.scaled(KEPT_IMAGE_SIZE, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    added->setData(DATA_PATH_ROLE, dataPath.isEmpty() ? imagePath : dataPath);
    return true;
}

QString CLitImageListCtrl::GetDataPath(int row) const {
    return item(row) ? item(row)->data(DATA_PATH_ROLE).toString() : QString();
}

void CLitImageListCtrl::SaveScale() const {
    CLitGUISettings::Instance().SetPublishHTMLProfileScale(GetScale());
}
