#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/views/LitChangesInView.h"

#include <QString>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <vector>

class CLitActor;
class CLitBufferColor;
class CLitDraw;
class CLitInspector;
class CLitKAssyGroup;
class CLitNavigator;
class CLitProperty;
class CLitPropertyMap;
class CLitPropertySet;
class CLitSaveContext;
class CLitSelectionHotSpot;
class CLitViewProperties;
class CLitViewport;
class CLitVornic;
struct LitLeftChanges;
namespace platform {
class XmlElement;
}

/// Groups of properties that a view may be restricted to.
enum LitViewPropertyGroup : std::uint32_t {
    LIT_VIEW_LOCATION = 1,
    LIT_VIEW_OPACITY = 2,
    LIT_VIEW_MATERIAL = 4,
    LIT_VIEW_LINK = 8
};

/// Any number of objects, each once, in little memory: for many that come together and are then
/// looked up.
class LitViewObjects {
public:
    using Object = LitRef<CLitKAssyGroup>;

    LitViewObjects();
    LitViewObjects(const LitViewObjects& other);
    LitViewObjects& operator=(const LitViewObjects& other);
    ~LitViewObjects();

    void Insert(CLitKAssyGroup* object);
    void Insert(const LitViewObjects& others);
    bool Contains(const CLitKAssyGroup* object) const;
    /// False when there was none of them.
    /// @{
    bool Remove(const CLitKAssyGroup* object);
    bool Remove(const LitViewObjects& others);
    /// @}
    const std::vector<Object>& GetAll() const;
    bool IsEmpty() const { return m_objects.empty(); }

private:
    // By address from the first look-up on.
    mutable std::vector<Object> m_objects;
    mutable bool m_bSorted = true;
};

/// A saved way of showing the document: the camera, the look of the viewport, the lens, what is
/// shown of each object, and values of the objects' properties. Its name (GetName) is the
/// identifier by which documents and links refer to it; a copy gets one of its own.
class CLitView : public virtual CLitObject {
public:
    enum Type : std::int32_t {
        LIT_VIEW = 1,
        /// What is shown of the objects, and the compass.
        LIT_LAYER = 2,
        /// From CAD data.
        /// @{
        LIT_CAD_VIEW = 3,
        LIT_CAD_PMI_VIEW = 4
        /// @}
    };

