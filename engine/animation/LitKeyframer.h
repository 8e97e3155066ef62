#pragma once

#include "engine/animation/LitIObsKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/animation/LitTimeSelection.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/object/LitDispatcher.h"

#include <functional>
#include <list>
#include <memory>

class CLitAssyGroup;
class CLitMotions;
class CLitTrack;
class QPoint;
class QWidget;

/// The timeline of a document: the time that is shown, the objects that have tracks, the markers,
/// and playback. Times are frames, -1 is none.
///
/// Moving the time gives every animated object the values of its tracks, then tells the observers.
class CLitKeyframer : public CLitDispatcher<CLitIObsKeyframer> {
public:
    CLitKeyframer();
    ~CLitKeyframer() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKeyframer); }

    /// Time
    /// @{
    /// With a fraction while playing.
    float GetTime() const { return m_fTime; }
    /// Nothing happens at the present time. The source is the sender of the news; without `apply`
    /// the objects keep their values.
    void SetTimePos(float time, CLitObject* source, bool apply);
    void GoToStart() { SetTimePos(0.0f, this, true); }
    void GoToEnd() { SetTimePos(float(GetLastKeyTime()), this, true); }
    /// The last frame with a key or a marker; 0 when nothing is animated.
    std::int32_t GetEnd() const;
    /// For an animation that has become shorter: a time behind its end, where nothing differs from
    /// that, becomes the end. What is made then doesn't come later than all else.
    void StayWithinAnimation();

    /// Gives the animated objects, or those of a list, their values at another time. An old time
    /// of -1 spares nothing.
    /// @{
    void ApplyTimeChange(float oldTime, float newTime);
    void ApplyTimeToObjects(const std::vector<CLitAssyGroup*>& groups, float oldTime,
                            float newTime);
    virtual void ApplyTimeChangeToSet(const CLitModifiableSet& objects, float oldTime,
                                      float newTime);
    /// @}

    std::uint32_t GetFPS() const { return m_nFPS; }
    /// At least 1.
    void SetFPS(std::uint32_t framesPerSecond);
    /// The largest step from one picture to the next while playing, in frames.
    std::int32_t GetInterFramesMax() const { return m_nInterFramesMax; }
    void SetInterFramesMax(std::int32_t frames) { m_nInterFramesMax = frames > 0 ? frames : 1; }
    /// Pictures a second of the present or last playback; the frame rate until there is one.
    float GetMeasuredFPS() const { return m_fMeasuredFPS > 0 ? m_fMeasuredFPS : float(m_nFPS); }
    /// @}

    /// Playback
    /// @{
    /// Plays from the present time on, a picture after the other from the event loop. -1 for the
    /// ends of the animation. `stopAtMarker` ends it at the next marker, or at a given `endFrame`.
    /// Nothing happens without keys, or while playing.
    virtual void Start(bool stopAtMarker = false, bool reverse = false,
                       std::int32_t startFrame = -1, std::int32_t endFrame = -1);
    /// The same, and returns when it is over. Only for who can't go on before: playbacks of several
    /// documents that are waited for return in the opposite order.
    void Play(bool stopAtMarker = false, bool reverse = false, std::int32_t startFrame = -1,
              std::int32_t endFrame = -1);
    /// For those who hear of a playback, nothing: each round of an endless show would lie within
    /// the news of the one before. Without `evenEndless`, it returns as soon as playback goes on
    /// until somebody stops it.
    void WaitForEnd(bool evenEndless = true);
    /// Pauses at the present whole frame, the stop frame. While nothing plays, only forgets the
    /// stop frame, unless it is to be kept.
    virtual void Stop(bool keepStopFrame = false);
    /// Goes back to where playback started.
    virtual void StopAndRewind();
    /// For objects that end a playback with a value they get from it: pauses at a frame as soon as
    /// the present time change is over, in reverse as soon as it gets there. Nothing happens while
    /// nothing plays, nor where playback begins.
    void PauseAt(std::int32_t frame);
    /// Ends playback at the present whole frame.
    void Interrupt();
    /// Stops playback, and tells its end at once: the document is about to go.
    void Finish();

    bool IsRunning() const { return m_bPlaying; }
    /// Also for a moment after it was stopped: the observers haven't heard of its end.
    bool HasPlayback() const { return m_playback != nullptr; }
    /// The frame that playback is to end at; -1 when it plays the whole animation, or nothing.
    std::int32_t GetPlaybackTarget() const;
    /// Where playback was last paused; -1 for nowhere.
    std::int32_t GetStopFrame() const { return m_nStopFrame; }
    virtual bool HasStopFrame() const { return m_nStopFrame != -1; }
    virtual void ClearStopFrame() { m_nStopFrame = -1; }

    /// Playback begins again at the end. One switch for the process.
    static bool IsLooping() { return s_bLooping; }
    static void SetLooping(bool on) { s_bLooping = on; }

    /// Asked for every press and release of the left button while playing: true pauses.
    using ClickTest = std::function<bool(const QPoint& globalPosition, bool pressed)>;
    void SetClickTest(ClickTest test) { m_clickTest = std::move(test); }
    /// Asked for keys and presses on title bars, and for windows and fields: false when they are
    /// for another player or another program in this process, and leave playback alone.
    using InputTest = std::function<bool(const QObject& receiver, const QEvent& event)>;
    void SetInputTest(InputTest test) { m_inputTest = std::move(test); }
    /// A dialog of this player is open. What it does is meant for what was shown when it came:
    /// nothing moves by itself meanwhile.
    bool IsInDialog() const;
    /// Starts playback again after a pause, unless something stops it before.
    /// @{
    virtual void ArmAutoPlay() {}
    virtual void DisarmAutoPlay() {}
    /// @}
    /// @}

    /// Animated objects
    /// @{
    const CLitModifiableSet& GetAnimatedObjects() const { return m_animated; }
    bool IsAnimated(CLitModifiable* object) const { return m_animated.count(object); }
    /// Gives the track to its owner and applies it at the present time; a track without keys takes
    /// the owner's away.
    void AddTrack(const LitRef<CLitTrack>& track);
    void AddTracks(const std::vector<LitRef<CLitTrack>>& tracks);
    /// The same for tracks that no edit has made: an undo or a file brings them. Where a view is
    /// seen in place of the animation, it stays as it is.
    void AttachTracks(const std::vector<LitRef<CLitTrack>>& tracks);
    /// The property returns to its neutral value.
    void RemoveTrack(CLitModifiable* object, std::int32_t propertyId);
    /// The object loses its tracks and keeps its values.
    void RemoveObject(CLitModifiable* object);
    /// Nothing is animated any more. `record` returns the objects to their neutral values in a step
    /// that can be undone; else they keep their values.
    void ClearAllTracks(bool record);
    /// Assembly groups stay animated.
    void ClearTracksExceptGroups(bool record);

    /// These answer 0 when nothing is animated.
    std::int32_t GetFirstKeyTime() const;
    std::int32_t GetLastKeyTime() const;
    /// False has the keys' values compared again.
    void ResetKeyCaches(bool compared);
    /// @}

    /// Objects that were changed outside the animation; the next time change puts them back
    /// @{
    void TouchObject(CLitModifiable* object);
    void TouchObjects(const std::vector<CLitModifiable*>& objects);
    const CLitModifiableSet& GetTouchedObjects() const { return m_touched; }
    /// False while something else than the present frame may be seen.
    virtual bool ShowsPresentTime() const { return m_touched.empty(); }
    void RestoreTouchedObjects();
    /// The others get the values that the animation has for them at the present time.
    void ReapplyTime();
    /// It stays as it is at the next time change.
    void UntouchObject(CLitModifiable* object) { m_touched.erase(object); }
    void ClearTouchedObjects() { m_touched.clear(); }
    /// Keeps the touched objects aside and brings them back, in pairs that may nest.
    /// @{
    void PushTouchedObjects() { m_savedTouched.push_front(m_touched); }
    void PopTouchedObjects();
    /// @}
    /// @}

    /// Markers, at most one a frame; nobody is told
    /// @{
    const CLitMarkerMap& GetMarkers() const { return m_markers; }
    /// Takes the place of a marker at the same frame.
    void AddMarker(const LitRef<CLitMarker>& marker);
    void RemoveMarker(std::int32_t time) { m_markers.erase(time); }
    void ClearMarkers() { m_markers.clear(); }
    /// Null when there is none.
    /// @{
    CLitMarker* FindMarker(std::int32_t time) const;
    CLitMarker* GetMarkerAtOrBefore(std::int32_t time) const;
    /// "first", "last", "previous", "next", also with "ref:" in front, or a label. The neighbours
    /// are those of the present time, beginning again at the ends.
    CLitMarker* FindMarkerByReference(const QString& text) const;
    /// @}
    /// 0 without markers.
    std::int32_t GetLastMarkerTime() const {
        return m_markers.empty() ? 0 : m_markers.rbegin()->first;
    }
    /// The present frame when there is none.
    /// @{
    std::int32_t GetNextMarkerTime() const;
    std::int32_t GetPreviousMarkerTime() const;
    /// @}
    /// @}

    /// Switches that others set around what they do
    /// @{
    /// Changes are being applied that aren't the user's edits: they become no keys.
    bool IsPlaying() const { return m_bUpdating; }
    void SetUpdating(bool on) { m_bUpdating = on; }
    /// Objects get the values of another time.
    bool IsChangingTime() const { return m_bInTimeChange; }
    /// Objects that change meanwhile are touched.
    bool IsTouchedWhileBusy() const { return m_bTouchWhileBusy; }
    void SetTouchedWhileBusy(bool on) { m_bTouchWhileBusy = on; }
    /// The user's changes become keys at the present time.
    bool IsAutoKey() const { return m_bAutoKey; }
    void SetAutoKey(bool on) { m_bAutoKey = on; }
    /// The end of playback doesn't return to the stop frame.
    bool IsKeepingPosition() const { return m_bKeepPosition; }
    void SetKeepPosition(bool on) { m_bKeepPosition = on; }
    /// @}

    CLitTimeSelection& GetTimeSelection() { return *m_timeSelection; }

    /// The section "Server" of documents and scenarios
    /// @{
    void WriteXml(const platform::XmlElement& parent) const;
    /// Adds to the markers. False when the section has none.
    bool ReadXml(const platform::XmlElement& section);
    /// @}

