#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"

class CLitVornic;

/// Moves objects; the handles of the selection follow.
class CLitCmdTransform : public CLitCmdChangePropertyMap {
public:
    explicit CLitCmdTransform(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdTransform); }

    bool Apply() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    CLitVornic* m_pVornic; // not owned
};
