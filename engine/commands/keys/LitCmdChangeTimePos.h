#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/commands/history/LitTouchedValues.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/views/navigation/LitNavigator.h"

class CLitCmdChangeView;

/// Moves the timeline to another frame, and pauses an animation that plays. The animation drives
/// the document then, and the objects are as it has them there; undone, they and the camera are as
/// they were.
class CLitCmdChangeTimePos : public CLitCommand, public LitTouchedHolder {
public:
    explicit CLitCmdChangeTimePos(const LitRef<CLitKeyframer>& keyframer);
    ~CLitCmdChangeTimePos() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeTimePos); }
    std::size_t GetMemoryUsage() const override;

    std::int32_t GetFrame() const { return m_nTarget; }
    void SetFrame(std::int32_t frame) { m_nTarget = frame; }
    /// The present frame when there is no such marker.
    /// @{
    void SetToNextMarker();
    void SetToPreviousMarker();
    /// @}
    /// The last key of the objects before the present frame, 0 without one. With ids only those of
    /// these properties count.
    std::int32_t SetToPreviousKey(const CLitModifiableSet& objects,
                                  const std::set<std::int32_t>* propertyIds = nullptr);
    /// Who has asked for it, and so knows already: the sender of the news, but not of those when
    /// the command is undone or redone.
    void SetSource(CLitObject* source) { m_pSource = source; }
    /// The user goes through the time step by step, as CLitNavigator::Stepping has it.
    void SetStepping() { m_bStepping = true; }

    /// False when everything is as it would leave it.
    bool ChangesAnything() const;

    /// For drags, which move the time before they know where to: an undo leads to what is there
    /// now, not to what is there when the command is recorded.
    void CaptureEarly();

    /// As a step to undo, unless everything is there already.
    void Push();

    bool IsEdit() const override { return false; }
    bool IsLook() const override { return true; }
    /// While the animation goes on, as when it plays.
    bool IsIndependent() const override;
    bool Apply() override;
    bool Swap() override;
    void Capture() override;
    LitTouchedValues& GetTouchedValues() override { return m_touched; }
    void SaveXml(const platform::XmlElement& parent) const override;
    void LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) override;

private:
    /// The document shows its present frame as the command would.
    bool ShowsPresentTime() const;

    LitRef<CLitKeyframer> m_keyframer;
    std::int32_t m_nTarget = 0;
    std::int32_t m_nBefore = 0;
    LitTouchedValues m_touched;
    /// Shows the view again that was seen in place of the animation; null when there was none.
    LitRef<CLitCmdChangeView> m_seenView;
    /// The animation may take the camera away from where the user had it.
    std::optional<CLitNavigator::View> m_camera;
    bool m_bStepping = false;
    bool m_bCapturedEarly = false;
    bool m_bSwapped = false;
    CLitObject* m_pSource = nullptr; // not owned
};
