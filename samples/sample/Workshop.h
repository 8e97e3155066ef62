#pragma once

#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitIO.h"
#include "samples/sample/Mesh.h"
#include "sgl/nodes/sglGeode.h"

#include <QStringList>

class CLitActorMesh;
class CLitAssyGroup;
class CLitKAssyGroup;
class CLitVornic;

/// How the surface of a part looks.
struct Finish {
    float m_fRed;
    float m_fGreen;
    float m_fBlue;
    /// From dull (0) to polished (1).
    float m_fShine;
    /// 1 can't be seen through.
    float m_fOpacity = 1;
};

/// What a parts list says of a part.
struct Article {
    QString m_number;
    QString m_material;
};

/// Puts an assembly into a document: groups, and parts made of shapes. Parts of one shape share its
/// geometry.
class Workshop {
public:
    explicit Workshop(CLitVornic& core);

    struct Shape {
        sglRef<sglGeode> m_geometry;
        Article m_article;
        QString m_bomId;
    };
    Shape MakeShape(const char* name, const Mesh& mesh, const Finish& finish,
                    const Article& article);

    LitRef<CLitKAssyGroup> AddGroup(CLitAssyGroup& parent, const QString& name,
                                    const sglMatrixf& place = sglIdentity<float>);
    LitRef<CLitActorMesh> AddPart(CLitAssyGroup& parent, const QString& name, const Shape& shape,
                                  const sglMatrixf& place = sglIdentity<float>);
    /// A named selection of objects.
    void AddSelection(const QString& name, const std::vector<CLitKAssyGroup*>& objects);

private:
    void Place(CLitKAssyGroup& node, CLitAssyGroup& parent, const QString& name,
               CLitIO::IdentifierKind kind, const sglMatrixf& place);
    void SetText(CLitKAssyGroup& node, const char* property, const QString& text);

    CLitVornic& m_core;
    CLitIO::IdentifierTable m_idents;
    int m_nShapes = 0;
};
