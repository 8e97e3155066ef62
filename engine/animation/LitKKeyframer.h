#pragma once

#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyOwner.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitIObsProperties.h"

class CLitView;

namespace platform {
class Timers;
}

/// The timeline of a document core: draws what moves, turns the user's changes into keys, lets go
/// of parts that leave the scene.
class CLitKKeyframer : public CLitKeyframer,
                       public CLitIObsSceneManager,
                       public CLitIObsProperties,
                       public CLitVornicHandler {
public:
    /// With the rate and the step of the document defaults.
    CLitKKeyframer();
    ~CLitKKeyframer() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKKeyframer); }

    void Start(bool stopAtMarker = false, bool reverse = false, std::int32_t startFrame = -1,
               std::int32_t endFrame = -1) override;
    /// The same from the beginning when there is nothing left to play.
    void StartAgain(bool stopAtMarker = false, bool reverse = false);
    void ApplyTimeChangeToSet(const CLitModifiableSet& objects, float oldTime,
                              float newTime) override;
    bool ShowsPresentTime() const override;

    /// Goes on in 2 seconds as it was playing, from the present time; nothing happens without a
    /// viewport.
    void ArmAutoPlay() override;
    void DisarmAutoPlay() override;
    bool IsAutoPlayArmed() const;
    /// Number of that timer.
    static constexpr int s_nAutoPlayTimer = 10500;
    void OnTimer(int number);
    /// In a dialog or a menu, typing, or holding something with the mouse. Nothing begins by itself
    /// meanwhile, neither the animation nor the next view.
    bool IsUserBusy() const;
    /// In embedded players most keys stop the animation: true when this one did. Takes a Qt::Key.
    bool OnKey(int key);

    /// While set, every time change draws with the settings of the video camera.
    bool IsCapturing() const { return m_bCapturing; }
    void SetCapturing(bool on) { m_bCapturing = on; }

    /// Pictures of the markers
    /// @{
    /// Shows each marker for a moment, unseen. `missingOnly` leaves alone those that have one, and
    /// ends when the user does something.
    void MakeMarkerThumbnails(bool missingOnly = false);
    bool AreThumbnailsDone() const { return m_thumbnails == DONE; }
    void SetThumbnailsDone(bool on);
    /// The animation looks different from now on: new ones are made when the user rests.
    void DropMarkerThumbnails();
    /// Pictures of markers that are still due will show the document as it is now, whatever the
    /// user hides meanwhile.
    void KeepStateForThumbnails();
    /// @}

    /// Without ids, keys of all properties count.
    /// @{
    static bool HasKeyAt(const CLitModifiable& object, std::int32_t time, LitKeyOwnerKind kind,
                         const std::set<std::int32_t>* propertyIds = nullptr);
    /// Neither navigators and lenses nor hidden and ghostly objects.
    CLitModifiableSet
    GetObjectsWithKeysIn(std::int32_t first, std::int32_t last,
                         const std::set<std::int32_t>* propertyIds = nullptr) const;
    /// @}

    /// Sets keys at the present frame, in a step that can be undone.
    void TouchObjectsOfMap(const CLitPropertyMap& values);
    /// What the user changed becomes keys, or is put back with the next time change.
    void OnPropertiesChanged(CLitObject* sender, CLitPropertyMap* changes) override;

    /// Parts come into the pictures of the markers.
    /// @{
    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnUpdateEnd(CLitObject* sender, const std::vector<CLitActor*>& loaded) override;
    /// @}
    /// The objects of the groups aren't animated any more, and keep their values.
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;

protected:
    bool ShowsAnimation() const override;
    void ReturnToAnimation() override;
    void RecordNeutral(const CLitModifiableSet& objects) override;
    CLitModifiable* GetLastToApply() const override;
    void EndPlayback() override;

private:
    void DrawForVideo();
    /// False when the user has interrupted it.
    bool PhotographMarkers(const std::vector<LitRef<CLitMarker>>& markers, bool mayYield);
    /// No viewport draws the new time by itself.
    void MoveUnseen(float time);

    /// What Start is told.
    struct Course {
        bool m_bStopAtMarker = false;
        bool m_bReverse = false;
        std::int32_t m_nStart = -1;
        std::int32_t m_nEnd = -1;
    };

    std::unique_ptr<platform::Timers> m_timers;
    /// Of the last playback.
    Course m_course;
    bool m_bCapturing = false;
    // Objects are getting the values of their tracks.
    bool m_bEvaluating = false;
    /// Those that are due show the document as it was opened, or as it is by then.
    enum { DUE_AS_OPENED, DUE, DONE } m_thumbnails = DUE_AS_OPENED;
    LitRef<CLitView> m_thumbnailState;
};
