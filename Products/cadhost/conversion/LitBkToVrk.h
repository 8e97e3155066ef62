#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "Fennix/object/LitObject.h"
#include "platform/CadInterface.h"
#include "Products/cadhost/conversion/LitExportOptions.h"

#include <memory>
#include <vector>

class CLitAssyGroup;
class CLitDBRoot;
class CLitFrame;
class CLitKAssyGroup;
class CLitKAssyRoot;
class CLitPropertySet;
class CLitSmartVornic;
class CLitTrellanePart;
class CLitView;
class LitBodyConverter;

/// Converts a part or assembly of the CAD program into a document, once, in a document core of its
/// own. What the program can't answer is left out. Its metres become millimetres.
class CLitBkToVrk : public CLitObject {
public:
    /// The name becomes that of the document's root.
    explicit CLitBkToVrk(const QString& documentName);
    ~CLitBkToVrk() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitBkToVrk); }

    /// To be set before the export
    /// @{
    LitExportOptions m_options;
    /// The options that new documents have.
    void LoadOptionsFromPreferences();
    /// Leaves the settings out of the document, since another program adds its own.
    bool m_bFromConverter = false;
    /// Shows the progress; null for none.
    void SetStatusBar(platform::cad::StatusBar* statusBar);
    void SetModelDocument(platform::cad::Document* document) { m_pModelDocument = document; }
    /// Path of the CAD document, from which references to other documents go out.
    void SetDocumentLocation(const QString& path) { m_documentLocation = path; }
    /// For example "18.0.0".
    void SetHostRevision(const QString& revision);
    /// @}

    /// False, and nothing is written, when there is nothing to convert; false too when the files
    /// couldn't be written.
    /// @{
    bool ExportPart(const QString& path, const platform::cad::Part* part);
    bool ExportAssembly(const QString& path, const platform::cad::Configuration* configuration);
    /// @}

    CLitSmartVornic* GetCore() const { return m_core.get(); }
    /// Of the tessellation: chord in millimetres, angle in radians.
    /// @{
    void SetTolerances(double diagonal);
    double GetChordTolerance() const { return m_fChordTolerance; }
    double GetAngleTolerance() const { return m_fAngleTolerance; }
    /// @}

private:
    /// A component and what it has become.
    struct Converted {
        const platform::cad::Component* m_pComponent;
        CLitKAssyGroup* m_pNode;
    };

    /// Tree. Null when there is none.
    /// @{
    std::unique_ptr<CLitDBRoot> BuildPartDocument(const platform::cad::Part& part);
    std::unique_ptr<CLitDBRoot>
    BuildAssemblyDocument(const platform::cad::Configuration& configuration);
    std::unique_ptr<CLitDBRoot> FinishDocument(CLitKAssyRoot& root);
    bool Write(const QString& path, const std::unique_ptr<CLitDBRoot>& document);
    void UseBox(const std::optional<platform::cad::Box>& box);
    void TraverseComponent(const platform::cad::Component& component, CLitAssyGroup& parent,
                           std::uint32_t index);
    void TraverseChildren(const platform::cad::Component& component, bool isTop,
                          CLitAssyGroup& node);
    void SetShatteredReference(const QString& modelPath, CLitAssyGroup& group) const;
    static CLitFrame GetLocalFrame(const platform::cad::Component& component);
    /// The one that shows where the exploded state puts the parts.
    void CreateExplodedView(CLitKAssyRoot& root);
    /// @}

    /// Colours and custom properties of nodes
    /// @{
    void SetNodeColors(const platform::cad::Component& component, bool isTop,
                       CLitAssyGroup& node) const;
    void AddMetaProperties(const platform::cad::Component* component, CLitKAssyGroup& node);
    void AddCustomProperties(const platform::cad::Document& document, const QString& configuration,
                             CLitKAssyGroup& node, bool ofConfiguration);
    void AddMetaProperty(const QString& key, const QString& label, std::int32_t type,
                         const QString& value, CLitKAssyGroup& node);
    /// @}

    /// The document in memory, with the scene that belongs to it, and its files.
    /// @{
    std::unique_ptr<CLitDBRoot> WriteDocument(CLitKAssyRoot& root);
    bool WriteFiles(const QString& path, const CLitDBRoot& document);
    /// @}

    bool IsOrdinary(const platform::cad::Component& component) const;

    platform::cad::StatusBar* m_pStatusBar = nullptr;
    platform::cad::Document* m_pModelDocument = nullptr;
    LitForwardRef<CLitSmartVornic> m_core;
    LitForwardRef<CLitView> m_explodedView;
    std::unique_ptr<LitBodyConverter> m_bodies;
    std::vector<Converted> m_converted;
    QString m_documentName;
    QString m_documentLocation;
    QString m_hostRevision;
    int m_nHostMajorRevision = 0;
    /// Of the whole CAD document, in metres.
    platform::cad::Box m_box{};
    double m_fChordTolerance = 0.1;
    double m_fAngleTolerance = 10 * 3.1415 / 180;
};
