#include "engine/measurements/base/LitQuotation.h"

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/text/LitKeptMeasure.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/nodes/sglGeode.h"

#include <QRegularExpression>

#include <limits>
#include <unordered_set>

namespace {

/// Only a string that is wholly a number gets the unit's name, which tells from then on that it has
/// been typed in that unit. The digits stay: a tolerance may be finer than what the value shows.
QString FormatTolerance(const QString& string, const CLitUnit& unit) {
    bool isNumber = false;
    QString text = string.trimmed().replace(u',', u'.');
    const double number = text.toDouble(&isNumber);
    if (!isNumber || number == 0 || !std::isfinite(number)) return string;
    text.replace(u'.', QLatin1Char(unit.m_cSeparator));
    const bool isLong = unit.m_nShowName == CLitUnit::LIT_UNIT_LONG_NAME;
    return text + u' ' + (isLong ? unit.GetFullName() : unit.GetAbbreviation());
}

bool IsTolerance(const CLitDrawText& label, LitSymbolPlace place) {
    const std::int32_t sign = label.GetSymbol(place);
    return place != LIT_SYMBOL_PRE && sign >= LIT_SYMBOL_PLUS_MINUS && sign <= LIT_SYMBOL_MINUS;
}

/// Where values don't show that unit, the string does without its name, too.
QString HideUnit(const QString& string, const CLitUnit& unit) {
    if (unit.m_nShowName == CLitUnit::LIT_UNIT_NO_NAME)
        for (const QString& name : {unit.GetAbbreviation(), unit.GetFullName()})
            if (string.endsWith(u' ' + name)) return string.chopped(name.size() + 1);
    return string;
}

/// Matches the text whatever room its font has given the signs.
QString MakeBlankPattern(const QString& text) {
    QStringList words = text.split(u' ', Qt::SkipEmptyParts);
    for (QString& word : words)
        word = QRegularExpression::escape(word);
    return QStringLiteral(" *%1 *").arg(words.join(QStringLiteral(" +")));
}

CLitFrame MakeOrthonormal(CLitFrame frame, LitAnchored what) {
    const sglVec3f origin = frame.GetOrigin(), x = frame.GetXAxis(), y = frame.GetYAxis();
    switch (what) {
    case LitAnchored::LINE:
        frame.OrthonormalizeKeepX();
        break;
    case LitAnchored::AXIS:
        frame.Orthonormalize();
        break;
    case LitAnchored::PLANE:
        // Stretched, a normal no longer stands upright on its plane.
        frame.SetFromXAndZAxes(origin, x,
                               x.cross(y).dot(frame.GetZAxis()) < 0 ? y.cross(x) : x.cross(y));
        break;
    case LitAnchored::ARC:
        frame.SetFromXAndYAxes(origin, x, y);
        break;
    }
    return frame;
}

std::int32_t GetSideId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Quotation.Side");
    return s_nId;
}

/// The field that holds the shape of the kind's arrowheads.
auto GetArrowField(const CLitQuotation& measurement) {
    return measurement.GetDrawableAs<CLitDrawQuotation>() ? &CLitDrawLineStyle::m_nLeaderShape
                                                          : &CLitDrawLineStyle::m_nEndShape;
}

/// Whether two values read the same but for the last digit, and for lengths up to `rounding`.
bool IsNearValue(const QString& value, const QString& other, const CLitUnit& unit,
                 double rounding) {
    const auto split = [&unit](QString text) {
        return text.replace(QLatin1Char(unit.m_cSeparator), u'.').simplified().split(u' ');
    };
    return std::ranges::equal(
        split(value), split(other), [rounding](const QString& a, const QString& b) {
            bool isNumber = false, isOther = false;
            const double gap = std::abs(a.toDouble(&isNumber) - b.toDouble(&isOther));
            const double digit = std::pow(10, -double(a.section(u'.', 1).size()));
            return a == b || (isNumber && isOther && gap < 1.5 * digit + rounding);
        });
}

sglVec3d Carry(const sglVec3d& point, const CLitFrame& frame) {
    return TransformVec4(point, 1.0, sglMatrixd(frame.GetMatrix())).xyz();
}

/// From the coordinates of the group.
sglVec3d CarryIntoWorld(sglVec3d point, const CLitKAssyGroup* group) {
    for (; group; group = group->GetFrameParent())
        point = Carry(point, group->GetLocalFrame());
    return point;
}

} // namespace

