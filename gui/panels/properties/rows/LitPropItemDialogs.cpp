/*
 * Rows that pair a text field with a button for a dialog. Typed text arrives in the virtual
 * SendText, and most dialogs hand their result there too; files go on to SendPath, and the font
 * row sends its own clone. The button first commits what was typed by moving the focus to the
 * list, and only then runs RunDialog through Open. New text is generally compared with
 * FormatValue, so that an unchanged value isn't sent, but a file chosen again is.
 */
#include "gui/panels/properties/rows/LitPropItemDialogs.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/vectorize/LitVectorImageManager.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/dialogs/LitDlgInput.h"
#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/frame/LitIObsPropList.h"
#include "gui/controls/frame/LitUIManager.h"
#include "gui/panels/properties/LitDlgLink.h"
#include "gui/panels/properties/LitPropRowView.h"
#include "gui/panels/properties/rows/LitPropField.h"
#include "platform/Texts.h"
#include "platform/WindowHold.h"

#include <QCheckBox>
#include <QFontDialog>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolButton>

namespace {

constexpr int TEXT_ENTER_LINES = 13696;
constexpr int TEXT_ELLIPSIS = 77900;
constexpr int TEXT_COMPASS_GEOMETRY = 77901;
constexpr int TEXT_XML_DOCUMENT = 76109;
constexpr int ELLIPSIS_WIDTH = 22;

enum class PathKind { PICTURE, DRAWING, GEOMETRY, DATA_PATHS, FOLDER };

// The kind follows from the property's name, and PICTURE is what remains.
// "DataPath.PathFolderDataPath" needs a test of its own: it doesn't start with "PathFolder" and
// would otherwise count as a picture.
PathKind GetPathKind(const QString& key) {
    if (key.endsWith(u"Compass.GeomPath")) return PathKind::GEOMETRY;
    if (key == u"VectorImage.Filepath") return PathKind::DRAWING;
    if (key == u"DataPath.PathFolderDataPath") return PathKind::DATA_PATHS;
    return key.startsWith(u"PathFolder") ? PathKind::FOLDER : PathKind::PICTURE;
}

/// Empty for a folder.
QString GetPathFilter(PathKind kind) {
    QString filter;
    switch (kind) {
    case PathKind::PICTURE:
        CLitIO::GetImageFilter(filter);
        break;
    case PathKind::DRAWING:
        CLitVectorImageManager::AppendFileFilter(filter);
        break;
    case PathKind::GEOMETRY:
        return platform::text(TEXT_COMPASS_GEOMETRY) + QStringLiteral("|*.vrkGeom;*.geom|");
    case PathKind::DATA_PATHS:
        return platform::text(TEXT_XML_DOCUMENT) + QStringLiteral("|*.xml|");
    case PathKind::FOLDER:
        break;
    }
    return filter;
}

/// Fields that the font dialog doesn't offer keep their values.
CLitLogFont TakeChosenFont(CLitLogFont font, const QFont& chosen) {
    // Longer family names are cut to kFaceNameLength characters.
    font.m_Font.faceName = chosen.family().left(LitLogFont::kFaceNameLength);
    font.m_Font.weight = chosen.weight();
    font.SetItalic(chosen.italic());
    // The size is written only when the points differ, so confirming the same size leaves the
    // stored one untouched.
    if (chosen.pointSize() != font.GetPointSize()) font.SetPointSize(chosen.pointSize());
    return font;
}

} // namespace

QString CLitPropItemDialog::FormatValue() const {
    return IsDefined() ? As<CLitPropString>().GetValue() : QString();
}

void CLitPropItemDialog::SendText(const QString& text) { SendValue<CLitPropString>(text); }

QWidget* CLitPropItemDialog::CreateControl() {
    // The field also reports a confirmed text that equals the one shown, so the comparison is made
    // here. When the objects disagree, FormatValue is empty and the text is sent regardless: an
    // empty text confirmed with Return then empties them all.
    m_pField = new LitPropField([this](const QString& text) {
        if (!IsDefined() || text != FormatValue()) SendText(text);
    });
    m_pField->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_pButton = new QToolButton;
    m_pButton->setText(platform::text(TEXT_ELLIPSIS));
    // A click leaves the focus in the field, so typed text is still uncommitted when OnButtonClick
    // starts.
    m_pButton->setFocusPolicy(Qt::NoFocus);
    m_pButton->setAutoRaise(true);
    m_pButton->setFixedWidth(ELLIPSIS_WIDTH);
    m_pButton->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    QObject::connect(m_pButton, &QToolButton::clicked, [this] { OnButtonClick(); });

    auto* const control = new QWidget;
    auto* const layout = new QHBoxLayout(control);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_pField, 1);
    layout->addWidget(m_pButton);
    // Focus given to the composite control goes to the field, where typing is possible.
    control->setFocusProxy(m_pField);
    return control;
}

