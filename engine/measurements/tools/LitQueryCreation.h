#pragma once

#include "engine/measurements/tools/LitPlacement.h"
#include "engine/selection/LitQuery.h"

/// Base of the tools that make an annotation. Each click fixes one reference; when there are
/// enough, the annotation follows the pointer and a last click puts it into the document, as one
/// step to undo. Every move shows what a click would lead to.
class CLitQueryCreation : public CLitQuery {
public:
    void Reset() override;
    bool StepBack() override {
        if (m_references.empty()) return false;
        m_references.pop_back();
        UpdatePrompt();
        return true;
    }
    bool OnClick(const LitPick& pick) final;
    Preview OnHover(const LitPick& pick) final;
    void OnClickOther(const LitPick& pick) final;
    Preview OnHoverOther(const LitPick& pick) final;
    /// Most tools look at curves only for the centre of an arc, with Alt held.
    bool WantsCurve(const LitMouse& mouse) const override;
    /// Null for a widget that the tool has no use for.
    CLitActor* GetHighlightedActor(CLitActor* picked) const override;

protected:
    /// One prompt for each reference, and one for the last click.
    explicit CLitQueryCreation(std::vector<LitToolText> prompts);

    /// The next reference, as the pointer offers it.
    virtual std::optional<LitReference> FindCandidate(const LitPick& pick) const = 0;
    /// Widgets lie on the sheet, not in space: most tools find no point on them.
    virtual bool TakesWidgets() const { return false; }
    /// False for a candidate that is shown but can't be fixed.
    virtual bool Accepts(const LitReference& /*candidate*/) const { return true; }
    virtual bool IsComplete(LitReferences references) const;
    /// The annotation for complete references; null when they define none, or none at this place.
    virtual LitRef<CLitActor> Build(const LitPlacement& placement,
                                    LitReferences references) const = 0;
    /// The preview for references that aren't complete: the coordinates of one point, or the
    /// distance of two.
    virtual LitRef<CLitActor> BuildPartial(const LitPick& pick, LitReferences references) const;
    /// Where the label of a preview goes while the last reference is sought.
    virtual QPoint GetPreviewPixel(const LitPick& pick, LitReferences references) const;
    virtual LitToolText GetPrompt(LitReferences fixed, const LitReference* candidate) const;
    /// Before each event that looks for a reference.
    virtual void PrepareStep(const LitPick& /*pick*/) {}
    /// The references, which are gone from m_references, have led to an annotation.
    virtual void OnCommitted(const LitPick& /*pick*/, LitReferences /*references*/,
                             CLitActor& /*annotation*/) {}
    void UpdatePrompt(const LitReference* candidate = nullptr);

    /// Places for the label of a preview
    /// @{
    /// To the right of a pixel and above it.
    static QPoint Beside(const LitPick& pick, const QPoint& pixel);
    static QPoint Beside(const LitPick& pick, const sglVec3f& point);
    /// Off the middle of the first two references, by half their distance on the screen.
    static QPoint OffMiddle(const LitPick& pick, LitReferences references);
    /// @}

    /// References that the user has fixed already.
    std::vector<LitReference> m_references;

private:
    std::vector<LitReference> With(LitReference candidate, const LitPick& pick) const;
    void DropLostReferences();
    std::optional<LitReference> FindReference(const LitPick& pick) const;

    std::vector<LitToolText> m_prompts;
};

/// How a measurement goes on from the one before.
enum class MeasurementMode : std::int32_t {
    Off = 0,
    /// From where that one ended.
    Chain = 1,
    /// From where that one began.
    Fan = 2
};

/// Base of the tools whose measurements can take their first reference over from the one before.
class CLitQueryLinked : public CLitQueryCreation {
public:
    /// Menu settings for new tools. Process-wide; never saved.
    static inline MeasurementMode s_nGlobalMode = MeasurementMode::Off;
    /// `mode`, or Off if that is the present one.
    static MeasurementMode Toggle(MeasurementMode present, MeasurementMode mode);

    /// What has been taken over is no step of the user's.
    bool StepBack() final {
        return m_references.size() > std::size_t(m_bTakenOver) && CLitQueryCreation::StepBack();
    }
    void SetMode(MeasurementMode mode) { m_nMode = mode; }
    /// While it is held, Ctrl toggles chaining; else Shift toggles fanning.
    MeasurementMode GetEffectiveMode(Qt::KeyboardModifiers keys) const;

protected:
    using CLitQueryCreation::CLitQueryCreation;

    /// The reference that a chain goes on from. A line or a plane stays the same.
    virtual std::size_t GetChainedIndex() const { return 0; }
    bool IsFirstTakenOver() const { return m_bTakenOver; }

private:
    void PrepareStep(const LitPick& pick) final;
    void OnCommitted(const LitPick& pick, LitReferences references, CLitActor& measurement) final;

    struct Made {
        std::vector<LitReference> m_references;
        LitRef<CLitActor> m_measurement;
    };

    MeasurementMode m_nMode = MeasurementMode::Off;
    std::vector<Made> m_made;
    bool m_bTakenOver = false;
};
