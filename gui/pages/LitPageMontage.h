#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

#include <memory>

/// A page that holds other pages of document properties, one below the other, and hands everything
/// on to them.
class CLitPageMontageProperties : public CLitPagePropertiesBase {
public:
    CLitPageMontageProperties(int captionId, int iconId);

    /// Before it is shown and given a core. An empty title leaves the heading out.
    void AddHostedPage(std::unique_ptr<CLitPagePropertiesBase> page, const QString& title = {});

    void SetVornic(CLitVornic* core) override;
    void SetContext(LitPageContext context) override;
    std::uint32_t GetHelpId() const override;
    void LoadValues() override;
    void SaveValues() override;
    bool Validate(bool report) override;
    bool UpdatePageData(bool save) override;
    void EnableControls(bool enable) override;
    void CollectEditedProperties(std::set<QString>& keys) const override;
    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;

private:
    std::vector<CLitPagePropertiesBase*> m_hosted; // children
};