sglVec3d FindWorldPoint(const CLitAnchor& anchor) {
    const sglVec3d point(anchor.GetOrigin());
    // A deleted part has no groups above it any more, but keeps its place in the world.
    const auto* const group =
        IsFree(anchor) ? nullptr : dynamic_cast<const CLitKAssyGroup*>(anchor.GetOwner());
    if (group) return CarryIntoWorld(point, group);
    const CLitFrame* const place = anchor.FindOwnerFrame();
    return place ? Carry(point, *place) : point;
}

sglVec3d FindWorldPoint(const CLitKAssyGroup& group) { return CarryIntoWorld({}, &group); }

void GiveDrawable(CLitActor& actor, CLitDrawComponent& drawable) {
    actor.SetGeode(MakeAnnotationGeode(&drawable).get());
}

QString ComposeMeasureLabel(CLitDrawText& label, const QString& value, const CLitUnit& unit) {
    const bool parted = !value.isEmpty() && !label.GetSymbolString(LIT_SYMBOL_PRE).isEmpty();
    label.SetValueString(parted ? u' ' + value : value);
    QString text;
    for (const LitSymbolPlace place : {LIT_SYMBOL_PRE, LIT_SYMBOL_MIDDLE, LIT_SYMBOL_POST}) {
        if (label.GetSymbol(place) != LIT_SYMBOL_NONE) text += label.GetColumnSpacer();
        const QString& string = label.GetSymbolString(place);
        const QString shown = IsTolerance(label, place) ? HideUnit(string, unit) : string;
        label.SetShownString(place, shown);
        text += shown;
        if (place == LIT_SYMBOL_PRE) text += label.GetValueString();
    }
    return text;
}

CLitQuotation::CLitQuotation(CLitVornic* core) : CLitText(core) { m_bLinkToAnchorPart = false; }

void CLitQuotation::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitQuotation*>(&source)) {
        m_strValue = other->m_strValue;
        m_radii = other->m_radii;
        m_dShape = other->m_dShape;
    }
    CLitText::CopyFrom(source);
}

// The label

void CLitQuotation::SetValueText(const QString& text) {
    m_strValue = text;
    UpdateText();
    if (CLitDrawText* const label = GetDrawText()) label->SetText(text);
}

void CLitQuotation::SetSymbol(LitSymbolPlace place, std::int32_t code) {
    CLitDrawText* const label = GetDrawText();
    if (!label) return;
    label->SetSymbol(place, code);
    // A number that is there already may become a tolerance.
    const QString former = label->GetSymbolString(place);
    const QString string = MakeSymbolString(place, former);
    if (string != former && m_pVornic && LitIsEditing(*m_pVornic))
        ChangeValue<CLitPropString>(LitQuotationRows::GetStringKey(place), string);
    else
        SetSymbolString(place, string);
}

void CLitQuotation::SetSymbolString(LitSymbolPlace place, const QString& string) {
    if (CLitDrawText* const label = GetDrawText())
        label->SetSymbolString(place, MakeSymbolString(place, string));
    UpdateText();
}

QString CLitQuotation::MakeSymbolString(LitSymbolPlace place, const QString& string) const {
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    return units && IsTolerance(*GetDrawText(), place)
               ? FormatTolerance(string, units->GetUnit(GetValueUnit()))
               : string;
}

void CLitQuotation::SetDisplayValue(bool on) {
    if (CLitDrawText* const label = GetDrawText()) label->m_bDisplayValue = on;
    UpdateText();
}

// The room that a symbol needs depends on the font.
void CLitQuotation::SetFont(const CLitLogFont& font) {
    CLitText::SetFont(font);
    UpdateText();
}

void CLitQuotation::UpdateText() {
    if (const CLitDrawText* const label = GetDrawText())
        CLitText::SetString(ComposeLabel(label->m_bDisplayValue ? m_strValue : QString()));
}

QString CLitQuotation::ComposeLabel(const QString& value) const {
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    return ComposeMeasureLabel(*GetDrawText(), value,
                               units ? units->GetUnit(GetValueUnit()) : CLitUnit());
}

// Tolerances may show their units, or not any more.
void CLitQuotation::RefreshMarked() {
    CLitText::RefreshMarked();
    UpdateText();
}

std::int32_t CLitQuotation::GetLeaderExtremity() const {
    const CLitDrawLineStyle* const style = GetAttachLine();
    return style ? style->*GetArrowField(*this) : LIT_END_NONE;
}