    CLitView(CLitVornic* core, std::int32_t type);
    CLitView(const CLitView& other);
    CLitView& operator=(const CLitView& other) { return Assign(other); }
    ~CLitView() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitView); }
    /// Without the picture.
    std::size_t GetMemoryUsage() const override;
    CLitView* Clone() const override { return new CLitView(*this); }
    using CLitObject::Assign;
    /// Everything but the identifier.
    CLitView& Assign(const CLitView& other);
    /// What the other one says of an object or a setting takes the place of what this one says.
    void Merge(const CLitView& other);

    CLitVornic* GetVornic() const { return m_pVornic; }
    std::int32_t GetType() const { return m_nType; }
    void SetType(std::int32_t type) { m_nType = type; }
    const QString& GetDisplayName() const { return m_displayName; }
    virtual void SetDisplayName(const QString& name) { m_displayName = name; }
    /// Concerns product information alone; views from CAD data may.
    virtual bool GetAppliedToPMIOnly() const { return false; }

    /// The program's own: people don't see it in lists, and it is neither saved nor taken out.
    bool m_bBuiltIn = false;
    /// Feeds a picture that follows the scene.
    bool m_bUsedByUpdatableCapture = false;
    /// One that people see in lists, step to and print.
    bool IsListed() const { return !m_bBuiltIn && !m_bUsedByUpdatableCapture; }
    /// Written also where only marked views, or no views, are asked for.
    /// @{
    bool m_bSavedMark = true;
    bool m_bAlwaysSave = true;
    /// @}
    /// Says how the scene is rendered.
    bool m_bHasRenderMode = true;
    /// Names the state that the thumbnail shows: anew each time that people want another one. Empty
    /// before the first time.
    QString m_pictureState;
    /// The view of a linked document behind which it stands; empty once that is there.
    QString m_awaited;

    /// Parts of the state that applying the view restores.
    struct Applied {
        /// Without settings of a lens, the present one goes.
        bool m_bDigger = true;
        bool m_bObject = true;
        /// Of its own objects alone; all others stay as they are.
        bool m_bSelection = false;
        /// 0 none; 1 all: what the view doesn't name returns to rest; 2 those of the groups.
        std::int32_t m_nProperties = 1;
        /// Whatever the view doesn't show is hidden.
        bool m_bVisibility = true;
        bool m_bZoomFitAll = false;
        /// Groups
        /// @{
        bool m_bLocation = false;
        bool m_bOpacity = false;
        bool m_bMaterial = false;
        bool m_bLink = false;
        /// @}
        bool m_bSelectedProperties = false;
        bool m_bHotSpotProperties = true;
    };
    Applied m_applied;
    /// It restores everything.
    bool IsFullView() const;
    bool IsEmpty() const;

    /// Of a state that was taken down for later: what the switches for annotations and for product
    /// information had hidden in it. Neither saved nor copied.
    std::vector<LitForwardRef<CLitActor>> m_toggledActors;
    /// See LitNoteUserChange.
    LitChangesInView m_changes;
    /// What the user had changed there when he left the view. Null for nothing; neither saved nor
    /// copied.
    std::shared_ptr<LitLeftChanges> m_leftChanges;

    /// Settings of what there is one of. Sets hold saved properties only; none is as good as an
    /// empty one.
    /// @{
    enum Part : std::uint8_t {
        LIT_NAVIGATOR,
        LIT_VIEWPORT,
        LIT_BOM_INFO,
        LIT_DIGGER,
        /// Contents of the lens
        /// @{
        LIT_DIG_CLIP_PLANE,
        LIT_DIG_ONION_SKIN,
        LIT_DIG_X_RAY,
        LIT_DIG_ZOOM,
        /// @}
        LIT_PART_COUNT
    };
    static constexpr Part LENS_PARTS[] = {LIT_DIG_CLIP_PLANE, LIT_DIG_ONION_SKIN, LIT_DIG_X_RAY,
                                          LIT_DIG_ZOOM};
    /// Null when the view has none.
    CLitPropertySet* GetSet(Part part) const { return m_sets[part].get(); }
    bool HasSet(Part part) const;
    /// Takes a copy.
    void SetSet(Part part, const CLitPropertySet& set);
    /// Adds what the set lacks.
    void Capture(Part part, const CLitModifiable& source);
    void CaptureNavigator(const CLitModifiable& navigator) { Capture(LIT_NAVIGATOR, navigator); }
    void CaptureViewport(const CLitModifiable& viewport) { Capture(LIT_VIEWPORT, viewport); }
    void CaptureBOMInfo(const CLitModifiable& info) { Capture(LIT_BOM_INFO, info); }
    void CaptureCompass(CLitNavigator& navigator);
    /// Null empties it.
    void CaptureDigger(CLitInspector* digger);
    LitRef<CLitPropertySet> GetNavigatorSetWithoutCamera() const;
    LitRef<CLitPropertySet> GetCompassSet() const;
    bool IsCompassHidden() const;
    /// @}

    /// Cameras of the scene, each with its values
    /// @{
    const CLitPropertyMap& GetCameraMap() const { return *m_cameras; }
    void SetCameraMap(const CLitPropertyMap& map);
    void CaptureCameras();
    /// @}

    /// What is shown of objects: LitVisibilityMode. An actor in none of the states is hidden.
    /// @{
    static constexpr std::int32_t STATE_COUNT = 3;
    struct State {
        LitViewObjects m_objects;
        /// Objects that aren't loaded.
        CLitHandleSet m_handles;
    };
    /// `resolve` looks first whether they have been loaded since.
    State& GetActorState(std::int32_t state, bool resolve = false);
    const State& GetActorState(std::int32_t state) const { return m_states[std::size_t(state)]; }
    bool StateContains(std::int32_t state, CLitKAssyGroup* object);
    void AddToState(std::int32_t state, CLitKAssyGroup* object);
    void AddAllToState(std::int32_t state, const std::vector<CLitActor*>& objects);
    void AddHandleToState(std::int32_t state, const LitRef<CLitHandle>& handle);
    /// Hidden ones aren't noted.
    void AddActorByVisibility(CLitActor& actor);
    void ClearState(std::int32_t state) { GetActorState(state) = {}; }
    /// @}

    /// Values of objects' properties
    /// @{
    CLitPropertyMap& GetPropertyMap(bool resolve = false);
    const CLitPropertyMap& GetPropertyMap() const { return *m_configuration; }
    /// Of LitViewPropertyGroup; 0 for other properties.
    static std::uint32_t GetPropertyGroup(std::int32_t id);
    /// LitViewPropertyGroup values count when the view is restricted to groups.
    bool IsPropertyApplied(std::int32_t id, std::uint32_t groups) const;
    /// Those to which the view is restricted.
    std::uint32_t GetAppliedGroups() const;
    /// Replaces the values by those of the objects that aren't at rest.
    void CaptureProperties(const std::vector<CLitModifiable*>& objects, std::uint32_t groups);
    void CaptureHotSpots(const std::vector<CLitModifiable*>& hotSpots);
    /// One value of an object in the tree, a hot spot, the viewport or the document's group
    /// information; null for none.
    /// @{
    LitRef<CLitProperty> GetRecord(CLitModifiable& object, std::int32_t id) const;
    void SetRecord(CLitModifiable& object, std::int32_t id, const LitRef<CLitProperty>& value);
    /// @}
    /// Updating the view records such a value of the object when it isn't the one at rest.
    bool IsRecording(CLitModifiable& object, std::int32_t id) const;
    /// Where the view is applied, the object can be seen with such a value at rest.
    bool ShowsAtRest(CLitKAssyGroup& object, std::int32_t id);
    /// @}

    /// Adds what has its place and look where the object is shown, even while it is hidden itself:
    /// the part below which it lies, those to which an annotation is attached, and planes that a
    /// cutting plane has replaced.
    static void CollectCarriers(const CLitKAssyGroup& object, std::set<const CLitDraw*>& carriers);

    bool IsReferenced(CLitModifiable* object) const;
    /// False when the view doesn't know them. What will be loaded again leaves its identifier.
    /// @{
    bool RemoveObject(CLitKAssyGroup& object) { return RemoveObjects({&object}); }
    bool RemoveObjects(const std::vector<CLitKAssyGroup*>& objects);
    /// @}
    /// The values go over to another object.
    void ReplaceObject(CLitModifiable& former, CLitModifiable* object);

    /// Add to the values of the view's objects what else applying it changes: settings of the
    /// viewport and its lens, and objects that return to rest. `hidden` gets those that nobody sees
    /// return, `identifiers` all that are concerned.
    /// @{
    void AppendSettings(CLitViewport& viewport, CLitPropertyMap& map) const;
    void AppendObjectsAtRest(CLitPropertyMap& map, CLitPropertyMap& hidden,
                             std::map<CLitModifiable*, QString>& identifiers);
    /// @}
    /// The settings with which such a view is made, and its objects when it concerns them alone.
    /// False for layers and views from CAD data.
    bool FillViewProperties(CLitViewProperties& properties);

    /// Picture for lists; null for none
    /// @{
    CLitBufferColor* GetThumbnail() const { return m_thumbnail.get(); }
    /// `mark`: one of a view that doesn't restore everything shows it.
    void SetThumbnail(const LitRef<CLitBufferColor>& picture, bool mark);
    /// Of a view that shows the same.
    void TakeThumbnail(const CLitView& other) {
        SetThumbnail(other.m_thumbnail, false);
        m_pictureState = other.m_pictureState;
    }
    /// @}

    virtual void CollectFileReferences(std::set<QString>& files) const;
    /// Null when the context leaves the view out.
    virtual platform::XmlElement SaveXML(const platform::XmlElement& parent,
                                         CLitSaveContext* context);
    void SaveXml(const platform::XmlElement& parent, CLitSaveContext* context);

