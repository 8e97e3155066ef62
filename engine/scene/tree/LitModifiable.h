#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitPropertyContext.h"

#include <QString>

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

class CLitIModifier;
class CLitInterpolator;
class CLitKeyframer;
class CLitModifiable;
class CLitProperty;
class CLitPropertySet;
class CLitSaveContext;
class CLitTrack;
class LitUntold;
template <class T>
class CLitHandleT;
namespace platform {
class XmlElement;
}

using CLitModifierList = std::vector<LitRef<CLitIModifier>>;
/// By property id.
using CLitTrackMap = std::map<std::int32_t, LitRef<CLitTrack>>;
/// By property id.
using CLitPropertyIdMap = std::map<std::int32_t, LitRef<CLitProperty>>;
using CLitModifiableSet = std::set<LitRef<CLitModifiable>>;

/// Base of every object whose settings are properties: they can be edited, animated, put back to a
/// value of rest and stored in a document. The values live in the members of the subclasses; a
/// modifier, made when asked for, carries the value of one property and binds it to its setter.
///
/// The neutral values are those of rest: a property returns to them when its track goes, and the
/// document stores them.
class CLitModifiable : public virtual CLitObject {
public:
    CLitModifiable();
    /// Copying goes through CopyFrom.
    CLitModifiable(const CLitModifiable&) = delete;
    CLitModifiable& operator=(const CLitModifiable&) = delete;
    ~CLitModifiable() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitModifiable); }
    std::size_t GetMemoryUsage() const override;

    /// Takes over the name and what the copy switches allow. Subclasses add their own state, for
    /// sources of their class.
    virtual void CopyFrom(const CLitModifiable& source);
    /// Values, neutral values and tracks of properties that this object has too. Without
    /// `overwrite` a property that has a neutral value here stays as it is; `markCopied` keeps the
    /// copies out of files that hold the source too.
    void CopyPropertiesFrom(const CLitModifiable& source, bool copyNeutral, bool copyProperties,
                            bool copyTracks, bool markCopied, bool overwrite);

    /// Process-wide switches of CopyFrom; whoever clones turns them off around it.
    static inline bool s_bCopyProperties = true;
    static inline bool s_bCopyTracks = true;

    /// The text by which documents refer to the object: its name, for nodes of the assembly tree
    /// the names on the way down to them.
    virtual QString GetIdent() const;

    const QString& GetDisplayName() const { return m_displayName; }
    virtual void SetDisplayName(const QString& name);
    /// The value of "Actor.Style".
    QString GetStyle() const;
    virtual void SetStyle(const QString& style);

    /// Modifiers
    /// @{
    /// Appends a new modifier for each property, with the current value; `all` also those that the
    /// object hides at the moment.
    virtual void GetModifiers(CLitModifierList& list, bool all) = 0;
    /// Null when the object has no such property.
    virtual LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all);
    /// FindModifier costs less than a list of all modifiers.
    virtual bool PrefersModifierLookup() const { return false; }
    /// While suspended, no modifier changes the object.
    bool AreModifiersSuspended() const { return m_bModifiersSuspended; }
    void SuspendModifiers(bool on) { m_bModifiersSuspended = on; }
    /// @}

    /// Current values
    /// @{
    LitRef<CLitProperty> GetPropertyById(std::int32_t id) const;
    /// Adds the values that the set lacks.
    void AddPropertiesTo(CLitPropertySet* set) const;
    LitRef<CLitPropertySet> CreatePropertySet() const;
    /// Appends the captions of properties for tool tips: "Name (Actor.Name)".
    virtual void AppendPropertyCaptions(std::vector<QString>& captions) const;
    /// Lets an object bring a link up to date before it is written.
    virtual void ResolveLinkProperty(CLitProperty* property);
    /// @}

    /// Edits, which can be undone because somebody watches what they change
    /// @{
    class Watcher {
    public:
        virtual void OnChanging(CLitModifiable& object) = 0;
        /// What was announced has changed, and no setter is at work.
        virtual void OnChanged() = 0;

    protected:
        ~Watcher() = default;
    };
    /// Returns the former one; null for none.
    static Watcher* SetWatcher(Watcher* watcher) { return std::exchange(s_pWatcher, watcher); }
    static Watcher* GetWatcher() { return s_pWatcher; }
    /// The object is about to change. Properties say so by themselves when they are set; a setter
    /// says it for other objects that it changes without their properties.
    void AnnounceChange() {
        if (s_pWatcher) s_pWatcher->OnChanging(*this);
    }
    virtual void AppendUntold(std::vector<std::unique_ptr<LitUntold>>& /*list*/) {}
    /// @}

    /// Neutral values
    /// @{
    CLitPropertySet* GetNeutralSet() const { return m_neutralSet.get(); }
    virtual void SetNeutralSet(const LitRef<CLitPropertySet>& set);
    bool HasNeutralProperty(std::int32_t id) const { return GetNeutralProperty(id); }
    virtual CLitProperty* GetNeutralProperty(std::int32_t id) const;
    /// The current value becomes the neutral one.
    void AddNeutralProperty(std::int32_t id);
    /// Stores a copy.
    void SetNeutralValue(const CLitProperty* property);
    /// Stores the property itself, which nobody changes from now on.
    void PutNeutralProperty(const LitRef<CLitProperty>& property);
    /// All current values become the neutral ones.
    void CaptureNeutralSet();
    virtual void ApplyNeutralValue(CLitIModifier* modifier);
    virtual void ResetToNeutral(std::int32_t id);
    /// Applies a value for the program that shows the document. Until somebody edits the property
    /// it stands in place of the neutral one, which the document keeps.
    void ApplyHostValue(const LitRef<CLitProperty>& value);
    /// @}

    /// Tracks, at most one a property
    /// @{
    virtual CLitTrack* GetTrack(std::int32_t id) const;
    const CLitTrackMap& GetTracks() const;
    bool HasTracks() const { return !GetTracks().empty(); }
    /// Keeps the present value as the neutral one, unless there is one.
    void SetTrack(const LitRef<CLitTrack>& track);
    /// `restore` applies the neutral value. False when there was no such track.
    bool RemoveTrack(std::int32_t id, bool restore);
    /// The same for this very track.
    bool RemoveTrackObject(CLitTrack* track, bool restore);
    void ReleaseTracks();
    void AppendTracks(std::vector<CLitTrack*>& list) const;
    void CollectTracks(std::set<CLitTrack*>& set) const;
    /// These answer 0 without tracks.
    std::int32_t GetFirstKeyTime() const;
    std::int32_t GetLastKeyTime() const;
    /// A track that doesn't come from a scenario.
    bool HasOwnTracks() const;
    void SetKeyMarks(bool on);
    /// The tracks that came from scenarios become the object's own, or go without restoring.
    virtual void ClearTrackSources();
    virtual bool RemoveSourcedTracks();

    /// Times are frames.
    virtual void ApplyTime(float time) { ApplyTimeChange(-1, time); }
    /// `from` is -1 when the former time is unknown.
    virtual void ApplyTimeChange(float from, float to);
    /// The interpolator of a track that has none; null for the usual one of its values.
    virtual LitRef<CLitInterpolator> CreateInterpolator(std::int32_t id);

    CLitKeyframer* GetKeyframer() const { return m_pKeyframer; }
    /// Where copied tracks are handed to; not owned.
    void SetKeyframer(CLitKeyframer* keyframer) { m_pKeyframer = keyframer; }
    /// The keyframer leaves an object alone that isn't animated.
    bool IsAnimated() const { return m_bAnimated; }
    virtual void SetAnimated(bool on);
    /// The values are those of the tracks at the keyframer's last time.
    bool AreTracksInSync() const { return m_bTracksInSync; }
    virtual void SetTracksInSync(bool on) { m_bTracksInSync = on; }
    /// @}

    /// Meta-properties: the object's own free ones, named "meta...."
    /// @{
    static bool IsMetaPropertyName(QStringView name);
    /// False for other names; replaces the one of the same id.
    bool AddMetaProperty(const LitRef<CLitProperty>& property);
    /// Only replaces.
    void SetMetaProperty(CLitProperty* property);
    bool RemoveMetaProperty(std::int32_t id);
    void ReleaseMetaProperties();
    const CLitPropertyIdMap& GetMetaProperties() const;
    void AppendMetaPropertyModifiers(CLitModifierList& list);
    /// @}

    /// Properties derived from others, as subclasses build them on first request.
    /// @{
    const CLitPropertyIdMap& GetLabelProperties();
    void ClearLabelProperties();
    /// @}

    virtual bool IsShown() const { return m_bShown; }
    virtual void SetShown(bool on) { m_bShown = on; }
    /// The object server keeps and stores the object, since no tree does.
    virtual bool IsServerObject() const { return m_bServerObject; }
    /// Views and navigators are server objects too, but stored elsewhere.
    virtual bool IsSavedByServer() const { return IsServerObject(); }
    /// The content is loaded and its properties are offered.
    virtual bool IsUpdateEnabled() const { return true; }
    virtual bool IsViewport() const { return false; }
    /// Deleting an object that can't be removed only hides it.
    virtual bool CanRemove() const { return true; }
    /// By which property maps group objects; 1 for textures.
    std::uint32_t GetKind() const { return m_nKind; }

    /// Files that the keys and neutral values refer to.
    virtual void CollectFileReference(std::set<QString>& files, const CLitProperty* property) const;
    virtual void CollectFileReferences(std::set<QString>& files) const;

    /// XML: the object's element with the children "Neutral" and "Tracks"
    /// @{
    virtual void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) = 0;
    void SaveNeutral(const platform::XmlElement& parent, CLitSaveContext* context);
    /// `ownTracksOnly` leaves out the tracks that came from scenarios.
    void SaveTracks(const platform::XmlElement& parent, CLitSaveContext* context,
                    bool ownTracksOnly = false);
    /// The context names the object server and the load.
    virtual void LoadNeutral(const platform::XmlElement& element,
                             const CLitPropertyContext& context);
    /// The tracks go to the keyframer, or into the map when one is given.
    virtual void LoadTracks(const platform::XmlElement& element, const CLitPropertyContext& context,
                            CLitKeyframer* keyframer,
                            const std::set<QString>* excludedNames = nullptr,
                            CLitTrackMap* target = nullptr);
    /// The values that the children of a "Neutral" element give the object's properties; null when
    /// it has none.
    LitRef<CLitPropertySet> ReadNeutralValues(const platform::XmlElement& neutralElement,
                                              const CLitPropertyContext& context);
    /// Each property of the set reads itself from the "Neutral" child of the element.
    static void ReadNeutralInto(const platform::XmlElement& element, CLitPropertySet& set,
                                const CLitPropertyContext& context);
    /// @}