void CLitQuotation::SetLeaderExtremity(std::int32_t shape) {
    if (CLitDrawLineStyle* const style = GetAttachLine()) style->*GetArrowField(*this) = shape;
}

// The value

/// While a document is read, the anchors come one after the other. Nothing can be measured before
/// the one comes whose part has gone. In the scene, an anchor without a part was pulled off it.
static bool LacksReadAnchor(const CLitQuotation& measurement) {
    const CLitVornic* const core = measurement.GetVornic();
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (scene && scene->IsRegistered(&measurement)) return false;
    return std::ranges::any_of(measurement.GetAnchorMap(), [&](const auto& entry) {
        const auto* const rest = dynamic_cast<const CLitPropAnchor*>(
            measurement.GetNeutralProperty(CLitPropAnchor::GetIDOf(entry.first)));
        return rest && !entry.second->GetOwnerHandle() && LacksOwner(rest->GetValue());
    });
}

void CLitQuotation::UpdateFromAnchors() {
    CLitDrawText* const label = GetDrawText();
    if (!label || LacksReadAnchor(*this)) return;
    if (AwaitsAnchorOwner(*this)) {
        if (!AwaitsLoadedOwner(*this)) KeepStoredMeasure();
        return;
    }
    FollowAnchors();
    label->setDirty(SGL_DIRTY_BOUND);
    UpdateValue();
    m_bWasMeasured = true;
}

// Older documents don't tell the side: their labels count from the one that rounding has chosen for
// the parts at rest.
void CLitQuotation::OnSceneEntered() {
    CLitText::OnSceneEntered();
    if (GetNeutralSet() && !HasNeutralProperty(GetSideId()) && !AwaitsAnchorOwner(*this))
        AddNeutralProperty(GetSideId());
}

void CLitQuotation::OnLabelMoved() {
    if (!AwaitsAnchorOwner(*this) && !LacksReadAnchor(*this)) UpdateValue();
}

void CLitQuotation::UpdateValue() {
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    const std::optional<QString> value = units ? FormatValue(*units) : std::nullopt;
    if (value && *value != m_strValue) SetValueText(*value);
}

void CLitQuotation::KeepStoredMeasure() {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location"),
                              s_nText = CLitPropIDServer::Instance().GetID(u"Text.String");
    const auto* const place = dynamic_cast<const CLitPropLocation*>(GetNeutralProperty(s_nPlace));
    const auto* const text = dynamic_cast<const CLitPropString*>(GetNeutralProperty(s_nText));
    if (!LacksPlace(*this))
        FollowAnchors();
    else if (place)
        PlaceAt(place->GetValue().GetFrame());
    // What was typed around the value may have changed since. Where nothing is measured, all of the
    // text was typed.
    const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr;
    const std::optional<QString> measured = units ? FormatValue(*units) : std::nullopt;
    if (!text || !measured) return;
    if (m_strValue.isEmpty()) SetValueText(FindStoredValue(text->GetValue()));
    // A value that was what the known places give stays so: in another unit, for another size that
    // is typed, and when an anchor that was pulled off comes back. The text is that of the parts at
    // rest.
    if (!MeasuresAtRest(*this)) return;
    const CLitUnit unit = units->GetUnit(GetValueUnit());
    const bool isBack = std::exchange(m_bWasMeasured, false);
    if (m_knownMeasure && (isBack || *m_knownMeasure != *measured)) SetValueText(*measured);
    // Far from the origin, the place that is known of a missing part is a rounded one.
    constexpr double ROUNDING = 4 * std::numeric_limits<float>::epsilon();
    const double rounding = unit.m_nType == CLitUnit::LIT_UNIT_LENGTH
                                ? unit.ConvertValue(ROUNDING * FindPointNearAnchors().length())
                                : 0;
    m_knownMeasure = IsNearValue(m_strValue, *measured, unit, rounding) ? measured : std::nullopt;
}

QString CLitQuotation::FindStoredValue(const QString& text) const {
    constexpr QChar VALUE(0xfffc);
    const auto findValue = [&](const QString& around) {
        const QRegularExpression pattern(QStringLiteral("^%1(\\S.*?)%2$")
                                             .arg(MakeBlankPattern(around.section(VALUE, 0, 0)),
                                                  MakeBlankPattern(around.section(VALUE, 1))),
                                         QRegularExpression::DotMatchesEverythingOption);
        return pattern.match(text).captured(1);
    };
    // Older documents have tolerances with their units there, shown or not.
    const QString value = findValue(ComposeMeasureLabel(*GetDrawText(), VALUE, {}));
    return value.isEmpty() ? findValue(ComposeLabel(VALUE)) : value;
}

