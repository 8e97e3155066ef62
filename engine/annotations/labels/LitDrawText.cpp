/*
 * Holds the state of a label: what it says, which symbols and fonts it uses, and where it stands.
 * Setters store a value and mark what depends on it, the text layout or the bound, so that it is
 * worked out again later and just when something has changed. The displayed text comes from a
 * linked property, the owning text actor or the label's own string, in that order. Before each
 * frame UpdatePaperPosition reconciles the position in space with the one on the sheet, in a
 * direction that the alignment decides.
 */
#include "engine/annotations/labels/LitDrawText.h"

#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/settings/document/LitPaperProperties.h"
#include "engine/viewport/LitViewport.h"

namespace {

// The table is built at the first call and shared by all labels. It holds member pointers and no
// label, so Append is told which one to read.
const LitPropertyTable<CLitDrawText>& GetLabelComponentProperties() {
    static const auto s_properties = [] {
        // Takes the look by value and marks the visible bit as off, so the rest of the look stays
        // as given.
        const auto hidden = [](LitPropertyLook look) {
            look.m_nOff = LIT_PROP_VISIBLE;
            return look;
        };
        LitPropertyTable<CLitDrawText> table;
        table.AddMaker(u"Draw.Location", &CLitDrawText::MakeLocationModifier);
        table.AddMaker(u"Draw.Billboard", &CLitDrawText::MakeBillboardModifier);
        table.Add(MakePropertyPrototype<CLitPropColor>(u"Actor.Color",
                                                       {LIT_LABEL_TEXT_COLOR, LIT_GROUP_TEXT}),
                  &CLitDrawText::GetTextColor, &CLitDrawText::SetTextColor);
        table.AddField(
            MakeBackgroundPrototype(hidden({LIT_LABEL_SHAPE, LIT_GROUP_SHAPE})),
            [](CLitDrawText& label) { return &label; }, &CLitDrawText::m_nBackground);
        table.Add(MakePropertyPrototype<CLitPropVect>(u"Text.Position", hidden({})),
                  &CLitDrawText::GetTextPosition, &CLitDrawText::SetTextPosition);
        table.Add(MakeTextStringPrototype(hidden({LIT_LABEL_TEXT_STRING, LIT_GROUP_TEXT})),
                  &CLitDrawText::GetText, &CLitDrawText::SetText);
        table.Add(MakePropertyPrototype<CLitProp<bool>>(u"Text.StayOnTop",
                                                        hidden({LIT_LABEL_STAY_ON_TOP})),
                  &CLitDrawText::IsStayOnTop, &CLitDrawText::SetStayOnTop);
        return table;
    }();
    return s_properties;
}

const LitComponentRegistrar s_labelComponentRegistrar("CLitDrawText",
                                                      [](CLitActor&) -> LitRef<CLitDrawComponent> {
                                                          return LitMake<CLitDrawText>();
                                                      });

// Compares targets, not handles, so a handle that already leads to the object stays. A change puts
// a new handle in place instead of altering the old one, which another label may share after
// CopyFrom.
void RetargetHandle(LitRef<CLitHandle>& handle, CLitModifiable* object) {
    if (object != (handle ? handle->GetTarget() : nullptr))
        handle = object ? LitMake<CLitHandle>(object) : nullptr;
}

} // namespace

CLitDrawText::CLitDrawText() {
    SetBkColor({255, 255, 0, 255});
    m_BorderStyle->m_pLineStroke->m_fWidth = 0.5f;
    m_BorderStyle->m_pLineStroke->m_color = {0, 0, 0, 250};
    m_BorderStyle->m_pBorderStroke->m_color = {255, 255, 255, 128};
    setStatelets(0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet()});
    // Qualified because a virtual call in a constructor doesn't reach subclasses. It comes after
    // setStatelets, as it puts the on-top statelet among those set there.
    CLitDrawText::SetStayOnTop(true);
}

CLitDrawText::~CLitDrawText() = default;

// The copy starts with the defaults and gets the rest from CopyFrom, so a new field is cloned only
// if CopyFrom or LitLabelSettings carries it.
CLitDrawText* CLitDrawText::Clone() const {
    auto* const copy = new CLitDrawText;
    copy->CopyFrom(*this);
    return copy;
}

