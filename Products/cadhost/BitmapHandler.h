#pragma once

#include "platform/DispatchTable.h"

#include <QStringList>

/// Gives the CAD program pictures of the add-in as files.
class CBitmapHandler : public platform::TableDispatch<CBitmapHandler> {
public:
    /// The path of a new bitmap file, which stays until Dispose.
    platform::Outcome<QString> CreateBitmapFileFromResource(std::uint32_t resourceId);
    platform::Status Dispose();

private:
    QStringList m_files;
};
