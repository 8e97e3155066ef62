#pragma once

#include "engine/settings/document/LitFeatureFilter.h"
#include "gui/pages/LitPagePropertiesBase.h"

class QTreeWidget;

/// The file that restricts what an import takes over, and its content as a tree. Only the defaults
/// can be changed; a document shows the filter that it was imported with.
class CLitPageFeatureFilter : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_FILTER = 13765,
        ID_PATH = 14350,
        ID_IMPORT = 14351,
        ID_TREE = 14352,
        ID_EXPLANATION = 14353
    };

    CLitPageFeatureFilter();

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties&) override {}

protected:
    void OnInitDialog() override;

private:
    QWidget* CreateTree();
    void ReadFile();
    void FillTree();

    CLitFeatureFilter m_filter;
    // A child; null until the page is shown.
    QTreeWidget* m_pTree = nullptr;
};