// A source of another class passes on just what the base class copies. The editing state and the
// control anchors are not taken over.
void CLitDrawText::CopyFrom(const CLitModifiable& source) {
    CLitDrawModifierAttach::CopyFrom(source);
    const auto* const label = dynamic_cast<const CLitDrawText*>(&source);
    if (!label) return;
    CLitDrawTextBase::CopyFrom(*label);
    LitLabelSettings::operator=(*label);
    // Through the setter, so that the statelets of this label follow the flag.
    SetStayOnTop(label->IsStayOnTop());
    SetTextPosition(label->m_vTextPosition);
    m_vPaperPosition = label->m_vPaperPosition;
    SetLinkedObject(label->GetLinkedObject());
    m_pTextContext = label->m_pTextContext;
    m_strLinkedProperty = label->m_strLinkedProperty;
    m_linkIcon = label->m_linkIcon;
    // SetSymbolString also overwrites the shown string, so the shortened form has to be set after
    // it.
    for (const LitSymbolPlace place : {LIT_SYMBOL_PRE, LIT_SYMBOL_MIDDLE, LIT_SYMBOL_POST}) {
        SetSymbol(place, label->GetSymbol(place));
        SetSymbolString(place, label->GetSymbolString(place));
        SetShownString(place, label->m_symbols[place].m_shown);
    }
    SetValueString(label->m_strValue);
}

void CLitDrawText::GetModifiers(CLitModifierList& list, bool all) {
    GetLabelComponentProperties().Append(*this, list, all);
}

// Keeps the statelet in step with the flag: switching it off removes the depth test statelet, and
// with it the override.
void CLitDrawText::SetStayOnTop(bool on) {
    CLitDrawModifierAttach::SetStayOnTop(on);
    if (on)
        ReplaceStatelet(*this, OnTopStatelet());
    else
        RemoveStatelets(*this, sglStateletType::DepthTest);
}

// The base class marks the main text for layout. The measures and the quantity depend on the font
// as well, and clearing the remembered quantity text makes its block count as outdated.
void CLitDrawText::SetFont(const CLitLogFont& font) {
    if (font == GetFont()) return;
    CLitDrawTextBase::SetFont(font);
    m_fontMeasures.reset();
    m_quantityText.clear();
}

void CLitDrawText::TakePaperSizes(const CLitPaperProperties& paper) {
    CLitLogFont font = GetFont();
    font.SetPointSize(paper.GetFontSize());
    // Goes through SetFont, so that cached measures are dropped if the size differs.
    SetFont(font);
    CLitDrawLineStyle& leader = *m_lineStyle;
    // One field holds the size of either end shape: a round end takes the document's point size,
    // any other its arrow size.
    leader.m_fShapeSize =
        float(leader.m_nEndShape == LIT_END_ROUND ? paper.GetPointSize() : paper.GetArrowSize());
    leader.m_pLineStroke->m_fWidth = float(paper.GetLineWidth());
    m_bPaperSized = true;
}

// What is shown

QString CLitDrawText::GetDisplayedText() const {
    // While the label is edited, placeholders stay as typed, so that the user changes the
    // placeholder and not its value.
    QString text;
    if (IsLinked()) {
        text = CLitPropertyManager::GetLinkedPropertyText(GetLinkedObject(), m_strLinkedProperty,
                                                          m_pVornic ? m_pVornic->GetUnitManager()
                                                                    : nullptr);
    } else {
        // Without an owner, or with one that isn't a text actor, the cast gives null and the
        // label's own string is used. The text kept for a missing part is returned as it is, with
        // no placeholders expanded.
        const auto* const actor = dynamic_cast<const CLitText*>(GetOwner());
        if (const QString* const kept = actor ? actor->GetTextOfMissingPart() : nullptr)
            return *kept;
        text = actor ? actor->GetTextString() : GetText();
    }
    // A part's tool tip can name values, too.
    if (!m_bEditing)
        text =
            ExpandPlaceholders(m_pVornic, IsLinked() ? GetLinkedObject() : GetTextContext(), text);
    // An empty result becomes one blank, so that there is still a line to lay out.
    return text.isEmpty() ? QStringLiteral(" ") : text;
}

void CLitDrawText::SetLinkedObject(CLitModifiable* object) {
    RetargetHandle(m_pLinkedObject, object);
}

CLitModifiable* CLitDrawText::GetLinkedObject() const {
    return m_pLinkedObject ? m_pLinkedObject->GetTarget() : nullptr;
}

void CLitDrawText::SetTextContext(CLitModifiable* object) {
    RetargetHandle(m_pTextContext, object);
}

CLitModifiable* CLitDrawText::GetTextContext() const {
    // The owner also steps in when a context was set but its handle has lost the target.
    return m_pTextContext && m_pTextContext->GetTarget() ? m_pTextContext->GetTarget() : GetOwner();
}

