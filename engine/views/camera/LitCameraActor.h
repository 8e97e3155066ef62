#pragma once

#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/views/camera/LitCameraModifiers.h"
#include "engine/views/camera/LitIObsCamera.h"

#include <array>

class CLitAnchor;

/// A camera that stands in the scene: an eye and a target, each of which may ride on another actor,
/// and a projection. Its location follows from them: it looks from the eye at the target, as far as
/// the settings let it turn. Viewports that follow it take over every change.
///
/// The keys of eye and target animate it; "Actor.Location" only passes values on to them.
class CLitCameraActor : public CLitPub,
                        public CLitCameraModifiers,
                        public CLitDispatcher<CLitIObsCamera> {
public:
    enum Anchor : std::int32_t { LIT_EYE = 1, LIT_TARGET = 2 };
    /// Names of cameras are this and their number; without a number it is the document's own.
    static constexpr QStringView NAME = u"CameraActorId";

    explicit CLitCameraActor(CLitVornic* core);
    CLitCameraActor(const CLitCameraActor& other);
    ~CLitCameraActor() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCameraActor); }
    CLitCameraActor* Clone() const override { return new CLitCameraActor(*this); }
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_CAMERA | CLitPub::GetKinds(); }
    using CLitDispatcher<CLitIObsCamera>::AddObserver;
    using CLitDispatcher<CLitIObsCamera>::RemoveObserver;
    using CLitPub::AddObserver;
    using CLitPub::RemoveObserver;

    /// By its name; 0 for the document's own camera.
    std::int32_t GetCameraId() const;
    using CLitPub::SetName;
    void SetName(const QString& name) override;
    /// The document's own camera always stays.
    bool CanRemove() const override { return GetCameraId() != 0; }
    bool IsShown() const override { return CLitModifiable::IsShown(); }
    bool IsServerObject() const override { return true; }
    void SetGeode(sglNode* node) override;

    /// Eye and target
    /// @{
    /// The eye at (100, 100, 100), the target in the origin.
    void CreateDefaultAnchors();
    void MoveAnchor(CLitPropAnchor* property) override;
    /// Null when they aren't animated.
    /// @{
    CLitTrack* GetEyeTrack() const;
    CLitTrack* GetTargetTrack() const;
    /// @}
    bool IsEyeAnchorAttached() const;
    bool IsTargetAnchorAttached() const;
    /// An author has made it a part of the animation: it has keys, or rides on something.
    bool IsPrepared() const;
    /// The camera that the document opens through, unless an author has prepared what it sees.
    static LitRef<CLitCameraActor> FindUnprepared(const CLitVornic& core);
    /// Lets the document open with the whole scene in sight: what has just joined it may be much
    /// larger, and bring views of its own. The present picture stays.
    void FitRest();
    /// Between eye and target.
    float GetAnchorDistance() const;
    /// @}

    /// Location
    /// @{
    void SetLocation(CLitPropLocation* property) override;
    /// Computes it anew and tells the viewports.
    void UpdateLocation();
    CLitLocation ComputeAnchorLocation() const;
    CLitLocation ComputeTrackLocation(float time);
    /// Turns the eye towards the target as far as the settings allow.
    CLitLocation ComputeCameraLocation(const CLitFrame& eye, const CLitFrame& target) const;
    using CLitPub::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    void ApplyTimeChange(float from, float to) override;
    LitRef<CLitInterpolator> CreateInterpolator(std::int32_t id) override;
    /// @}

    /// What it sees: radians with perspective, else the height.
    /// @{
    float GetFieldOfView() const { return m_fFov; }
    float GetHeight() const { return m_fHeight; }
    /// @}
    /// A LitWindowRoom as text.
    const QString& GetRoom() const { return m_strRoom; }

    /// Properties
    /// @{
    void SetPerspective(CLitProp<bool>* property) override;
    void SetHeight(CLitPropNumerical<float>* property) override;
    void SetFov(CLitPropNumerical<float>* property) override;
    void SetRoom(CLitPropString* property) override;
    void SetInterpolationMode(CLitPropEnum* property) override;
    /// Between keys the camera circles around its target.
    void SetArcball(CLitProp<bool>* property);
    /// The camera may take the rotation.
    /// @{
    void SetPitch(CLitProp<bool>* property);
    void SetRoll(CLitProp<bool>* property);
    void SetYaw(CLitProp<bool>* property);
    /// @}
    /// It keeps its distance to the target.
    /// @{
    void SetLockDistCOI(CLitProp<bool>* property);
    void SetDistCOI(CLitPropNumerical<float>* property);
    /// Of the cameras that the map is about to lock: it is the one that they have. Adds that.
    static void LockPresentDistance(CLitPropertyMap& map);
    /// @}
    LitRef<CLitIModifier> MakeLocationModifier() override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    LitRef<CLitIModifier> MakeColorModifier() override;
    void AppendAnchorModifiers(CLitModifierList& list) override;
    /// @}

    /// Views
    /// @{
    /// Takes over the camera of the current viewport.
    void CaptureFromViewport();
    /// Applies values without recording or keying them.
    void ApplyStateUntracked(const CLitPropertySet& state);
    /// What the actor would be if it took over the camera of the current viewport. `attached` keeps
    /// eye and target on the actors on which they ride.
    LitRef<CLitPropertySet> CaptureViewState(bool attached);
    /// Of a camera, or a navigator, in a view's XML.
    LitRef<CLitPropertySet> LoadViewState(const platform::XmlElement& element);
    /// @}

    /// Moves a value of a camera or a navigator, and scales what it sees.
    static bool MoveCameraValue(CLitProperty& value, const sglMatrixf& place);
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override {
        return MoveCameraValue(value, place);
    }

    /// Documents
    /// @{
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void LoadNeutral(const platform::XmlElement& element,
                     const CLitPropertyContext& context) override;
    void LoadTracks(const platform::XmlElement& element, const CLitPropertyContext& context,
                    CLitKeyframer* keyframer, const std::set<QString>* excludedNames = nullptr,
                    CLitTrackMap* target = nullptr) override;
    /// @}

    /// Mouse: the camera itself isn't dragged. Viewports stop following it while an actor that
    /// carries it is.
    /// @{
    bool OnMouseDown(CLitViewport*, const QPoint&) override { return false; }
    void OnMouseUp(CLitViewport* viewport, const QPoint& previous, const QPoint& release,
                   CLitPropertyMap* changes) override;
    void OnDragStart(CLitKAssyGroup* group) override;
    void OnDragEnd(CLitKAssyGroup* group) override;
    using CLitPub::OnClick;
    void OnClick(CLitKAssyGroup* group) override;
    /// @}

    /// Handles: eye, target, and the keys of both. With Alt held, a dropped handle rides on the
    /// actor under the pointer, or on none.
    /// @{
    /// From 1000 those of the eye, each key followed by its tangents; from 2000 those of the
    /// target.
    bool BuildPathHandles() override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

