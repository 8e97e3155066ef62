#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"

class CLitVornic;

/// Changes properties before the user's eyes: smoothly, if wanted and the viewport allows it.
class CLitKCmdChangePropertyMap : public CLitCmdChangePropertyMap {
public:
    explicit CLitKCmdChangePropertyMap(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdChangePropertyMap); }

    bool IsSmooth() const { return m_bSmooth; }
    void SetSmooth(bool on) { m_bSmooth = on; }
    /// Apply then redraws every viewport.
    void SetRefreshing(bool on) { m_bRefresh = on; }

    bool Apply() override;

    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

protected:
    void SetValues(CLitPropertyManager& manager) override;

private:
    void AnimateChange();

    CLitVornic* m_pVornic; // not owned
    bool m_bSmooth = false;
    bool m_bRefresh = false;
};
