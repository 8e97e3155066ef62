#pragma once

#include "Products/activex/scripting/LitVornicAPI.h"

/// The scripting interface with the settings that its host keeps beside the document's own.
class CLitIVornicAPI : public CLitVornicAPI {
public:
    CLitIVornicAPI();

    bool GetRenderGroundShadow() const override { return m_bRenderGroundShadow; }
    std::int16_t GetRenderMode() const override { return m_nRenderMode; }
    bool GetCameraPlayMode() const override { return m_bCameraPlayMode; }
    bool GetGroundGrid() const override { return m_bGroundGrid; }
    std::int16_t GetCameraSmoothTime() const override { return m_nCameraSmoothTime; }
    bool GetUseGUID() const override { return m_bUseGUID; }
    void SetUseGUID(bool on) override { m_bUseGUID = on; }
    bool GetNoHighlight() const override { return m_bNoHighlight; }
    QString GetStartupView() const override { return m_startupView; }
    void SetStartupView(const QString& name) override { m_startupView = name; }

protected:
    /// Milliseconds in one unit of the smooth time.
    static constexpr int s_nSmoothTimeUnit = 30;
    /// The default for new documents.
    static std::int16_t GetDefaultSmoothTime();

    bool m_bRenderGroundShadow = false;
    std::int16_t m_nRenderMode = 0;
    bool m_bCameraPlayMode = true;
    bool m_bGroundGrid = false;
    std::int16_t m_nCameraSmoothTime;
    bool m_bUseGUID = true;
    bool m_bNoHighlight = false;
    QString m_startupView;
};