private:
    LitRef<CLitPropAnchor> MakeDraggedValue(const CLitAnchor& anchor) const;
    void PreviewDraggedValue(const LitRef<CLitPropAnchor>& value);
    void TakeDragBack();
    void AttachAnchorToPick(CLitAnchor& anchor);
    void PlaceAnchor(const CLitAnchor& anchor);
    /// Target and eye as the location has them.
    static std::array<LitRef<CLitPropAnchor>, 2> MakeAnchorProperties(const CLitLocation& location);
    void UpdateLocationAt(float time);
    void ApplyLocation(const CLitLocation& location);
    /// The keys say where the camera is; else eye and target do.
    bool FollowsKeys() const;
    void SetFreedom(bool& freedom, const CLitProp<bool>* property);
    void FollowCamera(bool on) const;
    void ConvertLocationTrack(CLitTrackMap& tracks);
    /// The document has neither views nor an animation: it opens as the user has left it.
    bool IsLeftToUser() const;
    /// The values at rest that let the camera see what the current viewport shows.
    LitRef<CLitPropertySet> MakeRestFromViewport() const;

    bool m_bArcball = true;
    bool m_bPitch = true;
    bool m_bRoll = true;
    bool m_bYaw = true;
    bool m_bLockDistCOI = false;
    float m_fDistCOI = 100.0f;
    // While values are loaded, the location says nothing of its own.
    bool m_bLockLocation = false;
    // -1 until it is asked for.
    mutable std::int32_t m_nCameraId = -1;
    // While a handle is dragged: the value that it started from, and the frame of its key.
    LitRef<CLitPropAnchor> m_dragStart;
    std::optional<std::int32_t> m_draggedKeyTime;
    // Meanwhile all keys of a custom path have their tangents, so that it bends; null for others.
    LitRef<CLitCommand> m_tangents;
    LitObservedGroups m_observed{*this};
};
