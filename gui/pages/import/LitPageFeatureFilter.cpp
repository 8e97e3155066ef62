/*
 * Shows a feature filter as a tree of types, features and parameters, and lets the user pick the
 * XML file that it comes from. The filter in m_filter is the state that all paths share: the batch
 * job, a property set or the file fills it, and FillTree draws it. For the defaults, the check box
 * and the path decide what is read; otherwise the filter comes with the set. Rows are saved for
 * the defaults only.
 */
#include "gui/pages/import/LitPageFeatureFilter.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/batch/LitKBatchProperties.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/services/LitAppInfo.h"

#include <QAbstractButton>
#include <QTreeWidget>

namespace {

constexpr int FILTER_DIALOG = 14315, FILTER_ICON = 14256;
constexpr int ITEM_FILE_TYPES = 1;

bool IsSyncProgram() { return CLitAppInfo::Instance().IsKind9Or10(); }

} // namespace

CLitPageFeatureFilter::CLitPageFeatureFilter() : CLitPagePropertiesBase(FILTER_DIALOG) {
    SetPageIconId(FILTER_ICON);
    const auto isChoosable = [this] {
        return GetContext() == LitPageContext::Defaults || IsSyncProgram();
    };
    AddRows({
        Row::Label(ID_EXPLANATION).ShownIf(IsSyncProgram()),
        Row::Check(ID_FILTER, "IOFilterFeatures").EnabledIf(isChoosable).OnChange([this] {
            // Outside the defaults a click on the box leaves the tree as it is, whereas a changed
            // path is read regardless of the context.
            if (GetContext() == LitPageContext::Defaults) ReadFile();
        }),
        Row::Path(ID_PATH, "IOFeaturesFilterPath", ID_IMPORT, {.filter = GetText(ITEM_FILE_TYPES)})
            .EnabledBy(ID_FILTER)
            .OnChange([this] { ReadFile(); }),
        Row::Custom(ID_TREE, [this] { return CreateTree(); }).Grows().ReadOnly(),
    });
}

void CLitPageFeatureFilter::OnInitDialog() {
    // The job's filter is in place before the base class initialises the page, so a tree made
    // after this point shows it at once.
    if (IsSyncProgram()) {
        const CLitKBatchProperties job;
        SetValue(ID_FILTER, job.GetIOFilterFeatures());
        SetValue(ID_PATH, job.GetIOFeaturesFilterPath());
        m_filter = job.m_featureFilter;
    }
    CLitPagePropertiesBase::OnInitDialog();
    // A document supplies the switch and the filter itself but no path, as ReadFromDocument shows,
    // so the controls for the file are hidden.
    if (IsSyncProgram())
        FindControl<QAbstractButton>(*this, ID_IMPORT)->setText(GetText(ID_IMPORT));
    else if (GetContext() == LitPageContext::Document)
        for (const int id : {ID_PATH, ID_IMPORT})
            FindControl(*this, id)->hide();
}

void CLitPageFeatureFilter::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    // The rows come first because ReadFile takes the box and the path from them. For the defaults,
    // the file's content then replaces the filter from the set.
    LoadRows(set);
    m_filter = set.GetIOFeaturesFilter();
    GetContext() == LitPageContext::Defaults ? ReadFile() : FillTree();
}

void CLitPageFeatureFilter::SaveToProperties(CLitVornicPropertiesBase& set) {
    if (GetContext() == LitPageContext::Defaults) SaveRows(set);
}

void CLitPageFeatureFilter::ReadFromDocument(CLitVornicProperties& set) {
    const CLitIOManager& io = *GetVornic()->GetIOManager();
    set.SetIOFilterFeatures(io.GetIOFilterFeatures());
    set.SetIOFeaturesFilter(io.GetIOFeaturesFilter());
}

void CLitPageFeatureFilter::ReadFile() {
    // Clearing first makes an unticked box give an empty tree.
    m_filter.Clear();
    if (GetValue(ID_FILTER).toBool()) m_filter.LoadFromXml(GetValue(ID_PATH).toString());
    FillTree();
}

QWidget* CLitPageFeatureFilter::CreateTree() {
    m_pTree = new QTreeWidget;
    m_pTree->setHeaderHidden(true);
    FillTree();
    return m_pTree;
}

void CLitPageFeatureFilter::FillTree() {
    // A filter can arrive before the tree exists. Nothing is lost then, since CreateTree fills the
    // tree from m_filter.
    if (!m_pTree) return;
    m_pTree->clear();
    for (const auto& [type, features] : m_filter.m_types) {
        auto* const typeItem = new QTreeWidgetItem(m_pTree, {type});
        for (const auto& [name, parameters] : features->m_features) {
            auto* const nameItem = new QTreeWidgetItem(typeItem, {name});
            for (const QString& parameter : parameters->m_names)
                new QTreeWidgetItem(nameItem, {parameter});
        }
    }
    m_pTree->expandAll();
}
