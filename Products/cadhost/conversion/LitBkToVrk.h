#pragma once

#include "engine/storage/io/LitIO.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Products/cadhost/LitBkDocumentWriter.h"

#include <memory>
#include <vector>

class CLitAssyGroup;
class CLitKAssyGroup;
class CLitKAssyRoot;
class LitBodyConverter;
class LitFormerExport;
class LitSharedGeometry;
struct LitFoundNodes;
namespace platform {
class XmlDocument;
}

/// Converts a part or assembly of the CAD program into a document, once, in a document core of its
/// own. What the program can't answer is left out. Its metres become millimetres.
class CLitBkToVrk : public CLitObject {
public:
    /// The name becomes that of the document's root.
    explicit CLitBkToVrk(const QString& documentName);
    /// Clears the status bar.
    ~CLitBkToVrk() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitBkToVrk); }

    /// To be filled before the export.
    LitBkExport m_task;

    /// False, and nothing is written, when there is nothing to convert; false too when the files
    /// couldn't be written.
    /// @{
    bool ExportPart(const QString& path, const platform::cad::Part* part);
    bool ExportAssembly(const QString& path, const platform::cad::Configuration* configuration);
    /// @}

    CLitSmartVornic& GetCore() const { return *m_core; }

    /// Tolerances of the tessellation, from the options and the size of the model in millimetres.
    void SetTolerances(double diagonal);
    /// In millimetres.
    double GetChordTolerance() const { return m_fChordTolerance; }
    /// In radians.
    double GetAngleTolerance() const { return m_fAngleTolerance; }

private:
    /// A component and what it has become.
    struct Converted {
        const platform::cad::Component* m_pComponent;
        LitRef<CLitKAssyGroup> m_node;
    };
    /// What a node is to have as a custom property.
    struct MetaValue {
        QString m_key, m_label, m_type, m_value;
        LitRef<CLitKAssyGroup> m_node;
    };

    /// The tree
    /// @{
    bool BuildPartTree(const platform::cad::Part& part, CLitKAssyRoot& root);
    bool BuildAssemblyTree(const platform::cad::Configuration& configuration, CLitKAssyRoot& root);
    /// The path is that of the document that will be written. Answers what that is to say about
    /// nodes that have gone.
    platform::XmlDocument FinishTree(CLitKAssyRoot& root, const QString& path);
    /// As in the document that is replaced, and by the names in the CAD program as in every other
    /// export of the model: what was stored for one of them finds its objects in the next.
    platform::XmlDocument Identify(CLitKAssyRoot& root, const LitFormerExport& former);
    /// What other documents say of the only body of a part holds for all that it has got since.
    void NameNewBodies(CLitAssyGroup& part, const QString& name, const LitFoundNodes& found,
                       CLitIO::IdentifierTable& used) const;
    bool Write(const QString& path, CLitKAssyRoot& root);
    void UseBox(const std::optional<platform::cad::Box>& box);
    void TraverseComponent(const platform::cad::Component& component, CLitAssyGroup& parent,
                           std::uint32_t index);
    void TraverseChildren(const platform::cad::Component& component, bool isTop,
                          CLitAssyGroup& node);
    /// Null for a component without bodies of its own.
    LitRef<CLitKAssyGroup> BuildPart(const platform::cad::Component& component, std::int32_t state,
                                     const QString& name);
    LitRef<CLitKAssyGroup> BuildBodies(const std::vector<const platform::cad::Body*>& bodies,
                                       const platform::cad::Material& material,
                                       const QString& name);
    void SetShatteredReference(const QString& modelPath, CLitAssyGroup& group) const;
    /// The top component and those that have no file of their own aren't.
    bool IsOrdinary(const platform::cad::Component& component) const;
    /// Keeps where the exploded state puts the parts.
    void CreateExplodedView(CLitKAssyRoot& root);
    /// @}

    /// Colours and custom properties of nodes
    /// @{
    void SetNodeColors(const platform::cad::Component& component, bool isTop,
                       CLitKAssyGroup& node) const;
    /// Without a component, those of the exported document.
    void AddMetaProperties(const platform::cad::Component* component, CLitKAssyGroup& node);
    void AddCustomProperties(const platform::cad::Document& document, const QString& configuration,
                             CLitKAssyGroup& node);
    void AddMetaProperty(const QString& key, const QString& label, std::int32_t type,
                         const QString& value, CLitKAssyGroup& node);
    /// Of all that were added, when all are known: each has one type in the whole document.
    void CreateMetaProperties();
    /// @}

    LitForwardRef<CLitSmartVornic> m_core;
    std::unique_ptr<LitBodyConverter> m_bodies;
    std::unique_ptr<LitSharedGeometry> m_geometry;
    std::vector<Converted> m_converted;
    std::vector<MetaValue> m_metaValues;
    QString m_documentName;
    double m_fChordTolerance = 0.1;
    double m_fAngleTolerance = 10 * 3.1415 / 180;
};
