#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// The password of the document's package, and how exactly its geometry is written.
class CLitPageSecurity : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_HAS_PASSWORD = 13528,
        ID_PASSWORD = 13531,
        ID_REDUCE_ACCURACY = 14119,
        ID_ACCURACY = 14120,
        ID_UNIT = 14048
    };

    /// A locked password can be changed only among the defaults.
    explicit CLitPageSecurity(bool passwordLocked = true);

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};
