/*
 * Keeps one scenario's place in time and in the tree of scenarios, and offers these values as
 * properties. The setters for times clamp to 0, and all setters end in Change, which stores the
 * value and tells the observers if it differs. The property table calls the same setters, so an
 * edit there takes the same path. AddChild, RemoveChild and the destructor share RemoveChildrenIf,
 * which keeps the children's parent pointers in step with the list. Changes to the list itself
 * tell no observer.
 */
#include "engine/animation/scenario/LitScenario.h"

#include "engine/animation/scenario/LitNameScopes.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/object/LitLong.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>

namespace {

enum ScenarioLabel {
    // The values count up from here to 77219, so an entry put in the middle shifts those after it.
    LABEL_FILENAME = 77210,
    LABEL_ABSOLUTE_FILENAME,
    LABEL_START_TIME,
    LABEL_TIME_STRETCHING,
    LABEL_END_TIME,
    LABEL_APPLY_MODE,
    LABEL_REPLACE,
    LABEL_MERGE,
    LABEL_FORCE_RESOLUTION,
    LABEL_NET_GUID
};

/// In frames: a minute at the usual rate.
constexpr std::int32_t FIRST_STRETCH = 1800;

template <class Property>
LitRef<Property> MakeScenarioProperty(QStringView key, ScenarioLabel label, std::uint16_t order) {
    return MakePropertyPrototype<Property>(
        key, {label, 0, order, LIT_PROP_ANIMATABLE | LIT_PROP_MERGEABLE | LIT_PROP_SAVE});
}

LitPropertyTable<CLitScenario> MakeScenarioTable() {
    using Frame = CLitPropNumerical<CLitLong>;
    LitPropertyTable<CLitScenario> table;
    const auto addText = [&table](QStringView key, ScenarioLabel label, std::uint16_t order,
                                  QString CLitScenario::*text) {
        const auto prototype = MakeScenarioProperty<CLitPropString>(key, label, order);
        // Besides this mark, the setter below drops whatever it is given, so the text can't be
        // changed through the table.
        prototype->SetMarks(LIT_PROP_READ_ONLY);
        table.Add(prototype, text, [](CLitScenario&, const QString&) {});
    };
    const auto mode =
        MakeScenarioProperty<CLitPropEnum>(u"Scenario.ApplyMode", LABEL_APPLY_MODE, 2);
    mode->AddItemById(LIT_APPLY_REPLACE, LABEL_REPLACE);
    mode->AddItemById(LIT_APPLY_MERGE, LABEL_MERGE);

    addText(u"Scenario.RelativeFilename", LABEL_FILENAME, 0, &CLitScenario::m_strRelativeFilename);
    addText(u"Scenario.AbsoluteFilename", LABEL_ABSOLUTE_FILENAME, 1,
            &CLitScenario::m_strAbsoluteFilename);
    // Remembers where the editable rows begin, for the call of Since below.
    const std::size_t editable = table.GetSize();
    table.Add(MakeScenarioProperty<Frame>(u"Scenario.StartTime", LABEL_START_TIME, 2),
              &CLitScenario::m_nStartTime, &CLitScenario::SetStartTime);
    table.Add(
        MakeScenarioProperty<CLitProp<bool>>(u"Scenario.TimeStretching", LABEL_TIME_STRETCHING, 3),
        &CLitScenario::IsStretched, &CLitScenario::SetTimeStretching);
    table
        .Add(MakeScenarioProperty<Frame>(u"Scenario.EndTime", LABEL_END_TIME, 4),
             &CLitScenario::m_nEndTime, &CLitScenario::SetEndTime)
        .When(&CLitScenario::IsStretched);
    table.Add(mode, &CLitScenario::m_eApplyMode, [](CLitScenario& scenario, std::uint32_t value) {
        scenario.SetApplyMode(LitApplyMode(value));
    });
    table.Add(MakeScenarioProperty<CLitProp<bool>>(u"Scenario.ForceResolution",
                                                   LABEL_FORCE_RESOLUTION, 6),
              &CLitScenario::m_bForceResolution, &CLitScenario::SetForceResolution);
    // Depends on the scenario and not on the shared prototype: the root has depth 0 and a
    // grandchild depth 2, so both get read-only rows.
    table.Since(editable).Adjust([](CLitScenario& scenario, CLitProperty& property) {
        if (scenario.GetDepth() != 1) property.SetMarks(LIT_PROP_READ_ONLY);
    });
    addText(u"Scenario.NetGuid", LABEL_NET_GUID, 7, &CLitScenario::m_strNetGuid);
    return table;
}

} // namespace

