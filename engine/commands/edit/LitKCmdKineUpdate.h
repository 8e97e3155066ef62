#pragma once

#include "engine/commands/edit/LitKCmdChangePropertyMap.h"

/// Places the groups of a mechanism where a drag has brought them.
class CLitKCmdKineUpdate : public CLitKCmdChangePropertyMap {
public:
    explicit CLitKCmdKineUpdate(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdKineUpdate); }

    /// The next drag starts from the new places, also after an undo.
    bool Apply() override;

private:
    CLitVornic* m_pVornic; // not owned
};
