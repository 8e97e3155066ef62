/*
 * Gives panels on the screen and on the sheet their text, through one template that is
 * instantiated for both. The panel keeps the text as typed, while font, colour, alignment and
 * autofit lie in its drawable, so access to them goes through GetTextDrawable, which may give
 * null. SetText and DrawContent pass GetShownText on to the drawable, which lays it out. Two
 * property tables tie these values to named properties, and the GetModifiers methods put the lists
 * together from them and from the panel's own keys. SetGeode has to come first, because it brings
 * the drawable that the rest works on.
 */
#include "engine/paper/text/Lit2dWidgetText.h"

#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/text/LitPlaceholders.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/nodes/sglGeode.h"

namespace {

const LitWidgetRegistrar<CLit2dWidgetText, CLitDraw2dWidgetText> s_screenTextPanels{
    "CLit2dWidgetText"};
const LitWidgetRegistrar<CLit2dWidgetTextPaperSpace, CLitDraw2dWidgetTextPaperSpace>
    s_paperTextPanels{"CLit2dWidgetTextPaperSpace"};

enum TextPanelLabel : std::int32_t {
    TEXT_PANEL_COLOR = 11024,
    TEXT_PANEL_STRING = 11025,
    TEXT_PANEL_FONT = 11040,
    TEXT_PANEL_SIZE = 11041,
    TEXT_PANEL_LEFT = 11296,
    TEXT_PANEL_ALIGNMENT = 11429,
    TEXT_PANEL_CENTER = 11430,
    TEXT_PANEL_RIGHT = 11431,
    TEXT_PANEL_GRADIENT = 11446,
    TEXT_PANEL_AUTOFIT = 11607
};

constexpr std::int32_t TEXT_PANEL_BACKGROUND_GROUP = 6;

} // namespace

template <class Panel>
struct CLitTextPanel<Panel>::Properties {
    using Table = LitPropertyTable<CLitTextPanel>;
    using Drawable = CLitDraw2dWidgetTextPaperSpace;

    // Turns a getter of the drawable into one of the panel that yields an empty optional while
    // there is no text drawable. Because of std::invoke, it takes data members, member functions
    // and free functions alike.
    template <class Get>
    static auto FromDrawable(Get get) {
        return [get](CLitTextPanel& panel) {
            const Drawable* const drawable = panel.GetTextDrawable();
            return drawable ? std::optional(std::invoke(get, *drawable)) : std::nullopt;
        };
    }

    // Unlike the font, a colour can't alter the size of the text, so this needs no ChangeGeometry.
    static void SetColor(CLitTextPanel& panel, const CLitColor& color) {
        if (panel.GetTextDrawable()) panel.GetTextDrawable()->SetTextColor(color);
    }

    static void SetFont(CLitTextPanel& panel, const CLitLogFont& font) {
        if (!panel.GetTextDrawable() || font == panel.GetTextDrawable()->GetFont()) return;
        // With autofit the panel's size follows the font, so the change has to run inside
        // ChangeGeometry.
        panel.ChangeGeometry([&] { panel.GetTextDrawable()->SetFont(font); });
        // A value at rest that is left from an earlier change of the size would undo this one.
        static const std::int32_t s_nHeight = CLitPropIDServer::Instance().GetID(u"Text.Height");
        if (panel.HasNeutralProperty(s_nHeight)) panel.AddNeutralProperty(s_nHeight);
    }

    static std::uint32_t GetPoints(const Drawable& drawable) {
        return std::uint32_t(drawable.GetFont().GetPointSize());
    }

    // Documents keep the size in the font.
    static void SetPoints(CLitTextPanel& panel, std::uint32_t points) {
        // The size is changed by way of the "Text.Font" property: a copy of the font gets the new
        // size and goes through ChangeProperty, instead of being written to the drawable here. An
        // equal size returns early and causes no change of the font.
        const Drawable* const drawable = panel.GetTextDrawable();
        if (!drawable || points == GetPoints(*drawable)) return;
        CLitLogFont font = drawable->GetFont();
        font.SetPointSize(points);
        const auto property = LitMake<CLitPropLogFont>(u"Text.Font");
        property->SetValue(font);
        panel.ChangeProperty(property, false);
    }