private:
    void WriteStates(const platform::XmlElement& element);
    CLitModifiable* GetBOMInfo() const;
    /// Where settings of the object are; none for those of which there are many.
    std::optional<Part> FindPart(const CLitModifiable& object) const;

    CLitVornic* m_pVornic; // not owned
    std::int32_t m_nType;
    QString m_displayName;
    std::array<LitRef<CLitPropertySet>, LIT_PART_COUNT> m_sets;
    std::array<State, STATE_COUNT> m_states;
    LitRef<CLitPropertyMap> m_cameras;
    LitRef<CLitPropertyMap> m_configuration;
    LitRef<CLitBufferColor> m_thumbnail;
};

/// What a lens shows through, by its kinds; lenses implement it. Null for kinds that it lacks.
class CLitILensRenderers {
public:
    /// LIT_DIG_CLIP_PLANE to LIT_DIG_ZOOM.
    virtual CLitModifiable* GetLensRenderer(CLitView::Part kind) = 0;

protected:
    ~CLitILensRenderers() = default;
};

/// Holds the document's group information; the BOM manager implements it.
class CLitIBOMInfoOwner {
public:
    virtual CLitModifiable* GetBOMInfoObject() = 0;
    /// Adds the names of lines that only the document has to those that a view has stored.
    virtual void AddMissingLines(CLitPropertySet& values) = 0;

protected:
    ~CLitIBOMInfoOwner() = default;
};
