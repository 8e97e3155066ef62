#pragma once

#include "engine/animation/scenario/LitIObsScenario.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/object/LitDispatcher.h"

/// How the tracks of a scenario combine with those of the scenarios before it.
enum LitApplyMode : std::uint32_t { LIT_APPLY_REPLACE, LIT_APPLY_MERGE };

/// An animation in a file of its own, as the file above it places it in time and in the assembly.
/// Its name is the identifier by which that file knows it.
class CLitScenario : public CLitModifiable, public CLitDispatcher<CLitIObsScenario> {
public:
    /// The end time of a scenario that isn't stretched.
    static constexpr std::int32_t NO_END = -1;

    CLitScenario();
    ~CLitScenario() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitScenario); }
    std::size_t GetMemoryUsage() const override;
    /// Only the children of the document's own scenario can be edited.
    void GetModifiers(CLitModifierList& list, bool all) override;
    /// Scenarios stand in scenario files, not in documents.
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}

    /// These tell the observers of a change. Times are frames of the parent, 0 at least.
    /// @{
    void SetStartTime(std::int32_t frame);
    void SetEndTime(std::int32_t frame);
    void SetTimeStretching(bool on);
    void SetApplyMode(LitApplyMode mode);
    void SetForceResolution(bool on);
    /// @}
    bool IsStretched() const { return m_nEndTime != NO_END; }

    CLitScenario* GetParent() const { return m_pParent; }
    /// The number of ancestors.
    int GetDepth() const { return m_pParent ? m_pParent->GetDepth() + 1 : 0; }
    const std::vector<LitRef<CLitScenario>>& GetChildren() const { return m_children; }
    /// Takes the place of children that play the same file in the same way on the same nodes.
    void AddChild(const LitRef<CLitScenario>& child);
    void RemoveChild(const CLitScenario* child);

    /// Relative path in the parent's file.
    QString m_strRelativeFilename;
    QString m_strAbsoluteFilename;
    /// Identifier of the node that it applies to; empty for all that the parent applies to.
    QString m_strNetGuid;
    /// Where its frame 0 and its last frame come to lie.
    std::int32_t m_nStartTime = 0;
    std::int32_t m_nEndTime = NO_END;
    LitApplyMode m_eApplyMode = LIT_APPLY_REPLACE;
    /// Identifiers that match nothing are tried without their leading names.
    bool m_bForceResolution = false;
    bool m_bFoundInDataPath = false;

private:
    template <class Value>
    void Change(Value& member, Value value);
    template <class Predicate>
    void RemoveChildrenIf(Predicate predicate);

    std::vector<LitRef<CLitScenario>> m_children;
    CLitScenario* m_pParent = nullptr; // not owned
    /// Before the stretching was last switched off, for an undo.
    std::int32_t m_nFormerEndTime = NO_END;
};