void CLitPropItemDialog::UpdateControl() {
    GetControl()->setEnabled(IsEnabled());
    // A property that can't be edited but isn't disabled gets a read-only field in an enabled
    // control, so its text can still be selected. The font row's field is read-only even when the
    // property is editable.
    m_pField->setReadOnly(!IsEditable() || !CanBeTyped());
    // nullopt says that the objects disagree, which ShowText must be able to tell from a common
    // empty text.
    m_pField->ShowText(IsDefined() ? std::optional(FormatValue()) : std::nullopt);
    m_pButton->setEnabled(IsEditable() || HasReadOnlyDialog());
}

void CLitPropItemDialog::OnButtonClick() {
    // Handing over what was typed may rebuild the rows.
    const LitRef<CLitPropItem> alive = this;
    // NeedControl has to come first: m_pButton is null until CreateControl has run.
    if (!NeedControl() || !m_pButton->isEnabled()) return;
    // Commits what was typed.
    GetOwnerList()->setFocus();
    // The dialog runs inside the grid's KeepRowsWhile. If the owner list isn't such a grid, no
    // dialog opens.
    Open([this] { RunDialog(); });
}

void CLitPropItemFile::RunDialog() {
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    QString path = FormatValue();
    // With no path, or with TexCheck.bmp from the maps folder, the dialog starts in the textures
    // folder. Only the starting point changes; the property keeps its value if the dialog is
    // cancelled.
    if (path.isEmpty() || path == preferences.GetPathFolderMaps() + QStringLiteral("/TexCheck.bmp"))
        path = preferences.GetPathFolderTextures();
    const PathKind kind = GetPathKind(GetProperty().GetName());
    CLitFileDialog dialog({.task = kind == PathKind::FOLDER ? platform::FileTask::ChooseFolder
                                                            : platform::FileTask::Open,
                           .filter = GetPathFilter(kind),
                           .path = path,
                           .owner = GetOwnerList()});
    // The file that is shown may have been corrected.
    if (dialog.DoModal()) SendPath(dialog.GetPathName());
}

// Only typed text is trimmed: " a.png " becomes "a.png". A path from the dialog goes straight to
// SendPath and keeps its blanks.
void CLitPropItemFile::SendText(const QString& text) { SendPath(text.trimmed()); }

void CLitPropItemFile::SendPath(QString path) {
    // Without a document there is nothing to register with or to ask, and the path is sent as it
    // is. Otherwise a picture that LitTakesPicture refuses ends here with nothing sent, while
    // other kinds of file are registered as chosen before the grid receives the edit.
    if (const CLitVornic* const core = GetVornic()) {
        CLitIOManager& io = *core->GetIOManager();
        if (GetPathKind(GetProperty().GetName()) != PathKind::PICTURE) {
            LitSetChosenPicture(io, path);
            io.GetFileOrigins().AddChosen(io.FindResourceFile(path));
        } else if (!LitTakesPicture(*core, path)) {
            return;
        }
    }
    SendValue<CLitPropString>(path);
}

QString CLitPropItemFont::FormatValue() const {
    const CLitLogFont& font = As<CLitPropLogFont>().GetValue();
    if (!IsDefined() || font.m_Font.faceName.isEmpty()) return {};
    return font.m_Font.faceName + QStringLiteral(" (%1)").arg(font.GetPointSize());
}

