#pragma once

#include "engine/scene/tree/LitModifiable.h"

class CLitKAssyGroup;
class CLitKObjFactory;
class CLitScenario;

/// What reading and saving documents ask of the scenario manager, which implements it. Without one,
/// a document's animation stands in its XML.
class CLitIScenarios {
public:
    /// Tracks by object, with one reference on each.
    using TrackMap = std::map<LitRef<CLitModifiable>, CLitTrackMap>;

    /// While a scenario file is read: where its tracks go, null otherwise; the scenario itself; and
    /// whether it is the document's own.
    /// @{
    virtual TrackMap* GetLoadingTracks() const = 0;
    virtual CLitScenario* GetLoadingScenario() const = 0;
    virtual bool IsLoadingRoot() const = 0;
    /// @}
    /// Lets the factory read the tracks of the objects that an identifier stands for.
    virtual void LoadServerObject(const QString& identifier, CLitKObjFactory& factory,
                                  const platform::XmlElement& element,
                                  CLitLoadContext& context) = 0;

    /// The scenario of a document that is being opened, or one that is loaded into it.
    virtual bool LoadDocumentScenario(const QString& path, bool withDocument) = 0;
    /// That of a product which has been read into a group.
    virtual bool ImportScenarioIntoGroup(const QString& path, CLitKAssyGroup* group,
                                         bool forceResolution) = 0;
    /// Writes the scenario into `file`, which takes its place beside the document, at `path`, when
    /// the whole document has been written. It becomes the document's scenario.
    virtual bool SaveScenario(const QString& path, const QString& file,
                              const std::vector<CLitKAssyGroup*>& groups,
                              bool relativeChildPaths) = 0;
    /// The assembly has changed in a way that the scenario has to follow.
    virtual void SetModified(bool /*on*/) {}

protected:
    ~CLitIScenarios() = default;
};
