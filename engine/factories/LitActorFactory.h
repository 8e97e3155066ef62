#pragma once

#include "engine/factories/LitObjFactory.h"
#include "sgl/base/sglRef.h"

#include <QString>

class CLitActor;
class CLitVornic;
class sglGeode;

/// Geometry as an actor's element names it: an identifier, and the file that it is in when that
/// isn't the document's own. An empty identifier stands for the whole file.
struct LitGeometryReference {
    QString m_identifier;
    QString m_file;
};
/// "Ref:Ext:file#identifier", or the identifier alone.
LitGeometryReference SplitGeometryReference(const QString& value);

/// Makes the parts of the product. Curves and the like, which have geometry too, derive from it.
class CLitActorFactory : public CLitKObjFactory {
public:
    LitRef<CLitModifiable> CreateSample() override;
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override;
    bool HasSecondPass() const override { return false; }

    /// Whether the document's options want geometry now, or leave it for later.
    static bool IsGeometryWanted(CLitVornic& core, const CLitLoadContext& context);
    /// The geometry that a value names, for an actor that doesn't show it as its own; null when it
    /// isn't found.
    static sglRef<sglGeode> LoadLooseGeometry(CLitVornic& core, const QString& value,
                                              CLitLoadContext& context);

protected:
    virtual LitRef<CLitModifiable> CreateActor();
    /// Gives the actor the geometry that the value names. Without, the actor keeps the value, and
    /// the document too.
    bool LoadGeometry(CLitActor& actor, const QString& value, CLitLoadContext& context);
};
