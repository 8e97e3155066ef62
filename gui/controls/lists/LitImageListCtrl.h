#pragma once

#include "gui/controls/lists/LitThumbnailListCtrl.h"

/// Picture files to choose one from; each stands for a path.
class CLitImageListCtrl : public CLitThumbnailListCtrl {
public:
    explicit CLitImageListCtrl(QWidget* parent = nullptr);

    /// The item stands for `dataPath`, or without one for the picture's path. False, and nothing is
    /// added, when the file is no picture.
    bool AddImageFile(const QString& caption, const QString& imagePath, const QString& dataPath);
    /// Empty for a row that isn't there.
    QString GetDataPath(int row) const;

    void SaveScale() const override;

protected:
    void OnChosen(int /*value*/) override {}
};