    static void SetAutofit(CLitTextPanel& panel, bool on) {
        if (!panel.GetTextDrawable()) return;
        // Taken before the switch, since turning autofit off makes the drawable report its stored
        // width and height again. During an edit the panel is then given this rectangle, so that
        // it doesn't jump to an older size. Turning autofit on drops the fixed aspect ratio,
        // because the text alone now decides the size.
        const QRectF seen = panel.GetScreenRect();
        panel.ChangeGeometry([&] {
            panel.GetTextDrawable()->m_bAutofit = on;
            if (on)
                panel.OnKeepAspectRatioChanged(false);
            else if (panel.IsBeingEdited())
                panel.ChangeScreenRect(seen);
        });
        // IsResizable depends on the flag that has just changed, so the handles are updated after
        // it.
        panel.UpdateHandles();
    }

    static const Table& GetLayout() {
        // Built once, at the first call, and then shared by all panels of this instantiation. The
        // table therefore holds no state of a single panel; the panel is passed to each getter and
        // setter.
        static const auto properties = [] {
            Table table;
            table.AddField(
                MakePropertyPrototype<CLitPropUChar>(
                    u"ActorArrow.Bg.Opacity", {LIT_LABEL_OPACITY, TEXT_PANEL_BACKGROUND_GROUP}),
                &CLitTextPanel::GetTextDrawable, &LitTextPanelData::m_nBackgroundOpacity);
            table.AddField(
                MakePropertyPrototype<CLitProp<bool>>(
                    u"Actor.Gradient", {TEXT_PANEL_GRADIENT, TEXT_PANEL_BACKGROUND_GROUP}),
                &CLitTextPanel::GetTextDrawable, &LitTextPanelData::m_bGradient);
            // Opacity and gradient are plain fields of the drawable, but autofit needs a setter,
            // as it also affects the rectangle, the aspect ratio and the handles.
            table.Add(MakePropertyPrototype<CLitProp<bool>>(
                          u"Widget.Autofit", {TEXT_PANEL_AUTOFIT, LIT_GROUP_PLACEMENT, 21}),
                      FromDrawable(&LitTextPanelData::m_bAutofit), SetAutofit);
            return table;
        }();
        return properties;
    }

    static const Table& GetContent() {
        static const auto properties = [] {
            const auto text = MakePropertyPrototype<CLitPropString>(
                u"Text.String", {TEXT_PANEL_STRING, LIT_GROUP_TEXT});
            text->SetMultiLine(true);
            // Linked text is on for the sheet only, which matches GetShownText: the sheet's panel
            // is the one that expands placeholders.
            text->SetLinkedText(std::is_same_v<Panel, CLit2dWidgetPanelPaperSpace>);
            Table table;
            table.Add(text, &CLitTextPanel::GetText, &CLitTextPanel::SetText);
            table.Add(MakePropertyPrototype<CLitPropColor>(u"Text.Foreground.Color",
                                                           {TEXT_PANEL_COLOR, LIT_GROUP_TEXT}),
                      FromDrawable(&Drawable::GetTextColor), SetColor);
            table.Add(MakePropertyPrototype<CLitPropLogFont>(u"Text.Font",
                                                             {TEXT_PANEL_FONT, LIT_GROUP_TEXT}),
                      FromDrawable(&Drawable::GetFont), SetFont);
            // The height is a second view of the size inside the font. It is kept out of saving
            // because the font already carries it, and SetPoints turns an edit of it into a change
            // of the font.
            table.Add(MakePropertyPrototype<CLitPropNumerical<std::uint32_t>, LitPlainUnit::Point>(
                          u"Text.Height",
                          {.m_nLabel = TEXT_PANEL_SIZE,
                           .m_nGroup = LIT_GROUP_TEXT,
                           .m_nOff = LIT_PROP_SAVE},
                          1, 72),
                      FromDrawable(GetPoints), SetPoints);
            // The labels stand in the order of LitLineAlignment, 0 for left, 1 for centre and 2
            // for right. Keep both in step, since the drawable compares the stored number with
            // those constants.
            table.AddField(
                MakeChoicePrototype(u"Text.Alignment", {TEXT_PANEL_ALIGNMENT, LIT_GROUP_TEXT},
                                    {TEXT_PANEL_LEFT, TEXT_PANEL_CENTER, TEXT_PANEL_RIGHT}),
                &CLitTextPanel::GetTextDrawable, &LitTextPanelData::m_nAlignment);
            return table;
        }();
        return properties;
    }
};