void CLitQuotation::OnGeometryChanged() {
    UpdateFromAnchors();
    InvalidateBound();
    InvalidateBoundsAbove();
}

void CLitQuotation::SetEdgeSize(float& field, float size) {
    if (!std::isfinite(size)) return;
    const bool isOther = std::exchange(field, size) != size;
    OnGeometryChanged();
    if (!isOther || !m_pVornic || !LitIsEditing(*m_pVornic) || m_pVornic->IsChangingView()) return;
    const LitEditsSettings everywhere;
    ChangeValue<CLitProp<bool>>(u"Quotation.Corners", false);
}

std::optional<QString> CLitQuotation::FormatValue(const CLitUnitManager& units) const {
    const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    return drawable ? std::optional(drawable->FormatValue(units)) : std::nullopt;
}

CLitUnit::Type CLitQuotation::GetValueUnit() const {
    const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    return drawable && drawable->IsAngle() ? CLitUnit::LIT_UNIT_ANGLE : CLitUnit::LIT_UNIT_LENGTH;
}

// Dimension lines lie along what they measure; a value alone stands beside its point.
CLitFrame CLitQuotation::GetUnmovedAxes(const sglMatrixf& place) const {
    if (!GetDrawableAs<CLitDrawQuotation>()) return {};
    CLitFrame moved, frame = GetWorldFrame();
    moved.SetMatrix(place);
    frame.ApplyMatrix(moved.GetInverseMatrix());
    if (!GetPropertyById(GetSideId())) return MakeOrthonormal(frame, GetAnchorKind());
    frame = frame.CopyWithoutScale();
    sglVec3f x = frame.GetXAxis();
    // Without a side that is kept, the other axes jump where it is nearly upright.
    constexpr float ROUNDING = 1e-5f;
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(x[axis]) < ROUNDING) x[axis] = 0;
    frame.SetFromOriginAndXAxis({}, x);
    return KeepSide(frame);
}

std::optional<sglVec3f> CLitQuotation::FindSide() const {
    const auto* const side = dynamic_cast<const CLitPropVect*>(GetNeutralProperty(GetSideId()));
    const bool isLevel = side && std::hypot(side->GetValue().x, side->GetValue().y) > 0.5f;
    return isLevel ? std::optional(side->GetValue()) : std::nullopt;
}

CLitFrame CLitQuotation::KeepSide(const CLitFrame& frame) const {
    constexpr float UPRIGHT = 1e-3f;
    const sglVec3f x = frame.GetXAxis();
    const std::optional<sglVec3f> side = FindSide();
    if (!side || std::hypot(x.x, x.y) > UPRIGHT) return frame;
    CLitFrame kept;
    kept.SetFromXAndYAxes(frame.GetOrigin(), x, *side);
    return kept;
}

std::optional<CLitFrame> CLitQuotation::FindAnchorFrame(std::int32_t id, LitAnchored what) const {
    const CLitAnchor* const anchor = FindAnchor(id);
    // An anchor on the measurement itself would push it further at each update.
    if (!anchor || anchor->GetOwner() == this) return {};
    return MakeOrthonormal(anchor->GetWorldFrame(), what);
}

std::optional<CLitFrame> CLitQuotation::FindAnchorFrameFrom(const sglVec3f& near, std::int32_t id,
                                                            LitAnchored what) const {
    std::optional<CLitFrame> frame = FindAnchorFrame(id, what);
    if (frame) frame->SetOrigin(sglVec3f(FindWorldPoint(*FindAnchor(id)) - sglVec3d(near)));
    return frame;
}

sglVec3f CLitQuotation::FindPointNearAnchors() const {
    const CLitAnchor* const first = FindAnchor(0);
    return first ? first->GetWorldFrame().GetOrigin() : sglVec3f();
}

void CLitQuotation::FollowMeasuredEdge() {
    const LitAnchored what = GetAnchorKind();
    const std::optional<CLitFrame> frame = FindAnchorFrame(0, what);
    if (!frame) return;
    PlaceAt(*frame);
    auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    if (!drawable) return;
    const CLitFrame stretched = FindAnchor(0)->GetWorldFrame();
    const sglVec3f origin = GetPositionOrigin();
    drawable->m_scale = what == LitAnchored::ARC ? GetScaleOfCircle(stretched)
                                                 : std::optional(stretched.GetXAxis().length());
    // The label keeps its distance from what moves with the scale.
    drawable->SetTextPosition(drawable->GetTextPosition() + GetPositionOrigin() - origin);
}

