#pragma once

#include "Fennix/services/FennixGUIServices.h"

/// The player's services: remote files are copied into the cache folder behind a progress dialog,
/// and warnings are message boxes that the user can silence.
class CFennixSGUIServices : public CFennixGUIServices {
public:
    bool DownloadToLocal(const CLitURI& source, CLitURI& destination) override;
    DownloadResult GetLastDownload() const override { return m_lastDownload; }
    void FetchLater(const CLitURI& source,
                    const std::function<void(const QString& localFile)>& onEnd) override;
    void MessageBox(const QString& text, const QString& key) override;
    void MessageBoxById(int textId, const QString& key) override;

private:
    DownloadResult m_lastDownload;
};
