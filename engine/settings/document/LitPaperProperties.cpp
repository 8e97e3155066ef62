/*
 * Defines the paper settings through two macros, which give each setting its key and group 91, and
 * fills new sets with starting values. Landscape has hand-written accessors that share one setting
 * object. SetFormatById copies a sheet from CLitPaperServer into the same settings.
 */
#include "engine/settings/document/LitPaperProperties.h"

#include "engine/settings/document/LitPaperServer.h"
#include "engine/settings/preferences/LitSetting.h"

#define LIT_FORMAT_SETTING(kind, name, key)                                                        \
    LIT_DEFINE_SETTING(CLitPaperFormatProperties, kind, name, key, 91)
#define LIT_PAPER_SETTING(kind, name, key)                                                         \
    LIT_DEFINE_SETTING(CLitPaperProperties, kind, name, key, 91)

LIT_FORMAT_SETTING(Text, Format, "Vectorize.Paper.Format")
LIT_FORMAT_SETTING(Real, Width, "Vectorize.Paper.Width")
LIT_FORMAT_SETTING(Real, Height, "Vectorize.Paper.Height")

LIT_PAPER_SETTING(Real, PointSize, "PaperOutput.PointSize")
LIT_PAPER_SETTING(Real, LineWidth, "PaperOutput.LineWidth")
LIT_PAPER_SETTING(Real, ArrowSize, "PaperOutput.ArrowSize")
LIT_PAPER_SETTING(Real, FontSize, "PaperOutput.FontSize")
LIT_PAPER_SETTING(Real, CSSize, "PaperOutput.CSSize")
LIT_PAPER_SETTING(Real, QuotationRedLineWidth, "PaperOutput.QuotationRedLineWidth")

static const LitSetting<LitSettingProperty::Flag>& LandscapeSetting() {
    // Built on the first call and then shared, so getter and setter work with the same key.
    static const LitSetting<LitSettingProperty::Flag> setting(u"Vectorize.Paper.Landscape", 91);
    return setting;
}

bool CLitPaperFormatProperties::IsLandscape() const { return LandscapeSetting().Get(*this); }
void CLitPaperFormatProperties::SetLandscape(bool on) { LandscapeSetting().Set(*this, on); }

CLitPaperFormatProperties::CLitPaperFormatProperties() {
    SetFormat(QStringLiteral("A4"));
    SetWidth(210);
    // Width and height stay those of the upright sheet, 210 by 297, although the set starts on its
    // side; only the landscape flag turns it.
    SetHeight(297);
    SetLandscape(true);
}

void CLitPaperFormatProperties::SetFormatById(std::int32_t id) {
    const SPaperFormat* const format = CLitPaperServer::Instance().Find(id);
    if (!format) return;
    SetFormat(format->name);
    SetHeight(float(format->height));
    SetWidth(float(format->width));
    // The server lists upright sheets, so an earlier landscape choice is dropped: id 3 gives A3,
    // 297 wide, 420 high, not landscape.
    SetLandscape(false);
}

CLitPaperProperties::CLitPaperProperties() {
    SetPointSize(2);
    SetLineWidth(0.5f);
    SetArrowSize(4);
    SetFontSize(11);
    SetCSSize(20);
    SetQuotationRedLineWidth(1);
}
