/*
 * Fills the two property pages of the control, one for the document and its display and one for
 * the bars. Fields go through the helpers of the base page, which also writes them. The first page
 * additionally carries the load options of a chosen document from the dialog to the moment the
 * file name is written.
 */
#include "Products/activex/pages/TrellaneEmbeddedPropPage.h"

#include "engine/storage/io/LitIO.h"
#include "gui/pages/LitDlgOpenPreview.h"
#include "platform/Texts.h"

#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

#include <utility>

namespace {

constexpr int TEXT_GENERAL = 200;
constexpr int TEXT_LAYOUT = 201;
constexpr int TEXT_BROWSE = 84011;
constexpr int TEXT_TEAR_OFF = 84041;

// Used both to make the field and to recognise it in OnWrite.
constexpr char FILE_NAME[] = "FileName";

} // namespace

void CtrellaneEmbeddedPropPage::ChooseDocument(QLineEdit& name) {
    platform::FilePrompt prompt;
    CLitIO::GetOpenFilter(prompt.filter, 1);
    prompt.path = name.text();
    prompt.owner = &name;
    CLitDlgOpenPreview dialog(prompt);
    // A cancelled dialog changes neither the name nor options chosen earlier.
    if (!dialog.DoModal()) return;
    name.setText(dialog.GetPathName());
    // Other documents may be opened before this one, if it ever is.
    m_loadOptions = std::exchange(CLitProjectSet::Pending(), nullptr);
}

// Runs just before the name is put, so the options are pending when the control receives it. If
// none were chosen, null replaces whatever another dialog left pending.
void CtrellaneEmbeddedPropPage::OnWrite(const char* property) {
    if (property == QLatin1String(FILE_NAME))
        CLitProjectSet::Pending() = std::exchange(m_loadOptions, nullptr);
}

QString CtrellaneEmbeddedPropPage::title() const { return platform::text(TEXT_GENERAL); }

void CtrellaneEmbeddedPropPage::AddFields(QBoxLayout& layout) {
    auto* const file = new QHBoxLayout;
    layout.addLayout(file);
    QLineEdit* const name = AddEdit(*file, 84010, FILE_NAME);
    // Options left from an earlier opening of the page don't belong to the name that is shown now.
    m_loadOptions = nullptr;
    // A name typed by hand is another document, so the chosen options no longer apply. Qt sends
    // textEdited only for the user's typing, not for setText, so ChooseDocument doesn't trigger
    // this.
    QObject::connect(name, &QLineEdit::textEdited, name, [this] { m_loadOptions = nullptr; });
    auto* const browse = new QPushButton(platform::text(TEXT_BROWSE));
    browse->setObjectName(QStringLiteral("Browse"));
    QObject::connect(browse, &QPushButton::clicked, name, [this, name] { ChooseDocument(*name); });
    file->addWidget(browse);

    AddCheckBox(layout, 84012, "Zelvic3DPack");
    AddCheckBox(layout, 84013, "GroundGrid");
    AddCheckBox(layout, 84014, "RenderGroundShadow");
    AddCheckBox(layout, 84015, "AntiAliasingOnIdle");
    AddCheckBox(layout, 84016, "AutoPlay");
    AddCheckBox(layout, 84017, "CameraInertia");
    AddCheckBox(layout, 84018, "BorderMask");
    AddCheckBox(layout, 84019, "WarningIfLessThan32Bits");
    AddCheckBox(layout, 84020, "StopIfLessThan32Bits");
    // The values aren't simply the text number less 250: text 255 stands for 6. A RenderMode of 5
    // therefore shows an empty list and stays as it is unless the user picks an entry.
    AddList(layout, 84021, "RenderMode",
            {{250, 0}, {251, 1}, {252, 2}, {253, 3}, {254, 4}, {255, 6}});
    AddCheckBox(layout, 84022, "NoHighlight");
    AddEdit(layout, 84023, "ProgressFrontColor");
    AddEdit(layout, 84024, "ProgressBackColor");
}

QString CtrellaneEmbeddedLayoutPropPage::title() const { return platform::text(TEXT_LAYOUT); }

void CtrellaneEmbeddedLayoutPropPage::AddFields(QBoxLayout& layout) {
    AddCheckBox(layout, 84030, "ShowStandardToolBar");
    AddCheckBox(layout, 84031, "ShowMain3DToolBar");
    AddCheckBox(layout, 84032, "ShowCollabToolBar");
    AddCheckBox(layout, 84033, "ShowDiapoBar");
    AddCheckBox(layout, 84034, "ShowMarkerBar");
    AddCheckBox(layout, 84035, "ShowAssemblyTreeBar");
    AddCheckBox(layout, 84036, "ShowCollabTreeBar");
    AddCheckBox(layout, 84037, "ShowBOMTreeBar");
    AddCheckBox(layout, 84038, "ShowPropertyBar");
    AddCheckBox(layout, 84039, "ShowTimelineBar");
    AddCheckBox(layout, 84040, "ShowStatusBar");

    // These boxes lie in two columns inside a group, but they are bound like the others, so apply
    // treats them alike.
    auto* const tearOff = new QGroupBox(platform::text(TEXT_TEAR_OFF));
    auto* const columns = new QHBoxLayout(tearOff);
    auto* const left = new QVBoxLayout;
    columns->addLayout(left);
    AddCheckBox(*left, 84042, "ShowRenderToolBar");
    AddCheckBox(*left, 84043, "ShowVisibilityToolBar");
    AddCheckBox(*left, 84044, "ShowCameraToolBar");
    AddCheckBox(*left, 84045, "ShowCameraViewToolBar");
    auto* const right = new QVBoxLayout;
    columns->addLayout(right);
    AddCheckBox(*right, 84046, "ShowRedlineToolBar");
    AddCheckBox(*right, 84047, "ShowAnnotationToolBar");
    AddCheckBox(*right, 84048, "ShowMeasurementToolBar");
    AddCheckBox(*right, 84049, "ShowCuttingPlaneToolBar");
    // Puts the group, with the boxes in it, under the page's widget, which then owns them.
    layout.addWidget(tearOff);
}