float CLitQuotation::GetLengthScale() const {
    const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    const float scale = drawable ? drawable->m_scale.value_or(1) : 1;
    return scale > 0 ? scale : 1;
}

void CLitQuotation::SetCenterValue() {
    if (!GetDrawText()) return;
    if (GetCalloutAlignment() != LIT_ALIGN_FREE_3D)
        ChangeValue<CLitPropEnum>(u"Text.CalloutAlignment", LIT_ALIGN_FREE_3D);
    const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    const std::optional<sglVec3f> middle = drawable ? drawable->FindMiddleForLabel() : std::nullopt;
    if (middle) ChangeValue<CLitPropVect>(u"Text.Position", *middle);
}

bool CLitQuotation::IsNearRay(const CLitViewport* viewport, const CLitAxis& ray) const {
    auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    if (!drawable) return CLitText::IsNearRay(viewport, ray);
    const std::optional<LitWindowLabel> label = drawable->LayOutInWindow(viewport);
    if (!label || viewport->IsInspectorActive() || drawable->m_nAttachKind > LIT_ATTACH_LINE)
        return true;
    // Room for the label, for arrowheads and for the pointer, which perspective makes larger at the
    // far end.
    constexpr float POINTER_REACH = 40;
    const CLitBBox box = drawable->GetExtent(label->m_frame.GetOrigin());
    const float room = label->m_fWidth + 2 * label->m_fHeight + box.GetDiagonal() / 20 +
                       POINTER_REACH * label->m_fScale * float(viewport->GetPixelRatio());
    const sglVec3f margin{room, room, room};
    return CLitBBox(box.min - margin, box.max + margin)
        .IntersectsLine(ray.GetOrigin(), ray.GetDirection());
}

// Properties

void CLitQuotation::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    CLitModifierList own;
    CLitText::GetModifiers(own, all);
    if (const auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
        !all && drawable && !drawable->HasOwnStroke())
        RemoveModifiers(
            own, {u"Text.Attach.Line.Width", u"Text.Attach.Line.Type", u"Text.Attach.Line.Color"});
    if (all || GetDrawText()) GetMeasureProperties().Append(*this, own, all);

    static const std::int32_t s_nString = CLitPropIDServer::Instance().GetID(u"Text.String");
    // A text lists some of the dimension line's properties as those of its leader.
    std::unordered_set<std::int32_t> listed;
    for (LitRef<CLitIModifier>& modifier : own) {
        if (!modifier || !listed.insert(modifier->GetPropertyID()).second) continue;
        if (modifier->GetPropertyID() == s_nString) modifier->GetProperty()->SetVisible(false);
        list.push_back(std::move(modifier));
    }
}

LitRef<CLitIModifier> CLitQuotation::FindModifier(std::int32_t id, bool all) {
    LitRef<CLitIModifier> modifier = all ? GetMeasureProperties().Find(*this, id, true) : nullptr;
    if (!modifier) modifier = CLitText::FindModifier(id, all);
    // Asked for the end of a leader, a text answers with MakeExtremityEndModifier.
    return modifier && modifier->GetPropertyID() == id ? modifier : nullptr;
}

LitRef<CLitIModifier> CLitQuotation::MakeExtremityEndModifier() {
    return LitQuotationRows::MakeArrowModifier(*this, u"ActorCurve.Extremity.Leader", true);
}

void CLitQuotation::GetFramedComponents(std::vector<FramedComponent>& list) {
    auto* const drawable = GetDrawableAs<CLitDrawQuotation>();
    if (!drawable) return CLitText::GetFramedComponents(list);
    drawable->AppendComponents(list, GetViewport());
    if (!drawable->GetLeaderTarget()) return CLitActorComposite::GetFramedComponents(list);

    const std::size_t first = list.size();
    CLitText::GetFramedComponents(list);
    for (FramedComponent& component : std::span(list).subspan(first)) {
        if (component.m_nNumber == LABEL) component.m_nNumber = LIT_COMPONENT_LEADER_LABEL;
        if (component.m_nNumber == END_DOT) component.m_nNumber = LIT_COMPONENT_POINT;
    }
}
