#pragma once

#include "Fennix/object/LitRef.h"
#include "Products/cadhost/conversion/LitMassProperties.h"
#include "sgl/geosets/sglDrawable.h"

#include <QString>

#include <map>
#include <string>
#include <vector>

class CLitActorMesh;
class CLitKAssyGroup;
class CLitVornic;
struct LitConvertedBody;

/// What becomes of a part.
enum class LitPartMode { ONE_ACTOR, ACTOR_PER_BODY, ACTOR_PER_FACE };

/// Gives the actors of a document their geometry. Those that show the same faces share it, so that
/// files hold it once.
class LitSharedGeometry {
public:
    explicit LitSharedGeometry(CLitVornic& core) : m_core(core) {}

    /// `kind` is a LitGeometryType.
    LitRef<CLitActorMesh> MakeActor(const std::vector<sglRef<sglDrawable>>& faces, int kind,
                                    const QString& name, float chordalError);

private:
    struct Shape {
        std::string m_identifier;
        /// Faces of one colour are joined.
        std::vector<sglRef<sglDrawable>> m_drawables;
    };

    const Shape& GetShape(const std::vector<sglRef<sglDrawable>>& faces);

    CLitVornic& m_core;
    // The shapes keep the faces by which they are found.
    std::map<std::vector<sglRef<sglDrawable>>, Shape> m_shapes;
};

/// The bodies of a part on their way into the assembly tree.
class CLitTrellanePart {
public:
    CLitTrellanePart(LitPartMode mode, const QString& name) : m_nMode(mode), m_name(name) {}

    /// The index counts all bodies of the part, also those that aren't taken over.
    void AddBody(std::uint32_t index, const platform::cad::Body& body,
                 const LitConvertedBody& converted);

    /// A mesh, or a group of them; null for a part without bodies that would be one mesh.
    LitRef<CLitKAssyGroup> BuildNode(CLitVornic& core, LitSharedGeometry& geometry) const;

private:
    struct CLitTrellaneBody {
        QString m_name;
        /// By their places in the body; all in the first where faces make no actors.
        std::map<std::uint32_t, std::vector<sglRef<sglDrawable>>> m_faces;
        CLitMassProperties m_mass;
        float m_fChordalError = -1;
        bool m_bSheet = false;
        bool m_bHidden = true;
    };

    static LitRef<CLitKAssyGroup> BuildBody(const CLitTrellaneBody& body,
                                            LitSharedGeometry& geometry);

    LitPartMode m_nMode;
    QString m_name;
    std::map<std::uint32_t, CLitTrellaneBody> m_bodies;
};
