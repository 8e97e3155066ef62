#pragma once

#include "Products/activex/pages/TrellaneEmbeddedPage.h"

/// The document of a control, and how it is shown.
class CtrellaneEmbeddedPropPage : public CtrellaneEmbeddedPage {
public:
    QString title() const override;

protected:
    void AddFields(QBoxLayout& layout) override;
};

/// The bars and panes of a control.
class CtrellaneEmbeddedLayoutPropPage : public CtrellaneEmbeddedPage {
public:
    QString title() const override;

protected:
    void AddFields(QBoxLayout& layout) override;
};
