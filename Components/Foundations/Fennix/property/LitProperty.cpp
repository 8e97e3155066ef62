/*
 * Implements what properties have in common whatever their value: identity, labels, shared traits
 * and the decision whether they are saved. Names and labels live in the id server under the
 * property's id. Traits are changed by copying them, altering the copy and handing it to
 * SetTraits, since the pooled ones are shared with other properties. Saving depends on the
 * property's flags and on two process-wide switches that SaveSwitch objects set for their
 * lifetime.
 */
#include "Fennix/property/LitProperty.h"

#include "Fennix/property/LitPropIDServer.h"

#include "platform/Registry.h"
#include "platform/Texts.h"

#include <unordered_set>

namespace {

// Indexed by SaveSwitch::Kind; both start out false.
bool s_saveSwitches[2];
/// Ids whose label was given, not taken from the texts.
std::unordered_set<std::int32_t> s_labelledIds;

} // namespace

CLitProperty::CLitProperty(QStringView name) : m_nID(CLitPropIDServer::Instance().GetID(name)) {}

CLitProperty::~CLitProperty() = default;

const QString& CLitProperty::GetName() const {
    return CLitPropIDServer::Instance().GetString(m_nID);
}

// Id 0 is replaced by the id of "Unknown", which is looked up once; GetID still returns 0.
std::int32_t CLitProperty::GetNameID() const {
    static const std::int32_t s_nUnknown = CLitPropIDServer::Instance().GetID(u"Unknown");
    return m_nID == 0 ? s_nUnknown : m_nID;
}

const platform::XmlName& CLitProperty::GetXmlName() const {
    return CLitPropIDServer::GetXmlName(m_nID);
}

// Limits and units stay this property's own, because they belong to its number. The text kind
// isn't copied either.
CLitProperty& CLitProperty::CopyBase(const CLitProperty& other) {
    m_nID = other.m_nID;
    m_nFlags = other.m_nFlags;
    m_nMarks = other.m_nMarks;
    // Equal indices mean equal traits, so there is nothing to merge.
    if (m_nTraits != other.m_nTraits) {
        const LitPropTraits& theirs = other.GetTraits();
        LitPropTraits traits = GetTraits();
        traits.m_nLabelId = theirs.m_nLabelId;
        traits.m_nGroup = theirs.m_nGroup;
        traits.m_nOrder = theirs.m_nOrder;
        SetTraits(traits);
    }
    return *this;
}

// Different trait indices may still carry the same label, so the labels are compared before the
// answer is no.
bool CLitProperty::IsSameBase(const CLitProperty& other) const {
    return m_nID == other.m_nID && m_nFlags == other.m_nFlags && m_nMarks == other.m_nMarks &&
           (m_nTraits == other.m_nTraits || GetLabelId() == other.GetLabelId());
}

bool CLitProperty::HasUnitOf(const CLitProperty& other) const {
    const LitPropTraits &own = GetTraits(), &theirs = other.GetTraits();
    return own.m_nUnitType == theirs.m_nUnitType && own.m_plainUnit == theirs.m_plainUnit;
}

// Goes back to the plain number of new traits and keeps the limits.
void CLitProperty::DropUnit() {
    LitPropTraits traits = GetTraits();
    traits.m_nUnitType = LitPropTraits().m_nUnitType;
    traits.m_plainUnit = LitPlainUnit::None;
    SetTraits(traits);
}

bool CLitProperty::IsEqual(const CLitProperty* other) const { return other && IsSameBase(*other); }

bool CLitProperty::IsEqual(const CLitProperty* other, double) const { return IsEqual(other); }

void CLitProperty::SetLabelId(std::int32_t id) {
    LitPropTraits traits = GetTraits();
    traits.m_nLabelId = id;
    SetTraits(traits);
}

// The id is recorded so that GetLabel prefers this text even for properties with a label number of
// their own.
void CLitProperty::SetLabel(const QString& text) {
    CLitPropIDServer::Instance().SetLabel(m_nID, text);
    s_labelledIds.insert(m_nID);
}

// What an object calls the property comes before what another one does: it may say what the value
// means there. Without a text of its own, a property is called as the first that had one.
QString CLitProperty::GetLabel() const {
    CLitPropIDServer& server = CLitPropIDServer::Instance();
    const std::int32_t labelId = GetLabelId();
    const bool hasText = labelId != -1 && labelId != 0;
    const QString& known = server.GetLabel(m_nID);
    // A label merely remembered from the texts serves only properties without a text number; one
    // given by SetLabel serves all of this id.
    if (!known.isEmpty() && (!hasText || s_labelledIds.contains(m_nID))) return known;
    if (labelId == -1) return QStringLiteral("UNLABELED: ") + GetName();
    if (labelId == 0) return GetName();
    const QString label = platform::text(labelId);
    // Only the first text is remembered, and the id isn't recorded as labelled. A second property
    // of this id with another text number therefore still shows its own text.
    if (known.isEmpty()) server.SetLabel(m_nID, label);
    return label;
}

QString CLitProperty::GetLabelAndName() const {
    return GetLabel() + QStringLiteral(" (") + GetName() + QLatin1Char(')');
}

// Switching saving on again doesn't bring animation back.
void CLitProperty::SetSave(bool on) {
    SetFlag(LIT_PROP_SAVE, on);
    if (!on) SetAnimatable(false);
}

// The property's own flag is enough; the switches can only add properties, never hold one back.
bool CLitProperty::ShouldSave() const {
    return m_nFlags & LIT_PROP_SAVE || s_saveSwitches[SaveSwitch::ALL] ||
           (s_saveSwitches[SaveSwitch::WITH_NEUTRAL] && m_nFlags & LIT_PROP_SAVE_WITH_NEUTRAL);
}

void CLitProperty::SetOrder(std::uint16_t order) {
    LitPropTraits traits = GetTraits();
    traits.m_nOrder = order;
    SetTraits(traits);
}

void CLitProperty::SetGroup(std::int32_t group) {
    LitPropTraits traits = GetTraits();
    traits.m_nGroup = group;
    SetTraits(traits);
}

CLitInterpolator* CLitProperty::CreateInterpolator(int) const { return nullptr; }

bool CLitProperty::DeleteRegistryValue(const platform::RegistryKey& key) const {
    return key.removeValue(GetName());
}

// A property that is already saved keeps its disabled mark; otherwise the mark goes and saving is
// switched on.
void CLitProperty::MarkRead() {
    if (ShouldSave()) return;
    SetMarks(std::uint8_t(GetMarks() & ~LIT_PROP_DISABLED));
    SetSave(true);
}

// The previous state is read before the switch is set. Nested switches of one kind must end in
// reverse order, or an outer state is restored too early.
CLitProperty::SaveSwitch::SaveSwitch(Kind kind, bool on)
    : m_switch(s_saveSwitches[kind]), m_bPrevious(m_switch) {
    m_switch = on;
}

CLitProperty::SaveSwitch::~SaveSwitch() { m_switch = m_bPrevious; }
