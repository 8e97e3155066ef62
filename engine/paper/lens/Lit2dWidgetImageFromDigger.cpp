/*
 * Keeps the lens's state with a captured picture, so that it is copied, stored and read along with
 * the widget. The sheet's and the screen's widget each add LitCapturedLens to their picture class
 * and share the helpers here. One property table serves both: it reaches the state through
 * GetCapturedLens, whatever the widget's class. The overrides let the picture class do its part
 * and then add the lens's.
 */
#include "engine/paper/lens/Lit2dWidgetImageFromDigger.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>

namespace {

const LitWidgetRegistrar<CLit2dWidgetImagePaperSpaceFromDigger, CLitDraw2dWidgetImagePaperSpace>
    s_paperLensPictures{"CLit2dWidgetImagePaperSpaceFromDigger"};
const LitWidgetRegistrar<CLit2dWidgetImageFromDigger, CLitDraw2dWidgetImage> s_screenLensPictures{
    "CLit2dWidgetImageFromDigger"};

// A cross cast, as the panel class and LitCapturedLens are unrelated bases of the widget. Being a
// cast to a reference, it throws std::bad_cast for a panel without a captured lens, so the table
// below may only be used with classes that have one.
LitDiggerState* GetCapturedLens(CLit2dWidgetPanel& panel) {
    return &dynamic_cast<LitCapturedLens&>(panel).m_lens;
}

// A source without a captured lens leaves the target's state as it was.
void CopyCapturedLens(const CLitModifiable& source, LitCapturedLens& target) {
    if (const auto* const other = dynamic_cast<const LitCapturedLens*>(&source)) target = *other;
}

// Gives the properties made here the same two flags in `m_nOff`, so that they all behave alike.
template <class Property>
LitRef<Property> MakeLensPrototype(QStringView key) {
    return MakePropertyPrototype<Property>(key, {.m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_VISIBLE});
}

LitPropertyTable<CLit2dWidgetPanel> MakeCapturedLensTable() {
    using State = LitDiggerState;
    const auto real = MakeLensPrototype<CLitPropNumerical<float>>;
    const auto precise = MakeLensPrototype<CLitPropNumerical<double>>;
    const auto vector = MakeLensPrototype<CLitPropVect>;
    const auto flag = MakeLensPrototype<CLitProp<bool>>;
    LitPropertyTable<CLit2dWidgetPanel> table;
    // For values that need no check: they are read and written directly through the pointer to the
    // member.
    const auto add = [&table](const auto& prototype, auto field) {
        table.AddField(prototype, GetCapturedLens, field);
    };
    add(real(u"Panel2d.Digger.Radius"), &State::m_fRadius);
    add(vector(u"Panel2d.Digger.Pos"), &State::m_position);
    table.Add(
        real(u"Panel2d.Digger.RingThickness"),
        [](CLit2dWidgetPanel& panel) { return float(GetCapturedLens(panel)->m_nRingWidth); },
        [](CLit2dWidgetPanel& panel, float width) {
            // The property is a float but the state holds whole numbers: 2.7 is stored as 2.
            // Negative widths, NaN and values from INT16_MAX up are ignored, and the former width
            // stays.
            if (width >= 0 && width < INT16_MAX) GetCapturedLens(panel)->m_nRingWidth = int(width);
        });
    add(real(u"Panel2d.Digger.FactorDepth"), &State::m_fDepth);
    add(vector(u"Panel2d.Digger.PosCOI"), &State::m_interest);
    add(flag(u"Panel2d.Digger.OnCOI"), &State::m_bInterestOn);
    add(MakeLensPrototype<CLitPropString>(u"Panel2d.Digger.ListActor"), &State::m_lockedActors);
    add(MakeLensPrototype<CLitPropFrame>(u"Panel2d.Digger.CameraFrame"), &State::m_cameraFrame);
    add(precise(u"Panel2d.Digger.Far"), &State::m_dFar);
    add(precise(u"Panel2d.Digger.Near"), &State::m_dNear);
    add(real(u"Panel2d.Digger.DeltaAngle"), &State::m_fSliderSpan);
    add(real(u"Panel2d.Digger.Delta"), &State::m_fSliderStart);
    add(flag(u"Panel2d.Digger.Light"), &State::m_bLightOn);
    add(vector(u"Panel2d.Digger.LightPos"), &State::m_lightPosition);
    table.Add(
        MakeLensPrototype<CLitPropEnum>(u"Panel2d.Digger.CurrentRenderer"),
        [](CLit2dWidgetPanel& panel) { return GetCapturedLens(panel)->m_nRenderer; },
        [](CLit2dWidgetPanel& panel, std::uint32_t index) {
            // An index past the last renderer is ignored, so a stored value can't select one that
            // doesn't exist.
            if (index < CLitDigger::RENDERER_COUNT) GetCapturedLens(panel)->m_nRenderer = index;
        });
    return table;
}

// The table is built at the first call and then shared by all widgets, which works because its
// accessors get the panel each time. Unless `all` is set, a panel whose update is not enabled adds
// nothing.
void AppendCapturedLensModifiers(CLit2dWidgetPanel& panel, CLitModifierList& list, bool all) {
    static const auto s_properties = MakeCapturedLensTable();
    if (all || panel.IsUpdateEnabled()) s_properties.Append(panel, list, all);
}

} // namespace

void CLit2dWidgetImagePaperSpaceFromDigger::CopyFrom(const CLitModifiable& source) {
    CLit2dWidgetImagePaperSpace::CopyFrom(source);
    CopyCapturedLens(source, *this);
}

// The order matters: TakePathOutOfAnimation gets the list after the picture class has filled it
// and before the lens's properties join it.
void CLit2dWidgetImagePaperSpaceFromDigger::GetModifiers(CLitModifierList& list, bool all) {
    CLit2dWidgetImagePaperSpace::GetModifiers(list, all);
    TakePathOutOfAnimation(list);
    AppendCapturedLensModifiers(*this, list, all);
}

// The picture class is asked only if the inspector's version returns false, so that no value is
// moved twice.
bool CLit2dWidgetImagePaperSpaceFromDigger::MoveStoredValue(CLitProperty& value,
                                                            const sglMatrixf& place) const {
    return CLitInspector::MoveStoredValue(value, place) ||
           CLit2dWidgetImagePaperSpace::MoveStoredValue(value, place);
}

// Compares the widget's address, so a copy of the picture stays visible while the lens is open
// over the first one. Without a viewport or an open lens the answer is false.
bool CLit2dWidgetImagePaperSpaceFromDigger::IsReplaced() const {
    const CLitViewport* const viewport = GetViewport();
    const auto* const lens =
        viewport ? dynamic_cast<const CLitDigger*>(viewport->GetDiggerAsInspector()) : nullptr;
    return lens && lens->GetSourceWidget() == this;
}

void CLit2dWidgetImageFromDigger::CopyFrom(const CLitModifiable& source) {
    CLit2dWidgetImage::CopyFrom(source);
    CopyCapturedLens(source, *this);
}

// Unlike the picture on the sheet, this one leaves the path as the picture class added it.
void CLit2dWidgetImageFromDigger::GetModifiers(CLitModifierList& list, bool all) {
    CLit2dWidgetImage::GetModifiers(list, all);
    AppendCapturedLensModifiers(*this, list, all);
}

bool CLit2dWidgetImageFromDigger::MoveStoredValue(CLitProperty& value,
                                                  const sglMatrixf& place) const {
    return CLitInspector::MoveStoredValue(value, place) ||
           CLit2dWidgetImage::MoveStoredValue(value, place);
}