void CLitPropItemFont::RunDialog() {
    const CLitLogFont former = As<CLitPropLogFont>().GetValue();
    QFont shown = former.ToFont();
    // QFont::setPointSize accepts only sizes above zero.
    if (former.GetPointSize() > 0) shown.setPointSize(former.GetPointSize());
    const platform::WindowHold hold(GetOwnerList());
    QFontDialog dialog(shown, GetOwnerList());
    // The search for child widgets below needs Qt's own dialog; a native one has no such widgets.
    dialog.setOptions(QFontDialog::ScalableFonts | QFontDialog::DontUseNativeDialog);
    // Texts in the document are neither underlined nor struck out. The sample beside these choices
    // is as high as they are.
    if (const auto* const effect = dialog.findChild<QCheckBox*>()) {
        QWidget* const effects = effect->parentWidget();
        // The group with a line edit is the one that holds the sample. It gets the height of the
        // effects as its minimum, so that it doesn't shrink once they are hidden.
        for (QGroupBox* const group : dialog.findChildren<QGroupBox*>())
            if (group->findChild<QLineEdit*>())
                group->setMinimumHeight(effects->sizeHint().height());
        effects->hide();
    }
    // May differ from the present one, which may not be installed.
    const QFont offered = dialog.currentFont();
    if (dialog.exec() != QDialog::Accepted) return;
    // Compared with what the dialog offered, not with the stored font. If that isn't installed and
    // the dialog offers a substitute, pressing OK without a change must not replace it.
    const bool isChanged = dialog.selectedFont() != offered;
    if (IsDefined() && !isChanged) return;
    // Objects that agree get here only with a changed font. Objects that disagree get the chosen
    // font either way, but only after a change is the offered one sent along for comparison. Both
    // must be in the same clone, hence Send instead of SendValue.
    const LitRef<CLitPropLogFont> chosen = LitClone(As<CLitPropLogFont>());
    chosen->SetValue(TakeChosenFont(former, dialog.selectedFont()));
    // Who confirms what is offered wants it for all texts.
    if (!IsDefined() && isChanged) chosen->SetOffered(TakeChosenFont(former, offered));
    Send(chosen);
}

QString CLitPropItemLink::FormatValue() const {
    if (!IsDefined()) return {};
    const CLitLink& link = As<CLitProp<CLitLink>>().GetValue();
    // View names can only be looked up in a document; without one, the link is shown as stored.
    const CLitViewportManager* const viewports =
        GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
    return (viewports ? viewports->LinkToViewName(link) : link).m_strValue;
}

void CLitPropItemLink::SendText(const QString& text) {
    // Starts from the present link, so that only its text is replaced.
    CLitLink link = As<CLitProp<CLitLink>>().GetValue();
    // A blank at the end is easily copied along, and not seen. Names of views may have one.
    link.m_strValue = CLitURI(text).GetScheme() < LIT_SCHEME_CONFIG ? text.trimmed() : text;
    if (const CLitVornic* const core = GetVornic()) {
        CLitIOManager& io = *core->GetIOManager();
        // The linked file is made known to the document's IO before the grid receives the edit.
        const QString file = GetLinkedFile(link);
        io.SetChosenFile(file);
        io.GetFileOrigins().AddChosen(io.FindResourceFile(file));
    }
    SendValue<CLitProp<CLitLink>>(link);
}

void CLitPropItemLink::RunDialog() {
    CLitDlgLink dialog(GetOwnerList());
    dialog.SetVornic(GetVornic());
    // The dialog works on the text as shown, with view names, so its result is compared with
    // FormatValue and not with the stored link.
    dialog.SetLink(FormatValue());
    // A file that was chosen again may have been corrected.
    if (dialog.DoModal() && (dialog.IsFileChosen() || dialog.GetLink() != FormatValue()))
        SendText(dialog.GetLink());
}

void CLitPropItemMultiString::RunDialog() {
    CLitDlgInput dialog(GetOwnerList());
    dialog.SetMultiLine();
    dialog.m_strTitle = GetLabel();
    dialog.m_strPrompt = platform::text(TEXT_ENTER_LINES);
    dialog.m_strValue = FormatValue();
    // A row that can't be edited gets here too, because HasReadOnlyDialog keeps its button
    // enabled.
    dialog.m_bReadOnly = !IsEditable();
    // For disagreeing objects the dialog starts empty. Confirming it untouched sends nothing, so
    // their texts aren't wiped by accident.
    if (dialog.DoModal() == LIT_ID_OK && dialog.m_strValue != FormatValue())
        SendText(dialog.m_strValue);
}

void CLitPropItemMultiLinkedText::RunDialog() {
    const CLitUIManager* const frame = CLitUIManager::FindAbove(GetOwnerList());
    // With no frame the dialog is null as well, so the test below never reaches
    // frame->m_pPropertiesPanel through a null pointer.
    CLitIObsPropList* const dialog = frame ? frame->GetLinkedTextDialog() : nullptr;
    // That dialog edits the selected objects, which the grid of a page doesn't show.
    if (!dialog || frame->m_pPropertiesPanel != GetOwnerList())
        return CLitPropItemMultiString::RunDialog();
    ToggleWindow(*frame->m_pLinkedTextWnd);
}
