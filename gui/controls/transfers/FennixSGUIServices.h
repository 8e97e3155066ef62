#pragma once

#include "Fennix/services/FennixGUIServices.h"

/// The player's services: remote files are copied into the cache folder behind a progress dialog,
/// and warnings are message boxes that the user can silence.
class CFennixSGUIServices : public CFennixGUIServices {
public:
    bool DownloadToLocal(const CLitURI& source, CLitURI& destination) override;
    DownloadFailure GetLastFailure() const override { return m_lastFailure; }
    void MessageBox(const QString& text, const QString& key) override;
    void MessageBoxById(int textId, const QString& key) override;

private:
    DownloadFailure m_lastFailure;
};