protected:
    /// False while a view is seen in place of the animation.
    virtual bool ShowsAnimation() const { return true; }
    /// The time is about to move: what is shown in place of the animation goes.
    virtual void ReturnToAnimation() {}
    /// Returns the objects to their neutral values in a step that can be undone. Only a document
    /// has a history.
    virtual void RecordNeutral(const CLitModifiableSet& /*objects*/) {}
    /// Gets its values after all others.
    virtual CLitModifiable* GetLastToApply() const { return nullptr; }
    /// The time goes elsewhere at once: what is shown now would only flicker.
    bool IsPausing() const {
        return m_bPlaying && m_nPauseFrame != -1 &&
               (!m_bReverse || m_fTime <= float(m_nPauseFrame));
    }
    /// Null is in no player.
    bool IsInPlayer(const QWidget* widget) const;
    bool IsInDialogOrMenu() const;
    /// There is a playback, and no further picture of it.
    virtual void EndPlayback();

private:
    class Playback;

    /// Playback goes on until somebody stops it.
    bool IsEndless() const;
    /// Even if it is there already.
    void StayAt(std::int32_t time);
    const CLitMotions& GetMotions();
    void AddTrack(const LitRef<CLitTrack>& track, bool apply);
    void ClearTracks(bool record, bool keepGroups);

    static inline bool s_bLooping = true;

    float m_fTime = 0.0f;
    float m_fPlayStart = 0.0f;
    std::uint32_t m_nFPS = 30;
    std::int32_t m_nInterFramesMax = 5;
    float m_fMeasuredFPS = 0.0f;
    std::int32_t m_nStopFrame = -1;
    // Where playback pauses after the present time change, in reverse when it gets there; -1 for
    // not.
    std::int32_t m_nPauseFrame = -1;
    // Also for a moment after it was stopped, until the observers have heard of it.
    std::shared_ptr<Playback> m_playback;

    bool m_bAutoKey = true;
    bool m_bUpdating = false;
    bool m_bTouchWhileBusy = true;
    bool m_bPlaying = false;
    bool m_bReverse = false;
    bool m_bInTimeChange = false;
    bool m_bInPlayStep = false;
    // Observers hear of a playback.
    bool m_bTelling = false;
    // Playback goes on from the present time.
    bool m_bRebaseClock = false;
    bool m_bKeepPosition = false;

    CLitModifiableSet m_animated;
    // For playback; made anew after every change of tracks.
    std::unique_ptr<CLitMotions> m_motions;
    CLitModifiableSet m_touched;
    std::list<CLitModifiableSet> m_savedTouched;
    CLitMarkerMap m_markers;
    LitValue<CLitTimeSelection> m_timeSelection;
    ClickTest m_clickTest;
    InputTest m_inputTest;
};
