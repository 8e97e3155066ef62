#pragma once

#include <QString>

/// A model that waits to be loaded.
struct LitModelAttributes {
    QString m_path;
    /// Identity of the group that receives the model; empty for the root.
    QString m_group;
};