QString CLitDrawText::GetQuantityText() const {
    auto* const part = dynamic_cast<CLitKAssyGroup*>(GetLinkedObject());
    const CLitCalloutManager* const callouts = m_pVornic ? m_pVornic->GetCalloutManager() : nullptr;
    const CLitKBOMManager* const bom = m_pVornic ? m_pVornic->GetBOMManager() : nullptr;
    if (!part || !callouts || !bom) return {};
    const std::int32_t quantity = bom->GetQuantity(LitNumberedParts::GetOwnNumber(*part));
    // A single occurrence is shown only if the document asks for it: a quantity of 1 gives "x1"
    // with the setting on and nothing with it off, while 2 gives "x2" either way. Zero gives
    // nothing.
    if (quantity < (callouts->GetShowCalloutExponentX1() ? 1 : 2)) return {};
    return QStringLiteral("x%1").arg(quantity);
}

CLitLogFont CLitDrawText::MakeQuantityFont() const {
    CLitLogFont font = GetFont();
    LitLogFont& fields = font.m_Font;
    // The cast cuts towards zero: a height of -16 at 60 percent gives -9.6 and then -9. A height
    // of -1 at 50 percent would end as 0, which is no size, so the next line makes it -1.
    fields.height = std::int32_t(double(fields.height) * m_fQuantityScale / 100);
    if (fields.height == 0) fields.height = -1;
    fields.italic = fields.underline = fields.strikeOut = fields.charSet = 0;
    font.SetBold(false);
    return font;
}

// Symbols

void CLitDrawText::SetSymbol(LitSymbolPlace place, std::int32_t code) {
    // The drawable shows the old code, so it is dropped, and the layout is marked to be done again
    // with the text.
    Symbol& symbol = m_symbols[place];
    if (code == symbol.m_nCode) return;
    symbol.m_nCode = code;
    symbol.m_drawable.reset();
    m_bLayoutDirty = true;
}

void CLitDrawText::SetSymbolString(LitSymbolPlace place, const QString& string) {
    m_symbols[place].m_string = string;
    // The full string counts as shown until SetShownString gives a shorter one.
    SetShownString(place, string);
}

void CLitDrawText::SetShownString(LitSymbolPlace place, const QString& string) {
    // The exchange stores the new string and returns the old one for the comparison. Or-ing the
    // result keeps a mark that an earlier change has left.
    m_bLayoutDirty |= std::exchange(m_symbols[place].m_shown, string) != string;
}

void CLitDrawText::SetValueString(const QString& value) {
    m_bLayoutDirty |= std::exchange(m_strValue, value) != value;
}

// Where it stands

void CLitDrawText::SetTextPosition(const sglVec3f& position) {
    if (position == m_vTextPosition) return;
    m_vTextPosition = position;
    setDirty(SGL_DIRTY_BOUND);
}

CLitFrame CLitDrawText::GetWorldFrame() const {
    // A disabled location counts as the identity, as it does in computeBound and drawImpl. The
    // three have to agree, or the label would be drawn away from its bound.
    CLitFrame frame = m_bEnabled ? m_location.GetFrame() : CLitFrame();
    if (GetOwner()) frame.ApplyMatrix(GetOwner()->GetWorldFrame().GetMatrix());
    return frame;
}

sglVec3f CLitDrawText::ProjectToPaper(const LitViewProjection& projection) const {
    const sglVec2f place = projection.WindowToPaper(
        projection.Project(GetWorldFrame().PointToGlobal(m_vTextPosition)));
    return {place.x, place.y, 0};
}

void CLitDrawText::UpdatePaperPosition(const LitViewProjection& projection) {
    // The sheet leads only for free 2D labels whose paper position is known. One without it takes
    // the position where it is seen now, and is held there from the next call on.
    if (m_nAlignment != LIT_ALIGN_FREE_2D || !m_vPaperPosition) {
        m_vPaperPosition = ProjectToPaper(projection);
        return;
    }
    const CLitFrame frame = GetWorldFrame();
    const sglVec2f place = projection.PaperToWindow({m_vPaperPosition->x, m_vPaperPosition->y});
    // A point on the sheet has no depth of its own, so it borrows that of the frame's origin.
    const sglVec3f depth = projection.FindSeenDepth(frame.GetOrigin());
    SetTextPosition(frame.PointToLocal(projection.Unproject(place, depth)));
}

void CLitDrawText::computeBound() {
    // Covers points, not the text's box: the label keeps its size on the screen, so its size in
    // the scene changes with the view.
    CLitBBox bound({}, m_vTextPosition);
    for (const sglVec3f& point : GetLeaderEnds())
        bound.ExtendBy(point);
    if (m_bEnabled) bound.Transform(m_location.GetFrame().GetMatrix());
    m_bound = bound;
    clearBoundDirty();
}