template <class Panel>
CLitDraw2dWidgetTextPaperSpace* CLitTextPanel<Panel>::GetTextDrawable() const {
    // Gives null both when the panel has no drawable and when it has one of another type, so
    // callers test the result before they use it.
    return dynamic_cast<CLitDraw2dWidgetTextPaperSpace*>(this->GetDrawable2d());
}

template <class Panel>
void CLitTextPanel<Panel>::SetGeode(sglNode* node) {
    // The base goes first, so that GetTextDrawable finds the drawable of the new node. The
    // screen's drawable asks its owner for the font scale, so the owner is set right after.
    Panel::SetGeode(node);
    if (GetTextDrawable()) GetTextDrawable()->SetOwner(this);
}

template <class Panel>
void CLitTextPanel<Panel>::CopyFrom(const CLitModifiable& source) {
    // The cast succeeds only for a panel of the same instantiation. From any other source the text
    // stays as it is and just the base's part is copied.
    if (const auto* const other = dynamic_cast<const CLitTextPanel*>(&source))
        m_strText = other->m_strText;
    Panel::CopyFrom(source);
}

template <class Panel>
void CLitTextPanel<Panel>::SetText(const QString& text) {
    // With autofit a new text means a new size, hence ChangeGeometry. The text is stored first,
    // because GetShownText reads it.
    this->ChangeGeometry([&] {
        m_strText = text;
        if (GetTextDrawable()) GetTextDrawable()->SetText(GetShownText());
    });
}

template <class Panel>
void CLitTextPanel<Panel>::DrawContent(CLitDC* dc) {
    // Placeholders can get new values, and editing can start or end, without a call of SetText, so
    // the shown text is fetched again for each drawing. If it is the same as before, the drawable
    // keeps its layout.
    if (GetTextDrawable()) GetTextDrawable()->SetText(GetShownText());
    Panel::DrawContent(dc);
}

template <class Panel>
bool CLitTextPanel<Panel>::IsResizable() const {
    return GetTextDrawable() && !GetTextDrawable()->m_bAutofit;
}

template <class Panel>
void CLitTextPanel<Panel>::StartEditing() {
    // The flag lives in the drawable, so a panel without one never counts as being edited.
    // Starting also needs a viewport; ending doesn't, so the flag can be cleared after the
    // viewport is gone.
    if (GetTextDrawable() && this->GetViewport()) GetTextDrawable()->m_bEditing = true;
}

template <class Panel>
bool CLitTextPanel<Panel>::IsEditing() const {
    return GetTextDrawable() && GetTextDrawable()->m_bEditing;
}

template <class Panel>
void CLitTextPanel<Panel>::EndEditing() {
    if (GetTextDrawable()) GetTextDrawable()->m_bEditing = false;
}

template <class Panel>
void CLitTextPanel<Panel>::AppendTextModifiers(CLitModifierList& list) {
    list.push_back(Properties::GetContent().Make(*this, u"Text.String"));
}

template <class Panel>
void CLitTextPanel<Panel>::GetFramedComponents(std::vector<FramedComponent>& list) {
    // The drawable gets its background colour from the panel's current material before the base
    // collects the components, so that the list is made with the colour up to date.
    if (CLitMaterial material; GetTextDrawable())
        GetTextDrawable()->SetBkColor(this->GetMaterial(material).m_diffuse);
    Panel::GetFramedComponents(list);
}

