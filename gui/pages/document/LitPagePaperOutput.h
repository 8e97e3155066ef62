#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// The document's sheet of paper, and the sizes of what is drawn on it.
class CLitPagePaperOutput : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_FORMAT_HEADING = 14415,
        ID_FORMAT = 14407,
        ID_WIDTH = 14408,
        ID_HEIGHT = 14409,
        ID_ORIENTATION_HEADING = 14416,
        ID_ORIENTATION = 14412,
        ID_SIZE_HEADING = 14420,
        ID_POINT_SIZE = 14417,
        ID_LINE_WIDTH = 14418,
        ID_ARROW_SIZE = 14419,
        ID_FONT_SIZE = 14421,
        ID_AXES_SIZE = 14422,
        ID_REDLINE_WIDTH = 14423
    };

    CLitPagePaperOutput();

    void LoadValues() override;
    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;

private:
    void AddFormatRows();
    /// An id of CLitPaperServer.
    int GetFormat() const { return GetValue(ID_FORMAT).toInt(); }
    void OnFormatChosen();
    /// Makes the longer side of a paper of one's own its height. False when that is so.
    bool SetUpright();
};