protected:
    /// Null for none, or once the property was edited.
    CLitProperty* GetHostValue(std::int32_t id) const;
    /// Fills the map of label properties.
    virtual void CreateLabelPropertySet(CLitPropertyIdMap& labels);
    void SetServerObject(bool on) { m_bServerObject = on; }
    void SetKind(std::uint8_t kind) { m_nKind = kind; }

    /// Raised by whatever changes display names or the objects that have them, in the process.
    static inline std::uint32_t s_nDisplayNameStamp = 0;

private:
    friend class CLitHandleT<CLitModifiable>;
    friend class CLitObjGlobalServer;

    // What few objects have.
    struct Extras;
    class ModifierFinder;

    static inline Watcher* s_pWatcher = nullptr;

    Extras& NeedExtras();
    static LitRef<CLitProperty> MarkCopied(LitRef<CLitProperty> copy, bool mark);

    QString m_displayName;
    LitRef<CLitPropertySet> m_neutralSet;
    std::unique_ptr<Extras> m_extras;
    CLitKeyframer* m_pKeyframer = nullptr;
    // First of the handles that point here without a reference.
    CLitHandleT<CLitModifiable>* m_pHandles = nullptr;
    std::uint8_t m_nKind = 0;
    bool m_bModifiersSuspended = false;
    bool m_bAnimated = true;
    bool m_bTracksInSync = true;
    bool m_bShown = true;
    bool m_bServerObject = true;
};