template <class Panel>
void CLitTextPanel<Panel>::AppendLayoutModifiers(CLitModifierList& list, bool all,
                                                 std::initializer_list<QStringView> panelKeys) {
    this->AppendPanelModifiers(list, all, panelKeys);
    Properties::GetLayout().Append(*this, list, all);
    // With all set, everything is listed and nothing is marked read-only. Otherwise a panel with
    // autofit loses the aspect ratio, and on the screen also width and height. On the sheet it
    // keeps those two, marked read-only. Left and top are listed in each case.
    const bool sized = all || IsResizable();
    if (sized) this->AppendPanelModifiers(list, all, {u"Widget.KeepAspectRatio"});
    this->AppendPanelModifiers(list, all, {u"Widget.Left", u"Widget.Top"});
    // On the sheet, a size that follows the text is still worth reading.
    if (!sized && this->GetUnits() != LitWidgetUnits::LIT_MILLIMETRES) return;
    // Collected in a list of their own, so that the read-only mark reaches width and height but
    // not the modifiers already in the caller's list.
    CLitModifierList size;
    this->AppendPanelModifiers(size, all, {u"Widget.Width", u"Widget.Height"});
    for (const LitRef<CLitIModifier>& modifier : size) {
        if (!sized) modifier->GetProperty()->SetMarks(LIT_PROP_READ_ONLY);
        list.push_back(modifier);
    }
}

template <class Panel>
void CLitTextPanel<Panel>::AppendContentModifiers(CLitModifierList& list, bool all) {
    Properties::GetContent().Append(*this, list, all);
    this->AppendBorderModifiers(list, all);
}

// The template's members are defined in this source file and the header declares these two
// instantiations extern. A further kind of panel needs a line in both places.
template class CLitTextPanel<CLit2dWidgetPanel>;
template class CLitTextPanel<CLit2dWidgetPanelPaperSpace>;

void CLit2dWidgetText::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    // The order of the calls is the order in the list. CLit2dWidget's part is called directly, and
    // the panel's keys are then named one group at a time, so that the background, text and border
    // properties can come between them.
    CLit2dWidget::GetModifiers(list, all);
    AppendLayoutModifiers(
        list, all,
        {u"Actor.Name", u"Actor.ToolTip", u"Actor.Color", u"Actor.Alpha", u"Widget.Relative"});
    AppendPanelModifiers(
        list, all, {u"Link", u"Link.Resource.Pack", u"Actor.Pulse", u"Anchor.4", u"Actor.Style"});
    AppendContentModifiers(list, all);
    AppendPanelModifiers(list, all,
                         {u"Widget.Arrow.Origin", u"Actor.LinkedToolTipProperty",
                          u"Actor.LinkedToolTipPropertyName"});
    AppendAttachModifiers(list, all);
}

void CLit2dWidgetTextPaperSpace::SetGeode(sglNode* node) {
    // Works on the node passed in, as the panel hasn't taken it over yet. Only the first drawable
    // is looked at. It gets the document's font size unless it is marked m_bPaperSized; without a
    // document or a paper manager its font stays unchanged.
    LitDrawableList drawables;
    CollectNodeDrawables(node, drawables);
    auto* const text = drawables.empty()
                           ? nullptr
                           : dynamic_cast<CLitDraw2dWidgetTextPaperSpace*>(drawables.front().get());
    const CLitPaperOutputManager* const paper =
        m_pVornic ? m_pVornic->GetPaperOutputManager() : nullptr;
    if (text && paper && !text->m_bPaperSized) {
        CLitLogFont font = text->GetFont();
        font.SetPointSize(paper->GetFontSize());
        text->SetFont(font);
    }
    CLitTextPanel::SetGeode(node);
}

QString CLit2dWidgetTextPaperSpace::GetShownText() const {
    // While editing, the placeholders themselves are shown, so that the drawn text agrees with the
    // text being typed.
    return IsEditing() ? GetText() : ExpandPlaceholders(m_pVornic, this, GetText());
}

void CLit2dWidgetTextPaperSpace::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    AppendPanelModifiers(list, all, {u"Actor.Color"});
    // Here the panel's own list is used as a whole, so AppendLayoutModifiers gets no extra keys.
    CLit2dWidgetPanelPaperSpace::GetModifiers(list, all);
    AppendLayoutModifiers(list, all, {});
    AppendContentModifiers(list, all);
    AppendPanelModifiers(list, all, {u"Widget.Arrow.Origin"});
}
