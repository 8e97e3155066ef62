#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitAssyGroup;
class CLitLoadContext;
namespace platform {
class XmlElement;
}

/// Objects created by a load, in order: an object stands before those below it.
using LitCreatedObjects = std::vector<LitRef<CLitObject>>;

/// Root of all object factories.
class CLitObjFactory : public virtual CLitObject {};

/// Turns elements of documents into objects. The object server keeps one factory a class, found by
/// the element's name, or by the "Type" of a "Server" element; LitFactoryRegistrar has it made.
///
/// A document is read in two passes: first every object comes to be, then those that refer to
/// others find them.
class CLitKObjFactory : public CLitObjFactory, public CLitVornicHandler {
public:
    /// Makes and loads an object and appends it; false when there is none. With `attach` it joins
    /// its parent group and is registered; else the caller places it.
    virtual bool Create(const platform::XmlElement& element, LitCreatedObjects& created,
                        bool attach, CLitLoadContext& context);
    /// References, anchors, attachments.
    virtual bool Resolve(const platform::XmlElement& element, CLitLoadContext& context);
    /// False for the many objects that are complete after the first: Resolve isn't called then.
    virtual bool HasSecondPass() const { return true; }
    /// An object that nobody keeps, for the properties that such objects have; null for factories
    /// that make none.
    virtual LitRef<CLitModifiable> CreateSample();
    /// Reads what a scenario says of the object. True when there is nothing to do.
    virtual bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context);
    /// Hands the object's tracks to the scenario that is being loaded; false when there is none, or
    /// when it has tracks of the object already.
    bool LoadScenarioTracks(const platform::XmlElement& element, CLitLoadContext& context,
                            CLitModifiable& object);
    /// For tracks that scenarios of other documents bring: what their values alone don't tell of
    /// the units.
    virtual void CompleteTracks(CLitModifiable& /*object*/, const CLitTrackMap& /*tracks*/,
                                const CLitLoadContext& /*context*/) {}

protected:
    /// The element comes from a document before that version, and needs its conversions. Never so
    /// for data of the running program.
    bool IsOlderThan(double version, const CLitLoadContext& context) const;
    /// Appends a new object, which has its name, gives it its place and its values, and makes what
    /// the element holds below it.
    void LoadObject(const platform::XmlElement& element, CLitModifiable& object,
                    LitCreatedObjects& created, bool attach, CLitLoadContext& context);
    /// Values of user properties find their place only when the object has these. Returns those
    /// whose value stands outside the ones at rest.
    std::vector<std::int32_t> AddUserProperties(const platform::XmlElement& element,
                                                CLitModifiable& object,
                                                const CLitLoadContext& context) const;
    /// Gives an object that is there what the element says: its values, and its tracks.
    void LoadValues(const platform::XmlElement& element, CLitModifiable& object,
                    CLitLoadContext& context);
    /// Each child element by its own factory; `group` receives the objects.
    void LoadChildren(const platform::XmlElement& element, CLitAssyGroup* group,
                      LitCreatedObjects& created, bool attach, CLitLoadContext& context);
    /// The object of the element in the second pass, also one that was there before.
    CLitModifiable* FindObject(const platform::XmlElement& element,
                               const CLitLoadContext& context) const;
};

/// Gives an object the values that it has at rest; nobody is told, and nothing can be undone.
void LitApplyNeutralValues(CLitModifiable& object, const CLitModifierList& known = {});