CLitScenario::CLitScenario() {
    SetName(CLitIO::NewIdString(8));
    SetServerObject(false);
}

CLitScenario::~CLitScenario() {
    // Others may still hold references to the children, whose pointers to this parent would
    // dangle.
    RemoveChildrenIf([](const CLitScenario&) { return true; });
}

std::size_t CLitScenario::GetMemoryUsage() const {
    const qsizetype characters =
        m_strRelativeFilename.size() + m_strAbsoluteFilename.size() + m_strNetGuid.size();
    // Children count with their bare size, without their texts or their own children.
    return CLitModifiable::GetMemoryUsage() + std::size_t(characters) * sizeof(QChar) +
           m_children.size() * sizeof(CLitScenario);
}

void CLitScenario::GetModifiers(CLitModifierList& list, bool /*all*/) {
    static const LitPropertyTable<CLitScenario> s_table = MakeScenarioTable();
    s_table.Append(*this, list, false);
}

template <class Value>
void CLitScenario::Change(Value& member, Value value) {
    // Stored first, so that observers already read the new value.
    if (std::exchange(member, value) != value)
        Send(&CLitIObsScenario::OnScenarioChanged, this, this);
}

void CLitScenario::SetStartTime(std::int32_t frame) {
    // Change compares again after clamping: -5 at a start of 0 becomes 0 and tells nobody.
    if (frame != m_nStartTime) Change(m_nStartTime, std::max(frame, 0));
}

void CLitScenario::SetEndTime(std::int32_t frame) {
    // A negative frame becomes 0, so NO_END can't be set here; SetTimeStretching does that.
    if (frame != m_nEndTime) Change(m_nEndTime, std::max(frame, 0));
}

void CLitScenario::SetTimeStretching(bool on) {
    if (on == IsStretched()) return;
    if (!on) m_nFormerEndTime = m_nEndTime;
    // The former end returns if it still lies after the start. Otherwise a start of 100 gives
    // 1900. The clamp keeps the sum within INT32_MAX for very late starts.
    const std::int32_t end =
        m_nFormerEndTime > m_nStartTime
            ? m_nFormerEndTime
            : std::clamp(m_nStartTime, 0, INT32_MAX - FIRST_STRETCH) + FIRST_STRETCH;
    Change(m_nEndTime, on ? end : NO_END);
}

void CLitScenario::SetApplyMode(LitApplyMode mode) { Change(m_eApplyMode, mode); }

void CLitScenario::SetForceResolution(bool on) { Change(m_bForceResolution, on); }

template <class Predicate>
void CLitScenario::RemoveChildrenIf(Predicate predicate) {
    std::erase_if(m_children, [&](const LitRef<CLitScenario>& child) {
        if (!predicate(*child)) return false;
        // A child that has since been added to another parent points there, and that must stay.
        if (child->m_pParent == this) child->m_pParent = nullptr;
        return true;
    });
}

void CLitScenario::AddChild(const LitRef<CLitScenario>& child) {
    if (!child || child->m_pParent == this) return;
    const CLitScenario& added = *child;
    // The resolution flag isn't compared, so a child that differs in nothing else is replaced too.
    RemoveChildrenIf([&added](const CLitScenario& other) {
        return other.m_nStartTime == added.m_nStartTime && other.m_nEndTime == added.m_nEndTime &&
               other.m_eApplyMode == added.m_eApplyMode &&
               LitHoldsNames(other.m_strNetGuid, added.m_strNetGuid) &&
               other.m_strRelativeFilename == added.m_strRelativeFilename;
    });
    m_children.push_back(child);
    child->m_pParent = this;
}

void CLitScenario::RemoveChild(const CLitScenario* child) {
    RemoveChildrenIf([child](const CLitScenario& other) { return &other == child; });
}
