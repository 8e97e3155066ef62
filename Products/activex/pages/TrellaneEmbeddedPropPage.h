#pragma once

#include "engine/storage/io/LitProjectSet.h"
#include "Products/activex/pages/TrellaneEmbeddedPage.h"

/// The document of a control, and how it is shown.
class CtrellaneEmbeddedPropPage : public CtrellaneEmbeddedPage {
public:
    QString title() const override;

protected:
    void AddFields(QBoxLayout& layout) override;
    void OnWrite(const char* property) override;

private:
    void ChooseDocument(QLineEdit& name);

    /// How much of the chosen document will be loaded, until the page is applied; null when none is
    /// chosen.
    LitRef<CLitProjectSet> m_loadOptions;
};

/// The bars and panes of a control.
class CtrellaneEmbeddedLayoutPropPage : public CtrellaneEmbeddedPage {
public:
    QString title() const override;

protected:
    void AddFields(QBoxLayout& layout) override;
};
