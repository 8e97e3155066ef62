/*
 * Lets the user choose a sheet format, its measures and orientation, and the sizes of drawn items,
 * and applies them to the document's paper. Choosing a format fills in the measures, and the
 * format also decides which fields can be edited. A custom sheet is kept upright, with its longer
 * side as the height, while the orientation row says how it lies; loading and saving both restore
 * that rule. Writing to the document then fits its content to the new sheet and refreshes the
 * views.
 */
#include "gui/pages/document/LitPagePaperOutput.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/LitFitToSheet.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/viewport/LitViewport.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

namespace {

constexpr int PAPER_DIALOG = 14317, PAPER_ICON = 14399;
constexpr int ITEM_PORTRAIT = 14410, ITEM_LANDSCAPE = 14411;
/// The format of a tablet, which always lies on its side.
constexpr int TABLET_FORMAT = 9;
/// Millimetres.
constexpr double SMALLEST_PAPER = 1, LARGEST_PAPER = 100000;

const CLitPageRegistrar s_paperPage(
    LitPropertiesPlace::PaperSpace, LitPageKey::PaperOutput,
    CLitPageRegistrar::Make<CLitPagePaperOutput, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

// The property holds the name of a format, while the list's items carry ids as doubles; this and
// GetPaperNameOfId translate between them.
QVariant GetPaperIdOfName(const QVariant& name) {
    return double(CLitPaperServer::Instance().GetIdByName(name.toString()));
}

// Expects an id from the list, which AddFormatRows fills from the same server.
QVariant GetPaperNameOfId(const QVariant& id) {
    return CLitPaperServer::Instance().Find(id.toInt())->name;
}

} // namespace

CLitPagePaperOutput::CLitPagePaperOutput() : CLitPagePropertiesBase(PAPER_DIALOG) {
    SetPageIconId(PAPER_ICON);
    AddFormatRows();
    AddRows({
        Row::Heading(ID_SIZE_HEADING),
        Row::Real(ID_POINT_SIZE, "PaperOutput.PointSize"),
        Row::Real(ID_LINE_WIDTH, "PaperOutput.LineWidth"),
        Row::Real(ID_ARROW_SIZE, "PaperOutput.ArrowSize"),
        Row::Real(ID_FONT_SIZE, "PaperOutput.FontSize"),
        Row::Real(ID_AXES_SIZE, "PaperOutput.CSSize"),
        Row::Real(ID_REDLINE_WIDTH, "PaperOutput.QuotationRedLineWidth"),
    });
}

void CLitPagePaperOutput::AddFormatRows() {
    Row::Items formats;
    for (const SPaperFormat& format : CLitPaperServer::Instance().GetFormats())
        formats.push_back({double(format.id), platform::text(format.textId)});
    // Both conditions ask for the format when they are called, so they follow the current choice.
    // A custom sheet opens both measures, one that follows the viewport only the height.
    const auto isCustom = [this] { return GetFormat() == CLitPaperServer::CUSTOM; };
    const auto followsView = [this] { return GetFormat() == CLitPaperServer::VIEWPORT; };
    AddRows({
        Row::Heading(ID_FORMAT_HEADING),
        Row::Choice(ID_FORMAT, "Vectorize.Paper.Format", formats)
            .Converted(GetPaperIdOfName, GetPaperNameOfId)
            .OnChange([this] { OnFormatChosen(); }),
        Row::Real(ID_WIDTH, "Vectorize.Paper.Width")
            .Range(SMALLEST_PAPER, LARGEST_PAPER)
            .EnabledIf(isCustom),
        Row::Real(ID_HEIGHT, "Vectorize.Paper.Height")
            .Range(SMALLEST_PAPER, LARGEST_PAPER)
            .EnabledIf([=] { return isCustom() || followsView(); }),
        Row::Heading(ID_ORIENTATION_HEADING),
        Row::Radios(ID_ORIENTATION, "Vectorize.Paper.Landscape",
                    {{false, GetText(ITEM_PORTRAIT)}, {true, GetText(ITEM_LANDSCAPE)}})
            .EnabledIf(
                [this, followsView] { return !followsView() && GetFormat() != TABLET_FORMAT; }),
    });
}

void CLitPagePaperOutput::OnFormatChosen() {
    const SPaperFormat& format = *CLitPaperServer::Instance().Find(GetFormat());
    SetValue(ID_WIDTH, double(format.width));
    SetValue(ID_HEIGHT, double(format.height));
    // The orientation can't be edited for this format, so it has to be set here.
    if (format.id == TABLET_FORMAT) SetValue(ID_ORIENTATION, true);
}

// Only a custom sheet is turned: 300 by 200 becomes 200 by 300 and gives true; 200 by 300 or a
// square stays and gives false. Both values are read before either is set.
bool CLitPagePaperOutput::SetUpright() {
    const QVariant width = GetValue(ID_WIDTH), height = GetValue(ID_HEIGHT);
    if (GetFormat() != CLitPaperServer::CUSTOM || width.toDouble() <= height.toDouble())
        return false;
    SetValue(ID_WIDTH, height);
    SetValue(ID_HEIGHT, width);
    return true;
}

void CLitPagePaperOutput::LoadValues() {
    CLitPagePropertiesBase::LoadValues();
    // Must follow the load, as it takes the rows as they stand by then.
    TakeRowsAsKnown();
}

// A document may hold a sheet on its side as an upright one that is wider than high.
void CLitPagePaperOutput::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    CLitPagePropertiesBase::LoadFromProperties(set);
    // Turning the measures also flips the orientation, so that the same sheet is described: 300 by
    // 200 and portrait becomes 200 by 300 and landscape.
    if (SetUpright()) SetValue(ID_ORIENTATION, !GetValue(ID_ORIENTATION).toBool());
}

// Whatever is typed first, the orientation says where the longer side lies.
void CLitPagePaperOutput::SaveToProperties(CLitVornicPropertiesBase& set) {
    // Unlike on loading, the orientation is left alone: 300 by 200 typed with portrait chosen is
    // saved as 200 by 300, still portrait.
    SetUpright();
    CLitPagePropertiesBase::SaveToProperties(set);
}

void CLitPagePaperOutput::ReadFromDocument(CLitVornicProperties& set) {
    if (const CLitPaperOutputManager* const paper = GetVornic()->GetPaperOutputManager())
        CopyEditedProperties(*paper, set);
}

void CLitPagePaperOutput::WriteToDocument(const CLitVornicProperties& set) {
    CLitPaperOutputManager* const paper = GetVornic()->GetPaperOutputManager();
    if (!paper) return;
    // Taken before the copy overwrites it, as the fitting needs the size of the old sheet.
    const QSizeF former = paper->GetPaperSize();
    CopyEditedProperties(set, *paper);
    LitFitToSheet(*GetVornic(), former);
    if (CLitViewport* const viewport = GetVornic()->GetCurrentViewport()) viewport->ResetZoom();
    paper->RefreshAll();
}
